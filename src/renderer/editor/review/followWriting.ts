// What a change of the page's text does to the suggestions on it.
//
// Most only move along with the text. One near the change keeps its place while a word stands between the two. Otherwise the
// paragraphs in which it stands are merged anew, and that tells what is left of it.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { movesBetween } from '../../../shared/reviews/merge/movedTogether'
import { sideOf } from '../../../shared/reviews/placing/clashingEdits'
import type { TextEdit } from '../../../shared/reviews/text/suggestionEdits'
import { groupsOf, tiedTogether } from '../../../shared/values'
import { is } from '../model/nodeQueries'
import { hasParagraphStyle } from './accepting/paragraphStyles'
import { type Followed, mergedAnew, type PageChange, paragraphsAround, pastedFrom, withEdits } from './mergedAnew'
import { type Range, shifted, widened } from './ranges'
import { decisionOf, type SuggestionItem } from './suggestionItem'
import { textBetweenBlocks, wordBlocksOf } from './textBlocks'

export function followWriting(change: PageChange, items: readonly SuggestionItem[]): Followed[] {
  const near = changedParagraphs(change)
  const begun: SuggestionItem[] = []
  const inPlace = new Map<SuggestionItem, Followed>()
  for (const was of items) {
    const along = movedAlong(change, was, near)
    const now = along ?? keptInPlace(change, was)
    if (now) inPlace.set(was, { was, now, isMapped: along !== undefined })
    else if (!was.passage) begun.push(was)
  }
  if (inPlace.size === items.length) return [...inPlace.values()]
  return groupsOf(withExchanges(change.tr.before, items, begun), decisionOf).flatMap((together) => {
    const followed = together.flatMap((item) => inPlace.get(item) ?? [])
    if (followed.length === together.length) return followed
    return followStyle(change.tr, together[0]) ?? mergedAnew(change, together)
  })
}

/** Where the text has changed, with the paragraphs that begin or end there. */
function changedParagraphs({ tr, changed }: PageChange): Range[] {
  return changed.map(({ from, to }) => {
    const blocks = wordBlocksOf(tr.doc, from, to)
    return {
      from: Math.min(from, ...blocks.map(({ pos }) => pos)),
      to: Math.max(to, ...blocks.map(({ pos, text }) => pos + text.length)),
    }
  })
}

/**
 * Changes between which the editor may have moved words are decided one by one. But once the author has written in one of them,
 * they are one decision: another would lose those words, or double them.
 */
function withExchanges(
  doc: Node,
  items: readonly SuggestionItem[],
  begun: readonly SuggestionItem[],
): readonly SuggestionItem[] {
  if (begun.length === 0) return items
  // A title has words of the text below it, and takes none away.
  const ofText = items.filter(({ from }) => !is(doc.resolve(from).parent, 'heading'))
  const changes = ofText.map((item) => ({ find: item.original, replace: item.replace, item }))
  const page = textBetweenBlocks(doc, 0, doc.content.size)
  const moves = groupsOf(changes, ({ item }) => item.by).flatMap((own) => movesBetween(own, page))
  const decisions = tiedTogether([...moves.map((ends) => ends.map(({ item }) => item)), ...groupsOf(items, decisionOf)])
  const exchanging = new Map(begun.flatMap((first) => (decisions.get(first) ?? []).map((item) => [item, first.id])))
  return items.map((item) => (exchanging.has(item) ? { ...item, move: exchanging.get(item) } : item))
}

/** Undefined where the change is in its paragraphs, or has put words of it elsewhere. */
function movedAlong(change: PageChange, item: SuggestionItem, near: readonly Range[]): SuggestionItem | undefined {
  const { tr, mayPaste } = change
  const { passage, from } = item
  const isTouched = (range: Range) => {
    const now = widened(tr, range)
    return near.some(({ from, to }) => now.from <= to && from <= now.to)
  }
  if (isTouched(item) || passage?.ranges.some(isTouched)) return undefined
  const by = tr.mapping.map(from, 1) - from
  if (!passage) return by === 0 ? item : shifted(item, by)
  const now = { ...passage, ranges: passage.ranges.map((range) => widened(tr, range)) }
  return mayPaste && pastedFrom(change, now).length > 0 ? undefined : { ...shifted(item, by), passage: now }
}

/** Undefined where the author has written in its words, or right beside them. */
function keptInPlace(change: PageChange, item: SuggestionItem): SuggestionItem | undefined {
  const { isDecision, tr } = change
  const { mapping, doc } = tr
  const [from, to] = [mapping.map(item.from, 1), mapping.map(item.to, -1)]
  if (isDecision && item.emph?.length && from < to && textBetweenBlocks(doc, from, to) === item.original)
    return { ...item, from, to }
  // What moves takes along all that she writes in its paragraph.
  if (item.passage || item.style || item.emph?.length || (item.move && !isDecision)) return undefined
  const edits = item.edits.flatMap((edit) => editNow(change, shifted(edit, item.from)) ?? [])
  return edits.length === item.edits.length ? withEdits(doc, item, edits) : undefined
}

/** Undefined where no word stands between it and the change. */
function editNow(change: PageChange, edit: TextEdit): TextEdit | undefined {
  const { mapping, before, doc } = change.tr
  const now = { from: mapping.map(edit.from, 1), to: mapping.map(edit.to, -1) }
  if (!edit.gone) {
    const $from = before.resolve(edit.from)
    // What is put behind a paragraph's last word stays there, whatever paragraph comes next.
    const side = sideOf(edit) || ($from.parentOffset === $from.parent.content.size ? -1 : 1)
    now.from = now.to = mapping.map(edit.from, side)
  }
  if (!change.isDecision && !isApart(change, now)) return undefined
  // What was accepted beside it may have taken its space along.
  const gone = textBetweenBlocks(doc, now.from, now.to)
  const isThere = gone.trim() === edit.gone.trim() && doc.resolve(now.from).parent.isTextblock
  return isThere ? { ...edit, ...now, gone } : undefined
}

/** Whether a whole word stands between the place and the changes. She may be writing in the next one letter by letter. */
function isApart({ tr, changed }: PageChange, { from, to }: Range): boolean {
  if (changed.some((one) => one.from <= to && from <= one.to)) return false
  const [last, next] = [changed.findLast((one) => one.to < from), changed.find((one) => to < one.from)]
  return (
    (!last || /[^\p{L}\p{N}].*[\p{L}\p{N}]/su.test(textBetweenBlocks(tr.doc, last.to, from))) &&
    (!next || /[\p{L}\p{N}].*[^\p{L}\p{N}]/su.test(textBetweenBlocks(tr.doc, to, next.from)))
  )
}

/** A paragraph can have another style whatever she writes in it. Undefined where it has gone. */
function followStyle({ doc, mapping }: Transaction, was: SuggestionItem): Followed[] | undefined {
  const [from, to] = [mapping.map(was.from, 1), mapping.map(was.to, -1)]
  if (!was.style || from >= to) return undefined
  const paragraph = paragraphsAround(doc, { from, to: from })
  const original = textBetweenBlocks(doc, paragraph.from, paragraph.to)
  const now = { ...was, ...paragraph, original, replace: original }
  return [{ was, now, isMade: hasParagraphStyle(doc, from, was.style) }]
}
