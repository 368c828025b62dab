// What a change of the page's text does to the suggestions on it: they move along, take in what the author has written
// in their passage, or end.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { movesOf } from '../../../shared/reviews/bookMoves'
import { losesOrDoubles } from '../../../shared/reviews/moves'
import { mayBeMoved } from '../../../shared/reviews/tellingPassages'
import { groupsOf } from '../../../shared/values'
import { isShown, reachOf, type SuggestionItem } from './applySuggestion'
import { followEdits } from './followEdits'
import { hasParagraphStyle } from './paragraphStyles'
import { type Range, widened } from './ranges'
import { textBetweenBlocks, textBlocksOf } from './textBlocks'

/**
 * What a change of the document does to the live items. Only those that it touches are read again. `before` has those of
 * the page to which undo or redo leads back: there they are what they were.
 */
export function followText(
  tr: Transaction,
  items: readonly SuggestionItem[],
  before: ReadonlyMap<string, SuggestionItem>,
) {
  const { mapping } = tr
  const range = tr.changedRange()
  const changed = range && blocksAround(tr.doc, range)
  const touched: string[] = []
  const followed = items.map((item): SuggestionItem | 'made' | undefined => {
    const [from, to] = [mapping.map(item.from, 1), mapping.map(item.to, -1)]
    const reach = widened(tr, reachOf(item))
    const isTouched = from >= to || (changed && reach.from <= changed.to && changed.from <= reach.to)
    const was = before.get(item.id)
    if (isTouched || (was && (was.from !== from || was.to !== to))) touched.push(item.id)
    if (was) return was
    if (item.style && from < to && hasParagraphStyle(tr.doc, from, item.style)) return 'made'
    if (isTouched && !item.style) return followEdits(tr, item)
    if (isTouched && !(from < to && textBetweenBlocks(tr.doc, from, to) === item.original)) return undefined
    if (!isShown(item)) return undefined
    return from === item.from ? item : { ...item, from, to }
  })

  const all = items.map((item, index): End => ({ item, now: followed[index] }))
  const moves = groupsOf(
    all.filter(({ item }) => item.move),
    ({ item }) => item.move,
  )
  const endedMoves = new Set(moves.filter(endsMove).map(([{ item }]) => item.move))
  const ends = all.map((end) => (endedMoves.has(end.item.move) ? { item: end.item, now: undefined } : end))
  const halves = likelyMoves(tr.before, ends).filter(endsMove)
  // From now on, they are one decision.
  const ended = new Map(halves.flatMap((both) => both.map(({ item }) => [item, { ...item, move: both[0].item.id }])))
  const live: SuggestionItem[] = []
  const made: SuggestionItem[] = []
  const gone: SuggestionItem[] = []
  for (const { item, now } of ends) {
    const half = ended.get(item)
    if (half || !now) gone.push(half ?? item)
    else if (now === 'made') made.push(item)
    else live.push(now)
  }
  return { live, made, gone, touched }
}

/** An end of a move, and what a change of the page has made of it. */
interface End {
  item: SuggestionItem
  now: SuggestionItem | 'made' | undefined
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

/** The paragraphs in which the change is. */
function blocksAround(doc: Node, { from, to }: Range): Range {
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)]
  return { from: $from.parent.isTextblock ? $from.start() : from, to: $to.parent.isTextblock ? $to.end() : to }
}
