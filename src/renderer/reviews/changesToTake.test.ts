import { expect, test } from 'vitest'
import type { SuggestedEdit } from '../../shared/reviews/review'
import type { Change } from './change'
import { changesToTake } from './changesToTake'

const edit = (id: string): SuggestedEdit => ({ id, page: 'Ebb', file: 'Ebb.md', find: id, replace: '', reason: '' })

test('a change that ended under an earlier id is the same one when its review is opened again, and no second', () => {
  const ended: Change = {
    edit: edit('first'),
    record: { conversationId: 'a', id: 'second' },
    file: 'Ebb.md',
    status: 'gone',
    bold: false,
    waitsFor: [],
    movesTo: [],
  }
  const again = [{ ...edit('second'), outcome: 'gone' as const }, edit('new')]
  const taken = changesToTake(again, { conversationId: 'b', bold: false }, new Map([['first', ended]]))
  expect(taken.map(({ edit, status, record }) => [edit.id, status, record.id])).toEqual([
    ['first', 'gone', 'second'],
    ['new', 'waiting', 'new'],
  ])
})

test('a cut whose words have come to their new place is still the same one when its review is opened again', () => {
  const ofReview = { conversationId: 'a', bold: false }
  const cut = { ...edit('cut'), by: 'Hugh' }
  const [known] = changesToTake([{ ...cut, movesTo: ['came'] }, edit('came')], ofReview, new Map())
  const again = { ...cut, id: 'again', standsOn: 'Flood' }
  const taken = changesToTake([again], ofReview, new Map([['cut', known as Change]]))
  expect(taken.map(({ edit }) => edit.id)).toEqual(['cut'])
})
