/*
 * Checks the direction taken from a language tag, and the direction of a single paragraph that
 * departs from its book's.
 */
import { expect, test } from 'vitest'
import { foreignDirection, textDirection } from './languages'

test('the direction of a text goes by the base of its language tag', () => {
  expect(['he', 'he-IL', ' IW ', 'ar_EG'].map(textDirection)).toEqual(['rtl', 'rtl', 'rtl', 'rtl'])
  expect(['heb', '', undefined].map(textDirection)).toEqual(['ltr', 'ltr', 'ltr'])
})

// Digits and signs are skipped in the search for the first letter, and “1984?” has none. “שלום
// means” begins in Hebrew, but only 4 of its 14 letters are Hebrew, so it keeps the book's
// direction.
test.each([
  ['ltr', 'היא נסעה אל New York.', 'rtl'],
  ['ltr', 'Rashi: “בראשית ברא אלהים את השמים”', undefined],
  ['ltr', 'שלום means “peace”.', undefined],
  ['ltr', '* 1984 *', undefined],
  ['rtl', '(1) Printed in עכו, Israel.', 'ltr'],
  ['rtl', 'Google היא חברה גדולה מאוד.', undefined],
  ['rtl', 'לפי World Health Organization.', undefined],
  ['rtl', '“1984?”', undefined],
] as const)('in a book that runs %s, “%s” has its own direction: %s', (book, text, direction) => {
  expect(foreignDirection(text, book)).toBe(direction)
})
