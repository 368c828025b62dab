/*
 * Checks which changes `correctionsOfMoved` puts before a move, and which it holds back. Each case
 * lists the changes of a few pages and compares the whole result, so one change too many fails as
 * well.
 */
import { expect, test } from 'vitest'
import type { ProposedChange } from './change'
import { correctionsOfMoved } from './movedParagraphs'

type More = Partial<Pick<ProposedChange['edit'], 'movesTo' | 'rebased' | 'standsOn'> & Pick<ProposedChange, 'waitsFor'>>

/**
 * The id doubles as the text to find, so one change quotes another when its text contains that id.
 */
function change(id: string, file: string, by: string, { waitsFor = [], ...more }: More) {
  const edit = { id, page: file, find: id, replace: '', reason: '', by, ...more }
  return { edit, record: { conversationId: by, id }, file, status: 'waiting', bold: false, waitsFor } as ProposedChange
}

test('a paragraph that leaves without waiting, for its page gets another in exchange, is no correction of what a second editor moves', () => {
  const exchange = [
    change('comes', 'Ebb', 'Hugh', {}),
    change('goes', 'Ebb', 'Hugh', { movesTo: ['arrives'] }),
    change('arrives', 'Flood', 'Hugh', { movesTo: ['comes'], waitsFor: ['comes'] }),
  ]
  // `leaves` takes a paragraph from Ebb for Vera, so Hugh's `word` there goes first. `goes` is on
  // Ebb too, but its `movesTo` names `arrives`, which makes it part of a move.
  const word = change('word', 'Ebb', 'Hugh', {})
  const move = [change('leaves', 'Ebb', 'Vera', { movesTo: ['stands'], waitsFor: ['stands'] })]
  const changes = [...exchange, word, ...move, change('stands', 'Slack', 'Vera', {})]
  expect(correctionsOfMoved(changes)).toEqual([word])
})

test('what stands on a new page is not cut before a paragraph that is told from its like by it', () => {
  const changes = [
    change('stood', 'Ebb', 'Hugh', { standsOn: 'Noon' }),
    change('like', 'Ebb', 'Hugh', { rebased: { find: 'stood\n\nlike', replace: 'stood' } }),
    change('leaves', 'Ebb', 'Hugh', { movesTo: ['stands'], waitsFor: ['stands'] }),
    change('stands', 'Flood', 'Hugh', {}),
  ]
  // `stood` is held back because the rebased text of `like` contains it.
  expect(correctionsOfMoved(changes)).toEqual([])
})
