// A suggestion while the author writes around the words that it changes.
//
// Each of its edits keeps its place until she changes the words that it takes out, or those beside which it puts something.
// From then on, three texts are merged anew whenever she writes there: the paragraphs as they were when all of it fitted, the
// same with the suggestion made, and what she has now. So her sentence stays as she writes it, the rest of the suggestion is
// still offered, and all of it is back with the old words.

import type { Node } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { straightQuotes } from '../../../shared/book/text/quotes'
import { mergedBook } from '../../../shared/reviews/merge/mergedBook'
import { movesOf } from '../../../shared/reviews/moves/bookMoves'
import { sideOf } from '../../../shared/reviews/placing/clashingEdits'
import { linesOf, PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { wordsIn } from '../../../shared/reviews/text/phrases'
import { SENTENCE_GAP } from '../../../shared/reviews/text/sentenceGaps'
import { type TextEdit, withEditsMade } from '../../../shared/reviews/text/suggestionEdits'
import { groupsOf } from '../../../shared/values'
import { editsAt } from './accepting/applySuggestion'
import { hasParagraphStyle } from './accepting/paragraphStyles'
import { italicsIn, withEnds, withoutEnds } from './italicEnds'
import { insertedRanges, type Range, shifted, widened } from './ranges'
import { decisionOf, isShown, type Passage, type SuggestionItem } from './suggestionItem'
import { textBetweenBlocks, textBlocksOf, wordBlocksOf } from './textBlocks'

export interface Followed {
  was: SuggestionItem
  /** Without a mark where nothing of it can be made. */
  now: SuggestionItem
  /** The author has made it herself. */
  isMade: boolean
  /** It has only gone along with the text around it. */
  isAway?: boolean
}

interface Change {
  tr: Transaction
  /** It accepts other suggestions, which leave these as they are. */
  isDecision: boolean
  /** What it puts in may have been taken from elsewhere. */
  mayPaste: boolean
}

export function followWriting(change: Change, items: readonly SuggestionItem[]): Followed[] {
  const { tr, isDecision } = change
  const changed = tr.changedRange()
  const blocks = changed ? wordBlocksOf(tr.doc, changed.from, changed.to) : []
  const near = changed && {
    from: Math.min(changed.from, ...blocks.map(({ pos }) => pos)),
    to: Math.max(changed.to, ...blocks.map(({ pos, text }) => pos + text.length)),
  }
  const away = new Map(items.map((item) => [item, movedAlong(change, item, near)]))
  const kept = new Map(items.map((item) => [item, away.get(item) ?? keptInPlace(tr, item, isDecision)]))
  const begun = items.filter((item) => !kept.get(item) && !item.passage && !item.move)
  return groupsOf(withLikelyMoves(tr, items, begun), decisionOf).flatMap((together) => {
    const now = together.map((item) => kept.get(item))
    if (now.every((item) => item !== undefined))
      return followedBy(together, now).map((one) => ({ ...one, isAway: away.get(one.was) !== undefined }))
    return together.some(({ style }) => style)
      ? together.map((item) => followStyle(tr, item))
      : mergedAnew(change, together)
  })
}

/**
 * Two changes that may move a sentence are decided one by one. But once the author has written in one of them, they are one
 * decision: the other would lose or double that sentence.
 */
function withLikelyMoves(
  tr: Transaction,
  items: readonly SuggestionItem[],
  begun: readonly SuggestionItem[],
): readonly SuggestionItem[] {
  if (begun.length === 0) return items
  const edits = items.map(({ id, by, style, original, replace }) => ({ id, by, style, find: original, replace }))
  const moves = movesOf(textBlocksOf(tr.before), edits, { orLikely: true })
  const moveOf = (item: SuggestionItem) => moves.get(items.indexOf(item))
  const tied = new Set(begun.flatMap((item) => moveOf(item) ?? []))
  return items.map((item) => {
    const move = moveOf(item) ?? -1
    return tied.has(move) ? { ...item, move: items[move]?.id } : item
  })
}

const followedBy = (items: readonly SuggestionItem[], now: readonly SuggestionItem[]) =>
  now.map((item, index): Followed => ({ was: items[index] as SuggestionItem, now: item, isMade: false }))

/** Undefined where the change is in its paragraphs, which are `near` then, or has put words of it elsewhere. */
function movedAlong(change: Change, item: SuggestionItem, near: Range | null): SuggestionItem | undefined {
  const { tr } = change
  const { mapping } = tr
  const { passage, from } = item
  const isTouched = (range: Range) => {
    const now = widened(tr, range)
    return !!near && now.from <= near.to && near.from <= now.to
  }
  const by = mapping.map(from, 1) - from
  if ([item, ...(passage?.ranges ?? [])].some(isTouched)) return undefined
  if (!passage) return by === 0 ? item : shifted(item, by)
  const now = { ...passage, ranges: passage.ranges.map((range) => widened(tr, range)) }
  return change.mayPaste && pastedFrom(tr, now).length > 0 ? undefined : { ...shifted(item, by), passage: now }
}

/** Undefined where the author has written in its words, or right beside them. */
function keptInPlace(tr: Transaction, item: SuggestionItem, isDecision: boolean): SuggestionItem | undefined {
  const { mapping, doc } = tr
  const [from, to] = [mapping.map(item.from, 1), mapping.map(item.to, -1)]
  if (isDecision && item.emph?.length && from < to && textBetweenBlocks(doc, from, to) === item.original)
    return { ...item, from, to }
  // What moves takes along all that she writes in its paragraph.
  if (item.passage || item.style || item.emph?.length || (item.move && !isDecision)) return undefined
  const edits = item.edits.map((edit) => editNow(tr, shifted(edit, item.from), isDecision))
  return edits.every((edit) => edit !== undefined) ? withEdits(doc, item, edits) : undefined
}

/** Undefined where no word stands between it and the change. */
function editNow(tr: Transaction, edit: TextEdit, isDecision: boolean): TextEdit | undefined {
  const { mapping, before, doc } = tr
  const now = { from: mapping.map(edit.from, 1), to: mapping.map(edit.to, -1) }
  if (!edit.gone) {
    const $from = before.resolve(edit.from)
    // What is put behind a paragraph's last word stays there, whatever paragraph comes next.
    const side = sideOf(edit) || ($from.parentOffset === $from.parent.content.size ? -1 : 1)
    now.from = now.to = mapping.map(edit.from, side)
  }
  if (!isDecision && !isApart(tr, now)) return undefined
  // What was accepted beside it may have taken its space along.
  const gone = now.from < now.to ? textBetweenBlocks(doc, now.from, now.to) : ''
  const isThere = gone.trim() === edit.gone.trim() && doc.resolve(now.from).parent.isTextblock
  return isThere ? { ...edit, ...now, gone } : undefined
}

/** Whether a whole word stands between the place and the change. She may be writing in the next one letter by letter. */
function isApart(tr: Transaction, { from, to }: Range): boolean {
  const changed = tr.changedRange()
  if (!changed) return true
  const before = changed.to < from ? textBetweenBlocks(tr.doc, changed.to, from) : ''
  const behind = to < changed.from ? textBetweenBlocks(tr.doc, to, changed.from) : ''
  return /[^\p{L}\p{N}].*[\p{L}\p{N}]/su.test(before) || /[\p{L}\p{N}].*[^\p{L}\p{N}]/su.test(behind)
}

/** `edits` have positions in the document. */
function withEdits(doc: Node, item: SuggestionItem, edits: readonly TextEdit[]): SuggestionItem {
  const [from, to] = [Math.min(...edits.map((edit) => edit.from)), Math.max(...edits.map((edit) => edit.to))]
  const original = textBetweenBlocks(doc, from, to)
  const counted = edits.map((edit) => shifted(edit, -from))
  const replace = withEditsMade(original, counted)
  const words = counted.flatMap((edit) => {
    const insert = withoutEnds(edit.insert)
    return insert === edit.gone ? [] : { ...edit, insert }
  })
  return {
    ...item,
    from,
    to,
    original,
    replace: withoutEnds(replace),
    emph: item.emph && italicsIn(replace),
    edits: words,
  }
}

/** The paragraphs of which the range has some words, or that it is in. */
function paragraphsAround(doc: Node, { from, to }: Range): Range {
  const blocks = wordBlocksOf(doc, from, to).filter(({ pos, text }) => from < pos + text.length && pos < to)
  const [first, last] = [blocks[0], blocks.at(-1)]
  if (first && last) return { from: first.pos, to: last.pos + last.text.length }
  const $from = doc.resolve(from)
  return $from.parent.isTextblock && from === to ? { from: $from.start(), to: $from.end() } : { from, to: from }
}

/** A paragraph can have another style whatever she writes in it. */
function followStyle(tr: Transaction, was: SuggestionItem): Followed {
  const { doc, mapping } = tr
  const [from, to] = [mapping.map(was.from, 1), mapping.map(was.to, -1)]
  if (from >= to) return { was, now: { ...was, from, to: from, style: undefined, edits: [] }, isMade: false }
  const paragraph = paragraphsAround(doc, { from, to: from })
  const original = textBetweenBlocks(doc, paragraph.from, paragraph.to)
  const now = { ...was, ...paragraph, original, replace: original }
  return { was, now, isMade: hasParagraphStyle(doc, from, was.style ?? '') }
}

function passageOf(doc: Node, item: SuggestionItem): Passage {
  const { from, to } = paragraphsAround(doc, item)
  const was = textBetweenBlocks(doc, from, to)
  const [start, end] = [item.from - from, item.to - from]
  const wished = was.slice(0, start) + withEnds(item.replace, item.emph ?? []) + was.slice(end)
  return { ranges: [{ from, to }], was, wished, item: shifted(item, -from) }
}

/** One that is accepted: an undo may bring it back among words that have changed since. */
export function withPassage(tr: Transaction, item: SuggestionItem): SuggestionItem {
  const passage = item.passage ?? passageOf(tr.before, item)
  return { ...item, passage: { ...passage, ranges: passage.ranges.map((range) => widened(tr, range)) } }
}

function mergedAnew({ tr, mayPaste }: Change, items: readonly SuggestionItem[]): Followed[] {
  const now = items.map((item) => {
    const passage = withJoined(tr, item.passage ?? passageOf(tr.before, item))
    const all = passage.ranges.map((range) => widened(tr, range))
    const pasted = mayPaste ? pastedFrom(tr, { ...passage, ranges: all }) : []
    const ranges = pasted.length > 0 ? all.filter((range) => textAt(tr.doc, range).trim()) : all
    return {
      ...item,
      passage: { ...passage, ranges: joined([...ranges, ...pasted]) },
    }
  })
  return mergedIn(tr.doc, now).map((one, index) => ({ ...one, was: items[index] as SuggestionItem }))
}

/** With the paragraphs to which the author joins it, which are not hers to move. */
function withJoined(tr: Transaction, passage: Passage): Passage {
  const [range, ...others] = passage.ranges
  const changed = tr.changedRange()
  if (!range || !changed) return passage
  const was = widened({ mapping: tr.mapping.invert() }, changed)
  if (was.to < range.from || range.to < was.from) return passage
  const beside = wordBlocksOf(tr.before, was.from, was.to)
  const all = {
    from: Math.min(range.from, ...beside.map(({ pos }) => pos)),
    to: Math.max(range.to, ...beside.map(({ pos, text }) => pos + text.length)),
  }
  const lead = textAt(tr.before, { from: all.from, to: range.from })
  const trail = textAt(tr.before, { from: range.to, to: all.to })
  return {
    ranges: [all, ...others],
    was: lead + passage.was + trail,
    wished: lead + passage.wished + trail,
    item: shifted(passage.item, lead.length),
  }
}

function mergedIn(doc: Node, items: readonly (SuggestionItem & { passage: Passage })[]): Followed[] {
  const texts = items.map(({ passage }) => passage.ranges.map((range) => textAt(doc, range)))
  // Quotation marks may be curled where they are pasted.
  const whereWhole = items.map(({ passage: { was, ranges } }, index) => {
    const isWhole = (text: string) => straightQuotes(text) === straightQuotes(was)
    return texts[index]?.join('').length === was.length ? ranges[texts[index]?.findIndex(isWhole) ?? -1] : undefined
  })
  if (whereWhole.every((range) => range !== undefined))
    return followedBy(
      items,
      items.map(({ passage: { item } }, index) => shifted(item, whereWhole[index]?.from ?? 0)),
    )

  // Each range is a page, of which only the first one had the passage.
  const pagesOf = (text: (passage: Passage) => string) =>
    items.flatMap(({ passage }) => passage.ranges.map((_, index) => (index === 0 ? linesOf(text(passage)) : [])))
  const { pages, told } = mergedBook({
    was: pagesOf(({ was }) => was),
    now: pagesOf(({ wished }) => wished),
    other: texts.flat().map(linesOf),
  })
  const all = items.map((was, index): Followed => {
    const { passage } = was
    const wanted = pages.splice(0, passage.ranges.length)
    const edits = passage.ranges.flatMap((range, k) => editsTo(doc, range, wanted[k]?.join(PARAGRAPH_BREAK) ?? ''))
    // Of a paragraph that has gone to another page, nothing that she has written since stays behind.
    const own = texts[index]?.flatMap(linesOf)
    const isGone = was.standsOn !== undefined || !!was.movesTo?.length
    const leavesPart = isGone && wanted.flat().some((line) => !own?.includes(line))
    const [{ from }] = passage.ranges as [Range]
    const ended = { ...was, from, to: from, original: '', replace: '', edits: [], emph: undefined }
    const now = edits.length > 0 && !leavesPart ? withEdits(doc, was, edits) : ended
    const isHers = !!own?.length && own.join() === linesOf(withoutEnds(passage.wished)).join()
    // Where she has corrected them first, she may have taken them elsewhere.
    const onlyCuts = isShown(was) && passage.item.edits.every(({ gone, insert }) => gone.trim() && !insert.trim())
    return { was, now, isMade: told.length === 0 && !isShown(now) && (isHers || onlyCuts) }
  })
  // Of words that move, both ends are made or neither.
  const isOver = !all.some(({ now }) => isShown(now)) && !all.every(({ isMade }) => isMade)
  const isTorn = told.length > 0 && !all.every(({ now }) => isShown(now))
  if (!isOver && !isTorn) return all
  return all.map(({ was, now }) => ({ was, now: { ...now, edits: [], emph: undefined }, isMade: false }))
}

/** Those that touch are one. */
function joined(ranges: readonly Range[]): Range[] {
  const all: Range[] = []
  for (const range of ranges.toSorted((a, b) => a.from - b.from)) {
    const last = all.at(-1)
    if (last && range.from <= last.to) all[all.length - 1] = { from: last.from, to: Math.max(last.to, range.to) }
    else all.push(range)
  }
  return all
}

/** From the first of its words' paragraphs to the last. */
function withinBlocks(doc: Node, { from, to }: Range): Range {
  const blocks = from < to ? wordBlocksOf(doc, from, to) : []
  const [first, last] = [blocks[0], blocks.at(-1)]
  return first && last
    ? { from: Math.max(from, first.pos), to: Math.min(to, last.pos + last.text.length) }
    : { from, to }
}

const textAt = (doc: Node, { from, to }: Range) => (from < to ? textBetweenBlocks(doc, from, to) : '')

/** What turns the words there into others. New paragraphs stand beside the nearest one where she has taken out all. */
function editsTo(doc: Node, range: Range, wanted: string): TextEdit[] {
  const { from, to } = withinBlocks(doc, range)
  const text = textAt(doc, { from, to })
  // The space goes along.
  const original = wanted ? text.trim() : text
  const start = from + (wanted ? Math.max(0, text.search(/\S/)) : 0)
  const at = { from: start, to: start + original.length, original }
  const $at = doc.resolve(start)
  if (original || !wanted || $at.parent.isTextblock) return editsAt(doc, at, wanted).map((edit) => shifted(edit, start))
  const [before, behind] = [-1, 1].map((by) => Selection.findFrom($at, by, true))
  // Not as an item of a list that stands beside it.
  const isNext = !before || (behind && behind.$from.depth === $at.depth + 1 && before.$from.depth > $at.depth + 1)
  const pos = (isNext ? behind : before)?.from
  if (pos === undefined) return []
  return [{ from: pos, to: pos, gone: '', insert: isNext ? wanted + PARAGRAPH_BREAK : PARAGRAPH_BREAK + wanted }]
}

/** Nobody types more words than one at once. */
const isPassage = (text: string) => wordsIn(text).length > 1

/** Where the author puts sentences that were there: she may have cut and pasted them, or dragged them. */
function pastedFrom(tr: Transaction, { was, ranges }: Passage): Range[] {
  const isHere = (range: Range) => ranges.some(({ from, to }) => from <= range.from && range.to <= to)
  const textOf = (range: Range) => straightQuotes(textAt(tr.doc, range))
  const pasted = insertedRanges(tr).filter((range) => !isHere(range) && isPassage(textOf(range)))
  if (pasted.length === 0) return []
  const here = ranges.map(textOf).join('\n')
  const missing = straightQuotes(was)
    .split(/\n+/)
    .flatMap((line) => line.split(SENTENCE_GAP))
    .filter((sentence) => isPassage(sentence) && !here.includes(sentence))
  const taken = pasted.filter((range) => missing.some((sentence) => textOf(range).includes(sentence)))
  return taken.map((range) => withinBlocks(tr.doc, range))
}

/** Of these, which have gone with their words from another page, those whose words the author puts in here. */
export function inPastedWords(tr: Transaction, gone: readonly SuggestionItem[]): SuggestionItem[] {
  return groupsOf(gone, decisionOf).flatMap((together) => {
    const here = together.flatMap((item) => {
      const ranges = item.passage ? pastedFrom(tr, { ...item.passage, ranges: [] }) : []
      return item.passage && ranges.length > 0 ? { ...item, passage: { ...item.passage, ranges } } : []
    })
    const now = here.length === together.length ? mergedIn(tr.doc, here) : []
    return now.every(({ now }) => isShown(now)) ? now.map(({ now }) => now) : []
  })
}
