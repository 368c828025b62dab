import { expect, test } from 'vitest'
import { reviewedBook } from '../../../test/support/reviewedBook'

const LIST = '1. The landing stays.\n2. The bell stays.'
const SENT = ['Nell spoke.', 'Tom laughed. He looked down.', LIST, '“And the rope?” he asked.']
const SCENES = ['Tom laughed.', '## Night', 'Nell slept.']

test.each<[string, string[], string[]?]>([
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
  [
    'above a heading that is another now',
    ['Tom laughed.', 'It rained for a week.', 'The dog slept.', '## Morning', 'Nell slept.'],
    SCENES,
  ],
])(
  'a paragraph comes %s as the editor has put it, whatever the author has written on the page',
  async (_, his, sent = SENT) => {
    const book = await reviewedBook({ Ebb: sent })
    const withHers = (lines: string[]) => lines.map((line) => line.replace('Tom laughed.', 'Tom laughed loudly.'))
    await book.rewrite('Ebb', withHers(sent))
    await book.returned({ Ebb: his })
    await book.decideAll('accepted')
    expect(book.pages('Ebb')).toEqual([withHers(his)])
  },
)
