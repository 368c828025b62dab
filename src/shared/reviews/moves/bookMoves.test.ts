/*
 * Checks when two edits of one page count as a move and when each is left alone, by running edits
 * made of bare texts through `movesOf` or `withMoves` and looking for a tie.
 */
import { expect, test } from 'vitest'
import type { SuggestedEdit } from '../review'
import { blocksOf } from '../text/locate'
import { movesOf, withMoves } from './bookMoves'

/**
 * Ties name edits by `id`, so it holds both texts to keep the edits of a test apart.
 */
const edit = (file: string, find: string, replace: string): SuggestedEdit => ({
  id: `${file}: ${find} → ${replace}`,
  page: file,
  file,
  find,
  replace,
  reason: '',
})

test.each([
  ['a name that is also in a paragraph that goes', 'She sat.', 'Irena sat.', 'Irena had not slept since Monday.', ''],
  ['a word that another loses', 'The house stood.', 'The vast house stood.', 'It was a vast plain.', 'It was a plain.'],
])('a sentence that gets %s is decided by itself', (_, find, replace, other, otherNow) => {
  const edits = [edit('A', find, replace), edit('A', other, otherNow)]
  expect([...movesOf(blocksOf([find, other]), edits)]).toEqual([])
})

test.each([
  ['becomes a sentence', 'He left quietly!', 'He left.', 'x\n\nQuietly.', true],
  ['is left of one', 'Gulls screamed.', '', 'x\n\nGulls!', true],
  ['goes into another sentence', 'He left quietly!', 'He left.', 'She quietly slept.', false],
])('a word that %s is decided with that change, or by itself', (_, find, replace, now, isTied) => {
  const edits = [edit('A', find, replace), edit('A', 'x', now)]
  const [cut] = withMoves(edits, new Map([['A', `${find}\n\nx`]]))
  // An edit without a tie comes back as it was, so `movesTo` is undefined rather than empty.
  expect(!!cut?.movesTo).toBe(isTied)
})

test('a line that goes now is not the one that came with an earlier return and stays', () => {
  const came = edit('A', 'The ferry sailed.', 'The ferry sailed.\n\nNobody spoke.')
  const goes = edit('A', 'Ada wept.\n\nNobody spoke.', 'Ada wept.')
  const page = `${came.replace}\n\n${goes.find} Then a bell rang.`
  // “Nobody spoke.” stands on the page twice, and an undecided cut is not tied to what an accepted
  // edit of its page has brought.
  const [, cut] = withMoves([{ ...came, outcome: 'accepted' }, goes], new Map([['A', page]]))
  expect(cut?.movesTo).toBeUndefined()
})
