// Where one edit of a page can be made, or has been made already.

import { countLeading } from '../../values'
import { changesNothing, type Rebased, rebasedAt, rebasedInPart, standsAdded } from '../merge/rebase'
import type { Edit } from '../moves/moves'
import { commonEnds } from '../text/lcs'
import { BREAK, type Change, linesOf } from '../text/lines'
import {
  countObjects,
  type FindPlace,
  type FindResult,
  findPlaces,
  findWordPlaces,
  locateChange,
  locateParagraph,
  proseOf,
  type TextBlock,
  timesSaid,
} from '../text/locate'
import { hasMostOf, hasPhrase, isTelling, phrasesOf, wordsIn } from '../text/phrases'
import { SENTENCE_GAP } from '../text/sentenceGaps'
import { suggestionEdits, type TextEdit } from '../text/suggestionEdits'

/** `replace` is what the words there become: the replacement in the author's own words. */
interface Placed {
  status: 'placed'
  at: FindPlace
  replace: string
  /** The edit's own replacement but for the sentences in which the author has changed the same words. She keeps those. */
  inPart?: string
}

/** `ifOpen` is where it goes if it only looks made, as the other end of a move may tell. */
export type Found =
  Placed | { status: 'accepted'; at: FindPlace | undefined; ifOpen?: Placed } | { status: 'ambiguous' | 'not_found' }

/** Whether an edit that quotes its page exactly would be `placed`. Asked thousands of times, so it searches little. */
export function wouldBePlaced(blocks: readonly TextBlock[], edit: Edit): boolean {
  if (findPlaces(blocks, edit.find).length !== 1) return false
  // With its own words in what it brings, it may look made.
  return !edit.replace.includes(edit.find) || judge(placesOf(blocks, edit)).status === 'placed'
}

/** Whether an edit still looks open on the page that it has made, where its words or like ones stand again. */
export function wouldBeRepeated(blocks: readonly TextBlock[], edit: Edit): boolean {
  // New words show it as made, if no neighbour that it quotes has changed too.
  if (findPlaces(blocks, edit.find).length === 0 && !onlyCuts(edit) && !edit.find.includes('\n')) return false
  return judge(placesOf(blocks, edit)).status === 'placed'
}

export interface Places {
  /** With its replacement in the author's own words. */
  edit: Edit
  result: FindResult
  /** Where the page has the replacement, and so the edit may have been made. */
  made: readonly FindPlace[]
  inPart?: string
}

const NOT_FOUND = { result: { status: 'not_found' }, made: [] } as const

export function placesOf(blocks: readonly TextBlock[], edit: Edit): Places {
  if (edit.style) return { edit, result: locateParagraph(blocks, edit.find), made: [] }
  const result = locateChange(blocks, edit.find)
  if (result.status === 'placed') return placesIn(blocks, edit, rebasedAt(blocks, edit, result.at))
  if (result.status === 'not_found') {
    const whole = amongObjects(blocks, edit)
    return whole ? placesIn(blocks, edit, whole) : placesAmongOwnWords(blocks, edit)
  }
  return { edit, result, made: madeAround(blocks, edit, findPlaces(blocks, edit.find)) }
}

/** All its words, with line breaks, fields or footnotes among them that it does not know of, if those stay. */
function amongObjects(blocks: readonly TextBlock[], edit: Edit): Rebased | undefined {
  const [at, second] = findWordPlaces(blocks, edit.find)
  const own = at && !second ? rebasedAt(blocks, edit, at) : 'changed'
  return own !== 'changed' && countObjects(own.replace) === countObjects(own.at.original) ? own : undefined
}

/**
 * The sentences that the edit changes, where they stand, whatever she has made of the rest of their paragraph. With
 * `orParted`, that is still on the page, and only a part of it can hold them.
 */
function sentencesLeft(
  blocks: readonly TextBlock[],
  { find, replace }: Change,
  { orParted = false } = {},
): Change | undefined {
  const [was, now] = [find, replace].map((text) => text.split(SENTENCE_GAP)) as [string[], string[]]
  const { head, tail } = commonEnds(was, now)
  // New ones have their place beside another.
  const start = Math.max(0, Math.min(head, was.length - tail - 1))
  const end = Math.max(start + 1, was.length - tail)
  const part = [was.slice(start, end), now.slice(start, end + now.length - was.length)].map((list) => list.join(' '))
  const [own = '', wanted = ''] = part
  const isTold = own !== find && !(find + replace).includes('\n') && hasPhrase(own)
  const [at, second] = isTold ? findPlaces(blocks, own) : []
  if (!at || second) return undefined
  const holder = orParted && proseOf(blocks).paragraphs.findLast(({ pos }) => pos <= at.from)
  return holder && !find.includes(holder.trimmed) ? undefined : { find: own, replace: wanted }
}

/** What it does to other sentences than those in which she has changed the same words. */
function placesInPart(edit: Edit, own: Rebased | 'changed' | undefined): Places {
  // What she has made of it herself is not all of it.
  if (!own || own === 'changed' || changesNothing(own)) return { edit, ...NOT_FOUND }
  const { at, replace, inPart } = own
  return { edit: { ...edit, replace }, result: { status: 'placed', at }, made: [], inPart }
}

/** The author has changed the words that the edit quotes, has made the edit herself, or has cut them. */
function placesAmongOwnWords(blocks: readonly TextBlock[], edit: Edit): Places {
  const own = rebasedInPart(blocks, edit)
  const made = replacementPlaces(blocks, edit.replace)
  // The edit was made, and `own` is only another passage with like words.
  if (own && own !== 'changed' && made.length > 0 && made.every(({ from, to }) => to < own.at.from || own.at.to < from))
    return { edit, ...NOT_FOUND }
  if (own === 'changed' || own?.inPart !== undefined) {
    const inPart = placesInPart(edit, own)
    const part = inPart.result.status === 'placed' ? undefined : sentencesLeft(blocks, edit, { orParted: true })
    return part ? placesOf(blocks, { ...edit, ...part }) : inPart
  }
  const part = own ? undefined : sentencesLeft(blocks, edit)
  if (part) return placesOf(blocks, { ...edit, ...part })
  // A replacement that brings nothing is left wherever she has cut or rewritten the rest.
  if (made.length > 0 && !onlyCuts(edit)) return { edit, ...NOT_FOUND, made: stillSays(blocks, edit) ? [] : made }
  return own ? placesIn(blocks, edit, own) : { edit, ...NOT_FOUND }
}

function placesIn(blocks: readonly TextBlock[], edit: Edit, own: Rebased | 'changed'): Places {
  if (own === 'changed') return { edit, ...NOT_FOUND }
  // She may have moved what it takes out, or the place of what it brings.
  if (changesNothing(own) && (onlyCuts(edit) ? stillSays(blocks, edit) : !standsAdded(blocks, edit)))
    return { edit, ...NOT_FOUND }
  const { at, replace } = own
  const inPlace = { ...edit, replace }
  const places = (made: readonly FindPlace[]): Places => ({ edit: inPlace, result: { status: 'placed', at }, made })
  // It only added a picture, which brings no words that could show it as made.
  if (edit.find === edit.replace) return places([])
  return places(changesNothing(own) ? [at] : madeAround(blocks, inPlace, [at]))
}

/** What making the edit `inPart` leaves out. Nothing where all of it can be made, or nothing. */
export function leftOut(blocks: readonly TextBlock[], { find, replace }: Change): readonly TextEdit[] {
  const { inPart } = findPlaces(blocks, find).length > 0 ? {} : placesOf(blocks, { find, replace })
  return inPart === undefined ? [] : suggestionEdits(inPart, replace)
}

export function judge({ edit, result, made, inPart }: Places, pairedPlace?: FindPlace): Found {
  if (result.status === 'not_found') return made.length === 1 ? { status: 'accepted', at: made[0] } : result
  const at = pairedPlace ?? (result.status === 'placed' ? result.at : undefined)
  if (!at) return { status: 'ambiguous' }
  const standing = pairedPlace ? holderOf(made, pairedPlace) : made[0]
  const placed: Placed = { status: 'placed', at, replace: edit.replace, inPart }
  return standing ? { status: 'accepted', at: standing, ifOpen: placed } : placed
}

function onlyCuts({ find, replace }: Edit): boolean {
  return suggestionEdits(find, replace).every(({ gone, insert }) => gone.trim() && !insert.trim())
}

/** Whether words that the edit takes out stand anywhere, or half of them: she may have put them there. */
function stillSays(blocks: readonly TextBlock[], { find, replace }: Edit): boolean {
  const now = [{ pos: 0, text: replace }]
  // A short word may stand there by chance, but not all of its sentence.
  const isLeft = (sentence: string) =>
    wordsIn(sentence).length > 1 && timesSaid(now, sentence) === 0 && timesSaid(blocks, sentence) > 0
  if (linesOf(find).some((line) => line.split(SENTENCE_GAP).some(isLeft))) return true
  return suggestionEdits(find.toLowerCase(), replace.toLowerCase()).some(({ gone }) =>
    gone.split(BREAK).some((line) => {
      const passage = line.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '')
      const words = wordsIn(passage)
      if (words.length === 0 || timesSaid(now, passage) > 0) return false
      const stands = (word: string) => isTelling(word) && timesSaid(blocks, word) === 1
      return (
        words.filter(stands).length * 2 >= words.length ||
        (words.length > 1 && timesSaid(blocks, passage) > 0) ||
        standsCorrected(blocks, passage)
      )
    }),
  )
}

/** Whether a line stands there with the author's corrections. One of a few words may be there by chance. */
export function standsCorrected(blocks: readonly TextBlock[], line: string): boolean {
  return phrasesOf(line).length > 1 && hasMostOf(proseOf(blocks).text)(line)
}

/** Where accepting may have put the replacement: never with two of its paragraphs in one, which a search finds too. */
function replacementPlaces(blocks: readonly TextBlock[], replace: string): FindPlace[] {
  const hasBreak = replace.trim().includes('\n')
  return findWordPlaces(blocks, replace).filter(({ original }) => original.includes('\n') === hasBreak)
}

/** The places of the replacement that hold one of the found places, and so may be this edit's work. */
function madeAround(blocks: readonly TextBlock[], edit: Edit, found: readonly FindPlace[]): FindPlace[] {
  const standing = replacementPlaces(blocks, edit.replace)
  return found.flatMap((at) => {
    const place = holderOf(standing, at)
    return place && isMade(edit, at, place) ? place : []
  })
}

/** An equally long place counts only as written: loosely, a change of quotes or italics would always look made. */
function isMade(edit: Edit, at: FindPlace, around: FindPlace): boolean {
  return around.to - around.from > at.to - at.from || at.original === edit.replace
}

/** Of places in document order, the last that holds this one. A find of one letter has thousands, so none is tried twice. */
function holderOf(places: readonly FindPlace[], at: FindPlace): FindPlace | undefined {
  const { from: start } = wordsAt(at)
  const place = places[countLeading(places, ({ from }) => from <= start) - 1]
  return place && holds(place, at) ? place : undefined
}

export function holds(outer: FindPlace, inner: FindPlace): boolean {
  const { from, to } = wordsAt(inner)
  return outer.from <= from && to <= outer.to
}

/** A search for words passes over the fields at both ends. */
function wordsAt({ from, to, original }: FindPlace) {
  const [lead = '', words = ''] = original.split(/([^\s\ufffc].*[^\s\ufffc]|[^\s\ufffc])/s)
  return words ? { from: from + lead.length, to: from + lead.length + words.length } : { from, to }
}
