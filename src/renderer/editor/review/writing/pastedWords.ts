// Suggestions whose words the author cuts and pastes elsewhere, or drags there: they go along. Straight quotes may be curled
// on the way, so all quotes count as alike.

import type { Node } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { straightQuotes } from '../../../../shared/book/text/quotes'
import { losesOrDoubles } from '../../../../shared/reviews/moves/moves'
import { type Change, PARAGRAPH_BREAK } from '../../../../shared/reviews/text/lines'
import { endsSentence } from '../../../../shared/reviews/text/sentenceGaps'
import { type TextEdit, withEditsMade } from '../../../../shared/reviews/text/suggestionEdits'
import { cached, uniqueBy } from '../../../../shared/values'
import { suggestionItems } from '../liveSuggestions'
import { insertedRanges, type Range, shifted } from '../ranges'
import { type ItemOnPage, isShown, type SuggestionItem } from '../suggestionItem'
import { textBetweenBlocks } from '../textBlocks'
import { LETTER } from './addedWords'
import { bySentence, cutAt, cutWords, SENTENCES } from './cutWords'
import { withEdits } from './followEdits'

/** Shorter words, and a single one, are often written anew. */
const isTelling = (words: string) => words.length >= 8 && /\S\s+\S/.test(words)
/** Nobody types one at once. */
const isSentence = (words: string) => LETTER.test(words) && endsSentence(words)

/** The page as the author last cut or dragged something, with that selected. Null once she has copied something. */
export type Taken = EditorState | null

/** Of these, the suggestions whose words the change puts in. Some may have stayed where they were, and are `live`. */
export function inPastedWords(
  tr: Transaction,
  gone: readonly ItemOnPage[],
  live: readonly SuggestionItem[],
  taken?: Taken,
): SuggestionItem[] {
  const pasted = insertedRanges(tr)
    .map(({ from, to }): Pasted => ({ from, text: straightQuotes(textBetweenBlocks(tr.doc, from, to)) }))
    .filter(({ text }) => isTelling(text) || isSentence(text))
  if (pasted.length === 0) return []
  const find = searchIn(pasted, tr.before, taken)
  const asTaken = new Map<string, ItemOnPage>()
  if (taken) for (const item of suggestionItems(taken).filter(isShown)) asTaken.set(item.id, { item, page: taken.doc })
  const returning = gone.flatMap((last) => {
    const own = asTaken.get(last.item.id)
    const { item: whole, page } = withinWords(own ?? last)
    // Her cut may have made one decision of two changes. On the page as she took the words, they were still apart.
    const item = { ...whole, move: last.item.move }
    const { original } = item
    const edits = own ? sentencesOf({ item, page }) : item.edits
    const parts = partsIn(tr.doc, find, { item, page }, edits)
    const from = find(page, { from: item.from, words: original }, item.edits.every(cutsSentence))
    // She may have changed one of the sentences that go. Unless she has taken them, the others do not go alone.
    const cuts = edits.filter(cutsSentence).length
    const mayPart = from === undefined && (cuts === 0 || (own && cuts === edits.length))
    if (!item.move && parts.length > 0 && (mayPart || parts.length === edits.length))
      return withParts(tr.doc, item, [], parts)
    return from === undefined ? [] : placedAt(tr.doc, item, from)
  })
  const growing = live.flatMap((now) => {
    const { from, to, edits } = now
    const asWhole = now.asWhole && withinWords(asTaken.get(now.id) ?? now.asWhole)
    if (!asWhole) return []
    const [left, all] = [sentencesOf(withinWords({ item: now, page: tr.doc })), sentencesOf(asWhole)]
    const lost = all.filter((edit) => timesIn(left, edit) < timesIn(all, edit))
    const own = edits.map((edit) => ({ from, to, edit: shifted(edit, from) }))
    return withParts(tr.doc, asWhole.item, own, partsIn(tr.doc, find, asWhole, lost))
  })
  // Of words that move, she may have taken only one end along.
  const back = new Set(returning.map(({ id }) => id))
  const isWhole = (move: string) => {
    const ends = gone.filter(({ item }) => item.move === move)
    return ends.length > 1 && ends.every(({ item }) => back.has(item.id))
  }
  return [...returning.filter(({ move }) => !move || isWhole(move)), ...growing.filter(({ move }) => !move)]
}

function placedAt(doc: Node, item: SuggestionItem, from: number): SuggestionItem {
  const to = from + item.original.length
  const original = textBetweenBlocks(doc, from, to)
  const placed = { ...item, from, to, places: undefined }
  if (original === item.original) return placed
  const edits = item.edits.map((edit) => ({ ...edit, gone: original.slice(edit.from, edit.to) }))
  return { ...placed, original, edits, replace: withEditsMade(original, edits) }
}

/** A new paragraph that was to come beside the empty line below them comes behind the words themselves. */
function withinWords({ item, page }: ItemOnPage): ItemOnPage {
  const end = item.original.length
  const edits = item.edits.map((edit) =>
    edit.from > end && !edit.gone
      ? { ...edit, from: end, to: end, insert: PARAGRAPH_BREAK + edit.insert.trim() }
      : edit,
  )
  return { item: { ...item, edits }, page }
}

/** The author may have taken only one of several sentences that go. The offsets count from the item's start. */
function sentencesOf({ item: { from, edits }, page }: ItemOnPage): TextEdit[] {
  return edits.flatMap((edit) => bySentence(page, shifted(edit, from)).map((sentence) => shifted(sentence, -from)))
}

const wordsOf = ({ gone, insert }: TextEdit) => `${straightQuotes(gone.trim() || gone)}|${insert}`
const timesIn = (all: TextEdit[], edit: TextEdit) => all.filter((other) => wordsOf(other) === wordsOf(edit)).length

interface Pasted {
  from: number
  text: string
}

/** The new place of words that stood at `from` on an earlier page. `isCut` if they are a sentence that is to go. */
type Search = (page: Node, was: { from: number; words: string }, isCut: boolean) => number | undefined

function searchIn(pasted: readonly Pasted[], last: Node, taken?: Taken): Search {
  const textOf = cached((page: Node) => straightQuotes(textBetweenBlocks(page, 0, page.content.size)))
  return (page, { from, words: was }, isCut) => {
    const words = straightQuotes(was)
    const sentence = words.trim()
    const range = sentence && pasted.find(({ text }) => text.includes(words))
    if (!range) return undefined
    const [{ text }, earlier] = [range, textOf(page)]
    const [all, lead] = [text.trim(), text.search(/\S/)]
    const start = from + words.search(/\S/)
    const isTaken =
      page === taken?.doc && taken.selection.from <= start && start + sentence.length <= taken.selection.to
    // Of a sentence that the page had again, she may have copied the one that is to stay.
    const mayBeOther = isCut && !isTaken && earlier.split(sentence).length > 2
    // She may have taken them out with others beside them.
    if (all !== sentence && !(mayBeOther && taken !== undefined))
      for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, at + 1))
        if (earlier.startsWith(all, from - at + lead)) return range.from + at
    if (mayBeOther) return undefined
    // A shorter one may be another, unless she has just taken it out.
    const rest = () => earlier.slice(0, from) + earlier.slice(from + words.length)
    const isBack = all === sentence && (isTaken || page === last || squeezed(rest()) === squeezed(textOf(last)))
    return isTelling(words) || isBack ? range.from + text.indexOf(words) : undefined
  }
}

const squeezed = (text: string) => text.replace(/\s+/g, '')

/** Whether whole sentences go, and nothing takes their place. */
export function cutsSentence({ gone, insert }: TextEdit): boolean {
  return gone.trim() !== '' && !insert.trim() && endsSentence(gone)
}

/** One of its edits, with its sentence. All are positions in the document. */
interface Part extends Range {
  edit: TextEdit
}

/** With the parts that have stayed. None where the editor moves words between these and others. */
function withParts(doc: Node, was: SuggestionItem, left: readonly Part[], pasted: readonly Part[]): SuggestionItem[] {
  if (pasted.length === 0) return []
  // Of two alike, she may have pasted one.
  const all = uniqueBy([...left, ...pasted], ({ edit }) => `${edit.from}|${wordsOf(edit)}`)
  const parts = all.sort((a, b) => a.edit.from - b.edit.from)
  const range = { from: Math.min(...parts.map(({ from }) => from)), to: Math.max(...parts.map(({ to }) => to)) }
  const now = withEdits(
    doc,
    { ...was, ...range },
    parts.map(({ edit }) => edit),
  )
  const [edit, own] = [was, now].map(({ original, replace }) => ({ find: original, replace })) as [Change, Change]
  return losesOrDoubles([{ edit, own }]) ? [] : [{ ...now, places: undefined, asWhole: undefined }]
}

/** What is to change in a sentence that she has pasted, with positions in the document. */
function partsIn(doc: Node, find: Search, { item, page }: ItemOnPage, edits: readonly TextEdit[]): Part[] {
  const { original, emph } = item
  // Italics are told by their place in all that it changes.
  return (emph?.length ? [] : edits).flatMap((edit) => {
    const words = edit.gone.trim()
    const start = edit.from + (words ? edit.gone.search(/\S/) : 0)
    const around = sentencesAt(original, { from: start, to: start + words.length })
    // Another edit may have rewritten the sentence with the ones beside it.
    const isRewrite = ({ from, to, insert }: TextEdit) =>
      insert.trim() !== '' && from < around.to && around.from < to && (from < around.from || to > around.to)
    if (item.edits.some(isRewrite)) return []
    const sentence = original.slice(around.from, around.to)
    const from = find(page, { from: item.from + around.from, words: sentence }, cutsSentence(edit))
    if (from === undefined) return []
    const at = from + start - around.from
    const part = (changed?: TextEdit) => (changed ? { from, to: from + sentence.length, edit: changed } : [])
    if (!words) return edit.gone ? [] : part({ ...edit, from: at, to: at })
    // One that was a paragraph may now have a space on either side.
    const now = textBetweenBlocks(doc, at, at + words.length)
    const gone = sentence === words && !edit.insert ? `${now} ` : edit.gone.replace(words, () => now)
    // At either end of the page, no paragraph is beside them to be joined.
    const place = {
      from: Math.max(0, at - gone.search(/\S/)),
      to: Math.min(at + gone.trimStart().length, doc.content.size),
    }
    return part(cutAt(doc, cutWords(doc, { ...edit, ...place, gone })))
  })
}

/** What is put in right behind a sentence belongs to that one. */
function sentencesAt(text: string, { from, to }: Range): Range {
  const all = [...text.matchAll(SENTENCES)].map(({ 0: words, index }) => ({ from: index, to: index + words.length }))
  const [first, last] = [all.findLast((one) => one.from <= from), all.find((one) => one.to >= to)]
  return { from: first?.from ?? from, to: last?.to ?? text.length }
}
