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
