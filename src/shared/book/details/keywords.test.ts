/*
 * Checks which store keywords keywordProblem lets through for one sample book, and its reason for
 * refusing others.
 */
import { expect, test } from 'vitest'
import { keywordProblem } from './keywords'

const BOOK = { title: 'The River Road', author: 'A. Name' }

// 'kindled' and 'cheapside' merely contain refused words, and exactly 50 characters still fit.
test.each(['', 'x'.repeat(50), '!!', 'river road maps', 'kindled flames', 'cheapside'])('"%s" passes', (keyword) => {
  expect(keywordProblem(keyword, BOOK)).toBeUndefined()
})

// 'name' comes from the author, whose words count like the title's.
test.each([
  ['x'.repeat(51), /Longer than 50/],
  ['“sea”', /quotation marks/],
  ['cheap Kindle romance', /its own names/],
  ['award-winning thriller', /claims/],
  ['Best-Seller', /claims/],
  ['free ebooks', /claims/],
  ['River road', /already in the title/],
  ['name', /already in the title/],
])('"%s" fails', (keyword, problem) => {
  expect(keywordProblem(keyword, BOOK)).toMatch(problem)
})
