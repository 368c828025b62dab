/*
 * Pins down the house rules as plain input and output, from who may edit a part to what counts as
 * a change in a review. The functions under test keep no state between calls, so the cases do not
 * depend on their order.
 */
import { expect, test } from 'vitest'
import { houseFolderName } from './houseName'
import { changesIn } from './records'
import { houseServerSaid } from './refusals'
import { cleanPlan, detailsDone, mayEdit, partsCovered } from './vocabulary'

test('a role edits only its own parts, and a proofreader only when direct', () => {
  expect([mayEdit(['proofreader'], 'text'), mayEdit(['proofreader'], 'text', true)]).toEqual([false, true])
  expect([mayEdit(['support', 'publisher', 'author'], 'text', true), mayEdit([], 'look')]).toEqual([false, false])
  expect(partsCovered('graphic_designer', ['cover', 'text'])).toEqual(['cover'])
  expect(partsCovered('proofreader', [])).toEqual(['text'])
})

// Either condition is enough: the stage revisions counts while the status is only ready, and the
// status done counts even at the stage writing.
test('the details count as done from the proof on', () => {
  const cases = [
    detailsDone('ready', 'book_details'),
    detailsDone('ready', 'revisions'),
    detailsDone('done', 'writing'),
  ]
  expect(cases).toEqual([false, true, true])
})

// Each second item holds only what differs from a plan that changes nothing. An empty due date
// clears the day, while an impossible one, such as February 29 in 2026, is ignored. In the last
// row the line break becomes a space, and the cut at 500 leaves "a", a space and 498 letters.
test.each([
  [{}, {}],
  [{ due: '' }, { clearDue: true }],
  [{ due: '2026-02-30', status: 'lost', needs: 7 }, {}],
  [{ due: '2026-02-29' }, {}],
  [{ due: '2026-13-01' }, {}],
  [{ due: '2026-3-05' }, {}],
  [{ due: '2028-02-29' }, { due: '2028-02-29' }],
  [{ needs: ` a\n${'b'.repeat(600)}` }, { needs: `a ${'b'.repeat(498)}` }],
])('plan %#', (sent, plan) => {
  expect(cleanPlan(sent)).toEqual({ status: null, due: null, clearDue: false, needs: null, ...plan })
})

test('only a whole sentence of the server’s is reworded', () => {
  expect(houseServerSaid('nobody has that part checked out ')).toBe('Nobody is editing that part now.')
  const longer = 'Nobody has that part checked out: check it out instead.'
  expect(houseServerSaid(longer)).toBe(longer)
})

test('a house’s name cannot lead its copies out of their folder', () => {
  const id = '0a1b2c3d-0000-4000-8000-000000000001'
  expect(houseFolderName({ id, name: '../Gull\\Books: Co.', owner: false })).toEqual([
    'Houses',
    'Gull Books Co (0a1b2c3d)',
  ])
  expect(houseFolderName({ id, name: '..', owner: false })).toEqual(['Houses', 'House (0a1b2c3d)'])
  expect(houseFolderName({ id, name: 'Gull', owner: true })).toEqual(['House'])
})

// An empty structure adds nothing, but one with keys adds one even if its lists are empty: 1 edit,
// 2 pages, 1 rename and 1 structure make 5.
test('remarks and highlights are no changes; pages, renames and a structure are', () => {
  expect(changesIn({ edits: [{ comment: true }, { mark: true }], structure: {} })).toBe(0)
  expect(changesIn({ edits: [{}], pages: [{}, {}], renamed: [{}], structure: { order: [], moved: [] } })).toBe(5)
})
