import { expect, test } from 'vitest'
import { movesBetweenPages, partExchanges } from './pageMoves'
import type { SuggestedEdit } from './review'

const KETTLE = 'Nell carried the copper kettle down to the quay, and said nothing.'
const CHAPEL = 'Nobody had looked behind the chapel since the flood, but Tobias did.'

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
  ['moved on its page', [edit('A', KETTLE, ''), edit('A', 'x', `x\n\n${KETTLE}`)], []],
  ['corrected where it is', [edit('A', KETTLE, KETTLE.replace('down', 'out')), edit('B', 'x', CHAPEL)], []],
  ['copied twice', [edit('A', KETTLE, ''), edit('B', 'x', `x\n\n${KETTLE}`), edit('C', 'x', `x\n\n${KETTLE}`)], []],
])('knows a paragraph that was %s', (_, edits, moves) => {
  expect([...movesBetweenPages(edits)]).toEqual(moves)
})

test('an exchange is parted into what comes and what goes, and nothing else is', () => {
  const other = edit('A', 'x', 'y')
  const parted = partExchanges([edit('A', `x\n\n${KETTLE}`, `x\n\n${CHAPEL}`), other, edit('B', CHAPEL, KETTLE)])
  expect(parted.map(({ find, replace }) => [find, replace])).toEqual([
    [`x\n\n${KETTLE}`, `x\n\n${CHAPEL}\n\n${KETTLE}`],
    [`x\n\n${KETTLE}`, 'x'],
    ['x', 'y'],
    [CHAPEL, `${KETTLE}\n\n${CHAPEL}`],
    [CHAPEL, ''],
  ])
  expect([...movesBetweenPages(parted)]).toEqual([
    [1, [3]],
    [4, [0]],
  ])
})
