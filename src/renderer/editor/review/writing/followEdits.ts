// A suggestion while the author writes around the words that it changes. Each of its edits keeps its place, whatever she
// puts beside it.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { lacksMark } from '../../../../shared/reviews/merge/merge'
import { losesOrDoubles } from '../../../../shared/reviews/moves/moves'
import { isTelling, LONG_RUN, phraseSearch, phrasesIn, wordsIn } from '../../../../shared/reviews/text/phrases'
import { endsSentence, SENTENCE_GAP } from '../../../../shared/reviews/text/sentenceGaps'
import {
  joinedEdits,
  suggestionEdits,
  type TextEdit,
  withEditsMade,
} from '../../../../shared/reviews/text/suggestionEdits'
import { inside, type Range, shifted, widened, withReplaced } from '../ranges'
import { isShown, type SuggestionItem } from '../suggestionItem'
import { textBetweenBlocks, textsAround, wordBlocksOf } from '../textBlocks'
import {
  type AddedWords,
  addedWords,
  gapOf,
  LETTER,
  measured,
  neighbours,
  STARTS_WORD,
  withNeighbours,
} from './addedWords'
import {
  bySentence,
  type CutWords,
  cutAt,
  cutWords,
  followCut,
  isContinued,
  isCutOff,
  isLeftOut,
  isUnfinished,
  sameWords,
  withBegun,
} from './cutWords'
import { paragraphsNow } from './followMoves'
import { CLAUSE_SIGN, insertionOf } from './insertion'
import { italicsIn, withEnds, withoutEnds } from './italicEnds'

/** Undefined when the author has changed what it takes out, or has taken out all to which it belongs. */
export function followEdits(tr: Transaction, item: SuggestionItem): SuggestionItem | 'made' | undefined {
  const { doc } = tr
  const { asPlaced = item, emph } = item
  const wide = widened(tr, item)
  const text = textBetweenBlocks(doc, wide.from, wide.to)
  // The words do not tell whether they are in italics.
  const isMade = ({ edits, replace }: SuggestionItem) => edits.length > 0 && sameWords(text.trim(), replace.trim())
  if (!emph?.length && (isMade(item) || isMade(asPlaced))) return 'made'
  // The author has put back the words to which some belonged.
  if (asPlaced.edits.length > 1 && item.original !== text && text === asPlaced.original) return { ...asPlaced, ...wide }

  const all = item.places ?? placesOf(tr.before, item)
  const followAll = (isAlone: boolean) =>
    withoutChanged(
      tr.before,
      all.map((place) => follow(tr, shifted(place, item.from), isAlone, isMoved(item))),
    )
  const several = followAll(all.length === 1)
  // The last of several ends with her first letter, as a single one does, and comes back with its word.
  const isLast = all.length > 1 && several.filter(({ now }) => now).length === 1
  const followed = isLast ? followAll(true) : several
  if (followed.some(({ fate }) => fate === 'changed') || movesHerWords(doc, item, followed)) return undefined
  const lost = followed.filter(({ fate }) => fate === 'lost')
  const left = followed.filter(({ fate }) => fate === 'open' || fate === 'waiting')
  const isTorn = lost.length > 0 && (left.length === 0 || tears(tr.before, followed, left, lost))
  const [mayStay, over] = [followed.filter(({ now }) => now), lost.filter(({ now }) => !now)]
  if (isTorn && (over.length === lost.length || tears(tr.before, followed, mayStay, over))) return undefined
  const vain = vainMoves(doc, followed)
  const isWaiting = isTorn || left.some(({ fate }) => fate === 'waiting')
  const shown = isWaiting ? leftNow(tr.before, followed) : left
  const edits = shown.flatMap((one) => (vain.has(one) ? [] : (one.edit ?? [])))
  // She may write other words where she has taken out some.
  const mayReturn = isWaiting || [...vain].some(({ was }) => isWritingThere(tr, was))
  if (!mayReturn && edits.length === 0)
    return vain.size > 0 || all.length < editsOf(asPlaced).length ? undefined : 'made'
  const now = withEdits(doc, { ...item, ...inside(tr, item) }, edits)
  if (!mayReturn && !isShown(now)) return undefined
  const hasLost = left.length < all.length || isWaiting || !now.original.trim()
  const asWhole = item.asWhole ?? (hasLost ? { item, page: tr.before } : undefined)
  // While she only pauses, she may go on in the middle of a word.
  const places = tr.docChanged
    ? followed.flatMap(({ now: place }) => place ?? [])
    : all.map((place) => shifted(place, item.from))
  return { ...now, asPlaced, asWhole, places: places.map((place) => shifted(place, -now.from)) }
}

/** `edits` have positions in the document. */
export function withEdits(doc: Node, item: SuggestionItem, edits: readonly TextEdit[]): SuggestionItem {
  // Of words that she has taken out and others put in, the end may come before the start.
  const ranges = item.from < item.to || edits.length === 0 ? [item, ...edits] : edits
  const ends = ranges.flatMap((range) => [range.from, range.to])
  const [from, to] = [Math.min(...ends), Math.max(...ends)]
  const original = textBetweenBlocks(doc, from, to)
  const counted = asStretches(edits).map((edit, index, all) => shifted(apartFrom(all[index - 1], edit), -from))
  const replace = withEditsMade(original, counted)
  const emph = item.emph && italicsIn(replace)
  return { ...item, from, to, original, replace: withoutEnds(replace), emph, edits: counted.flatMap(withoutItalics) }
}

/** The author may have taken out the word that stood between two additions. */
function apartFrom(last: TextEdit | undefined, edit: TextEdit): TextEdit {
  const areTouching = last?.to === edit.from && !last.gone && !edit.gone && /[\p{L}\p{N}.,;:!?…]$/u.test(last.insert)
  return areTouching && STARTS_WORD.test(edit.insert) ? { ...edit, insert: ` ${edit.insert}` } : edit
}

type Place = CutWords | AddedWords

interface Followed {
  was: Place
  /** None once it cannot fit again. */
  now?: Place
  edit?: TextEdit
  /** `lost` with what it belonged to, `changed` where the author's own words stand. Until she writes on elsewhere, it waits. */
  fate: 'open' | 'made' | 'waiting' | 'lost' | 'changed'
}

function follow(tr: Transaction, was: Place, isAlone: boolean, isMove: boolean): Followed {
  const { doc } = tr
  const now = 'gone' in was ? followCut(tr, was) : followAdded(tr, was)
  if (!now) return { was, fate: 'lost' }
  const moved = isMove && 'gone' in was && 'gone' in now ? paragraphsNow(tr, was) : undefined
  if (moved && (moved.isLeft || tr.docChanged)) {
    const { edit, isLeft } = moved
    const place = { ...now, from: edit.from, to: edit.to }
    return isLeft ? { was, now: place, edit, fate: 'open' } : { was, now: place, fate: 'waiting' }
  }
  // She may be writing a paragraph of her own there.
  if ('gone' in now && now.leaves && isContinued(doc, now))
    return { was, now, fate: tr.docChanged ? 'waiting' : 'changed' }
  const edit = 'gone' in now ? cutAt(doc, now) : insertionOf(doc, now)
  if (edit) {
    // She may have taken out the paragraph.
    const isThere = [edit.from, edit.to].every((at) => doc.resolve(at).parent.isTextblock)
    if (!isThere) return { was, fate: 'lost' }
    // What the author writes where she has taken out a sentence is her own.
    const isTaken = 'gone' in now && isLeftOut(now) && !edit.gone
    const place = isTaken ? { ...now, gone: '', insert: '', taken: now.taken ?? now.gone } : now
    return { was, now: place, edit, fate: edit.gone === edit.insert ? 'made' : 'open' }
  }
  // She may be writing what he wrote, or the old words anew.
  const isWriting = isWritingThere(tr, 'gone' in was ? withBegun(was) : withNeighbours(tr.before, was))
  const mayFit = isWriting && ('words' in now || (!isAlone && !isLeftOut(now)) || isUnfinished(doc, now))
  const isLost = 'gone' in now ? isCutOff(doc, now) : !isWriting || CLAUSE_SIGN.test(now.words)
  return { was, now: mayFit ? now : undefined, fate: isLost ? 'lost' : mayFit ? 'waiting' : 'changed' }
}

/**
 * Where the author has put a word of her own in a sentence of which he had corrected one, what he changes in others can
 * still be made. Half of his sentence is not joined to half of hers, nor of a passage that he has written anew.
 */
function withoutChanged(doc: Node, all: readonly Followed[]): readonly Followed[] {
  const changed = all.filter(({ fate }) => fate === 'changed')
  const isWord = ({ was }: Followed) =>
    'gone' in was && was.isPart && was.gone.trim() !== '' && !was.gone.includes('\n')
  const mayStay = ({ was }: Followed) => changed.every((other) => areApart(doc, was, other.was))
  if (!changed.every(isWord) || !all.some(mayStay)) return all
  return all.map((one) => (mayStay(one) ? one : { was: one.was, fate: 'lost' }))
}

/** What stays shown while she writes: all that can be made even if she keeps her words. So no line moves as she pauses. */
function leftNow(doc: Node, all: readonly Followed[]): readonly Followed[] {
  const settled = withoutChanged(
    doc,
    all.map((one) => (one.fate === 'waiting' ? { ...one, fate: 'words' in one.was ? 'lost' : 'changed' } : one)),
  )
  const [left, lost] = [settled.filter(({ fate }) => fate === 'open'), settled.filter(({ fate }) => fate === 'lost')]
  return settled.some(({ fate }) => fate === 'changed') || tears(doc, settled, left, lost) ? [] : left
}

/** Whether they are in different sentences. */
function areApart(doc: Node, one: Place, other: Place): boolean {
  if (standsAlone(doc, one)) return true
  const [first, last] = one.from < other.from ? [one, other] : [other, one]
  const gaps = [...textBetweenBlocks(doc, first.from, last.from).matchAll(SENTENCE_GAP)]
  return gaps.some(({ index }) => first.from + index >= first.to)
}

/** Whole sentences, or what parts two. */
function standsAlone(doc: Node, place: Place): boolean {
  if ('gone' in place) return place.isSentence
  const isWhole = place.unit === 'sentence' || place.unit === 'paragraph'
  return isWhole && LETTER.test(place.words) && endsSentence(textsAround(doc, place)[0])
}

/** What she has written in a paragraph that he moves would stay behind, and what she has taken out would come back. */
function movesHerWords(doc: Node, { move }: SuggestionItem, all: readonly Followed[]): boolean {
  const isBrought = (cut: CutWords) => all.some(({ was }) => brings(was, cut))
  return all.some(({ was, now, edit, fate }) => {
    if (!now || 'words' in was || 'words' in now || !was.gone) return false
    const staysBehind = isContinued(doc, now) && (move || isBrought(was))
    const isTakenOut = fate === 'made' && !edit?.gone && /\S\s+\S/.test(was.gone)
    return staysBehind || (isTakenOut && isBrought(was))
  })
}

/** Also when he corrects them there. */
function brings(place: Place, { gone }: CutWords): boolean {
  const brought = 'gone' in place ? place.insert : place.words
  return brought.includes(gone.trim()) || [...phrasesIn(wordsIn(gone), LONG_RUN)].some(phraseSearch(brought))
}

/** What moves words within a sentence that the author has taken out, or past others that she has taken out. */
function vainMoves(doc: Node, all: readonly Followed[]): ReadonlySet<Followed> {
  const said = (text: string) => wordsIn(text).join(' ')
  const taken = new Set(
    all.flatMap(({ was, edit }) => (edit?.gone === '' && 'gone' in was && said(was.taken ?? was.gone)) || []),
  )
  const open = all.filter(({ fate }) => fate === 'open')
  return new Set(
    open.flatMap((one, index) => {
      const last = open[index - 1]
      const [from, to] = [last?.edit, one.edit]
      if (to && taken.size > 0 && taken.has(said(to.insert))) return one
      if (!last || !from || !to) return []
      const between = textBetweenBlocks(doc, Math.min(from.to, to.from), to.from)
      // A sign that stays there may be what changes its place.
      if (between.trim() || between.includes('\n')) return []
      const [was, now] = [from.gone + between + to.gone, from.insert + between + to.insert].map(said)
      // Between the same words, a paragraph may begin or end.
      const parts = (from.gone + to.gone).includes('\n') !== (from.insert + to.insert).includes('\n')
      return !parts && was && was === now ? [last, one] : []
    }),
  )
}

/** Whether those that are left move words to or from one that is lost, or open what that would have closed. */
function tears(doc: Node, all: readonly Followed[], left: readonly Followed[], lost: readonly Followed[]): boolean {
  const telling = (text: string) => wordsIn(text).filter(isTelling).join(' ')
  const ends = all.map((one) => {
    const [gone, insert] = 'gone' in one.was ? [one.was.gone, one.was.insert] : ['', one.was.words]
    const edit = { find: telling(gone), replace: telling(insert) }
    return { edit, own: left.includes(one) ? edit : { find: '', replace: '' } }
  })
  const areBeside = (...places: [Place, Place]) => {
    const [from, to] = [Math.min(...places.map(({ to }) => to)), Math.max(...places.map(({ from }) => from))]
    return !LETTER.test(textBetweenBlocks(doc, Math.min(from, to), to))
  }
  // A cut makes room for what is added beside it, or put in the place of a sentence there.
  const makesRoom = ({ was: cut }: Followed, { was: added }: Followed) =>
    'gone' in cut && !cut.insert && ('words' in added || (added.insert && !added.isPart)) && areBeside(cut, added)
  const isPair = left.some((one) => lost.some((other) => makesRoom(one, other)))
  const signsOf = (some: readonly Followed[]) =>
    some.map(({ was }) => ('words' in was ? was.words : was.gone + was.insert)).join(' ')
  return isPair || losesOrDoubles(ends) || [left, lost].every((some) => lacksMark(signsOf(some)))
}

function withoutItalics(edit: TextEdit): TextEdit[] {
  const insert = withoutEnds(edit.insert)
  return insert === edit.gone ? [] : [{ ...edit, insert }]
}

/** Be it to another page. */
const isMoved = ({ move, movesTo }: SuggestionItem) => !!move || !!movesTo?.length

/** Before the author has written there. */
function placesOf(doc: Node, item: SuggestionItem): Place[] {
  const { from, standsOn } = item
  return editsOf(item).flatMap((edit): Place[] => {
    const place = shifted(edit, from)
    if (!edit.gone) return [shifted(addedWords(doc, place.from, edit.insert), -from)]
    // The other end of a move cannot wait until she has written her sentence.
    if (isMoved(item) && edit.gone.trim())
      return byParagraph(doc, place).map((part) => shifted({ ...cutWords(doc, part), isSentence: false }, -from))
    const leaves = standsOn !== undefined && cutWords(doc, place).isBlock
    return bySentence(doc, place).map((sentence) => shifted({ ...cutWords(doc, sentence), leaves }, -from))
  })
}

/** Where whole paragraphs go, each of them: what the author writes between two stays. */
function byParagraph(doc: Node, edit: TextEdit): TextEdit[] {
  if (edit.insert || !cutWords(doc, edit).isBlock) return [edit]
  // A break that goes along touches the next one, which stays.
  return wordBlocksOf(doc, edit.from, edit.to).flatMap(({ pos, text }) => {
    const to = pos + text.length
    return edit.from < to && pos < edit.to ? { from: pos, to, gone: text, insert: '' } : []
  })
}

function editsOf({ original, replace, emph, edits }: SuggestionItem): TextEdit[] {
  const all = asStretches(emph?.length ? suggestionEdits(original, withEnds(replace, emph)) : edits)
  // Of “said. “She” and “said, “she”, the sign and the letter behind it stay or go together.
  return joinedEdits(all, original, (sign, { gone, insert }, between) => {
    const isCapital = LETTER.test(gone) && gone.toLowerCase() === insert.toLowerCase()
    return isCapital && CLAUSE_SIGN.test(sign.gone) && CLAUSE_SIGN.test(sign.insert) && !/[\p{L}\p{N}\n]/u.test(between)
  })
}

/** Words that are taken out side by side are one stretch. Two sentences may both take the space between them. */
function asStretches(edits: readonly TextEdit[]): TextEdit[] {
  const areTouching = (last: TextEdit, edit: TextEdit) => last.from <= edit.from && edit.from <= last.to
  return joinedEdits(edits, '', (last, edit) => !!last.gone && !!edit.gone && areTouching(last, edit))
}

/** Whether the change puts something in where they go, or takes out something beside it. */
function isWritingThere(tr: Transaction, { from, to }: Range): boolean {
  const now = withReplaced(tr, { from, to })
  const ends = [tr.mapping.mapResult(from, -1), tr.mapping.mapResult(to, 1)]
  return now.to - now.from !== to - from || ends.some(({ deleted }) => deleted)
}

/** After a change of the page. Undefined when the author has taken out what they belong to. */
function followAdded(tr: Transaction, added: AddedWords): AddedWords | undefined {
  const { doc } = tr
  const gap = added.unit === 'paragraph' ? gapOf(tr, added) : undefined
  if (gap !== undefined) return { ...added, from: gap, to: gap }
  const beside = added.beside.map((one) => ({ ...one, ...inside(tr, one) }))
  const now = { ...added, ...withReplaced(tr, added), beside }
  if (isWritingThere(tr, added)) {
    // Of the word that she writes anew, a part may be left.
    const [own, next] = beside
    const isLeft = !own || own.from < own.to || (next && next.to - next.from === next.length)
    return isLeft && !isStray(doc, now) ? now : undefined
  }
  // She writes elsewhere now, and what she has left here stands.
  const edit = insertionOf(doc, now)
  if (!edit?.insert) return now
  const settled = { ...now, from: edit.from, to: edit.from }
  const left = measured(beside)
  return { ...settled, beside: left.length < beside.length ? neighbours(doc, settled, false) : left }
}

/** A comma or quotation mark whose word has gone. */
function isStray(doc: Node, { from, to, words, unit, leads }: AddedWords): boolean {
  const [before, behind] = textsAround(doc, { from, to })
  const isSign = unit !== 'paragraph' && !LETTER.test(words)
  return isSign && !leads && from === to && !/\S$/.test(before) && LETTER.test(behind.trimStart()[0] ?? '')
}
