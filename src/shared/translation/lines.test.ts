/*
 * Checks that a page can be taken apart into lines to translate and put together again with its
 * form untouched, and that a translation which would change that form is refused. Lines are known
 * by their number in the page, counted from 1 with blank lines included, which is how an answer
 * finds its place.
 */
import { expect, test } from 'vitest'
import type { BookFormat } from '../book/formats'
import { checkTranslation, joinPage, linesToTranslate, pageWords, splitPage } from './lines'

// Each line offered for translation comes back as X, so a line that is unchanged in the result was
// never offered. That holds for comments, sample lines, rules and lines without letters. An
// unclosed comment swallows the rest of a Markdown page, but just its own line in a classic one.
test.each<[BookFormat, string, string]>([
  ['markdown', '## The Storm  \r', '## X  \r'],
  ['markdown', '> > 1. Rain', '> > 1. X'],
  ['markdown', ' <P style="a">Rain</P>', ' <P style="a">X</P>'],
  ['markdown', '<!-- cut\nRain\n\nend -->\nSun', '<!-- cut\nRain\n\nend -->\nX'],
  ['markdown', '<!-- open\nRain', '<!-- open\nRain'],
  [
    'markdown',
    '> <!-- NOTE: cut\n> Rain -->\n>\n> - Sun\n>\n>   Rain',
    '> <!-- NOTE: cut\n> Rain -->\n>\n> - X\n>\n>   X',
  ],
  ['markdown', 'Roses are red \\\nViolets', 'X \\\nX'],
  ['classic', '<!-- open\nRain', '<!-- open\nX'],
  ['classic', ':epigraph: :c: :1.5: > The Storm', ':epigraph: :c: :1.5: > X'],
  ['classic', ':c: # Rain', ':c: # X'],
  ['classic', ':epigraph: :c: *Type the quotation here.*\nRain', ':epigraph: :c: *Type the quotation here.*\nX'],
  ['markdown', '<p data-role="dedication"><em>For …</em></p>', '<p data-role="dedication"><em>For …</em></p>'],
  ['classic', ':chapter_subtitle: :r: Rain', ':chapter_subtitle: :r: X'],
  ['classic', '<u>Rain</u> fell.', 'X'],
  ['markdown', '<span style="color: red">Rain</span> fell.\n![](rain.png)', 'X\n![](rain.png)'],
  [
    'markdown',
    '* * *\n1999\n[1] 12 {{year}}\n|---|---|\n<div>Rain</div>',
    '* * *\n1999\n[1] 12 {{year}}\n|---|---|\n<div>Rain</div>',
  ],
])('only the words of a %s page are replaced: %j', (format, text, translated) => {
  const page = splitPage(text, format)
  expect(joinPage(page, new Map(linesToTranslate(page).map(({ n }) => [n, 'X'])))).toBe(translated)
})

// Each answer must raise exactly one problem, since a line's checks stop at the first that fails.
// The swapped table tags are the same set as before, so only the comparison in order catches them.
// An address is matched without its closing bracket; the one expected here belongs to the message.
test.each([
  ['It *rained*.', 'Llovió*.', 'its marks (* *) must come back as they were; they came back as (*).'],
  ['By {{author}}', 'De {{autor}}', 'its marks ({{author}})'],
  ['It rained.[^1]', 'Llovió.', 'its marks ([^1])'],
  ['![Rain](images/rain.png)', '![Lluvia](imágenes/lluvia.png)', 'its marks (](images/rain.png)'],
  ['Rain.', 'Lluvia.<br>', 'it brings a tag or comment mark'],
  ['Rain.', 'Lluvia. <!--', 'it brings a tag or comment mark'],
  ['| Name | Age |', 'Nombre Edad', 'is a table row of 2 cells'],
  ['<table><tr><td>A</td></tr></table>', '<table><td><tr>A</td></tr></table>', 'is a table: keep every tag'],
  ['Go, she said.', '- Ve, dijo.', 'it starts with "-"'],
  ['Rain.', 'Llu\nvia.', 'has a new line inside it'],
  ['Rain.', ' ', 'came back empty'],
])('%j may not come back as %j', (line, text, problem) => {
  expect(checkTranslation(splitPage(line, 'markdown'), [{ n: 1, text }])).toEqual({
    ok: false,
    problems: [expect.stringContaining(problem)],
  })
})

test('an inline tag may move to the start of its line', () => {
  const page = splitPage('The <u>rain</u> fell.', 'markdown')
  // Marks are compared sorted, so their place is free, and a leading "<" is let through when it
  // opens an inline tag.
  expect(checkTranslation(page, [{ n: 1, text: '<u>הגשם</u> ירד.' }])).toMatchObject({ ok: true })
})

test('every line must come back once, in any order', () => {
  const page = splitPage('One\n\nTwo\n\nThree', 'markdown')
  const lines = (...numbers: unknown[]) => numbers.map((n) => ({ n, text: ' Uno ' }))
  expect(checkTranslation(page, lines(5, '3', 1))).toMatchObject({ ok: true })
  expect(checkTranslation(page, lines(3, 3, 2, 5))).toEqual({
    ok: false,
    problems: ['Line 3 was given twice.', 'Line 2 is not one to translate on this page.', 'Line 1 is missing.'],
  })
})

test('a page’s words are the same whatever its form', () => {
  const form = '<p style="text-align: right">Rain</p>\nIt fell.\n\n* * *'
  expect(pageWords(form, 'markdown')).toBe(pageWords('# Rain\n\nIt fell.\n', 'markdown'))
  expect(pageWords('* * *', 'markdown')).toBe('')
})

// A pattern that is quadratic in any of these takes many minutes.
test.each([' ', '<a', '<u ', '<!--'])('a line with 500,000 times %j is split and checked at once', (piece) => {
  const text = `a${piece.repeat(500_000)}a`
  // The first three heads need a closing mark that never comes, so nothing is offered. An HTML
  // table needs none, and its last letter counts as words.
  for (const head of ['|', '| a', '<p>', '<table>'])
    expect(splitPage(head + text.slice(1), 'markdown').parts.size).toBe(head === '<table>' ? 1 : 0)
  expect(checkTranslation(splitPage(text, 'markdown'), [{ n: 1, text }]).ok).toBe(true)
})
