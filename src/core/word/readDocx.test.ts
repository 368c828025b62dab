/*
 * Builds small Word documents in memory, reads them and compares what comes out: the Markdown of
 * the chapters, their names and kinds, and the lists of what was left out or changed. A test joins
 * fragments of WordprocessingML, has docx pack them into an archive, and passes that to readDocx,
 * for the most part through the two helpers read and texts. So a row checks the whole way from tag
 * to chapter, and a failure may lie in the numbering, the paragraphs or the cutting of chapters.
 * The tests share nothing but constants, and can run in any order. The ids in the fragments have
 * to match those in the styles and numbering that the same archive holds.
 */
import { expect, test } from 'vitest'
import { docx, drawing, heading, PAGE_BREAK, paragraph as p, pngHeader, run } from '../../../test/support/docx'
import { createZip } from '../archive/createZip'
import { readDocx } from './readDocx'

const [BOLD, ITALIC] = ['<w:b/>', '<w:i/>']
/**
 * A run of its own, so it goes between runs and not into one. The reader clears emphasis at the
 * start of a run, so italics before a break do not spread to the words after it. Without a type of
 * "page", the break is read as "\n".
 */
const BREAK = '<w:r><w:br/></w:r>'
/**
 * The sentence and its space are 57 characters, so this is 4 × 57 less the trimmed space, 227 in
 * all. The trim matters, since expected texts repeat the words exactly.
 */
const LONG = 'The tide came in over the flats, and nobody saw it turn. '.repeat(4).trim()
/**
 * The top border is nil and does not count as a side, so the sides are just "w:bottom", which
 * makes a line below. With a real top border as well they would be "w:top,w:bottom", which is a
 * box and no scene break.
 */
const LINE_BELOW = '<w:pBdr><w:top w:val="nil"/><w:bottom w:val="dotted" w:sz="24"/></w:pBdr>'
/**
 * Goes into a paragraph's properties, where w:rPr describes the end mark. The reader looks inside
 * it, meets w:del and lets the next paragraph run on in this one.
 */
const DELETED_END = '<w:rPr><w:del w:id="1"/></w:rPr>'
/**
 * The id is that of a w:num, not of the w:abstractNum behind it. An id of 0 takes the paragraph
 * out of its list. Levels count from 0, though the numbering text calls the first one %1.
 */
const list = (id: number, level = 0) => `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${id}"/></w:numPr>`
/**
 * The order matters: the reader takes the first alternative that gives text or a picture, and
 * passes over the rest. The fallback is heard if the choice gives nothing, as with a tag that the
 * reader does not know.
 */
const alternatives = (choice: string, fallback: string) =>
  `<w:r><mc:AlternateContent><mc:Choice Requires="x">${choice}</mc:Choice><mc:Fallback>${fallback}</mc:Fallback></mc:AlternateContent></w:r>`
/**
 * Gives the same box under either tag, so that one can be the choice and the other the fallback.
 */
const textBox = (tag: string) => `<${tag}><w:txbxContent>${p('Boxed words.')}</w:txbxContent></${tag}>`

/**
 * The second argument is what picture files are prefixed with, so "Map.PNG" comes out as
 * "a-Map.png". The parameters are taken from docx itself, so a body can be a string or an array,
 * with options after it.
 */
const read = async (...file: Parameters<typeof docx>) => readDocx(await docx(...file), 'a-')
const texts = async (...file: Parameters<typeof docx>) => (await read(...file)).chapters.map(({ text }) => text)

// A row has a name, the body and the Markdown expected of it. Several rows depend on state that
// the reader carries from one paragraph to the next. With the drop cap, "T" sets runsOn, so "he
// tide was out." is added to the same paragraph and gives "The tide was out." With the deleted
// ends, the empty heading also sets runsOn, but since it has no text its heading level is cleared,
// and "Then." comes out as body text.
test.each([
  [
    'emphasis, with its spaces outside',
    p(run('Very ', BOLD) + run('late', BOLD + ITALIC) + run('.')),
    '**Very** ***late***.',
  ],
  [
    'words that the author has crossed out',
    p(run('He ') + run('ran', '<w:strike/>') + run(' walked', '<w:strike w:val="0"/>') + run('.')),
    'He <s>ran</s> walked.',
  ],
  ['emphasis that is switched off', p(run('Plain.', '<w:b w:val="0"/><w:iCs/>')), 'Plain.'],
  [
    'emphasis by a style and its base',
    p(run('No', '<w:rStyle w:val="Thought"/>') + run('.', '<w:rStyle w:val="Emphasis"/><w:i w:val="0"/>')),
    '*No*.',
  ],
  [
    'a format that was changed since',
    p(
      run('Now.', '<w:rPrChange><w:rPr><w:b/></w:rPr></w:rPrChange>'),
      '<w:pPrChange><w:pPr><w:pStyle w:val="berschrift2"/></w:pPr></w:pPrChange>',
    ),
    'Now.',
  ],
  [
    'tags where asterisks would stay',
    p(run('It was late') + run(', she thought', ITALIC) + run('.')),
    'It was late<em>, she thought</em>.',
  ],
  ['signs that Markdown would read', p('1. &amp;copy; [a] *b* &#x1F600;.'), '1\\. \\&copy; \\[a\\] \\*b\\* 😀.'],
  ['line breaks', p(`${run('One, ')}${BREAK}${run('# two.')}${BREAK}`), 'One,\\\n\\# two.'],
  [
    'line breaks that were pasted in place of paragraphs',
    p([run('A'), run(LONG), '', run('Then', ITALIC) + run(`. ${LONG}`), run('No.')].join(BREAK)),
    `# A\n\n${LONG}\n\n<p></p>\n\n*Then*. ${LONG}\n\nNo.`,
  ],
  [
    'two line breaks between short paragraphs',
    p(['“No.”', '“Why?”', '“Ask Tom.”'].map((words) => run(words)).join(BREAK + BREAK)),
    '“No.”\n\n“Why?”\n\n“Ask Tom.”',
  ],
  [
    'the line breaks of an address among prose',
    p(LONG).repeat(4) +
      p([run('Mr. Hale'), run('The Harbour Office, 12 Quay Street and Lower Wharf'), run('near Hull')].join(BREAK)),
    `${`${LONG}\n\n`.repeat(4)}Mr. Hale\\\nThe Harbour Office, 12 Quay Street and Lower Wharf\\\nnear Hull`,
  ],
  [
    'tabs and hyphens',
    p(
      '<w:r><w:tab/><w:t>a</w:t><w:tab/><w:t>b</w:t><w:noBreakHyphen/><w:softHyphen/><w:t>c.</w:t></w:r>',
      '<w:tabs><w:tab w:pos="1"/></w:tabs>',
    ),
    'a b-c.',
  ],
  [
    'words without how they are read',
    p(`<w:r><w:ruby><w:rt>${run('かんじ')}</w:rt><w:rubyBase>${run('漢字')}</w:rubyBase></w:ruby></w:r>${run('。')}`),
    '漢字。',
  ],
  ['a page break between words', p(run('end') + PAGE_BREAK + run('start.')), 'end start.'],
  ['lists, and the list number 0', p('a', list(1)) + p('b', list(1)) + p('Out.', list(0)), '- a\n- b\n\nOut.'],
  ['a scene break', p('So.') + p('* * *'), 'So.\n\n---'],
  [
    'other signs that part scenes in the middle of the page only',
    p('So.') + p('…', '<w:jc w:val="center"/>') + p('…') + p('Late.'),
    'So.\n\n---\n\n…\n\nLate.',
  ],
  [
    'a typed scene break that Word has made a line',
    p('So.', LINE_BELOW) +
      p('Then.', '<w:pBdr><w:top w:val="single"/><w:bottom w:val="single"/></w:pBdr>') +
      p('<w:r><w:pict><v:rect o:hr="t"/></w:pict></w:r>') +
      p('Late.'),
    'So.\n\n---\n\nThen.\n\n---\n\nLate.',
  ],
  [
    'an empty line where there are few of them',
    ['A', 'a.', '', 'b.', 'c.', 'd.', '', '', 'e.', 'f.'].map((text) => p(text)).join(''),
    '# A\n\na.\n\n<p></p>\n\nb.\n\nc.\n\nd.\n\n<p></p>\n\ne.\n\nf.',
  ],
  [
    'an empty line where a paragraph keeps as much space above it, and most do not',
    p('a.') + p('b.') + p('c.', '<w:spacing w:before="480"/>') + p('d.', '<w:spacing w:before="60"/>'),
    'a.\n\nb.\n\n<p></p>\n\nc.\n\nd.',
  ],
  [
    'empty lines that stand between all paragraphs as none',
    ['a.', '', 'b.', '', 'c.', '', '', 'd.'].map((text) => p(text)).join(''),
    'a.\n\nb.\n\nc.\n\n<p></p>\n\nd.',
  ],
  [
    'lines that are set apart, but no number, and not as most of the text is set',
    p('The letter ran to two pages.', '<w:jc w:val="center"/>') +
      p(run('Hull &amp; co, &lt;b> &amp;amp;') + run(' 1901', ITALIC), '<w:jc w:val="end"/>') +
      p('7', '<w:jc w:val="right"/>') +
      p('So.', '<w:jc w:val="both"/>'),
    'The letter ran to two pages.\n\n<p style="text-align: right">Hull & co, &lt;b> &amp;amp; <em>1901</em></p>\n\n7\n\nSo.',
  ],
  [
    'a signature of two lines that is set to the right',
    p('The letter ran to two pages.') + p(run('Yours,') + BREAK + run('Ann', ITALIC), '<w:jc w:val="right"/>'),
    'The letter ran to two pages.\n\n<p style="text-align: right">Yours,</p>\n\n<p style="text-align: right"><em>Ann</em></p>',
  ],
  [
    'stanzas in the middle, however short',
    p('The letter ran to two pages.') +
      ['Ebb', 'Flood'].map((tide) => p(run(tide) + BREAK + run('It turns'), '<w:jc w:val="center"/>')).join(''),
    'The letter ran to two pages.\n\nEbb\\\nIt turns\n\nFlood\\\nIt turns',
  ],
  ['a short first line as the title', p(run('The Storm', BOLD)) + p('Rain'), '# The Storm\n\nRain'],
  [
    'raised and lowered figures, and letters as they are',
    p(
      run('10') +
        run('3', '<w:vertAlign w:val="superscript"/>') +
        run(' of H') +
        run('2', '<w:vertAlign w:val="subscript"/>') +
        run('O on the 4') +
        run('th', '<w:vertAlign w:val="superscript"/>'),
    ),
    '# 10³ of H₂O on the 4th',
  ],
  [
    'a drop cap as a part of its word',
    p('T', '<w:framePr w:dropCap="drop"/>') + p('he tide was out.'),
    'The tide was out.',
  ],
  ['dialogue as no title', p('“Where are you?”'), '“Where are you?”'],
  ['an outline level', p('Deep', '<w:outlineLvl w:val="2"/>'), '### Deep'],
  [
    'tracked changes as accepted',
    p(
      `<w:moveFrom>${run('Moved ')}</w:moveFrom><w:del><w:r><w:br/><w:delText>gone </w:delText></w:r></w:del><w:ins>${run('new ')}</w:ins><w:moveTo>${run('moved.')}</w:moveTo>`,
    ),
    'new moved.',
  ],
  [
    'paragraphs whose end was deleted as one',
    p('It ran ', DELETED_END) + p('on.') + p('', `<w:pStyle w:val="berschrift1"/>${DELETED_END}`) + p('Then.'),
    'It ran on.\n\nThen.',
  ],
  ['a Chinese sentence as no title', p('他走了。'), '他走了。'],
  [
    'links and tables as their words',
    `<w:tbl><w:tr><w:tc>${p(`<w:hyperlink r:id="x" w:tooltip="a > b">${run('Cell.')}</w:hyperlink>`)}</w:tc></w:tr></w:tbl>`,
    'Cell.',
  ],
  ['text that is only a fallback', p(run('Ha.') + alternatives('<w16se:symEx/>', '<w:t>😀.</w:t>')), 'Ha.😀.'],
  ['text that is stored twice once', p(alternatives('<w:t>Once.</w:t>', '<w:t>Once.</w:t>')), 'Once.'],
])('reads %s', async (_, body, markdown) => {
  // The rows leave out the newline that ends a chapter, so it is added here. The array of one also
  // makes a row fail if its body is cut into two chapters.
  expect(await texts(body)).toEqual([`${markdown}\n`])
})

// Here a row lists the chapters in full, with their last newline. A page break after text marks
// its paragraph with breakAfter, and one before any text with breakBefore. So "a." with a break
// behind it and the break in front of "B" both begin a new chapter, by different ways through the
// reader.
test.each([
  [
    'headings, whatever the page breaks',
    [p(''), heading('A'), p(PAGE_BREAK), p('a.'), heading('B'), heading('b', 2)],
    ['# A\n\na.\n', '# B\n\n## b\n'],
  ],
  ['a break after the text', [p(run('a.') + PAGE_BREAK), p('B')], ['a.\n', '# B\n']],
  [
    'a break before the text',
    [p('a.'), p(PAGE_BREAK + run('B')), p('C', '<w:pageBreakBefore/>'), p('D', '<w:pStyle w:val="Opening"/>')],
    ['a.\n', '# B\n', '# C\n', '# D\n'],
  ],
  [
    'chapter lines, not prose like them',
    [p('Chapter One'), p('Part of him wanted to stay.'), p('Epilogue')],
    ['# Chapter One\n\nPart of him wanted to stay.\n', '# Epilogue\n'],
  ],
  [
    'chapter lines, not their entries in a contents list',
    ['Contents', 'Chapter 1 . . . 3', 'Chapter 2 9', 'Chapter 1', 'a.', 'Chapter 2', 'b.'].map((text) => p(text)),
    ['# Contents\n\nChapter 1 . . . 3\n\nChapter 2 9\n', '# Chapter 1\n\na.\n', '# Chapter 2\n\nb.\n'],
  ],
  [
    'a label with its title under it',
    [heading('Chapter 1'), heading('Ebb'), p('a.'), heading('Chapter 2'), p(''), p(run('Flood', BOLD)), p('London')],
    ['# Chapter 1: Ebb\n\na.\n', '# Chapter 2: Flood\n\nLondon\n'],
  ],
  ['nothing, with one chapter line', [p('a.'), p('Chapter One')], ['a.\n\nChapter One\n']],
  [
    'new pages that begin with somebody’s words',
    ['“No!”', '„Wo?“', '»Ja.«', '« Où ? »', '—¿Dónde?'].flatMap((words) => [p(words), p(LONG), p(PAGE_BREAK)]),
    ['“No!”', '„Wo?“', '»Ja.«', '« Où ? »', '—¿Dónde?'].map((words) => `${words}\n\n${LONG}\n`),
  ],
  [
    'a heading with the story in its paragraph',
    [1, 2].map((number) => p([`Chapter ${number}`, 'Ebb', '', 'It turned.'].map((line) => run(line)).join(BREAK))),
    [1, 2].map((number) => `# Chapter ${number}: Ebb\n\nIt turned.\n`),
  ],
  [
    'labels in a manuscript that is typed in a heading’s style',
    [1, 2].flatMap((number) => [heading(`Chapter ${number}`), heading(LONG), heading('“No!”')]),
    [1, 2].map((number) => `# Chapter ${number}\n\n${LONG}\n\n“No!”\n`),
  ],
])('cuts chapters at %s', async (_, body, chapters) => {
  expect(await texts(body)).toEqual(chapters)
})

/**
 * A whole w:pPr, for use inside a style, where list gives the bare w:numPr for a paragraph. It
 * names no level, and no level in the numbering below names a style, so the number falls to level
 * 0.
 */
const numberedIn = (list: number) => `<w:pPr><w:numPr><w:numId w:val="${list}"/></w:numPr></w:pPr>`
/**
 * Lists 4, 5 and 6 give "Chapter I.", "1" and "A." for their first paragraph. Lists 7 and 8 share
 * definition 4, and so one set of counts: parts in lists 7, 7 and 8 are Part 1, 2 and 3. Its
 * second level has a restart of 0, so a new part does not reset the chapters, which go 1, 2 and
 * then 3, 4. List 8 overrides the start of that level, so its chapters are 1, 2 again. The style
 * Part is based on H1, and its list number 0 takes it out of H1's list.
 */
const STYLES = {
  'word/styles.xml': `<w:styles><w:style w:styleId="T"><w:name w:val="Title"/></w:style>
    <w:style w:styleId="H1"><w:name w:val="heading 1"/>${numberedIn(4)}</w:style><w:style w:styleId="H2"><w:name w:val="heading 2"/></w:style>
    <w:style w:styleId="Part"><w:name w:val="My Part"/><w:basedOn w:val="H1"/><w:pPr><w:numPr><w:numId w:val="0"/></w:numPr></w:pPr></w:style>
    <w:style w:styleId="Chapter"><w:name w:val="My Chapter"/><w:basedOn w:val="H2"/></w:style></w:styles>`,
  'word/numbering.xml':
    '<w:numbering><w:abstractNum w:abstractNumId="1"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="upperRoman"/><w:lvlText w:val="Chapter %1."/></w:lvl></w:abstractNum><w:abstractNum w:abstractNumId="2"><w:lvl w:ilvl="0"><w:lvlText w:val="%1"/></w:lvl></w:abstractNum><w:abstractNum w:abstractNumId="3"><w:lvl w:ilvl="0"><w:numFmt w:val="upperLetter"/><w:lvlText w:val="%1."/></w:lvl></w:abstractNum><w:abstractNum w:abstractNumId="4"><w:lvl w:ilvl="0"><w:lvlText w:val="Part %1"/></w:lvl><w:lvl w:ilvl="1"><w:lvlText w:val="Chapter %2"/><w:lvlRestart w:val="0"/></w:lvl></w:abstractNum><w:num w:numId="4"><w:abstractNumId w:val="1"/></w:num><w:num w:numId="5"><w:abstractNumId w:val="2"/></w:num><w:num w:numId="6"><w:abstractNumId w:val="3"/></w:num><w:num w:numId="7"><w:abstractNumId w:val="4"/></w:num><w:num w:numId="8"><w:abstractNumId w:val="4"/><w:lvlOverride w:ilvl="1"><w:startOverride w:val="1"/></w:lvlOverride></w:num></w:numbering>',
}
/** As the program has it that writes "List Number" paragraphs. */
const LIST_STYLE = {
  ...STYLES,
  'word/styles.xml': `<w:styles><w:style w:styleId="L">${numberedIn(5)}</w:style></w:styles>`,
}
/**
 * The style has to be in the styles of the archive. For an id that is not there the reader finds
 * no heading, list or look, and the paragraph is plain text.
 */
const styled = (style: string, text: string) => p(text, `<w:pStyle w:val="${style}"/>`)
/**
 * A property of a paragraph, which goes to p and can be joined with others, such as a page break
 * before.
 */
const CENTER = '<w:jc w:val="center"/>'
/**
 * A property of a run, which goes to run and not to p. Word counts sizes in half points, so this
 * is 16 points.
 */
const LARGE = '<w:sz w:val="32"/>'
/**
 * An empty paragraph that ends a section. The type says how that section itself began, so the
 * break is put after the section before it: the first of these gets its breakAfter when the second
 * is read.
 */
const SECTION = p('', '<w:sectPr><w:type w:val="nextPage"/></w:sectPr>')
/**
 * One plain sentence that stands for body text. Repeated around the titles, it gives the look from
 * which they have to differ.
 */
const STORY = p('The tide came in over the flats.')

// A row ends with the titles of the chapters, those of parts in brackets. In the first row the
// second, empty H1 is needed: a heading gets its number in front only where more than one heading
// has a number. "Chapter I." has a space and a full stop, so it goes before "Ebb" as it is, while
// a bare "1" gets a full stop of its own and gives "1. Ebb".
test.each([
  [
    'numbers that Word writes',
    [styled('T', 'Tides'), styled('H1', 'Ebb'), STORY, styled('H1', ''), STORY],
    ['Tides', 'Chapter I. Ebb', 'Chapter II.'],
  ],
  [
    'titles, and no words of a story that some mark opens',
    Object.entries({
      'Die Mühle': '„Wo?“',
      'Im Schnee': '»Nein!«',
      'La lettre': '« Où ? »',
      'El tren': '—¿Dónde?',
    }).flatMap(([title, words]) => [p(title), p(''), p(words), ...Array(9).fill(STORY), p(''), p('')]),
    ['Die Mühle', 'Im Schnee', 'La lettre', 'El tren'],
  ],
  [
    'the numbers of titles in a list',
    ['Ebb', 'Flood', 'Salt'].flatMap((title) => [p(run(title, LARGE), list(5)), STORY, STORY]),
    ['1. Ebb', '2. Flood', '3. Salt'],
  ],
  [
    'titles in a list without its letters, of which some are Roman numerals too',
    ['Ebb', 'Flood', 'Salt'].flatMap((title) => [p(run(title, LARGE), list(6)), STORY, STORY]),
    ['Ebb', 'Flood', 'Salt'],
  ],
  [
    'the numbers of chapters that count on through the parts, and begin again where the author wants it',
    [7, 7, 8].flatMap((id) => [
      p('The Sea', list(id)),
      ...[1, 2].flatMap(() => [p(run('Ebb', BOLD), list(id, 1)), STORY, STORY]),
    ]),
    [
      [1, 2],
      [3, 4],
      [1, 2],
    ].flatMap((chapters, at) => [`[Part ${at + 1} The Sea]`, ...chapters.map((chapter) => `Chapter ${chapter} Ebb`)]),
  ],
  [
    'the labels of a list, which have no titles',
    [1, 2].flatMap(() => [p('', list(4)), STORY, STORY]),
    ['Chapter I.', 'Chapter II.'],
  ],
  [
    'an author’s own styles, with chapters below parts',
    [
      styled('T', 'Tides'),
      ...['The Sea', 'The Land'].flatMap((part) => [
        styled('Part', part),
        styled('Chapter', `In ${part}`),
        STORY,
        styled('Chapter', 'Out'),
        STORY,
      ]),
    ],
    ['Tides', '[The Sea]', 'In The Sea', 'Out', '[The Land]', 'In The Land', 'Out'],
  ],
  [
    'titles below a title page, and nothing else that looks like its lines',
    [
      ...[p(run('Tides', LARGE), CENTER), p('A Novel', CENTER), p('Ann Lee', CENTER), p('© 2026 Ann Lee'), p('')],
      ...['Salt', 'Ash', 'Rain'].flatMap((title) => [
        p(run(title, BOLD)),
        ...[p(LONG), p(LONG), p('CLOSED', CENTER), STORY],
      ]),
      p('THE END', CENTER),
    ],
    ['Tides', 'Salt', 'Ash', 'Rain'],
  ],
  [
    'titles below a dedication on a page of its own',
    [
      ...[p(run('Tides', LARGE), CENTER), p('by Ann Lee', CENTER), p('For Tom', `<w:pageBreakBefore/>${CENTER}`)],
      ...['Salt', 'Ash', 'Rain'].flatMap((title) => [p(run(title, BOLD)), p(LONG), p(LONG)]),
    ],
    ['Tides', 'For Tom', 'Salt', 'Ash', 'Rain'],
  ],
  [
    'titles without a style, where each section begins a page',
    ['Tides', 'Who Goes There?', 'Ash'].flatMap((title) => [p(run(title, LARGE)), STORY, STORY, SECTION]),
    ['Tides', 'Who Goes There?', 'Ash'],
  ],
  [
    'a question that heads the first chapter, where each ends its page',
    ['Who lit the lamp?', 'Tides', 'Rain'].flatMap((title) => [p(run(title, LARGE)), p(LONG), p(LONG), p(PAGE_BREAK)]),
    ['Who lit the lamp?', 'Tides', 'Rain'],
  ],
  [
    'labels and names that look like the text',
    [1, 2].flatMap((number) => [PAGE_BREAK, p(run(`CHAPTER ${number}`)), p(run('THE TIDE')), STORY, STORY]),
    ['CHAPTER 1: THE TIDE', 'CHAPTER 2: THE TIDE'],
  ],
  [
    'labels in a look of their own, without the places below them and the book’s place in a series',
    [
      ...[p(run('Tides', LARGE), CENTER), p(run('Book Two', BOLD), CENTER), p('Ann Lee', CENTER)],
      ...['Oslo, May 1940', 'Bern, winter', 'At sea'].flatMap((place, at) => [
        ...[p(PAGE_BREAK + run(`Chapter ${at + 1}`, LARGE)), p(place), p(LONG), p(LONG)],
      ]),
    ],
    ['Tides', 'Chapter 1', 'Chapter 2', 'Chapter 3'],
  ],
  [
    'bare numbers and, in another look, the title of a closing page',
    [...['1', '2', '3'].map((number) => run(number, LARGE)), run('ACKNOWLEDGEMENTS', BOLD)].flatMap((head) => [
      p(PAGE_BREAK + head),
      STORY,
      STORY,
    ]),
    ['1', '2', '3', 'ACKNOWLEDGEMENTS'],
  ],
  [
    'marked headings, a worksheet on a page of its own, and the titles of a file that was joined on',
    [
      ...['Salt', 'Ash', 'Rain', 'Mud'].flatMap((title) => [p(title, '<w:outlineLvl w:val="0"/>'), STORY, STORY]),
      ...['Ebb', 'Flood'].flatMap((title) => [p(PAGE_BREAK + run(title, LARGE)), STORY, STORY]),
    ].toSpliced(3, 0, p(PAGE_BREAK + run('My Week', LARGE)), STORY),
    ['Salt', 'My Week', 'Ash', 'Rain', 'Mud', 'Ebb', 'Flood'],
  ],
  [
    'headings that stand in a table, and no signs that look like titles',
    ['Salt', 'Ash', 'Rain'].flatMap((title) => [
      `<w:tbl><w:tr><w:tc>${p(title, '<w:outlineLvl w:val="0"/>')}</w:tc></w:tr></w:tbl>`,
      STORY,
      p(run('Keep Out', LARGE)),
      STORY,
    ]),
    ['Salt', 'Ash', 'Rain'],
  ],
  [
    'titles among the page numbers of a scanned book',
    ['Salt', 'Ash', 'Rain'].flatMap((title, at) => [
      p(PAGE_BREAK + run(title, LARGE)),
      STORY,
      p(`${['She rowed', 'They went', 'Nobody came'][at]} out to the`),
      p(run(`${at + 7}`, LARGE)),
      p('bar and back.'),
    ]),
    ['Salt', 'Ash', 'Rain'],
  ],
  [
    'titles that are no more than underlined, and scenes that are set apart more',
    ['Salt', 'Who Goes There?', 'Ash'].flatMap((title) => [
      p(run(title, '<w:u w:val="single"/>')),
      STORY,
      STORY,
      p(''),
      STORY,
    ]),
    ['Salt', 'Who Goes There?', 'Ash'],
  ],
  [
    'titles that look unlike those of their sections, and letters in a look of their own',
    ['Salt', 'Rain', 'Ash'].flatMap((title) => [
      p(run(title, LARGE)),
      ...['First', 'Then'].flatMap((head) => [
        p(run(head, BOLD)),
        STORY,
        STORY,
        p(run('Dear Ann, '.repeat(20), '<w:sz w:val="18"/>')),
      ]),
    ]),
    ['Salt', 'Rain', 'Ash'],
  ],
  [
    'such titles also where only the first has a section right below',
    [
      ...[p('Ann Lee', CENTER), p('')],
      ...['Salt', 'Rain', 'Ash'].flatMap((title, at) => [
        ...[p(''), p(run(title, LARGE)), ...(at > 0 ? [p(LONG), p(LONG)] : [])],
        ...['First', 'Then'].flatMap((head) => [p(run(head, BOLD)), p(LONG), p(LONG)]),
      ]),
    ],
    ['Ann Lee', 'Salt', 'Rain', 'Ash'],
  ],
  [
    'titles after as many empty lines as fill the page',
    [1, 2].flatMap((number) => [
      ...Array(9 + number).fill(p('')),
      p(run(`${number}`, LARGE)),
      p(''),
      STORY,
      p('~'),
      STORY,
    ]),
    ['1', '2'],
  ],
])('reads %s', async (_, body, titles) => {
  // The styles and the numbering go into the archive for all rows, also for those that use
  // neither, so that rows differ in their bodies alone.
  const { chapters } = await read(body, { more: STYLES })
  // Of a part the whole text is compared, without "# " and the last newline: "# The Sea\n" becomes
  // "[The Sea]", and any words below the title would show. Of a chapter only the first line is
  // taken. Two characters are cut off whatever they are, so a chapter without a heading would show
  // up as a line that lacks its first two letters.
  expect(
    chapters.map(({ kind, text }) => (kind === 'part' ? `[${text.slice(2, -1)}]` : text.split('\n')[0]?.slice(2))),
  ).toEqual(titles)
})

test('keeps the lines of short poems apart, though the poems are equally long', async () => {
  // The poems differ in one digit, so their lines have 11, 26 and 6 characters in all four. Such
  // regular lengths must not be taken for wrapped prose.
  const poems = [1, 2, 3, 4].map((n) => [`low light ${n}`, 'over the sill, and the cat', 'asleep'])
  const body = poems.map((lines) => p(lines.map((line) => run(line)).join(BREAK)))
  expect(await texts(body)).toEqual([`${poems.map((lines) => lines.join('\\\n')).join('\n\n')}\n`])
})

// The two rows have the same bold title, the same shape of three short lines and the same pages
// after them. What the lines say has to decide between a poem and a title page.
test.each([
  ['a first poem', ['À marée basse', 'un phare', 'attend'], 'chapter'],
  ['a title page', ['Ann Lee', '14 Harbour Lane', 'Hull'], 'front'],
])('knows %s whose lines are one paragraph', async (_, opening, kind) => {
  // The lines are one paragraph with breaks in it, and the page break has a paragraph of its own,
  // so it comes after the text and ends the page.
  const page = (title: string, lines: string[]) =>
    p(run(title, BOLD)) + p(lines.map((line) => run(line)).join(BREAK)) + p(PAGE_BREAK)
  const poems = ['Flood', 'Slack', 'Spring'].map((title) => page(title, ['une barque', 'la mer', 'le sel']))
  const { chapters } = await read([page('Ebb', opening), ...poems])
  // The kind inside the arrow function is that of a chapter, and the one in the expected array
  // comes from the row. The three poems behind it have to be chapters in both rows, so a wrong
  // first page cannot change the rest unnoticed.
  expect(chapters.map(({ kind }) => kind)).toEqual([kind, ...poems.map(() => 'chapter')])
})

test('keeps paragraphs apart that were typed below lines from a PDF', async () => {
  // No line is longer than 55 characters, and only the last one ends its sentence, as where a
  // paragraph was cut at the width of a page.
  const lines = [
    'The tide came in over the flats, and nobody on the',
    'quay was there to see it turn. She went to look for the',
    'boat alone.',
  ]
  // 245 characters in one paragraph, far longer than a line above, so it cannot be one of the
  // wrapped lines.
  const typed = `She rowed. ${'The wind had dropped by then, and it was cold. '.repeat(5)}`.trim()
  const body = [...Array(8).fill(lines).flat(), ...Array(8).fill(typed)].map((line) => p(line))
  const [text = ''] = await texts(body)
  // Eight times three lines should be joined into 8 paragraphs, and the 8 typed ones stay as they
  // are, which makes 16. If the lines were not joined there would be 32, and if the typed ones
  // were joined, fewer than 16.
  expect(text.split('\n\n')).toHaveLength(16)
})

test('leaves the lines together that were paragraphs of their own in a PDF', async () => {
  const lines = [
    'The tide came in over the flats, and nobody on the quay was',
    'there to see it turn. She went to look for the boat alone, and',
    'found it.',
  ]
  const body = Array.from({ length: 4 }, () => lines.map((line) => p(line)).join(''))
  // Within a paragraph the lines are parted by a bare newline, which Markdown reads as a space. A
  // backslash before it, as in verse, would keep the break on the page.
  expect(await texts(body)).toEqual([`${Array(4).fill(lines.join('\n')).join('\n\n')}\n`])
})

// Each chapter has a habit that would mislead a judgement on the whole file: empty lines between
// all paragraphs in the first, wrapped lines in the second, and one piece of verse among long
// prose in the third.
test('judges empty lines and wrapped lines by chapter', async () => {
  const prose =
    'She rowed out past the flats, where nobody would look for her, and waited there until the tide had turned.'
  const verse = [
    'When I do count the clock that tells the time, and see',
    'the brave day sunk in hideous night, when I behold the',
  ]
  const mail = [
    'The tide came in over the flats, and nobody on the quay was',
    'there to see it turn. She went to look for the boat alone, and',
    'found it.',
  ]
  // In Ebb the empty lines should vanish, since they stand between all paragraphs. Flood has
  // twelve paragraphs broken at the width of a mail, and its breaks become bare newlines. In Slack
  // four lines of verse stand before nine paragraphs of prose, and keep their breaks with
  // backslashes.
  const [ebb, flood, slack] = await texts([
    ...[heading('Ebb'), p(prose), p(''), p(prose), p(''), p(prose)],
    ...[heading('Flood'), ...Array(12).fill(p(mail.map((line) => run(line)).join(BREAK)))],
    ...[heading('Slack'), p([...verse, ...verse].map((line) => run(line)).join(BREAK)), ...Array(9).fill(p(prose))],
  ])
  expect(ebb).toBe(`# Ebb\n\n${Array(3).fill(prose).join('\n\n')}\n`)
  expect(flood).toContain(mail.join('\n'))
  expect(slack).toBe(`# Slack\n\n${[[...verse, ...verse].join('\\\n'), ...Array(9).fill(prose)].join('\n\n')}\n`)
})

test('keeps the indents of verse, which are a habit in prose', async () => {
  const TAB = '<w:r><w:tab/></w:r>'
  // The ruler counts in twentieths of a point, so the 480 used below is 24 points.
  const ruled = (line: string, left: number) => p(line, `<w:ind w:left="${left}"/>`)
  // Indents come in three ways: by a tab here, by eight typed spaces in the second line, and by
  // the ruler in the paragraph after it.
  const stanza = TAB + run('Salt', ITALIC) + BREAK + run('        in the hinge') + BREAK + run('keeps')
  const verse = p(stanza) + ruled('one by one', 480) + p('its one grey thought')
  const [poem, story] = await texts([heading('Salt'), verse, heading('Ebb'), p(TAB + run(LONG)), p(stanza), p(LONG)])
  const [em, lines] = ['\u2003', '\u2003\u2003\u2003*Salt*\\\n\u2003\u2003in the hinge\\\nkeeps']
  // The tab becomes three em spaces, the eight spaces two, and the ruler's 480 two as well. The
  // last two paragraphs come out as two lines of one stanza, since in this poem a paragraph is a
  // line.
  expect(poem).toBe(`# Salt\n\n${lines}\n\n${em}${em}one by one\\\nits one grey thought\n`)
  // The tab before the long paragraph is dropped as a habit of prose, while the same stanza keeps
  // its indents in the middle of the story.
  expect(story).toBe(`# Ebb\n\n${LONG}\n\n${lines}\n\n${LONG}\n`)
})

test('takes a dialogue for no verse, though only some of its lines begin with a tab', async () => {
  const lines = ['“Is it you?”', '“It is.”', 'He came in.', '“Sit down,” she said.']
  const [text] = await texts(lines.map((line, at) => p(at % 2 ? `<w:r><w:tab/></w:r>${run(line)}` : line)))
  expect(text).toBe(`${lines.join('\n\n')}\n`)
})

test('keeps what is highlighted', async () => {
  const marked = run('CHECK ', '<w:highlight w:val="yellow"/>') + run('THIS', `<w:highlight w:val="yellow"/>${BOLD}`)
  const { chapters } = await read(p(run('It rained. ') + marked + run(' It rained on.', '<w:highlight w:val="none"/>')))
  // The two highlighted runs differ in bold, so they stay two spans with a mark each, and the
  // space between them stands outside the marks. A highlight of "none" counts as no highlight.
  expect(chapters[0]?.text).toBe('It rained. <mark>CHECK</mark> <strong><mark>THIS</mark></strong> It rained on.\n')
})

test('names a chapter so that it is a page of the book', async () => {
  const long = 'The tide came in over the flats, and nobody on the quay was there to see it'
  const { chapters } = await read([heading('Who: me?'), heading('???'), heading('__ Blank'), heading(long)])
  // Signs that a name cannot have are dropped. "???" has nothing left, so it is named by its
  // place, the second. The long title is cut after 59 characters, which is just behind "was", so
  // no word is split.
  expect(chapters.map(({ name }) => name)).toEqual(['Who me', 'Part 2', 'Blank', long.slice(0, 59)])
})

test('brings pictures at the size that Word showed, also from a last page without words', async () => {
  // The first picture stands in the middle of a sentence. A paragraph keeps its pictures apart
  // from its words, so the picture comes out before "See this." and the words close up. The
  // newlines in the alternative text become one space.
  const body = [
    p(run('See ') + drawing('Map.PNG', 2, 'A &quot;map&quot;&#10;&#10;Generated') + run('this.')),
    p(PAGE_BREAK),
    p(drawing('Map.PNG')),
  ]
  const { chapters, media } = await read(body, { media: { 'Map.PNG': pngHeader(1000) } })
  expect(chapters).toMatchObject([{ pictures: { count: 2, soft: 1 } }])
  expect(chapters[0]!.text).toBe(
    '<img src="images/a-Map.png" alt="A &quot;map&quot; Generated" data-size="small">\n\nSee this.\n\n<img src="images/a-Map.png" alt="" data-size="full">\n',
  )
  // Both drawings use one file, so it is brought once, with its ending in small letters.
  expect(media).toEqual([{ file: 'a-Map.png', data: pngHeader(1000) }])
})

test('keeps the title with the author’s address above it, and both out of the chapters', async () => {
  const address = ['Ann Lee', '12 Quay Road', 'Hull', 'HU1 2AB', '01482 555013'].map((line) => p(line))
  const chapter = (title: string) => [p(run(title, BOLD)), STORY, STORY, STORY]
  const body = [...address, p(run('Tides', BOLD)), p('by Ann Lee'), ...chapter('Chapter 1'), ...chapter('Chapter 2')]
  const { chapters } = await read(body)
  // The address, the title and the author's line make one front page, named by its first line. A
  // chapter made of any of them would lengthen this list.
  expect(chapters.map(({ kind, name }) => [kind, name])).toEqual([
    ['front', 'Ann Lee'],
    ['chapter', 'Chapter 1'],
    ['chapter', 'Chapter 2'],
  ])
})

test('keeps a map and a short note between the title page and the first chapter, and no copyright page', async () => {
  // Each inner array is a page, and the flatMap at the end puts a page break after it. The
  // pictures are on pages with a caption and with none.
  const body = [
    [styled('berschrift1', 'Tides'), p('Ann Lee')],
    [p('Published by Lane Press'), p('© 2024 Ann Lee'), p(`All rights reserved. ${LONG}`)],
    [p(drawing('Map.png')), p('The bay in 1911')],
    [p(drawing('Map.png', 2, 'The harbour'))],
    [p(run('On Names', LARGE)), p(LONG)],
    ...['Chapter 1', 'Chapter 2'].map((title) => [styled('berschrift1', title), STORY, STORY]),
  ].flatMap((page) => [...page, p(PAGE_BREAK)])
  const { chapters } = await read(body, { media: { 'Map.png': pngHeader(1000) } })
  expect(chapters.filter(({ kind }) => kind !== 'front').map(({ name }) => name)).toEqual([
    'The bay in 1911',
    'The harbour',
    'On Names',
    'Chapter 1',
    'Chapter 2',
  ])
})

test('counts what it leaves out, and what is stored twice once', async () => {
  const body = p(
    `${run('Body.')}<w:r><w:footnoteReference w:id="1"/><w:commentReference w:id="1"/><w:sym w:char="F04A"/></w:r><m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>` +
      alternatives(textBox('w:drawing'), textBox('w:pict')) +
      drawing('old.emf') +
      drawing('linked'),
  )
  const { chapters, omitted } = await read(body, { media: { 'old.emf': 'x' } })
  expect(chapters[0]!.text).toBe('Body.\n')
  // They come in the order of the document. Both text boxes give no text of their own, so the
  // reader sets aside what each alternative left out and puts back the first list alone, which
  // makes one "text box". The two pictures at the end fail in different ways: .emf is not among
  // the endings that are taken, and "linked" has no file in the archive. The "x" of the equation
  // is skipped with it and does not reach the text.
  expect(omitted).toEqual(['footnote', 'comment', 'symbol', 'equation', 'text box', 'picture', 'picture'])
})

test('leaves out what Word hides, and no gap where it stood', async () => {
  const hidden = '<w:vanish/>'
  const styles =
    '<w:styles><w:style w:styleId="Note"><w:name w:val="Note"/><w:rPr><w:vanish/></w:rPr></w:style></w:styles>'
  // A setting on the run goes before that of the paragraph's style, in both directions. So "Late"
  // shows although its style Note hides words, and "Ask Tom." has no setting and stays hidden.
  const body = [
    p(run('The tide ') + run('Check the date!', hidden) + run('turned.', '<w:vanish w:val="0"/>')),
    p(run('Cut this?', BOLD + hidden)),
    p('It went out.'),
    p(run('Ask Tom. ') + run('Late', '<w:vanish w:val="0"/>'), '<w:pStyle w:val="Note"/>'),
  ]
  const { chapters, omitted } = await read(body, { more: { 'word/styles.xml': styles } })
  expect(chapters[0]!.text).toBe('The tide turned.\n\nIt went out.\n\nLate\n')
  // One for each paragraph that had hidden words, however many runs they were in.
  expect(omitted).toEqual(['hidden passage', 'hidden passage', 'hidden passage'])
})

test('finds the main part and its pictures under another name', async () => {
  const file = { main: 'document22.xml', title: ' Tom &amp; Ann ', media: { 'i.png': pngHeader(1) } }
  expect(await read(p(run('Hi.') + drawing('i.png')), file)).toMatchObject({
    title: 'Tom & Ann',
    media: [{ file: 'a-i.png' }],
  })
})

test('keeps the picture above each heading with its chapter, and one that ends a chapter there', async () => {
  // The order function places heading and picture within a chapter. Two chapters follow each
  // other, so that a picture also stands between them.
  const lines = async (order: (head: string, picture: string) => string[]) => {
    const body = [1, 2].flatMap((number) => order(heading(`Chapter ${number}`), p(drawing('i.png'))))
    const chapters = await texts(body, { media: { 'i.png': pngHeader(1) } })
    // The tag is replaced by a word, so that what is compared is the place of the picture among
    // the blocks and not its size or file name.
    return chapters.map((text) =>
      text
        .replace(/<img.*>/, 'picture')
        .trim()
        .split('\n\n'),
    )
  }
  const story = 'The tide came in over the flats.'
  expect(await lines((head, picture) => [picture, head, STORY])).toEqual([
    ['picture', '# Chapter 1', story],
    ['picture', '# Chapter 2', story],
  ])
  // Between the chapters both orders look the same: story, picture, heading. What tells them apart
  // is the rest of the file, here a first heading without a picture above it and a picture at the
  // very end.
  expect(await lines((head, picture) => [head, STORY, picture])).toEqual([
    ['# Chapter 1', story, 'picture'],
    ['# Chapter 2', story, 'picture'],
  ])
})

test('reads the one line under a picture as text', async () => {
  const page = (line: string) => p(drawing('i.png')) + p(line) + p(PAGE_BREAK)
  const { chapters } = await read(page('The moon was in it!') + page('Splash!'), { media: { 'i.png': pngHeader(1) } })
  // The block after the picture, which would begin with "# " if the line had been taken for a
  // title.
  expect(chapters.map(({ text }) => text.split('\n\n')[1])).toEqual(['The moon was in it!\n', 'Splash!\n'])
})

test('takes a subtitle whose style is based on the title’s for no chapter', async () => {
  const styles = `<w:styles><w:style w:styleId="T"><w:name w:val="Title"/></w:style>
    <w:style w:styleId="S"><w:name w:val="Subtitle"/><w:basedOn w:val="T"/></w:style>
    <w:style w:styleId="H"><w:name w:val="heading 1"/></w:style></w:styles>`
  const chapters = ['One', 'Two'].flatMap((title) => [styled('H', title), STORY])
  const file = [styled('T', 'Salt'), styled('S', 'How a Town Ate'), p('by Ann Lee'), ...chapters]
  const draft = await read(file, { more: { 'word/styles.xml': styles } })
  // The subtitle's style inherits from the title's, but it must not count as a second title. It
  // and the author's line stay with "Salt".
  expect(draft.chapters.map(({ name }) => name)).toEqual(['Salt', 'One', 'Two'])
})

test('reads a file whose program has other names for the namespaces', async () => {
  const body = p(run('Hi', ITALIC), '<w:pStyle w:val="berschrift1"/>') + p('There.')
  // The body argument is empty, since the document part given below is the one to be read. The
  // prefix is changed in tags and attributes alike, as both carry it.
  const file = await docx('', {
    more: {
      'word/document.xml': `<ns0:document xmlns:ns0="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><ns0:body>${body.replaceAll('w:', 'ns0:')}</ns0:body></ns0:document>`,
    },
  })
  expect((await readDocx(file)).chapters.map(({ text }) => text)).toEqual(['# Hi\n\nThere.\n'])
})

test('refuses what is no archive, or no document', async () => {
  await expect(readDocx(Buffer.from('text'))).rejects.toThrow('This Word file could not be opened.')
  await expect(readDocx(Buffer.from('d0cf11e0a1b11ae1', 'hex'))).rejects.toThrow('If it asks for a password')
  // A sound archive without a Word document in it, so it gets past the check for an archive and
  // has to fail at the next one.
  const archive = await createZip([{ name: 'a.txt', data: Buffer.from('a') }])
  await expect(readDocx(archive)).rejects.toThrow('This file does not look like a Word document (.docx).')
})

test('counts the tables and numbered steps that come in as something else', async () => {
  const table = `<w:tbl><w:tr><w:tc>${p('Flour')}</w:tc></w:tr></w:tbl>`
  // "Bake." names its list before its style, and the list must hold when the style is read after
  // it. The third step is empty and counts for nothing, and the list number 0 makes "Eat." a plain
  // paragraph, so two numbered steps remain.
  const steps = [
    styled('L', 'Sift.'),
    p('Bake.', `${list(5)}<w:pStyle w:val="T"/>`),
    styled('L', ''),
    p('Eat.', list(0)),
  ]
  const { chapters, changed } = await read([heading('Bread'), table, ...steps], { more: LIST_STYLE })
  expect(chapters.map(({ text }) => text)).toEqual(['# Bread\n\nFlour\n\n- Sift.\n- Bake.\n\nEat.\n'])
  expect(changed).toEqual(['table', 'numbered step', 'numbered step'])
})

test('counts the pictures that Word crops or turns on its page, and whose files are as they were', async () => {
  // The first is cropped by 12000 and the second turned by 5400000, both above the least that
  // counts, 1000. The third has 8 and 3, which are below it, and a full turn, which leaves a
  // remainder of 0. So two of the three are counted.
  const pictures = [
    '<a:srcRect r="12000"/>',
    '<a:xfrm rot="5400000"/>',
    '<a:srcRect l="-8" r="3"/><a:xfrm rot="21600000"/>',
  ].map((shown) => p(drawing('i.png').replace('</w:drawing>', `${shown}</w:drawing>`)))
  const { changed } = await read([heading('Ebb'), ...pictures], { media: { 'i.png': pngHeader(1200) } })
  expect(changed).toEqual(Array(2).fill('cropped or rotated picture'))
})

test('says of a file with too many pictures that it is too large, and what helps', async () => {
  const file = await docx(p('Hi.'))
  // The record that ends a ZIP archive has 22 bytes if no comment follows, and the offset of the
  // central directory stands 16 bytes into it, so 6 before the end.
  const directory = file.readUInt32LE(file.length - 6)
  // Byte 24 of a directory entry holds the unpacked size. The file stays tiny and merely claims
  // 201 MB, so the refusal has to come from the stated size.
  file.writeUInt32LE(201 * 1024 ** 2, directory + 24)
  await expect(readDocx(file)).rejects.toThrow(/more than 200 MB.*Compress Pictures/)
})

// A reader that is quadratic in any of these takes hours.
test.each(['<w:p><w:r>', '<w:p ', '<w:r a="', '<!--', '<mc:AlternateContent><mc:Choice>', '<w:drawing>'])(
  'keeps the words before 300,000 unclosed %s',
  async (tag) => {
    // Unclosed tags must neither swallow the paragraph before them nor add a chapter. For the
    // nested alternatives, read and readAlternatives call each other, and the limit on nesting
    // keeps the stack from growing with the number of tags.
    expect(await texts(p('Kept.') + tag.repeat(300_000))).toEqual(['Kept.\n'])
  },
)

test.each([
  [[p('Contents')], '# Contents\n\n{{contents}}\n'],
  [[], '{{contents}}\n'],
])('Word’s table of contents becomes the book’s own, without Word’s page numbers (%#)', async (head, text) => {
  // The style marks these as entries of Word's contents, and the numbers in them are Word's pages.
  // All of them give way to one placeholder.
  const entries = ['Ebb 3', 'Flood 12'].map((entry) => p(entry, '<w:pStyle w:val="Verzeichnis1"/>'))
  const { chapters } = await read([...head, ...entries, heading('Ebb'), heading('Flood')])
  // The page is named "Contents" even in the row that has no such line. The headings Ebb and Flood
  // still make chapters, though the entries have the same words.
  expect(chapters).toMatchObject([{ name: 'Contents', text }, { name: 'Ebb' }, { name: 'Flood' }])
})
