// Changes that move words between them, while the author writes: all of those stay on the page, or none.

import type { Node } from '@tiptap/pm/model'
import { movesOf } from '../../../shared/reviews/bookMoves'
import { losesOrDoubles } from '../../../shared/reviews/moves'
import { mayBeMoved } from '../../../shared/reviews/tellingPassages'
import { groupsOf } from '../../../shared/values'
import { isShown, type SuggestionItem } from './applySuggestion'
import { textBlocksOf } from './textBlocks'

/** A suggestion, and what a change of the page has made of it. */
interface End {
  item: SuggestionItem
  now: SuggestionItem | 'made' | undefined
}

/** `doc` is the page before the change. */
export function withoutHalfMoves(doc: Node, all: readonly End[]): End[] {
  const moving = all.filter(({ item }) => item.move)
  const ended = new Set(
    groupsOf(moving, ({ item }) => item.move)
      .filter(endsMove)
      .flat(),
  )
  const ends = all.map((end) => (ended.has(end) ? { ...end, now: undefined } : end))
  const likely = likelyMoves(doc, ends).filter(endsMove)
  const moveOf = new Map(likely.flatMap((halves) => halves.map((end) => [end, halves[0].item.id])))
  // From now on, they are one decision.
  return ends.map((end) => {
    const move = moveOf.get(end)
    return move ? { item: { ...end.item, move }, now: undefined } : end
  })
}

/**
 * Two changes that may move a sentence are decided one by one. But where the author has ended one of them, or a part of it,
 * the other would lose or double that sentence.
 */
function likelyMoves(doc: Node, ends: readonly End[]): [End, ...End[]][] {
  const changed = new Set(ends.filter(hasLost))
  if (changed.size === 0) return []
  const edits = ends.map(({ item }) => {
    const { id, by, style, original, replace } = item.asPlaced ?? item
    return { id, by, style, find: original, replace }
  })
  const moves = movesOf(textBlocksOf(doc), edits, mayBeMoved)
  const moveOf = new Map(ends.map((end, index) => [end, moves.get(index)]))
  const moving = ends.filter((end) => moveOf.get(end) !== undefined)
  return groupsOf(moving, (end) => moveOf.get(end)).filter((all) => all.some((end) => changed.has(end)))
}

/** A cut that she has made herself does not bring its words back. */
function hasLost({ item, now }: End): boolean {
  const { edits } = item.asPlaced ?? item
  if (now === 'made') return edits.every(({ insert }) => !insert.trim())
  return !now || (isShown(now) && now.edits.length !== item.edits.length && now.edits.length < edits.length)
}

/** Whether the author has put the words that move elsewhere, or has taken them out. */
function endsMove(ends: readonly End[]): boolean {
  const live = ends.flatMap(({ item, now }) => (now && now !== 'made' ? { was: item.asPlaced ?? item, now } : []))
  if (live.length < ends.length) return ends.some(({ now }) => now !== 'made')
  const changeOf = ({ original, replace }: SuggestionItem) => ({ find: original, replace })
  const isChanged = live.some(({ was, now }) => was.original !== now.original)
  return isChanged && losesOrDoubles(live.map(({ was, now }) => ({ edit: changeOf(was), own: changeOf(now) })))
}
