/*
 * Tests the search on a small manual of its own, so its ranking does not move with the real text.
 * The same topics serve the tests of order and of snippets; the marking of words is tested on a
 * piece of HTML.
 */
import { expect, test } from 'vitest'
import { parseManual } from './manual'
import { highlightWords, searchManual } from './search'

const topics = parseManual(`Dropped.
# Writing
## Café notes
<!-- keywords: remarks
asides -->
A page is a file. See [the pa system](#pages).
## Pages
<!-- keywords: page -->
${'Filler words. '.repeat(4)}Use **Insert > Page Break** for a page-break. ${'More words. '.repeat(12)}
# Printing
## Paper
<!-- keywords: -->
Page, page, page and page. It won’t tear.
## Ink
<!-- keywords: -->
Page, page, page, page and page.
`)

// For `pag`, “Pages” scores 10 for its title, 5 for a keyword and 2 for its text, 17 in all. “Ink”
// and “Paper” both stop at 3 for text, and Ink’s five uses beat Paper’s four.
test.each([
  ['pag', 'pages ink paper cafe-notes'],
  ['pa', 'cafe-notes'],
  ['CAFE asides', 'cafe-notes'],
  ['pàper', 'paper'],
  ['printing page', 'ink paper'],
  ['age', ''],
  ['age-break', 'pages'],
  ["won't", 'paper'],
  ['page nowhere', ''],
  ['“notes”, asides?', 'cafe-notes'],
  ['(', ''],
  [' ', ''],
])('%j finds %j', (query, ids) => {
  expect(
    searchManual(topics, query)
      .map(({ topic }) => topic.id)
      .join(' '),
  ).toBe(ids)
})

test('a snippet is plain text around the first match', () => {
  expect(searchManual(topics, 'break')[0]?.snippet).toMatch(
    /^…Filler words\. Filler words\. Use Insert Page Break for .*…$/,
  )
  // The word is only among the keywords, so there is no place in the text and the snippet starts
  // at its beginning.
  expect(searchManual(topics, 'remarks')[0]?.snippet).toBe('A page is a file. See the pa system.')
})

test('marks run to the end of the word, and never into a tag or a character reference', () => {
  expect(highlightWords('<a href="#pages">Pages</a> &amp; ample a', ['pag', 'amp', 'a'])).toBe(
    '<a href="#pages"><mark>Pages</mark></a> &amp; <mark>ample</mark> a',
  )
})
