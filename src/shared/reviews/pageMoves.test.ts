/*
 * Checks how `partPageMoves` splits edits when two pages swap paragraphs, comparing only the old
 * and new words.
 */
import { expect, test } from 'vitest'
import { partPageMoves } from './pageMoves'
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

test('what comes from another page, what goes there and the rest are changes of their own', () => {
  const parted = partPageMoves([
    edit('A', `x\n\n${KETTLE}`, `x\n\n${CHAPEL}`),
    edit('A', 'x', 'y'),
    edit('B', `${CHAPEL}\n\nz`, `${KETTLE}\n\nNew.\n\nz`),
  ])
  // Three edits become five: page A first gets CHAPEL while KETTLE stays, and a second edit then
  // cuts KETTLE. Page B does the reverse, with “New.” in its first edit.
  expect(parted.map(({ find, replace }) => [find, replace].map((text) => text.split('\n\n')))).toEqual([
    [
      ['x', KETTLE],
      ['x', CHAPEL, KETTLE],
    ],
    [[KETTLE], ['']],
    [['x'], ['y']],
    [
      [CHAPEL, 'z'],
      [KETTLE, 'New.', CHAPEL, 'z'],
    ],
    [[CHAPEL], ['']],
  ])
})
