/*
 * Checks which typed ISBNs pass without remark and which remark the others get.
 */
import { expect, test } from 'vitest'
import { isbnProblem } from './isbn'

test.each(['', ' - ', '978-0-306-40615-7', '978 0 306 40615 7', '9791090636071'])('"%s" passes', (isbn) => {
  expect(isbnProblem(isbn)).toBeUndefined()
})

// The first row differs from a valid number in its last digit alone. The lower-case x shows that
// case doesn't matter.
test.each([
  ['9780306406158', /not a real ISBN\. Copy it again/],
  ['9770306406157', /starts with 978 or 979/],
  ['0-306-40615-2', /^An ISBN-10/],
  ['080442957x', /^An ISBN-10/],
  ['0306406153', /not a real ISBN\.$/],
  ['123', /^An ISBN is 13 digits/],
  ['ISBN 9780306406157', /^An ISBN is 13 digits/],
])('"%s" is remarked on', (isbn, remark) => {
  expect(isbnProblem(isbn)).toMatch(remark)
})
