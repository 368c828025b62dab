/*
 * Checks how one edit of a page is split when whole paragraphs in it go to or come from another
 * page. Each case builds a single edit from paragraph lists, runs it through `withMovesApart` as
 * page 0 with the shared moves, and compares the find and replace texts of the resulting parts in
 * order.
 */
import { expect, test } from 'vitest'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { withMovesApart } from './movesApart'

const [KETTLE, CHAPEL] = [
  'Nell carried the copper kettle down to the quay.',
  'Nobody had seen the chapel since the flood.',
]
/**
 * Neither is in `MOVED`, so they can only be corrected or tell the place of what moves.
 */
const [SANG, STOOD] = ['She sang to the gulls all day.', 'Tom jumped to his feet.']

/** Of a page on which another gets the kettle, and which gets the chapel from there. */
const MOVED = [
  { from: 0, to: 1, hers: KETTLE, now: KETTLE },
  { from: 1, to: 0, hers: CHAPEL, now: CHAPEL },
]

// Each wanted part is a find and replace pair, made as if alone: in the first case the part with
// the chapel still has the uncorrected `SANG` and the kettle. The last column is what the author
// has on the page, by default the old text.
test.each<[string, string[], string[], [string[], string[]][], string[]?]>([
  [
    'what comes, what is corrected beside it, and what goes',
    [SANG, KETTLE, STOOD],
    [`${SANG} He ran.`, CHAPEL, STOOD],
    [
      [
        [SANG, KETTLE, STOOD],
        [SANG, CHAPEL, KETTLE, STOOD],
      ],
      [
        [SANG, KETTLE, STOOD],
        [`${SANG} He ran.`, KETTLE, STOOD],
      ],
      [[KETTLE], []],
    ],
  ],
  ['nothing of a correction', [SANG], [`${SANG} He ran.`], [[[SANG], [`${SANG} He ran.`]]]],
  [
    'nothing where a new paragraph has old words, too',
    [SANG, STOOD],
    [`${CHAPEL} ${SANG}`],
    [[[SANG, STOOD], [`${CHAPEL} ${SANG}`]]],
  ],
  [
    'nothing where only a paragraph that is rewritten tells the place of what comes',
    [STOOD],
    ['Tom jumped up.', CHAPEL],
    [[[STOOD], ['Tom jumped up.', CHAPEL]]],
  ],
  [
    'what comes in the place of some words, and what goes',
    [KETTLE, STOOD],
    [CHAPEL],
    [
      [
        [KETTLE, STOOD],
        [CHAPEL, KETTLE],
      ],
      [[KETTLE], []],
    ],
  ],
  ['nothing of two titles that are exchanged', ['Ebb'], [CHAPEL], [[['Ebb'], [CHAPEL]]]],
  [
    'what goes, with those beside it if it stands there twice',
    [SANG, KETTLE, STOOD],
    [SANG, `${STOOD} He ran.`],
    [
      [
        [SANG, KETTLE, STOOD],
        [SANG, KETTLE, `${STOOD} He ran.`],
      ],
      [
        [SANG, KETTLE, STOOD],
        [SANG, STOOD],
      ],
    ],
    [KETTLE, SANG, KETTLE, STOOD],
  ],
])('as changes of their own, a page gets %s', (_, was, now, wanted, own = was) => {
  const join = (lines: string[]) => lines.join('\n\n')
  const edit: SuggestedEdit = { id: '', page: 'Ebb', find: join(was), replace: join(now), reason: '' }
  const parts = withMovesApart([edit], 0, MOVED, own)
  // An empty list joins to an empty text, as for a part that only cuts. Ids are left out, since
  // parts after the first get random ones.
  expect(parts.map(({ find, replace }) => [find, replace])).toEqual(wanted.map((part) => part.map(join)))
})
