/*
 * Checks that `italicRanges` strips the markers and gives offsets that fit the stripped text:
 * cutting each range out of '*a* **b** ***c d***' must yield 'a' and 'c d', while the bold 'b'
 * yields none.
 */
import { expect, test } from 'vitest'
import { italicRanges } from './emphasis'

test.each([
  ['*a* **b** ***c d***', 'a b c d', ['a', 'c d']],
  ['End.\n\n* * *\n\n*Next*', 'End.\n\n* * *\n\nNext', ['Next']],
  ['2 * 3 * 4, *a\nb*', '2 * 3 * 4, *a\nb*', []],
  ['D*mn this d*mn sea', 'D*mn this d*mn sea', []],
  ['D**n this d**n *sea*', 'D**n this d**n sea', ['sea']],
  ['un*believ*able, ה*ספר הזה*', 'unbelievable, הספר הזה', ['believ', 'ספר הזה']],
])('reads the italics of %j', (marked, plain, italic) => {
  const { text, ranges } = italicRanges(marked)
  expect([text, ranges.map(({ start, end }) => text.slice(start, end))]).toEqual([plain, italic])
})
