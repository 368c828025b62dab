// What a change of the page's text does to the suggestions on it: they move along, take in what the author has written
// in their passage, or end.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/align'
import { italicRanges } from '../../../shared/reviews/emphasis'
import { OBJECT } from '../../../shared/reviews/locate'
import { merged, partsTaken } from '../../../shared/reviews/merge'
import { losesOrDoubles } from '../../../shared/reviews/moves'
import { BREAK, linesOf, type TextEdit } from '../../../shared/reviews/suggestionEdits'
import { groupsOf } from '../../../shared/values'
import { editsAt, overlap, type SuggestionItem } from './applySuggestion'
import { hasParagraphStyle } from './paragraphStyles'
import { textBetweenBlocks } from './textBlocks'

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
  const changed = tr.changedRange()
  const touched: string[] = []
  const reworded: SuggestionItem[] = []
  const followed = items.map((item): SuggestionItem | 'made' | undefined => {
    const [from, to] = [mapping.map(item.from, 1), mapping.map(item.to, -1)]
    const isTouched = from >= to || (changed && touches(tr.doc, changed, { from, to }))
    const was = before.get(item.id)
    if (isTouched || (was && (was.from !== from || was.to !== to))) touched.push(item.id)
    if (was) return was
    if (item.style && from < to && hasParagraphStyle(tr.doc, from, item.style)) return 'made'
    if (isTouched) {
      const now = inChangedWords(tr, item)
      if (!now || now === 'made') return now
      // The author may have joined the paragraphs that two of them cut.
      if (reworded.some((other) => overlap(other, now))) return undefined
      reworded.push(now)
      return now
    }
    return from === item.from ? item : { ...item, from, to }
  })

  const moving = items.flatMap((item, index) => (item.move ? { item, now: followed[index] } : []))
  const moves = groupsOf(moving, ({ item }) => item.move)
  const ended = new Set(moves.filter(endsMove).map(([{ item }]) => item.move))
  const live: SuggestionItem[] = []
  const made: SuggestionItem[] = []
  const gone: SuggestionItem[] = []
  for (const [index, item] of items.entries()) {
    const now = followed[index]
    if (!now || ended.has(item.move)) gone.push(item)
    else if (now === 'made') made.push(item)
    else live.push(now)
  }
  return { live, made, gone, touched }
}

/** An end of a move, and what a change of the page has made of it. */
interface Followed {
  item: SuggestionItem
  now: SuggestionItem | 'made' | undefined
}

/** Whether the author has put the words that move elsewhere, or has taken them out. */
function endsMove(ends: readonly Followed[]): boolean {
  const live = ends.flatMap(({ item, now }) => (now && now !== 'made' ? { was: item.asPlaced ?? item, now } : []))
  if (live.length < ends.length) return ends.some(({ now }) => now !== 'made')
  const changeOf = ({ original, replace }: SuggestionItem) => ({ find: original, replace })
  const isChanged = live.some(({ was, now }) => was.original !== now.original)
  return isChanged && losesOrDoubles(live.map(({ was, now }) => ({ edit: changeOf(was), own: changeOf(now) })))
}

export interface Range {
  from: number
  to: number
}

/** Where the change has put something in. */
export function insertedRanges({ mapping }: Pick<Transaction, 'mapping'>): Range[] {
  const ranges: Range[] = []
  for (const [index, map] of mapping.maps.entries())
    map.forEach((_from, _to, start, end) => {
      const later = mapping.slice(index + 1)
      const [from, to] = [later.map(start, 1), later.map(end, -1)]
      if (from < to) ranges.push({ from, to })
    })
  return ranges
}

/** Shorter words, and a single one, may have been written anew. */
const SHORTEST_PASTED = 8

/** Of these, the suggestions whose words the change puts in, as when the author cuts a paragraph and pastes it elsewhere. */
export function inPastedWords(tr: Transaction, items: readonly SuggestionItem[]): SuggestionItem[] {
  const { doc } = tr
  const pasted = insertedRanges(tr).flatMap(({ from, to }) =>
    to - from < SHORTEST_PASTED ? [] : { from, text: textBetweenBlocks(doc, from, to) },
  )
  return items.flatMap((item) => {
    const { original } = item
    const range = pasted.find(({ text }) => text.includes(original))
    if (!range || item.move || original.length < SHORTEST_PASTED || !/\S\s+\S/.test(original)) return []
    const from = range.from + range.text.indexOf(original)
    return reread(doc, item, { from, to: from + original.length, original })
  })
}

/** Where it is after the change, with what the change has put at its ends. */
export function widened({ mapping }: Pick<Transaction, 'mapping'>, { from, to }: Range): Range {
  return { from: mapping.map(from, -1), to: mapping.map(to, 1) }
}

function sameWords(a: string, b: string): boolean {
  return a === b || a.replace(BREAK, '\n') === b.replace(BREAK, '\n')
}

/** Behind a space at its end, an author goes on with a paragraph, and before one she writes its first word anew. */
const MOST_SPACES = 4

function touches(doc: Node, changed: Range, { from, to }: Range): boolean {
  const [end, start] = changed.from > to ? [to, changed.from] : [changed.to, from]
  return end >= start || (start - end <= MOST_SPACES && !doc.textBetween(end, start, OBJECT, OBJECT).trim())
}

const LONGEST_WORD = 40

/** Whether it takes out white space, and so more than a word. */
function takesOutSpace(tr: Transaction): boolean {
  const { from, to } = widened({ mapping: tr.mapping.invert() }, tr.changedRange() ?? { from: 0, to: 0 })
  return to - from > LONGEST_WORD || /\s/.test(textBetweenBlocks(tr.before, from, to))
}

/** What may follow a word without a space. */
const CLOSING = /^[\s.,;:!?…)\]”’»]/
const ENDS_SENTENCE = /[.!?…][”’»)]*$/

/**
 * Where words that go between others go now: behind what the author has written there, if they fit between it and the rest.
 * Those that follow a word stay before her comma or full stop.
 */
function placeBetween({ doc, mapping }: Transaction, at: number, insert: string): number {
  const [from, to] = [mapping.map(at, -1), mapping.map(at, 1)]
  const [followsWord, leadsWord] = [/^\s/.test(insert), /\s$/.test(insert)]
  if (from === to || followsWord === leadsWord) return to
  const [typed, next] = [textBetweenBlocks(doc, from, to), textBetweenBlocks(doc, to, doc.resolve(to).end())]
  const endsWord = !next || CLOSING.test(next)
  if (leadsWord) return endsWord && /^\S/.test(typed) ? from : to
  const isSign = typed.trim() !== '' && CLOSING.test(typed)
  return endsWord && !(isSign && !ENDS_SENTENCE.test(insert)) ? to : from
}

/** Whether the author has taken out the word beside which some were to go. */
function losesPlace(tr: Transaction, item: SuggestionItem): boolean {
  const { asPlaced = item } = item
  return item.edits.some(({ from, gone, insert }) => {
    const at = tr.mapping.mapResult(item.from + from)
    if (gone || insert.includes('\n') || !(at.deletedBefore || at.deletedAfter) || !takesOutSpace(tr)) return false
    const before = textBetweenBlocks(tr.doc, tr.doc.resolve(at.pos).start(), at.pos)
    return !asPlaced.replace.includes(/\S*\s*$/.exec(before)?.[0] + insert)
  })
}

/** With what the author has typed around the words that it takes out and the places where it puts some in. */
function aroundTyped(tr: Transaction, item: SuggestionItem, place: Place): SuggestionItem | undefined {
  if (item.move || item.emph?.length) return undefined
  const placed = item.edits.map(({ from, to, gone, insert }): [number, number] => {
    const [start, end] = [item.from + from, item.from + to]
    if (gone) return [tr.mapping.map(start, 1), tr.mapping.map(end, -1)]
    const at = placeBetween(tr, start, insert)
    return [at, at]
  })
  // A space at the end of a paragraph is not hers for long.
  const from = Math.min(place.from, ...placed.map(([start]) => start))
  const to = Math.max(place.to, ...placed.map(([, end]) => end))
  const original = textBetweenBlocks(tr.doc, from, to)
  const isInBlocks = original.length === to - from && !/^\s*\n|\n\s*$/.test(original)
  if (!isInBlocks || original.trim() !== place.original) return undefined
  const edits = item.edits.map((edit, index) => {
    const [start, end] = placed[index] ?? [from, from]
    return { ...edit, from: start - from, to: end - from }
  })
  if (edits.some(({ from, to, gone }) => original.slice(from, to) !== gone)) return undefined
  const put = (text: string, { from, to, insert }: TextEdit) => text.slice(0, from) + insert + text.slice(to)
  const replace = edits.reduceRight(put, original)
  return { ...item, from, to, original, replace, edits, asPlaced: item.asPlaced ?? item }
}

/** The suggestion after a change in or beside its passage. Undefined when what it changes was itself changed. */
function inChangedWords(tr: Transaction, item: SuggestionItem): SuggestionItem | 'made' | undefined {
  const { doc, mapping, before } = tr
  const [$from, $to] = [before.resolve(item.from), before.resolve(item.to)]
  // What is written at either end of a whole paragraph belongs to it.
  const isBlank = (block: Node, from: number, to: number) => !block.textBetween(from, to, OBJECT, OBJECT).trim()
  const startsBlock = isBlank($from.parent, 0, $from.parentOffset)
  const endsBlock = isBlank($to.parent, $to.parentOffset, $to.parent.content.size)
  const narrow = { from: mapping.map(item.from, 1), to: mapping.map(item.to, -1) }
  const own = narrow.from < narrow.to ? textBetweenBlocks(doc, narrow.from, narrow.to) : ''
  const isWhole = !item.style && (startsBlock || endsBlock)
  // A Note or an empty line may come between its paragraphs.
  if (own && !isWhole && sameWords(own, item.original)) return reread(doc, item, { ...narrow, original: own })

  if (item.style) return undefined
  const wide = widened(tr, { from: startsBlock ? $from.start() : item.from, to: endsBlock ? $to.end() : item.to })
  // She may have joined another one to it.
  const [$first, $last] = [doc.resolve(wide.from), doc.resolve(wide.to)]
  if (startsBlock && $first.parent.isTextblock) wide.from = $first.start()
  if (endsBlock && $last.parent.isTextblock) wide.to = $last.end()
  const range = { from: startsBlock ? wide.from : narrow.from, to: endsBlock ? wide.to : narrow.to }
  const text = range.from < range.to ? textBetweenBlocks(doc, range.from, range.to) : ''
  const original = text.trim()
  const from = range.from + text.indexOf(original)
  const place = { from, to: from + original.length, original }
  const { asPlaced = item } = item
  const placed = original && placedAround(doc, asPlaced, place)
  if (placed) return placed
  // The words do not tell whether they are in italics.
  const written = textBetweenBlocks(doc, wide.from, wide.to).trim()
  const isWritten = [item, asPlaced].some(({ replace }) => sameWords(written, replace.trim()))
  if (isWritten && !item.emph?.length) return 'made'
  if (!original) return undefined
  if (sameWords(original, item.original)) return reread(doc, item, place)
  if (item.move && partsTaken(linesOf(item.original), linesOf(item.replace), linesOf(original))) return undefined
  if (losesPlace(tr, item)) return undefined
  const around = aroundTyped(tr, item, place)
  const isWithinLines = !item.edits.some(({ gone, insert }) => (gone + insert).includes('\n'))
  if (isWithinLines && around?.edits.every(({ gone }) => gone)) return around
  const madeIn = (one: SuggestionItem) =>
    merged(linesOf(one.original), linesOf(withMarkers(one)), linesOf(original))?.join(PARAGRAPH_BREAK)
  const both = madeIn(asPlaced) ?? madeIn(item)
  if (both === undefined) return around
  const { text: replace, ranges } = item.emph?.length ? italicRanges(both) : { text: both, ranges: item.emph }
  if (!ranges?.length && sameWords(replace, original)) return 'made'
  if (around && isWithinLines) return around
  return { ...item, ...place, replace, emph: ranges, edits: editsAt(doc, place, replace), asPlaced }
}

/**
 * The suggestion as it was placed, if these are its words: what the author had added to them is gone again. It may also
 * cover white space around them.
 */
function placedAround(doc: Node, asPlaced: SuggestionItem, { from, to }: Range): SuggestionItem | undefined {
  const { length } = asPlaced.original
  const start = from - length + asPlaced.original.trimStart().length
  const end = to + length - asPlaced.original.trimEnd().length
  const original = textBetweenBlocks(doc, start, end)
  return sameWords(original, asPlaced.original) ? reread(doc, asPlaced, { from: start, to: end, original }) : undefined
}

type Place = Pick<SuggestionItem, 'from' | 'to' | 'original'>

function reread(doc: Node, item: SuggestionItem, place: Place): SuggestionItem {
  if (place.original === item.original || item.style) return { ...item, ...place }
  return { ...item, ...place, edits: editsAt(doc, place, item.replace) }
}

/** The replacement with its italics as they came, between asterisks. */
function withMarkers({ replace, emph = [] }: SuggestionItem): string {
  return emph.reduceRight(
    (text, { start, end }) => `${text.slice(0, start)}*${text.slice(start, end)}*${text.slice(end)}`,
    replace,
  )
}
