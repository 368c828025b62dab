import { expect, test } from 'vitest'
import type { ProposedChange } from './change'
import { correctionsOfMoved } from './movedParagraphs'

function change(id: string, file: string, by: string, more: { movesTo?: string[]; waitsFor?: string[] }) {
  const { movesTo, waitsFor = [] } = more
  const edit = { id, page: file, find: id, replace: '', reason: '', by, movesTo }
  return { edit, record: { conversationId: by, id }, file, status: 'waiting', bold: false, waitsFor } as ProposedChange
}

test('a paragraph that leaves without waiting, for its page gets another in exchange, is no correction of what a second editor moves', () => {
  const exchange = [
    change('comes', 'Ebb', 'Hugh', {}),
    change('goes', 'Ebb', 'Hugh', { movesTo: ['arrives'] }),
    change('arrives', 'Flood', 'Hugh', { movesTo: ['comes'], waitsFor: ['comes'] }),
  ]
  const word = change('word', 'Ebb', 'Hugh', {})
  const move = [change('leaves', 'Ebb', 'Vera', { movesTo: ['stands'], waitsFor: ['stands'] })]
  const changes = [...exchange, word, ...move, change('stands', 'Slack', 'Vera', {})]
  expect(correctionsOfMoved(changes)).toEqual([word])
})
