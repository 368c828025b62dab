import { expect, test } from 'vitest'
import { reviewedBook } from '../../../test/support/reviewedBook'

const LIST = '1. The landing stays.\n2. The bell stays.'
const SENT = ['Nell spoke.', 'Tom laughed. He looked down.', LIST, '“And the rope?” he asked.']

test.each([
  [
    'above a list',
    ['Nell spoke.', 'Tom laughed. He looked away.', 'The dog slept.', LIST, '“And the rope?” he asked.'],
  ],
  ['below a list', ['Nell spoke.', 'Tom laughed. He looked down.', LIST, 'The dog slept.', '“The rope?” he asked.']],
  [
    'into a list',
    [
      'Nell spoke.',
      'Tom laughed. He looked away.',
      '1. The dog stays.\n2. The landing stays.\n3. The bell stays.\n4. The rope stays.',
      '“And the rope?” he asked.',
    ],
  ],
])('a paragraph comes %s as the editor has put it, whatever the author has written on the page', async (_, his) => {
  const book = await reviewedBook({ Ebb: SENT })
  const withHers = (lines: string[]) => lines.map((line) => line.replace('Tom laughed.', 'Tom laughed loudly.'))
  await book.rewrite('Ebb', withHers(SENT))
  await book.returned({ Ebb: his })
  await book.decideAll('accepted')
  expect(book.pages('Ebb')).toEqual([withHers(his)])
})
