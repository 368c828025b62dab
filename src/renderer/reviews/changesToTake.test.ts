/*
 * Checks that reopening a review carries known changes over under their existing edit ids, while
 * each record takes the id the review has now. Ended edits are matched by record id, undecided
 * ones by twin key.
 */
import { expect, test } from 'vitest'
import type { SuggestedEdit } from '../../shared/reviews/review'
import type { ProposedChange } from './change'
import { changesToTake } from './changesToTake'

const edit = (id: string): SuggestedEdit => ({ id, page: 'Ebb', file: 'Ebb.md', find: id, replace: '', reason: '' })

test('a change that ended under an earlier id is the same one when its review is opened again, and no second', () => {
  // The two ids differ on purpose: the lookup for an edit with an outcome goes by `record.id`, so
  // `second` finds this change and keeps `first`.
  const ended: ProposedChange = {
    edit: edit('first'),
    record: { conversationId: 'a', id: 'second' },
    file: 'Ebb.md',
    status: 'gone',
    bold: false,
  }
  const again = [{ ...edit('second'), outcome: 'gone' as const }, edit('new')]
  const taken = changesToTake(again, { conversationId: 'b', bold: false }, new Map([['first', ended]]))
  expect(taken.map(({ edit, status, record }) => [edit.id, status, record.id])).toEqual([
    ['first', 'gone', 'second'],
    ['new', 'waiting', 'new'],
  ])
})

test.each([
  ['after its words have come to their new place', undefined],
  ['after the editor has changed its new place', 'Flood. Ebb.'],
])('a cut is still the same one when its review is opened again %s', (_, place) => {
  const known = new Map<string, ProposedChange>()
  const open = (id: string, bringer?: string) => {
    const cut = { ...edit('cut'), id, by: 'Hugh', movesTo: bringer ? [`to ${id}`] : undefined, standsOn: 'Flood' }
    const brings = bringer ? [{ ...edit(bringer), id: `to ${id}`, by: 'Hugh' }] : []
    const taken = changesToTake([cut, ...brings], { conversationId: id, bold: false }, known)
    // Keyed by edit id, so a cut that was taken over replaces its earlier entry, now with the
    // latest conversation in its record.
    for (const change of taken) known.set(change.edit.id, change)
    return taken.map(({ edit }) => edit.id)
  }
  open('first', 'Flood.')
  const [same, came] = open('second', place)
  // With `Flood. Ebb.` the bringer must also keep, at the third opening, the id it had at the
  // second.
  expect([same, ...open('third', place)]).toEqual(['first', 'first', ...(came ? [came] : [])])
})
