/*
 * Checks what incomingPages makes of a typed text: its pages, their names and what is written on
 * them. Each case hands it a source, a plan for the file and the fixes that were asked for, or
 * null for none. In the Markdown format the path picks the route: a .txt goes through
 * fromPlainText, while a .md keeps its markup and is given the addresses that its links need. With
 * split false the text stays one page, named after its file or its title; with split true it is
 * cut at its chapters.
 */
import { expect, test } from 'vitest'
import { stemOf } from './draft'
import { titlesByName } from './fileTitles'
import { incomingPages, previewLines } from './incomingPages'
import { sourceText } from './sourceText'

const WRAPPED = 'The tide came in over the flats, and there was nobody\nto see it but Tom.\n'
/**
 * The first line is 113 characters long, 54 twice and then "there", against 53 in WRAPPED. Neither
 * break may get a backslash, because the sentence runs on.
 */
const WRAPPED_WIDE = `${'The tide came in over the flats, and there was nobody '.repeat(2)}there\nto see it but Tom.\n`

// Without fixes no cleanup rule runs, so the backslashes and the `<p></p>` come from the
// conversion of plain text alone. In the "Ebb" row two empty lines become `<p></p>` only between
// "Two." and "Three.", where one is usual; below the heading and above the rule they stay as they
// are.
test.each([
  [
    '<I hear you> she <i>thought</i> <a href=x>at</a> <Tom>.',
    '\\<I hear you> she <i>thought</i> <a href=x>at</a> \\<Tom>.',
  ],
  ['[TOM]: Yes.[^1]\n\n[^1]: No.', '\\[TOM]: Yes.[^1]\n\n[^1]: No.'],
  ["The `old' way, and `again'.", "The \\`old' way, and \\`again'."],
  [
    '# Song\nO the wind\nAnd the rain,  \nAnd the road.\n\n- milk\n- bread',
    '# Song\nO the wind\\\nAnd the rain,\\\nAnd the road.\n\n- milk\n- bread',
  ],
  [WRAPPED, WRAPPED],
  [
    '# Ebb\n\n\nOne.\n\nTwo.\n\n\nThree.\n\nFour.\n\n\n---\n\nFive.\n\nSix.\n',
    '# Ebb\n\n\nOne.\n\nTwo.\n\n<p></p>\n\nThree.\n\nFour.\n\n\n---\n\nFive.\n\nSix.\n',
  ],
  ['1. The tide\nwent out.\n\n2. The boat', '1. The tide\\\nwent out.\n\n2. The boat'],
  ['    Low water.\n\n\tHigh water.', 'Low water.\n\nHigh water.'],
  [WRAPPED_WIDE, WRAPPED_WIDE],
  ['She left.\n---\nLater.\n~~~\nOn.\n~~~ 3 ~~~', 'She left.\n\n---\n\nLater.\n\n\\~~~\n\nOn.\\\n\\~~~ 3 ~~~'],
  [
    '- Hello, she said.\n\n1918. It rained.\n\n* * *\n\n- One.\n- Two.\n\n1. Three.\n\n2. Four.\n\n17. How it went on',
    '\\- Hello, she said.\n\n1918\\. It rained.\n\n* * *\n\n- One.\n- Two.\n\n1. Three.\n\n2. Four.\n\n17\\. How it went on',
  ],
])('plain text reads in Markdown as it was typed (%#)', (text, page) => {
  const file = { path: 'a.txt', split: false, frontTo: 'notes' } as const
  expect(incomingPages(text, file, 'markdown', null).pages).toEqual([{ name: 'a', text: page }])
})

test('each chapter of a Markdown file has the addresses of its links and pictures, which may all stand at the end', () => {
  const addresses = '[sea]: <the sea.png>\n[1]: https://x.example "X"\n[^1]: No.'
  // `[Sea]` must find `[sea]` in spite of its capital. `[Tom]` and `[^1]` look like labels too,
  // but what they lead to is no address, so neither is copied. The last chapter already holds the
  // whole list and must not get it twice.
  const text = `# Ebb\n\n![Low water][Sea] [Tom] left.[^1]\n\n# Flood\n\n[Here][1]\n\n[Tom]: Yes.\n\n# Noon\n\n[1]\n\n${addresses}\n`
  const file = { path: 'a.md', split: true, frontTo: 'notes' } as const
  expect(incomingPages(text, file, 'markdown', null).pages.map((page) => page.text.trimEnd())).toEqual([
    '# Ebb\n\n![Low water][Sea] [Tom] left.[^1]\n\n[sea]: <the sea.png>',
    '# Flood\n\n[Here][1]\n\n[Tom]: Yes.\n\n[1]: https://x.example "X"',
    `# Noon\n\n[1]\n\n${addresses}`,
  ])
})

test.each([{ indent: '' }, { indent: '    ' }, { indent: '    ', isNumbered: true }])(
  'the text of a PDF has its chapters, and its paragraphs are whole (%j)',
  ({ indent, isNumbered }) => {
    const story = Array.from({ length: 20 }, (_, n) => {
      // The repeats vary the length, so that lines break at different words. With two of them and
      // no indent, a line ends in "Mrs.", whose full stop must not end the paragraph.
      return `${'Again, '.repeat(n % 5)}the tide came in over the flats, and nobody on the quay was there to see it. “Not so fast,” thought Mrs. Lee, and went to look for the boat.`
    })
    // The lookahead breaks a line only while more than 60 characters are left in it, and the
    // indent stands on a paragraph's first line alone.
    const wrapped = story.map((text) => (indent + text).replace(/(?=.{61})(.{1,60}) /g, '$1\n')).join('\n')
    const titles = ['The Quay', 'Low Water', 'Ebb']
    // Each chapter starts a new page of at most 14 lines. Without indents, the first holds the
    // title, four paragraphs of three lines and one line of the fifth, so a paragraph has to be
    // joined across the page's end.
    const pages = titles.flatMap((title) => `${title}\n${wrapped}`.match(/(.+\n?){1,14}/g) ?? [])
    const file = { path: 'a.txt', split: true, frontTo: 'notes' } as const
    const fixes = { titles: [], unindent: [], cleanup: ['pageNumbers' as const, 'brokenLines' as const] }
    const head = (at: number) => (at === 0 ? '' : `${at % 2 ? 'LOW TIDE' : 'ANN LEE'}\n\n`)
    const printed = pages.map((page, at) => (isNumbered ? `${head(at)}${page}\n\n${at + 4}` : page))
    const made = incomingPages(sourceText(printed.join('\n\f'), true), file, 'markdown', fixes).pages
    // Splitting at runs of line breaks leaves one item for each paragraph. A page number or
    // running head left behind, or a paragraph still in two, would add an item.
    expect(made.map(({ text }) => text.trim().split(/\n+/))).toEqual(titles.map((title) => [`# ${title}`, ...story]))
  },
)

test('verse stays together that stands in from the margin a little more than each paragraph', () => {
  const paragraph = (n: number) =>
    `   ${'Again, '.repeat(n)}the tide came in over the flats, and nobody on the quay was there to see it. They went to look for the boat.`
  const prose = [0, 1, 2, 3, 4].map((n) => paragraph(n).replace(/(?=.{61})(.{1,60}) /g, '$1\n')).join('\n')
  const text = `${prose}\n    O the wind\n    And the rain,\n    And the road.\n${prose}`
  const file = { path: 'a.txt', split: false, frontTo: 'notes' } as const
  const fixes = { titles: [], unindent: [], cleanup: ['brokenLines' as const] }
  // The verse stands in by four spaces and the prose by three, which isNear takes for alike. But
  // only the first line of verse differs from the line above it, so too few such indents are
  // counted for hasUnevenIndents, and the verse is not taken for paragraphs.
  expect(incomingPages(text, file, 'markdown', fixes).pages[0]?.text).toContain(
    '\n\nO the wind\\\nAnd the rain,\\\nAnd the road.\n\n',
  )
})

const namesOf = (path: string) => ({ [path]: titlesByName([stemOf(path)])[0] ?? '' })

test.each([
  ['a.txt', '# One\n\nEbb.\n', 'Chapter One', 'Ebb.\n'],
  ['a.txt', '# Ch. 4\n\nEbb.\n', 'Chapter 4', 'Ebb.\n'],
  ['ch 4.txt', 'Ebb.\n', 'Chapter 4', 'Ebb.\n'],
  ['Chapter 04 - Low Water.txt', 'Ebb.\n', 'Low Water', '# Low Water\n\nEbb.\n'],
])('a number that the book will write is not named again (%#)', (path, typed, name, text) => {
  const file = { path, split: false, frontTo: 'notes' } as const
  const fixes = { titles: [path], names: namesOf(path), unindent: [], cleanup: [], numbers: true as const }
  // The empty object matches any typed form, but a page without a number fails. For "# One"
  // nothing is left after the number, so the heading and the empty line below it go, and the name
  // becomes "Chapter One". "Low Water" is left in the last row and stays as the heading.
  expect(incomingPages(typed, file, 'markdown', fixes).pages).toMatchObject([{ name, text, number: {} }])
})

test.each([
  [
    'Lentil Soup.md',
    '---\ntags: [soup]\n---\n![](a.jpg)\n\n## Ingredients\n',
    '---\ntags: [soup]\n---\n# Lentil Soup\n\n![]',
  ],
  ['1 January.md', 'It rained.\n\nIt rained on.\n', '# 1 January\n\nIt rained.'],
  ['01 Ebb.txt', 'It went.\nIt had gone.\nIt was out.\n', '# Ebb\n'],
  ['Ebb.md', 'It went.\n\n# Flood\n', 'It went.'],
])('a page without a title has its file’s name on it: %s', (path, typed, text) => {
  const file = { path, split: false, frontTo: 'notes' } as const
  const [page] = incomingPages(typed, file, 'markdown', {
    titles: [path],
    names: namesOf(path),
    unindent: [],
    cleanup: [],
  }).pages
  // Only the beginning is compared, as far as the expected text reaches.
  expect(page?.text.slice(0, text.length)).toBe(text)
})

test('the preview begins below the keys of another program', () => {
  expect(previewLines('---\ntitle: Tides\n---\n\n# Ebb\n', 'markdown')).toEqual(['# Ebb'])
})

test('a chapter cut from a classic draft has no empty lines under its title', () => {
  const file = { path: 'a.txt', split: true, frontTo: 'notes' } as const
  const { pages } = incomingPages('Chapter 1\n\n\n\tEbb.\n\nChapter 2\n\n\tFlood.\n', file, 'classic', null)
  // The pattern that removes the empty lines has to end in a line break, so it stops before the
  // tab, and the paragraph keeps its indent.
  expect(pages.map(({ text }) => text)).toEqual(['# Chapter 1\n\tEbb.\n', '# Chapter 2\n\tFlood.\n'])
})
