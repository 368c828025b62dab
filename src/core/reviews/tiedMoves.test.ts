/*
 * Checks that a tie between two undecided changes of an earlier return is carried over to the ids
 * they have now.
 */
import { expect, test } from 'vitest'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { withMoves } from './tiedMoves'

test('a move that waits for her stays one decision, though its words were corrected beyond knowing', () => {
  const edit = (id: string, page: string, find: string, replace: string): SuggestedEdit => ({
    ...{ id, page, find, replace },
    file: `Chapters/${page}.md`,
    reason: '',
  })
  const changes = (cut: string, came: string) => [
    edit(cut, 'Ebb', '“A goose, a fool, a fish!”', ''),
    edit(came, 'Flood', '“No.”', '“No.”\n\n“A duck, a mule, a fish!”'),
  ]
  const [cut, came] = changes('1', '2') as [SuggestedEdit, SuggestedEdit]
  const open = [{ ...cut, movesTo: ['2'] }, came]
  // No moves are passed, so the tie can come only from `open`: equal file, find and replace turn
  // '2' into '4'.
  const [again] = withMoves(changes('3', '4'), [], { pages: [], open, mayAdd: true })
  expect(again?.movesTo).toEqual(['4'])
})
