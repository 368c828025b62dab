// What is left of a suggestion in whose words the author has written.
//
// Three texts are merged whenever she writes there: its paragraphs as they were when all of it fitted, the same with the suggestion
// made, and what she has now. So her sentence stays as she writes it, the rest of the suggestion is still offered, and all
// of it is back with the old words. She may take those elsewhere.

import type { Node } from '@tiptap/pm/model'
import { Selection, type Transaction } from '@tiptap/pm/state'
import { straightQuotes } from '../../../shared/book/text/quotes'
import { mergedTogether } from '../../../shared/reviews/merge/merge'
import { linesOf, PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { wordsIn } from '../../../shared/reviews/text/phrases'
import { SENTENCE_GAP } from '../../../shared/reviews/text/sentenceGaps'
import { type TextEdit, withEditsMade } from '../../../shared/reviews/text/suggestionEdits'
import { groupsOf } from '../../../shared/values'
import { editsAt } from './accepting/applySuggestion'
import { italicsIn, withEnds, withoutEnds } from './italicEnds'
import { isFilled, type Range, shifted, widened } from './ranges'
import { clash, decisionOf, isShown, type Passage, type SuggestionItem } from './suggestionItem'
import { textBetweenBlocks, wordBlocksOf } from './textBlocks'

export interface PageChange {
  tr: Transaction
  /** The places that it has changed. */
  changed: readonly Range[]
  /** It accepts other suggestions, which leave these as they are. */
  isDecision: boolean
  /** What it puts in may have been taken from elsewhere. */
  mayPaste: boolean
}

export interface Followed {
  was: SuggestionItem
  /** Without a mark where nothing of it can be made. */
  now: SuggestionItem
  /** The author has made it herself. */
  isMade?: boolean
  /** Its marks only move along with the text. */
  isMapped?: boolean
}

type Begun = SuggestionItem & { passage: Passage }

/** For suggestions that are decided together. */
export function mergedAnew(change: PageChange, items: readonly SuggestionItem[]): Followed[] {
  const { tr, mayPaste } = change
  const begun = items.map((item): Begun => {
    const passage = withJoined(change, item.passage ?? passageOf(tr.before, item))
    const ranges = passage.ranges.map((range) => widened(tr, range))
    const pasted = mayPaste ? pastedFrom(change, { ...passage, ranges }) : []
    const left = pasted.length > 0 ? ranges.filter((range) => textAt(tr.doc, range).trim()) : ranges
    return { ...item, passage: { ...passage, ranges: joined([...left, ...pasted]) } }
  })
  return followedIn(tr.doc, begun).map((one, index) => ({ ...one, was: items[index] as SuggestionItem }))
}

/** Of these, which have gone with their words from another page, those whose words the author puts in here. */
export function inPastedWords(change: PageChange, gone: readonly SuggestionItem[]): SuggestionItem[] {
  return groupsOf(gone, decisionOf).flatMap((together) => {
    const here = together.flatMap((item): Begun | [] => {
      const ranges = item.passage ? pastedFrom(change, { ...item.passage, ranges: [] }) : []
      return item.passage && ranges.length > 0 ? { ...item, passage: { ...item.passage, ranges } } : []
    })
    const now = here.length === together.length ? followedIn(change.tr.doc, here).map(({ now }) => now) : []
    return now.every(isShown) ? now : []
  })
}

/** One that is accepted: an undo may bring it back among words that have changed since. */
export function withPassage(tr: Transaction, item: SuggestionItem): SuggestionItem {
  const passage = item.passage ?? passageOf(tr.before, item)
  return { ...item, passage: { ...passage, ranges: passage.ranges.map((range) => widened(tr, range)) } }
}

function passageOf(doc: Node, item: SuggestionItem): Passage {
  const { from, to } = paragraphsAround(doc, item)
  const was = textAt(doc, { from, to })
  const wished = was.slice(0, item.from - from) + withEnds(item.replace, item.emph ?? []) + was.slice(item.to - from)
  return { ranges: [{ from, to }], was, wished, item: shifted(item, -from) }
}

/** The paragraphs that have some words of the range, or at which it begins or ends. */
export function paragraphsAround(doc: Node, { from, to }: Range): Range {
  const blocks = wordBlocksOf(doc, from, to)
  const [first, last] = [blocks[0], blocks.at(-1)]
  if (first && last) return { from: first.pos, to: last.pos + last.text.length }
  const $from = doc.resolve(from)
  return $from.parent.isTextblock && from === to ? { from: $from.start(), to: $from.end() } : { from, to: from }
}

/** With the paragraphs to which the author joins it. */
function withJoined({ tr, changed }: PageChange, passage: Passage): Passage {
  const [range, ...others] = passage.ranges
  if (!range) return passage
  const now = widened(tr, range)
  const before = { mapping: tr.mapping.invert() }
  const beside = changed
    .filter(({ from, to }) => from <= now.to && now.from <= to)
    .map((one) => widened(before, one))
    .flatMap(({ from, to }) => wordBlocksOf(tr.before, from, to))
  if (beside.length === 0) return passage
  const all = {
    from: Math.min(range.from, ...beside.map(({ pos }) => pos)),
    to: Math.max(range.to, ...beside.map(({ pos, text }) => pos + text.length)),
  }
  const own = withinBlocks(tr.before, range)
  const lead = textAt(tr.before, { from: all.from, to: own.from })
  const trail = textAt(tr.before, { from: own.to, to: all.to })
  return {
    ranges: [all, ...others],
    was: lead + passage.was + trail,
    wished: lead + passage.wished + trail,
    item: shifted(passage.item, lead.length),
  }
}

function followedIn(doc: Node, items: readonly Begun[]): Followed[] {
  const texts = items.map(({ passage }) => passage.ranges.map((range) => textAt(doc, range)))
  const whole = items.flatMap((was, index) => whereWhole(was, texts[index] ?? []))
  if (whole.length === items.length) return whole

  const here = new Set(items.map(({ id }) => id))
  const leaving = items.flatMap(({ movesTo, passage }) =>
    movesTo?.some((id) => !here.has(id)) ? passage.item.edits.flatMap(({ gone }) => linesOf(gone)) : [],
  )
  const merged = mergedTogether(
    items.map(({ passage: { was, wished } }, index) => ({ was, wished, own: texts[index] ?? [] })),
    leaving,
  )
  if (!merged) return items.map((was) => ({ was, now: withoutMark(was) }))
  const followed = items.map((was, index) => withMerged(doc, was, texts[index] ?? [], merged.made[index]?.pages ?? []))
  const shown = followed.flatMap(({ now }) => (isShown(now) ? now : []))
  // Where she has brought both ends of a move together, each might do all of it.
  const meet = shown.some((one, index) => shown.slice(index + 1).some((other) => clash(one, other)))
  if (meet) return items.map((was) => ({ was, now: withoutMark(was) }))
  // Of what goes to another page, she has cut all.
  const isMade = merged.isWhole && leaving.length === 0 && followed.every((one) => one.isMade)
  return followed.map((one) => ({ ...one, isMade: one.isMade && merged.isWhole && (isMade || shown.length > 0) }))
}

/** All of it is back where all of its words are. Their quotation marks may have been curled on the way. */
function whereWhole(was: Begun, texts: readonly string[]): Followed[] {
  const { passage } = was
  const isWhole = (text: string) => straightQuotes(text) === straightQuotes(passage.was)
  const range = texts.join('').length === passage.was.length ? passage.ranges[texts.findIndex(isWhole)] : undefined
  return range ? [{ was, now: shifted(passage.item, range.from) }] : []
}

/** `texts` are what she has in each of its ranges, and `wanted` the paragraphs that the merge has put there. */
function withMerged(doc: Node, was: Begun, texts: readonly string[], wanted: readonly string[][]): Followed {
  const { passage, standsOn, style } = was
  const edits = passage.ranges.flatMap((range, index) =>
    editsTo(doc, range, wanted[index]?.join(PARAGRAPH_BREAK) ?? ''),
  )
  const own = texts.flatMap(linesOf)
  // Of a paragraph that has gone to another page, nothing that she has written since stays behind.
  const leavesPart = standsOn !== undefined && wanted.flat().some((line) => !own.includes(line))
  if (edits.length > 0) return { was, now: leavesPart ? withoutMark(was) : withEdits(doc, was, edits) }
  const isHers = own.length > 0 && own.join() === linesOf(withoutEnds(passage.wished)).join()
  // Where she has corrected them first, she may have taken them elsewhere.
  const onlyCuts = !style && passage.item.edits.every(({ gone, insert }) => gone.trim() && !insert.trim())
  return { was, now: withoutMark(was), isMade: isHers || (onlyCuts && isShown(was)) }
}

function withoutMark(item: Begun): SuggestionItem {
  const from = item.passage.ranges[0]?.from ?? 0
  return { ...item, from, to: from, original: '', replace: '', edits: [], emph: undefined, style: undefined }
}

/** `edits` have positions in the document. */
export function withEdits(doc: Node, item: SuggestionItem, edits: readonly TextEdit[]): SuggestionItem {
  const [from, to] = [Math.min(...edits.map((edit) => edit.from)), Math.max(...edits.map((edit) => edit.to))]
  const original = textBetweenBlocks(doc, from, to)
  const counted = edits.map((edit) => shifted(edit, -from))
  const replace = withEditsMade(original, counted)
  const words = counted.flatMap((edit) => {
    const insert = withoutEnds(edit.insert)
    return insert === edit.gone ? [] : { ...edit, insert }
  })
  const emph = item.emph && italicsIn(replace)
  return { ...item, from, to, original, replace: withoutEnds(replace), emph, edits: words }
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
  const blocks = wordBlocksOf(doc, from, to)
  const [first, last] = [blocks[0], blocks.at(-1)]
  return first && last
    ? { from: Math.max(from, first.pos), to: Math.min(to, last.pos + last.text.length) }
    : { from, to }
}

const textAt = (doc: Node, { from, to }: Range) => textBetweenBlocks(doc, from, to)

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
export function pastedFrom({ tr, changed }: PageChange, { was, ranges }: Passage): Range[] {
  const isHere = (range: Range) => ranges.some(({ from, to }) => from <= range.from && range.to <= to)
  const textOf = (range: Range) => straightQuotes(textAt(tr.doc, range))
  const pasted = changed.filter((range) => isFilled(range) && !isHere(range) && isPassage(textOf(range)))
  if (pasted.length === 0) return []
  const here = ranges.map(textOf).join('\n')
  const missing = was
    .split(/\n+/)
    .flatMap((line) => line.split(SENTENCE_GAP).map(straightQuotes))
    .filter((sentence) => isPassage(sentence) && !here.includes(sentence))
  const taken = pasted.filter((range) => missing.some((sentence) => textOf(range).includes(sentence)))
  return taken.map((range) => withinBlocks(tr.doc, range))
}
