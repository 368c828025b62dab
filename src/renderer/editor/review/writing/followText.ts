// What a change of the page's text does to the suggestions on it: they move along, take in what the author has written
// in their passage, or end.

import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { hasParagraphStyle } from '../accepting/paragraphStyles'
import { inside, type Range, shifted, widened } from '../ranges'
import { isShown, reachOf, type SuggestionItem } from '../suggestionItem'
import { textBetweenBlocks } from '../textBlocks'
import { followEdits, withEdits } from './followEdits'
import { followMoves } from './followMoves'
import { withoutHalfMoves } from './halfMoves'

/**
 * What a change of the document does to the live items. Only those that it touches are read again. `before` has those of
 * the page to which undo or redo leads back: there they are what they were. Where other suggestions are accepted, one that
 * only cuts words cuts them still, though all around them may go.
 */
export function followText(
  tr: Transaction,
  items: readonly SuggestionItem[],
  before: ReadonlyMap<string, SuggestionItem>,
  isAccepting = false,
) {
  const { mapping } = tr
  const range = tr.changedRange()
  const changed = range && blocksAround(tr.doc, range)
  const touched: string[] = []
  const followed = items.map((item): SuggestionItem | 'made' | undefined => {
    const [from, to] = [mapping.map(item.from, 1), mapping.map(item.to, -1)]
    const reach = widened(tr, reachOf(item))
    const isNear = changed && reach.from <= changed.to && changed.from <= reach.to
    // Where one waited for what she would write, she may be done.
    const isTouched = from >= to || !isShown(item) || (isNear && !readsAsBefore(tr, reachOf(item)))
    const was = before.get(item.id)
    // Where paragraphs are parted or joined, its words may be as they were, but marks at their ends go astray.
    if (isTouched || isNear || (was && (was.from !== from || was.to !== to))) touched.push(item.id)
    if (was) return was
    if (item.style && from < to && hasParagraphStyle(tr.doc, from, item.style)) return 'made'
    if (!isTouched) return from === item.from ? item : { ...item, from, to }
    const onlyCuts = !item.places && item.edits.length > 0 && item.edits.every(({ insert }) => !insert)
    if (isAccepting && onlyCuts && textBetweenBlocks(tr.doc, from, to).trim() === item.original.trim()) {
      // The space beside what was accepted may have gone with that.
      const edits = item.edits.map((edit) => ({ ...edit, ...inside(tr, shifted(edit, item.from)) }))
      const cuts = edits.map((edit) => ({ ...edit, gone: textBetweenBlocks(tr.doc, edit.from, edit.to) }))
      return withEdits(tr.doc, { ...item, from, to }, cuts)
    }
    if (!item.style) {
      const now = followEdits(tr, item)
      // With a pasted paragraph, an undo takes out what was to stand beside it.
      const isTakenBack = isHistoryTransaction(tr) && item.original.trim() && now !== 'made' && !now?.original.trim()
      return isTakenBack ? undefined : now
    }
    // A paragraph can have another style whatever she writes in it.
    const paragraph = blocksAround(tr.doc, { from, to: from })
    const original = textBetweenBlocks(tr.doc, paragraph.from, paragraph.to)
    return from < to ? { ...item, ...paragraph, original, replace: original } : undefined
  })

  const ends = withoutHalfMoves(
    tr,
    followMoves(
      tr,
      items.map((item, index) => ({ item, now: followed[index] })),
    ),
  )
  return {
    live: ends.flatMap(({ now }) => (now && now !== 'made' ? now : [])),
    made: ends.flatMap(({ item, now }) => (now === 'made' ? item : [])),
    gone: ends.flatMap(({ item, now }) => (now ? [] : item)),
    touched,
  }
}

/** Whether its paragraphs are as they were. Of several places that are changed at once, none may be there. */
function readsAsBefore(tr: Transaction, range: Range): boolean {
  const [was, now] = [blocksAround(tr.before, range), blocksAround(tr.doc, widened(tr, range))]
  return textBetweenBlocks(tr.before, was.from, was.to) === textBetweenBlocks(tr.doc, now.from, now.to)
}

/** The paragraphs in which the change is. */
function blocksAround(doc: Node, { from, to }: Range): Range {
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)]
  return { from: $from.parent.isTextblock ? $from.start() : from, to: $to.parent.isTextblock ? $to.end() : to }
}
