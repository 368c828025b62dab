import { expect, test } from 'vitest'
import { movesBetweenPages, partPageMoves } from './pageMoves'
import type { SuggestedEdit } from './review'

const KETTLE = 'Nell carried the copper kettle down to the quay, and said nothing.'
const CHAPEL = 'Nobody carried the copper kettle to the chapel since the flood, but Tobias did.'

const edit = (page: string, find: string, replace: string): SuggestedEdit => ({
  id: '',
  page,
  find,
  replace,
  reason: '',
})

test.each<[string, SuggestedEdit[], [number, number[]][]]>([
  ['moved', [edit('A', KETTLE, ''), edit('B', 'x', `x\n\n${KETTLE}`)], [[0, [1]]]],
  ['moved and corrected', [edit('B', 'x', `${KETTLE.replace('down', 'out')}\n\nx`), edit('A', KETTLE, '')], [[1, [0]]]],
  [
    'moved into another',
    [edit('A', `${KETTLE} Nobody slept there.`, KETTLE), edit('B', CHAPEL, `${CHAPEL} Nobody slept there.`)],
    [[0, [1]]],
  ],
  [
    'moved on its page, and then put on another by the author',
    [
      { ...edit('A', KETTLE, ''), file: 'B.md' },
      { ...edit('A', 'x', `x\n\n${KETTLE}`), file: 'A.md' },
    ],
    [[0, [1]]],
  ],
  ['moved on its page', [edit('A', KETTLE, ''), edit('A', 'x', `x\n\n${KETTLE}`)], []],
  ['corrected where it is', [edit('A', KETTLE, KETTLE.replace('down', 'out')), edit('B', 'x', CHAPEL)], []],
  ['copied twice', [edit('A', KETTLE, ''), edit('B', 'x', `x\n\n${KETTLE}`), edit('C', 'x', `x\n\n${KETTLE}`)], []],
])('knows a paragraph that was %s', (_, edits, moves) => {
  expect([...movesBetweenPages(edits)]).toEqual(moves)
})

test('what comes from another page, what goes there and the rest are changes of their own', () => {
  const parted = partPageMoves([
    edit('A', `x\n\n${KETTLE}`, `x\n\n${CHAPEL}`),
    edit('A', 'x', 'y'),
    edit('B', `${CHAPEL}\n\nz`, `${KETTLE}\n\nNew.\n\nz`),
  ])
  expect(parted.map(({ find, replace }) => [find, replace].map((text) => text.split('\n\n')))).toEqual([
    [
      ['x', KETTLE],
      ['x', CHAPEL, KETTLE],
    ],
    [[KETTLE], ['']],
    [['x'], ['y']],
    [
      [CHAPEL, 'z'],
      [KETTLE, CHAPEL, 'z'],
    ],
    [
      [CHAPEL, 'z'],
      ['New.', CHAPEL, 'z'],
    ],
    [[CHAPEL], ['']],
  ])
  expect([...movesBetweenPages(parted)]).toEqual([
    [1, [3]],
    [5, [0]],
  ])
})
