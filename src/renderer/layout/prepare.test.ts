/*
 * Checks the steps that ready the book's markup for paper, each on a small piece of HTML in a
 * detached element. Where a step adds characters that can't be seen, the expected text carries a
 * bar at each place: the bars are taken out to make the input, the step runs, and what it added is
 * turned back into bars for the comparison. One string thus serves as input and as result, and
 * text without bars must come through unchanged. The other tests compare the markup before and
 * after, or count what was moved.
 */
import { expect, test } from 'vitest'
import { hyphenate } from './hyphenate'
import { breakLongUrls } from './longAddresses'
import {
  boxMarkers,
  clearLineEnds,
  groupFilledPages,
  groupHeadingRows,
  joinMarks,
  keepLastLines,
  unlinkForPaper,
  unwrapKept,
} from './prepare'
import { divideLongWords } from './wideWords'

const holding = (innerHTML: string) => Object.assign(document.createElement('div'), { innerHTML })

test.each([
  'See (https://|www|.example|.org|/v1.2|/a|/?b|=cd|#top).',
  '“a.very|.long|.name|@mail|.example|.org”, and example|.org|/one|/two|/three|/four|/five',
  'https://example.org/a/b/c/def',
  'this/is/long/enough/but/not/an/address',
  '<code>https://example.org/a/very/long/address</code>',
])('an address may break at the bars: %s', (marked) => {
  const root = holding(marked.replaceAll('|', ''))
  breakLongUrls(root)
  expect(root.innerHTML.replaceAll('\u200b', '|')).toBe(marked)
})

// The same word stands in the sentence and in the address, and only the first may change.
// “Niederösterreich”, with 16 letters, is too short to be divided.
test('only long words are divided in a book that is not hyphenated, and no address', async () => {
  const word = 'Do|nau|dampf|schiff|fahrts|ge|sell|schaft'
  const marked = `<p>Die „${word}“ in Niederösterreich, www.Donaudampfschifffahrtsgesellschaft.at</p>`
  const root = holding(marked.replaceAll('|', ''))
  await divideLongWords(root, 'de')
  expect(root.innerHTML.replaceAll('\u00ad', '|')).toBe(marked)
})

test.each([
  ['\u2060', '<p>She was <em>right</em>|—and knew|— —dijo.</p><p>—Non.</p>'],
  ['\u00a0', '<p>— Non|! «|Tu|?|» Si|; ou («|<em>non</em>|»).</p>'],
  ['\u00a0', '<p>Er rief: »Nein!« und »Ja«, »Ja« (!)</p>'],
])('no line begins with a mark that %j joins to its word: %s', (joiner, marked) => {
  // A no-break space takes the place of a space that is there already, so its bar stands for a
  // space in the input. A word joiner is added between characters, so its bar stands for nothing.
  const root = holding(marked.replaceAll('|', joiner === '\u00a0' ? ' ' : ''))
  joinMarks(root)
  expect(root.innerHTML.replaceAll('&nbsp;', '\u00a0').replaceAll(joiner, '|')).toBe(marked)
})

test.each([
  [boxMarkers, '<span class="marker">2.</span> a', '<span class="marker">2. </span>a'],
  [keepLastLines, '<p>a<br><b>b<br></b></p><p>a<br>b</p>', '<p>a<br><b>b<br><br></b></p><p>a<br>b</p>'],
  [clearLineEnds, '<u>a b</u><u>a   b</u>', '<u style="white-space: normal;">a b</u><u>a   b</u>'],
  [unwrapKept, '<h2>a</h2><div class="keep"><p>b</p></div>', '<h2>a</h2><p style="break-inside: avoid;">b</p>'],
])('lines keep on paper the room that they have on screen (%#)', (prepare, html, prepared) => {
  const root = holding(html)
  prepare(root)
  expect(root.innerHTML).toBe(prepared)
})

// In the second table the rowspan ends with the second heading row, so both move. In the third it
// reaches into the row with a `td`, and none may move. A table with headings alone has no row to
// head.
test.each([
  ['<tr><th>a</th></tr><tr><th>b</th><td>c</td></tr>', 1],
  ['<tr><th rowspan="2">a</th><th>b</th></tr><tr><th>c</th></tr><tr><td>d</td><td>e</td></tr>', 2],
  ['<tr><th rowspan="2">a</th><th>b</th></tr><tr><td>c</td></tr>', 0],
  ['<tr><th>a</th></tr>', 0],
])('a table repeats its whole heading rows: %s', (rows, repeated) => {
  const root = holding(`<table><tbody>${rows}</tbody></table>`)
  const text = root.textContent
  groupHeadingRows(root)
  expect([root.querySelectorAll('thead > tr').length, root.textContent]).toEqual([repeated, text])
})

const FILLING = '<p class="picture fills-page"></p>'
const BREAK = '<div class="pagebreak"></div>'
const page = (words = '') =>
  `<div class="filled-page">${FILLING}${words && `<div class="filled-words">${words}</div>`}</div>`

// A rule goes along with the words, while a page break or another filling picture stops them. A
// paragraph with only a no-break space counts as empty and stays outside.
test.each([
  [`${FILLING}<p>a</p><hr>${BREAK}<p>b</p>`, `${page('<p>a</p><hr>')}${BREAK}<p>b</p>`],
  [`${FILLING}<p>&nbsp;</p>${BREAK}`, `${page()}<p>&nbsp;</p>${BREAK}`],
  [`${FILLING}${FILLING}<p>a</p>`, page() + page('<p>a</p>')],
])('a picture that fills its page takes the words up to the next stop (%#)', (html, grouped) => {
  const root = holding(html)
  groupFilledPages(root)
  expect(root.innerHTML).toBe(grouped)
})

test('links keep their address only as data', () => {
  const root = holding('<a href="#a"></a><svg><a xlink:href="b"></a></svg><a></a>')
  unlinkForPaper(root)
  expect(root.innerHTML).toBe('<a data-href="#a"></a><svg><a data-href="b"></a></svg><a></a>')
})

test.each([
  ['en-US', '<h1>beautiful</h1><p>beau|ti|ful Washington slowly (www.beautiful.org) own|choice</p>', 'own|choice'],
  ['de', '<p>Sil|ben|tren|nung tut not</p>', ''],
  ['en', '<p>beau|ti|ful <em>beau|ti|ful beautiful</em> !”</p><p>beautiful.</p>', ''],
  ['pl', '<p>nie|bez|pie|czeń|stwo jest</p>', ''],
  ['he', '<p>beautiful</p>', ''],
])('in “%s” words may break at the bars: %s', async (language, marked, byHand) => {
  document.body.style.setProperty('hyphens', 'auto')
  // The word in `byHand` gets its soft hyphen first, before the other bars go, so the input holds
  // it as if typed by the author.
  const root = holding(marked.replace(byHand, byHand.replace('|', '\u00ad')).replaceAll('|', ''))
  await hyphenate(root, document.body, language)
  expect(root.innerHTML.replaceAll('\u00ad', '|')).toBe(marked)
})
