/*
 * Checks the clean-up rules, the cutting of pages and the findings on a draft file, first with
 * tables of short texts and then with random pages. A row of a rule table runs its rule alone
 * through both `applyCleanup` and `scanCleanup`, which must agree on whether there is anything to
 * change. Later tests chain the rules in the table's order, or cut a page with `splitChapters`,
 * and compare whole results. The property test draws its pages from the generators built just
 * above it and compares words and comments before and after. The last test feeds very long repeats
 * to the same functions, to bring out any work that grows faster than the text.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../test/support/propertyRun'
import { BOOK_FORMATS } from '../book/formats'
import { checkDraftFile } from './checks'
import { applyCleanup, scanCleanup, splitChapters } from './cleanup'
import { CLEANUP_RULES, type CleanupRuleId } from './cleanupRules'
import { splitBook } from './splitBook'

/**
 * The order has no effect on a run, since `applyCleanup` walks the table itself and only asks
 * whether an id is included. `split` is among them, but is passed over there.
 */
const ALL = CLEANUP_RULES.map(({ id }) => id)
/**
 * Fifty-nine characters with no stop at the end, so a line break after it can be read as a wrap.
 * Rows add the punctuation they need.
 */
const LINE = 'The tide came in over the flats and nobody was there to see'
/** In lines of uneven length, of which one ends above a name. */
const SCANNED = `${LINE}
that it had turned so soon, and nobody on the quay
was there to tell them of it before they were all of them
${`gone with the boat of the old man from the other side, and
with his dog, as far as the lights of the harbour and
`.repeat(3)}the
Ebb, where they were seen once more by the man who had the
lighthouse.`
/**
 * Starts with a small letter and ends without a stop, so a page number between two of these
 * interrupts one paragraph, and taking it out must join the halves with a space.
 */
const PAGE = `and ${LINE}\n`.repeat(9)
/**
 * This marker says THE and the next one THIS, so rows that use both cover both wordings.
 */
const START = '*** START OF THE PROJECT GUTENBERG EBOOK X ***'
const END = '*** END OF THIS PROJECT GUTENBERG EBOOK X ***'
/**
 * Two finished paragraphs with a blank line after each. What follows starts a block of its own, in
 * a text that has already shown how it sets paragraphs apart.
 */
const OPENING = 'It began.\n\nIt went on.\n\n'

/** Without the third, the text stays as it is. */
type Case = [CleanupRuleId, string, string?]

// Many rows are near misses that a rule must leave alone. Under `# Title` the row of marks stays,
// because "She left." ends a sentence before the search reaches it; under "The Storm" it goes,
// together with the blank line after it, so that one blank line is left. In `sceneBreaks`, the
// `###` right under "d" gains a blank line above its `---`, or "d" would turn into a heading.
test.each<Case>([
  ['gutenberg', `Header\n${START}\n\nText.\n\n${END}\nLicence`, 'Text.\n'],
  ['gutenberg', `Text.\n${END}\n${START}\nMore`, 'Text.\nMore\n'],
  ['gutenberg', `Header\n${START}\nOne.\n${END}\nLicence\n${START}\nTwo.\n${END}\nLicence`, 'One.\nTwo.\n'],
  ['credits', '*Provided by www.books.org*\nText.\n\nhttps://books.org/1\n', 'Text.\n'],
  ['credits', '“I downloaded it from books.org,” she said.'],
  ['credits', 'The press produced many books that year.\nMany books were provided for us.'],
  ['credits', 'Transcribed letters came from hullhistory.org.\n\nWrite to me at\n\nwww.tides.net'],
  ['credits', 'The End\n\nAnn Lee lives in Hull.\n\nhttps://annleebooks.com'],
  ['credits', 'Resources\n\nwww.tides.net\n\nwww.saltroad.org'],
  ['credits', 'The End\n\nwww.books.org', 'The End\n'],
  ['credits', 'Text.\nDownloaded from many books\nMany Books provided this text', 'Text.\n'],
  [
    'pageNumbers',
    `${OPENING}It ran\n\n- 12 -\n\nTHE TIDE 13\n\non and fur-\nxiv\nther.\n\n[15]\n\nNew.\n`,
    `${OPENING}It ran on and further.\n\nNew.\n`,
  ],
  [
    'pageNumbers',
    `${OPENING}It ran\n\n11\n\non.\n\n12\n\nChapter Two\n\nText.`,
    `${OPENING}It ran on.\n\nChapter Two\n\nText.`,
  ],
  [
    'pageNumbers',
    `${OPENING}It ran\n\n12\n\nThe Tide\n\non and\n\n13\n\nThe Tide\n\non.`,
    `${OPENING}It ran on and on.`,
  ],
  [
    'pageNumbers',
    `${OPENING.repeat(3)}It ran\n\n\n11\n\non.\n\n\n12\n\nOn.\n\n\n13\n\n\n\nLater.`,
    `${OPENING.repeat(3)}It ran on.\n\nOn.\n\n\nLater.`,
  ],
  ['pageNumbers', `${PAGE}\n12\n\n${PAGE}\n13\n\nAnn ${LINE}.`, `${PAGE.trimEnd()} ${PAGE.trimEnd()} Ann ${LINE}.`],
  ['pageNumbers', `12\n\n${OPENING}CHAPTER 2\n\nLONDON, 1943\n\nYours,\n\nVic\n\nill\n\nPART 3\n\n4 Small Things`],
  ['pageNumbers', 'I\n\nOne.\n\nII\n\nTwo.\n\nIII\n\nThree.\n\nIV\n\nFour.'],
  ['pageNumbers', `${OPENING}* * *\n\nLONDON, 1943\n\nLater.\n\n1984\n\nLater still.`],
  ['brokenLines', `${'潮'.repeat(50)}。\n${'水'.repeat(50)}」\n完。`],
  ['brokenLines', `${LINE} a mis-\ntake ${LINE}\nend.\n`, `${LINE} a mistake ${LINE} end.\n`],
  [
    'brokenLines',
    `${`and ${LINE}\n`.repeat(9)}and ${LINE}\n1902. He had gone.`,
    `${`and ${LINE} `.repeat(9)}and ${LINE} 1902. He had gone.`,
  ],
  [
    'brokenLines',
    `${`and ${LINE}\n`.repeat(60)}and ${LINE} red-\nnosed.`,
    `${`and ${LINE} `.repeat(60)}and ${LINE} red-nosed.`,
  ],
  ['brokenLines', `# Ebb\n${LINE}\nas it ended.\n\n${LINE}\nagain.`, `# Ebb\n${LINE} as it ended.\n\n${LINE} again.`],
  ['brokenLines', `${LINE}\\\n${LINE}  \n${LINE}\nend.`, `${LINE}\\\n${LINE}  \n${LINE} end.`],
  [
    'brokenLines',
    `${'Short.\n\n'.repeat(8)}${LINE}.\n${LINE}\nas it ended.`,
    `${'Short.\n\n'.repeat(8)}${LINE}. ${LINE} as it ended.`,
  ],
  ['brokenLines', 'A short verse\nand another\nand a third'],
  ['brokenLines', 'A short verse\n    and another\nand a third'],
  ['brokenLines', `    ${LINE}\nhim.\n    No.\n    ${LINE}\nher.`, `${LINE} him.\n\nNo.\n\n${LINE} her.`],
  [
    'brokenLines',
    `    ${LINE}\nhim.\n    No.\n* * *\n    ${LINE}\nher.`,
    `${LINE} him.\n\nNo.\n\n* * *\n\n${LINE} her.`,
  ],
  ['brokenLines', `${LINE}\nhim.\n ${LINE}\nher.\n ${LINE}\nit.`, `${LINE} him.\n\n${LINE} her.\n\n${LINE} it.`],
  ['brokenLines', SCANNED, SCANNED.replaceAll('\n', ' ')],
  ['blankLines', 'a\n\nb\n\nc\n\nd'],
  ['indents', '\tOne.\n\n    Two.\n\n\tThree.\n\n    - item', 'One.\n\nTwo.\n\nThree.\n\n    - item'],
  ['indents', '\tOne.\n\n\tTwo.'],
  [
    'sceneBreaks',
    'a\n\n* * *\n\nb\n\n~~~\n\nc\n\n~~~\n\nd\n###\n\ne',
    'a\n\n---\n\nb\n\n---\n\nc\n\n---\n\nd\n\n---\n\ne',
  ],
  ['sceneBreaks', '#\n\na\n\n#\n\nb\n\n\\* \\* \\*\n\nc', '#\n\na\n\n---\n\nb\n\n---\n\nc'],
  ['pageNumbers', `${OPENING}It ran\n\n\\- 12 -\n\non.`, `${OPENING}It ran on.`],
  ['underscores', 'The \\_Tern\\_ sank, \\_ and_', 'The *Tern* sank, \\_ and_'],
  ['sceneBreaks', 'a\n\n-oOo-\n\nooo\n\nb', 'a\n\n---\n\nooo\n\nb'],
  ['sceneBreaks', 'a\n* * *\nb\n\n________\n\nc'],
  ['sceneBreaks', 'a.\n\nXXX\n\nb.\n\nXXX\n\nc', 'a.\n\n---\n\nb.\n\n---\n\nc'],
  ['sceneBreaks', 'The Gate\n--------\n\nShe left.\n-----\n\nOn.', 'The Gate\n--------\n\nShe left.\n\n---\n\nOn.'],
  ['ornaments', 'Chapter 1\n=========\n\nText.\n\nPart of the Way\n---------------\n\nText.'],
  ['ornaments', 'Chapter 1\n=========\n\n* * *\n\nText.', 'Chapter 1\n=========\n\nText.'],
  ['ornaments', 'Chapter 1\n\nThe Storm\n\n―――― ◇ ――――\n\nText.', 'Chapter 1\n\nThe Storm\n\nText.'],
  ['ornaments', '# Title\n\nShe left.\n\n* * *\n\nLater.'],
  ['ornaments', 'Part of him wanted to stay.\n\n* * *\n\nLater.'],
  [
    'titles',
    '<!-- a\n\nb -->\n:c: **CHAPTER 1.** <!-- c -->\n\nText.',
    '<!-- a\n\nb -->\n# CHAPTER 1.\n<!-- c -->\n\nText.',
  ],
  ['titles', 'Chapter 1\n=========\n\nText.'],
  ['titles', '---\ntitle: Tides\n---\n\nChapter 1\n\nText.', '---\ntitle: Tides\n---\n\n# Chapter 1\n\nText.'],
  ['quotes', '---\ntitle: "Tides: one"\n---\n\n"Yes."', '---\ntitle: "Tides: one"\n---\n\n“Yes.”'],
  ...[
    'Part of him wanted to stay.',
    'Book two rooms, she said.',
    '"Where are you?"',
    '![Map](map.png)',
    'A line that wraps\nhere.',
  ].map((text): Case => ['titles', text]),
  ['quotes', `"It's '99," she said, 'so.' 'Tis-"x"`, '“It’s ’99,” she said, ‘so.’ ’Tis-”x”'],
  [
    'quotes',
    `*"Where?"* "<em>Here</em>," "'No,'" "Wait—" {{author}}'s`,
    '*“Where?”* “<em>Here</em>,” “‘No,’” “Wait—” {{author}}’s',
  ],
  ['quotes', '<img alt="a"> `"b"` [c](d.png "e")\n| "f" |\n[g]: h "i"\n```\n"j"\n```'],
  ['dashes', 'a -- b---c\n-- d\n:r: -- Ann', 'a—b—c\n—d\n:r: —Ann'],
  ['dashes', '![m](Map---North.png) http://a--b.org\n\n---\n\n--- | ---\n<!-- NOTE: a -- b\nc --> d'],
  ['underscores', 'late—_very_—late', 'late—*very*—late'],
  ['underscores', '_one_, (_two words_) snake_case_name [a](_b_)', '*one*, (*two words*) snake_case_name [a](_b_)'],
])('%s in Markdown: %j', (rule, text, cleaned = text) => {
  expect(applyCleanup(text, 'markdown', [rule]).text).toBe(cleaned)
  // A scan has a key only for a rule with a count above zero, so a rule that counts something yet
  // leaves the text as it was fails here too.
  expect(rule in scanCleanup(text, 'markdown')).toBe(cleaned !== text)
})

// In `blankLines`, a single blank line between paragraphs goes and a double one shrinks to one,
// except under the heading, where none is left. `indents` does nothing in this format, where a tab
// marks a paragraph, and a break already written as `:c: * * *` is not counted.
test.each<Case>([
  ['blankLines', '# T\n\n\na\n\nb\n\n\nc\n\nd\n\n', '# T\na\nb\n\nc\nd\n'],
  ['reindent', 'a\n\tb\n:c: c\n:epigraph: d\n: e\n<!-- f\ng -->', '\ta\n\tb\n:c: c\n:epigraph: d\n: e\n<!-- f\ng -->'],
  ['indents', '\ta\n\tb\n\tc'],
  ['sceneBreaks', 'a\n~ ~ ~\nb', 'a\n:c: * * *\nb'],
  ['sceneBreaks', `a\n${'       *'.repeat(5)}\nb`, 'a\n:c: * * *\nb'],
  ['sceneBreaks', 'a\n:c: * * *\nb'],
])('%s in the classic format: %j', (rule, text, cleaned = text) => {
  expect(applyCleanup(text, 'classic', [rule]).text).toBe(cleaned)
  expect(rule in scanCleanup(text, 'classic')).toBe(cleaned !== text)
})

test('a scan sees the unchanged text, applying chains the rules, and front matter is spared those for chapters', () => {
  const text = `The End\n\n"Yes," he said\n\n7\n\nand left.\n\nChapter 2\n\nText.\n${END}\n"Licence"`
  // Four quotes are counted because the scan still sees "Licence" below the end marker. In the
  // chained run `gutenberg` has removed that line first, which leaves the two of "Yes,".
  expect(scanCleanup(text, 'markdown')).toEqual({
    gutenberg: { count: 1, samples: [END] },
    pageNumbers: { count: 1, samples: ['…"Yes," he said [7] and left.…'] },
    titles: { count: 1, samples: ['The End'] },
    quotes: { count: 4, samples: ['"Yes," he said'] },
    split: { count: 1, samples: ['Chapter 2'] },
  })
  expect(applyCleanup(text, 'markdown', ALL).counts).toEqual({ gutenberg: 1, pageNumbers: 1, titles: 1, quotes: 2 })
  // The keys come in the order in which the rules run, so this also pins that order for the three.
  expect(Object.keys(scanCleanup(text, 'markdown', false))).toEqual(['gutenberg', 'pageNumbers', 'quotes'])
})

// The titles 7, 8 and 9 are cut only because three of them count up; with two, they would stay in
// the text. Their numbers are dropped from the headings.
test('a page is cut at labels, headings and titles that count up, but not inside a comment', () => {
  const text =
    'Top.\n\n**Chapter 2**\n\n<!--\n\n# No\n\n-->\n\n\n7. Gate\n\na.\n\n\n8. Door\n\nb.\n\n\n9 Wall\n\nc.\n\n# Last\n\n'
  // However many blank lines stood before the next start, a piece ends in a single line break.
  expect(splitChapters(text).map((piece) => piece.text)).toEqual([
    'Top.\n',
    '# Chapter 2\n\n<!--\n\n# No\n\n-->\n',
    '# Gate\n\na.\n',
    '# Door\n\nb.\n',
    '# Wall\n\nc.\n',
    '# Last\n',
  ])
})

test('a page that is cut out has the addresses of its links, and no words that stand below them', () => {
  const addresses = '[quay]: quay.png\n  "The quay"\n[a]:\n  b.png'
  // The title of one address and the target of the other stand on a line of their own, and must
  // travel with their labels. The question after the blank line looks like such a title, but
  // belongs to the second page alone. That page already has the addresses and must not get them
  // twice.
  const pieces = splitChapters(`![Quay] [A]\n\n# Ebb\n\nText.\n\n${addresses}\n\n"Where are you?"\n`)
  expect(pieces.map((piece) => piece.text)).toEqual([
    `![Quay] [A]\n\n${addresses}\n`,
    `# Ebb\n\nText.\n\n${addresses}\n\n"Where are you?"\n`,
  ])
})

// `chapterStarts` drops blocks that hold nothing but comments and then passes over the first block
// left, so `# Ebb` under the note is the page's own title and no cut.
test.each(['---\ntitle: Ebb\n---', '<!-- A note -->'])('a page is not cut between %j and its title', (top) => {
  expect(splitChapters(`${top}\n\n# Ebb\n\nText.\n`)).toHaveLength(1)
})

// "Low Water" counts as a title because the short line under it is a whole sentence with a blank
// line after it, while "The Sea" runs on in small letters. Three indented lines of five just reach
// the threshold, as 5 × 3 equals 3 × 5. The heading inside the comment is not counted.
test.each([
  ['<!-- only\nthis -->\n', [{ issue: 'empty' }]],
  ['# Title\n\nText.', []],
  ['Low Water\nThe tide went out.\n\nText.', [{ issue: 'title_unmarked', line: 'Low Water' }]],
  ['The Sea\nwas far away\nand calm.', [{ issue: 'no_title' }]],
  ['CHAPTER 1\n\nText.', [{ issue: 'title_unmarked', line: 'CHAPTER 1' }]],
  ['\ta.\n\tb.\n\tc.\nd.\ne.', [{ issue: 'no_title' }, { issue: 'indented', count: 3 }]],
  ['# One\n\n:c: # Two\n<!--\n# No\n-->', [{ issue: 'many_titles', count: 2 }]],
])('the findings of %j', (text, findings) => {
  expect(checkDraftFile('a.md', text)).toEqual(findings.map((finding) => ({ file: 'a.md', ...finding })))
})

/**
 * Holds words that tempt the rules: "Part", "Chapter" and "book" can open a title, and "Vic",
 * "ill" and "mix" consist of roman numerals.
 */
const word = fc.constantFrom(
  ...'the tide Part of book Chapter Vic ill mix море é 1943 LONDON produced "she" it\'s _so_ *very* a--b well-worn'.split(
    ' ',
  ),
)
/**
 * The closing "went" keeps a line from being just `1943` or `ill`, which a rule could take for a
 * page number, and the test for a lost word.
 */
const sentence = fc.array(word, { minLength: 1, maxLength: 16 }).map((words) => `${words.join(' ')} went`)
const comment = fc.constantFrom('<!-- "a" -- _b_ -->', '<!-- NOTE: one\n\n12\n\n* * *\nChapter 9\n\n\t"two" -->')
/**
 * Of nine lines, about six are prose, one carries a comment and two are marks, labels or the page
 * number.
 */
const line = fc.oneof(
  { weight: 6, arbitrary: fc.tuple(fc.constantFrom('', '\t'), sentence, fc.constantFrom('', '.', '\\', '?"')) },
  { weight: 1, arbitrary: fc.tuple(fc.oneof(sentence, fc.constantFrom('', 'CHAPTER 2 ')), comment) },
  { weight: 2, arbitrary: fc.tuple(fc.constantFrom('* * *', '---', '- 77 -', '# Title', 'CHAPTER 2', '====')) },
)
/**
 * `flat(2)` undoes both levels of tuples, the parts of a line and the pair of line and gap, before
 * all is joined.
 */
const page = fc
  .array(fc.tuple(line, fc.constantFrom('\n', '\n\n', '\n\n\n')), { maxLength: 25 })
  .map((lines) => lines.flat(2).join(''))

test('no rule or cut loses or reorders a word of prose, or changes a comment', { timeout: PROPERTY_TIMEOUT }, () => {
  const COMMENT = /<!--.*?-->/gs
  // Compares only letters and digits, in order, so changed quotes, dashes and joined lines pass.
  // `:c:` is taken out because a classic scene break adds it, and its "c" would count as a new
  // word.
  const kept = (text: string) => ({
    comments: text.match(COMMENT),
    // 77 is the page number.
    words: text
      .replace(COMMENT, ' ')
      .replace(/77|:c:/g, '')
      .match(/[\p{L}\p{N}]+/gu),
  })
  fc.assert(
    fc.property(page, fc.constantFrom(...BOOK_FORMATS), fc.subarray(ALL), (text, format, rules) => {
      const cleaned = applyCleanup(text, format, rules).text
      expect(kept(cleaned)).toEqual(kept(text))
      // Cutting drops the number of a numbered title, but that pattern takes at most three digits,
      // so `1943` at the start of a line is never lost this way.
      expect(
        kept(
          splitChapters(cleaned, format)
            .map((piece) => piece.text)
            .join(''),
        ),
      ).toEqual(kept(text))
      const { front, pages } = splitBook(cleaned)
      if (pages.length > 0) expect(kept(front + pages.map((page) => page.text).join(''))).toEqual(kept(text))
    }),
    PROPERTY_RUN,
  )
})

// Anything quadratic takes minutes on these.
test.each([
  ' ',
  '*',
  '_ ',
  '<',
  '<!--',
  '](',
  '`a',
  "'a ",
  '-- ',
  '.',
  '\n',
  '~~~\na\n',
  `${LINE}\n`,
  `${LINE}\n\n7\n\n`,
  'Prologue\n\na.\n\n',
])('a text of 50,000 times %j is no trouble', (piece) => {
  // Nothing here measures time; a slow function shows by running into the test runner's limit. The
  // opening quote and dashes give the typography rules work ahead of the repeats.
  const text = `Contents\n\n"a--${piece.repeat(50_000)}z`
  // The last letter must still be there, at the very end, so no rule may give up on the text or
  // cut off its tail.
  expect(applyCleanup(text, 'markdown', ALL).text).toMatch(/z\n?$/)
  expect(splitBook(text).pages).toEqual([])
})
