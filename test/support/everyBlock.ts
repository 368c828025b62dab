// A book with every kind of page and of block. All but the contents fit on one printed page of the smaller sizes.

import { NEW_BOOK_FOLDERS } from '../../src/shared/book/folders'
import type { BookFormat } from '../../src/shared/book/formats'
import { greyPng } from './printedBook'
import type { FileTree } from './tempFolder'

/** A page's blocks by name. Each "@" becomes a word that names its block, as "verse37", and "@9" nine of them. */
type Pages = Record<string, Record<string, string>>

/**
 * One address without a space, with nine numbered words between its slashes and signs, so a test
 * can tell where a line broke.
 */
const ADDRESS = 'https://www.example.org/@/@/@/@?@=@&@=@#@'
const DASHES = '@—@ @—@ @—@—@ @@—@ @—@ @@—@ @—@ @—@ @—@ @—@'
/**
 * French sets a space inside its quotation marks and before the larger signs, and a line should
 * not begin with such a sign.
 */
const FRENCH = '« @ ! @ ? @ » @ ; @ : « @ » @ ! @ ? @ ! @ @ ! @ @ ? @ @ ! @'
/**
 * ⅔ and ⅞ stand alone, while 1⅓ and 2⅛ follow a whole number directly.
 */
const FRACTIONS = '1⅓ @, ⅔ @, 2⅛ @ ⅞ @'
/**
 * The long word comes once after a single word and once after six more, so it meets the end of a
 * line from different places.
 */
const LONG_WORDS = '@ Donaudampfschifffahrtsgesellschaftskapitän @ @5 Donaudampfschifffahrtsgesellschaftskapitän @9'
/**
 * These run from right to left and hold no "@", so they carry no number. The pages mix them with
 * numbered Latin words.
 */
const HEBREW_WORDS = 'הים היה שקט מאוד באותו הערב'
const WRITE_LINE = '_'.repeat(47)
/**
 * The cell with eleven words is there to be much longer than its neighbour, and bold stands both
 * in the head and in the body.
 */
const TABLE = '| @ | **@** |\n|---|---|\n| **@** | @ @ |\n| @11 | @ |'
const CAPTIONED = '<!-- ILLUS: wide.png | @ @ // @ | w=40 -->'
const FRAMED = '<!-- ILLUS: wide.png | @ | w=40 | frame=matted | shadow -->'

const centred = (text: string) => `<p style="text-align: center">${text}</p>`
const centredRole = (role: string, text: string) => `<p style="text-align: center" data-role="${role}">${text}</p>`
/**
 * The span is empty because its words come from the book's details. It therefore adds nothing to
 * the count of numbered words.
 */
const field = (name: string) => `<span data-field="${name}"></span>`
/**
 * `gaps(2)` gives two empty paragraphs with a blank line between them, so each stays a block of
 * its own.
 */
const gaps = (count: number) => Array(count).fill('<p></p>').join('\n\n')
const picture = (size: string) => `<img src="images/wide.png" data-size="${size}">`

/**
 * The order here is the order of the book, of its pages and of the blocks on them. The names of
 * pages are repeated in `FRONT` and in the lists of `everyBlock`, so a page must be renamed in all
 * of them. Block names may recur on other pages, since the count runs on, but must consist of
 * lowercase letters for `ownWord` to be found.
 */
const MARKDOWN: Pages = {
  Title: {
    title: `${gaps(3)}\n\n${centred(`<strong>${field('title')}</strong>`)}`,
    subtitle: `${centredRole('subtitle', `<em>${field('subtitle')}</em>`)}\n\n${gaps(2)}`,
    author: `${centredRole('author', field('author'))}\n\n${gaps(4)}`,
    imprint: `${centred(field('publisherMark'))}\n\n${centred(`${field('publisher')} @`)}`,
  },
  Copyright: {
    name: '**{{title}}**\n\n*{{subtitle}}*\n\n<p></p>',
    rights: '{{copyright}}\n\n<p></p>\n\n{{rights}}\n\n<p></p>',
    notice: '@11\n\n<p></p>',
    indented: '<p style="margin-left: 1in">@11</p>',
    isbn: `ISBN {{isbn}} @\n\n@ {{year}}\n\n${gaps(2)}`,
  },
  Dedication: { dedication: centredRole('dedication', '<em>@ @</em>') },
  Epigraph: {
    epigraph: centredRole('epigraph', '<em>@11</em>'),
    source: '<p style="text-align: right" data-role="attribution">— @ @, <em>@</em></p>',
  },
  Contents: { contents: `${centredRole('contents_heading', '<strong>@</strong>')}\n\n<p></p>\n\n{{contents}}` },
  Part: { part: '# @', words: '@ @' },
  Opening: {
    title: '# @ @',
    subtitle: '<p data-role="chapter_subtitle">@ @</p>',
    opening: '@30',
    second: '@11',
    third: '@',
  },
  Headings: {
    title: '# @',
    opening: '@ @',
    section: '## @ @',
    two: '@11',
    sub: '### @',
    three: '@11',
    minor: '#### @',
    four: '@',
  },
  Breaks: { title: '# @', one: '@11', rule: '---', two: '@11', centred: centred('@ @'), three: '@', four: '@' },
  Gaps: { title: '# @', one: '@11', gap: gaps(1), two: '@11', wide: gaps(2), three: '@', broken: '@<br>', four: '@' },
  Notes: {
    section: '## @',
    note: '<!-- NOTE: x -->',
    one: '@11',
    two: '@11',
    remark: '<!-- x -->',
    three: '@11',
    marks: '@[^1] @, @[^2]. @<sup>@</sup> @ <!-- x --> @11',
  },
  Typed: {
    title: '# @',
    columns: '<p>@\t@\t@</p>\n\n<p>@@\t@\t@</p>',
    sentences: '@5.  @5.  @5.  @5.  @9',
    fractions: FRACTIONS,
  },
  Lines: { title: '# @', dashes: DASHES, french: FRENCH, address: `@ @ ${ADDRESS} @5` },
  Lists: { title: '# @', one: '@ @', bullets: '- @11\n- @\n  - @11', two: '@', checks: '- ☐ @11\n- ☐ @' },
  Numbers: { title: '# @', numbers: '1. @11\n2. @', one: '@', entry: '<p data-entry>@11</p>', two: '@' },
  Quotes: {
    title: '# @',
    one: '@',
    quote: '> @11\n>\n> @11',
    two: '@',
    epigraph: '<p data-role="epigraph">@5</p>',
    note: '<!-- NOTE: x -->',
    three: '@11',
  },
  Verse: {
    title: '# @3',
    opening: '@11',
    verse: '@ @ @  \n@ @ @ @  \n@ @ @',
    stanza: '@ @  \n@ @',
    note: '<!-- NOTE: x -->',
    another: '@ @  \n@ @',
    quoted: '> @ @ @  \n> @ @ @ @  \n> @ @ @',
    after: '@',
  },
  Tables: { title: '# @', one: '@', table: TABLE, two: '@', code: '```\n@ @\n  @\n```', three: '@' },
  Workbook: {
    label: '**@ @**',
    one: '@11',
    question: '@11',
    lines: `${WRITE_LINE}\n\n${WRITE_LINE}`,
    after: '@',
    more: WRITE_LINE,
    note: '<!-- x -->',
    last: '@11',
  },
  Callouts: {
    tip: '> **TIP:** @11',
    definition: '> **DEFINITION** @11',
    prompt: `1. @\n\n   ${WRITE_LINE}\n\n2. @`,
    after: '@',
  },
  'By Hand': {
    large: '<p><span style="font-size: 18pt">@ @</span> @ @</p>',
    small: '<p><span style="font-size: 8pt">@9</span></p>',
    indented: '<p style="margin-left: 0.5in">@11</p>',
    heading: '<h2 style="margin-left: 0.5in">@</h2>',
    open: '<p style="line-height: 2">@11</p>',
    right: '<p style="text-align: right">@ @</p>',
    after: '@\n\n@',
  },
  Unusual: {
    title: '# @',
    opening: '@11',
    long: `> ${LONG_WORDS}`,
    hebrew: `${HEBREW_WORDS} @ ${HEBREW_WORDS}`,
    font: `<p><span style="font-family: 'Inter', sans-serif">${HEBREW_WORDS}</span> @</p>`,
    gap: '| | @ |\n|---|---|\n| | @ |',
  },
  Pictures: {
    one: '@',
    mark: picture('mark'),
    caption: centred('@ @'),
    two: '@',
    small: picture('small'),
    three: '@ <img src="images/wide.png" width="20%"> @',
  },
  'Wide Picture': { one: '@', wide: '![](images/wide.png)', two: '@' },
  'Begun by Pictures': {
    one: '@30',
    two: '@',
    wide: '![](images/wide.png)@ @',
    small: '<img src="images/wide.png" width="20%">@ @',
    three: '@',
  },
  Illustrations: { one: '@', captioned: CAPTIONED, two: '@', framed: FRAMED, three: '@' },
  'Tall Picture': { tall: '![](images/tall.png)', after: '@' },
  'Tall Illustration': { tall: '<!-- ILLUS: tall.png | @ -->', after: '@' },
  Spaced: { title: '# @', one: '@11', two: '@11', gap: gaps(1), three: '@11', quote: '> @11', four: '@' },
  Nameless: { nameless: '@11', second: '@11' },
  Plain: { plain: '@11', second: '@11' },
}

/**
 * Much the same pages in the classic format, where `:c:` and `:r:` stand in place of the centred
 * and right-aligned paragraphs. Blocks are joined by one line break, so an empty string is a gap
 * of one empty line, and the single line break of `wide` makes two. A tab at the start of a line
 * is part of the text.
 */
const CLASSIC: Pages = {
  Title: {
    title: '\n\n:c: **{{title}}**\n:subtitle: :c: *{{subtitle}}*\n\n',
    author: ':author: :c: {{author}}\n\n\n\n',
    imprint: ':c: {{publisherMark}}\n:c: {{publisher}} @',
  },
  Copyright: {
    name: '**{{title}}**\n*{{subtitle}}*\n',
    rights: '{{copyright}}\n\n{{rights}}\n',
    notice: '@11\n',
    isbn: 'ISBN {{isbn}} @\n@ {{year}}',
  },
  Dedication: { dedication: ':dedication: :c: *@ @*' },
  Epigraph: { epigraph: ':epigraph: :c: *@11*', source: ':attribution: :r: — @ @, *@*' },
  Contents: { contents: '# @\n{{contents}}' },
  Part: { part: '# @', words: '@ @' },
  Opening: { title: '# @ @', subtitle: ':chapter_subtitle: @ @', opening: '\t@30', second: '\t@11', third: '\t@' },
  Headings: {
    title: '# @',
    opening: '\t@ @',
    section: '## @ @',
    two: '\t@11',
    sub: '### @',
    three: '@11',
    minor: '#### @',
    four: '\t@',
  },
  Breaks: {
    title: '# @',
    one: '\t@11',
    rule: ':c: * * *',
    two: '\t@11',
    centred: ':c: @ @',
    three: '\t@',
    four: '\t@',
  },
  Gaps: { title: '# @', one: '@11', gap: '', two: '\t@11', wide: '\n', three: '\t@' },
  Notes: { section: '## @', note: '<!-- NOTE: x -->', one: '\t@11', two: '@11', remark: '<!-- x -->', three: '@11' },
  Typed: {
    title: '# @',
    columns: '@\t@\t@\n@@\t@\t@',
    tabs: '\t\t@11',
    sentences: '\t@5.  @5.  @5.  @5.  @9',
    fractions: FRACTIONS,
  },
  Lines: { title: '# @', dashes: DASHES, french: FRENCH, address: `\t@ @ ${ADDRESS} @5` },
  Unusual: { title: '# @', opening: '@11', long: `> ${LONG_WORDS}`, hebrew: `${HEBREW_WORDS} @ ${HEBREW_WORDS}` },
  Lists: {
    title: '# @',
    one: '@ @',
    bullets: '- @11\n- @\n  - @11',
    two: '@',
  },
  Numbers: { title: '# @', numbers: '9. @11\n10. @11', one: '@', entry: ': @11', two: '@' },
  Quotes: { title: '# @', one: '@', quote: '> @11\n> @11', two: '\t@', epigraph: ':epigraph: :c: @5', three: '\t@11' },
  Tables: { title: '# @', one: '@', table: TABLE, two: '@', bold: '**@**', open: ':1.5: @11', spread: ':j: @11' },
  Illustrations: { one: '@', captioned: CAPTIONED, two: '\t@', framed: FRAMED, three: '\t@' },
  'Tall Illustration': { tall: '<!-- ILLUS: tall.png | @ -->', after: '@' },
  Spaced: { title: '# @', one: '\t@11', two: '@11', gap: '', three: '\t@11', quote: '> @11', four: '@' },
  Nameless: { nameless: '\t@11', second: '\t@11' },
  Plain: { plain: '@11', second: '\t@11' },
}

/** What a classic Hebrew book has in Latin letters. */
const HEBREW: Pages = {
  Copyright: { notice: `@11\n${HEBREW_WORDS} @`, isbn: '@ {{year}}' },
  Opening: {
    title: `# ${HEBREW_WORDS} @`,
    opening: '\t@30',
    hebrew: `\t${HEBREW_WORDS} @ ${HEBREW_WORDS}`,
    wide: '\t\t@11',
  },
  Latin: { title: '# @', opening: `${HEBREW_WORDS} @`, two: '\t@11', bullets: '- @11', entry: ': @11', three: '@11' },
}

const FRONT = ['Title', 'Copyright', 'Dedication', 'Epigraph', 'Contents']

/** `language` is "he" for a classic book only. */
export function everyBlock(format: BookFormat, language = 'en') {
  // Counts on through the whole book and is never set back, which makes each numbered word unique
  // even where blocks share a name.
  let count = 0
  const withWords = (name: string, text: string) =>
    text.replace(/@(\d*)/g, (_, many) => Array.from({ length: Number(many) || 1 }, () => `${name}${++count}`).join(' '))
  // Without a blank line between them, Markdown would run neighbouring paragraphs together. In the
  // classic format a blank line would itself be a gap.
  const between = format === 'classic' ? '\n' : '\n\n'
  // The language is looked at first, so "he" gives classic text whatever the format says.
  const book = language === 'he' ? HEBREW : format === 'classic' ? CLASSIC : MARKDOWN
  // `map` goes through the pages in reading order, so a higher number stands later in the book.
  const pages = Object.entries(book).map(([name, blocks]) => {
    const text = Object.entries(blocks).map(([block, text]) => withWords(block, text))
    // `ownWord` is the last numbered word of the page, taken from the end to get past the heading.
    // The match needs at least one "@" on each page, or it would be null. The last block must also
    // not end in other lowercase letters followed by a digit, such as a heading's tag, because
    // that would be taken instead.
    return {
      name,
      text: text.join(between),
      ownWord: text
        .join()
        .match(/[a-z]+\d+/g)!
        .at(-1)!,
    }
  })
  // Front matter and parts lie in "Chapters" like all other pages. What sets them apart is only
  // their entry in the book's lists below.
  const files: FileTree = Object.fromEntries(pages.map(({ name, text }) => [`Chapters/${name}.md`, text]))
  // The same two pictures go into both folders, because they are reached in two ways: pages name
  // "images/wide.png" from where they lie, and the publisher's mark names "Illustrations/wide.png"
  // from the top of the book.
  for (const folder of ['Illustrations', 'Chapters/images']) {
    // One picture is three times as wide as it is high and the other three times as high as it is
    // wide, so each is limited by a different side of the page.
    files[`${folder}/wide.png`] = greyPng(600, 200)
    files[`${folder}/tall.png`] = greyPng(300, 900)
  }
  // `spaced` names its page with the folder, while the other lists give the file name alone. The
  // details look like numbered words, so a test can find "Title1" in the same way, and the capital
  // letter keeps them apart from the words of a block named `title`.
  const bookJson = {
    format,
    folders: NEW_BOOK_FOLDERS,
    order: pages.map(({ name }) => `${name}.md`),
    frontMatter: Object.fromEntries(FRONT.map((name) => [`${name}.md`, name.toLowerCase()])),
    parts: ['Part.md'],
    plain: ['Plain.md', 'Tall Picture.md', 'Tall Illustration.md'],
    spaced: ['Chapters/Spaced.md'],
    meta: {
      title: 'Title1 Title2',
      subtitle: 'Subtitle1 Subtitle2',
      author: 'Author1',
      publisher: 'Publisher1',
      publisherMark: 'Illustrations/wide.png',
      isbn: 'Isbn1',
      language,
    },
  }
  /** `ownWord` stands on no other page, as a title would in the contents. */
  return { files, bookJson, pages: pages.map(({ name, ownWord }) => ({ name, ownWord })) }
}
