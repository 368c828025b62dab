// Which of a page's edits can be shown, and which are in the page already.

import { countLeading, groupBy, groupsOf } from '../values'
import {
  type FindPlace,
  type FindResult,
  findPlaces,
  findWordPlaces,
  locateChange,
  locateFind,
  locateParagraph,
  type TextBlock,
  timesSaid,
} from './locate'
import { isTelling, movesOf, wordsIn } from './moves'
import { changesNothing, inOwnWords, type Rebased, rebased } from './rebase'
import { BREAK, linesOf, suggestionEdits } from './suggestionEdits'

interface Edit {
  find: string
  replace: string
  style?: string
}

/** `replace` is what the words there become: the replacement in the author's own words. */
interface Placed {
  status: 'placed'
  at: FindPlace
  replace: string
}

type Found =
  Placed | { status: 'accepted'; at: FindPlace | undefined; ifOpen?: Placed } | { status: 'ambiguous' | 'not_found' }

/** `move` is the same for edits that move words between them. All of those are placed, or none. */
export type Placement = Found & { move?: number }

/** When n edits share a find that occurs n times, each gets its place, in order. The keys are indexes of `edits`. */
function pairDuplicateFinds(blocks: readonly TextBlock[], edits: readonly Edit[]): Map<number, FindPlace> {
  const groups = groupBy([...edits.keys()], (index) => !edits[index]?.style && edits[index]?.find)
  const paired = new Map<number, FindPlace>()
  for (const [find, indexes] of groups) {
    if (!find || indexes.length < 2) continue
    const result = locateFind(blocks, find)
    if (result.status !== 'ambiguous' || result.each?.length !== indexes.length) continue
    for (const [k, place] of result.each.entries()) paired.set(indexes[k] ?? -1, place)
  }
  return paired
}

/**
 * One placement for each edit (not for remarks), all against the same text. Places may overlap.
 * Pass all of the page's edits together: only then is a moved paragraph not cut again when a review is reopened.
 * Edits that are made `inTurn` may build on each other.
 */
export function placeEdits(blocks: readonly TextBlock[], edits: readonly Edit[], { inTurn = false } = {}): Placement[] {
  const paired = pairDuplicateFinds(blocks, inTurn ? [] : edits)
  // One change is often made in thousands of places, and each search goes through the whole page.
  const places = new Map<string, Places>()
  const found = edits.map((edit, index) => {
    const key = JSON.stringify([edit.find, edit.replace, edit.style])
    const search = places.get(key) ?? placesOf(blocks, edit)
    places.set(key, search)
    return judge(search, paired.get(index))
  })
  return bothEndsOrNone(blocks, edits, found, inTurn)
}

/** Of edits that move words between them, one alone would lose or double those words. */
function bothEndsOrNone(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  found: readonly Found[],
  inTurn: boolean,
): Placement[] {
  const moves = movesOf(blocks, edits)
  const placements = found.map((result, index): Placement => ({ ...result, move: moves.get(index) }))
  const indexes = [...moves.keys()].sort((a, b) => a - b)
  for (const ends of groupsOf(indexes, (index) => moves.get(index))) {
    const ofMove = ends.flatMap((index) => placements[index] ?? [])
    const made = ofMove.flatMap((placement) => (placement.status === 'accepted' ? (placement.at ?? []) : []))
    for (const index of ends) {
      const placement = placements[index]
      // A cut whose words are only where another end has brought them.
      if (placement?.status === 'placed' && !edits[index]?.replace && made.some((place) => holds(place, placement.at)))
        placements[index] = { ...placement, status: 'accepted' }
    }
    // The second half of a paragraph to be split stands before the next one already, until it is taken from the first.
    const split = ends.flatMap((index) => {
      const placement = placements[index]
      return placement?.status === 'placed' && edits[index]?.replace ? placement.at : []
    })
    for (const index of ends) {
      const placement = placements[index]
      const { at, ifOpen, move } = placement?.status === 'accepted' ? placement : {}
      if (at && ifOpen && split.some(({ from, to }) => from < at.from && at.from < to && to < ifOpen.at.from))
        placements[index] = { ...ifOpen, move }
    }
    const newLines = new Set<string>()
    const statuses = new Set<Placement['status']>()
    for (const index of ends) {
      const { find = '', replace = '' } = edits[index] ?? {}
      const status = placements[index]?.status ?? 'not_found'
      const isNew = (line: string) => newLines.has(line) && findPlaces(blocks, line).length === 0
      // Nobody writes a line in order to cut it.
      const comesLater = inTurn && status === 'not_found' && replace !== '' && linesOf(find).every(isNew)
      if (!comesLater) statuses.add(status)
      for (const line of linesOf(replace)) newLines.add(line)
    }
    if (statuses.size === 1 && !losesMore(ends.map((index) => [edits[index], placements[index]]))) continue
    // What looks made at one end only is like words that stood there before.
    const status = statuses.has('not_found') ? 'not_found' : 'ambiguous'
    for (const index of ends) placements[index] = { status, move: moves.get(index) }
  }
  return placements
}

/**
 * Whether the edits take words from her page that they leave on the editor's: where she has joined what he moves to the
 * place to which he moves it, it looks as if it had been brought there already.
 */
function losesMore(ends: readonly (readonly [Edit | undefined, Placement | undefined])[]): boolean {
  const placed = ends.flatMap(([edit, placement]) =>
    edit && placement?.status === 'placed'
      ? { edit, here: { find: placement.at.original, replace: placement.replace } }
      : [],
  )
  const lost = lostWords(placed.map(({ edit }) => edit))
  return [...lostWords(placed.map(({ here }) => here))].some(
    ([word, times]) => times > Math.max(0, lost.get(word) ?? 0),
  )
}

/** How often each word goes. Below zero, it comes. */
function lostWords(edits: readonly Edit[]): Map<string, number> {
  const lost = new Map<string, number>()
  const count = (text: string, times: number) => {
    for (const word of wordsIn(text)) lost.set(word, (lost.get(word) ?? 0) + times)
  }
  for (const { find, replace } of edits) {
    count(find, 1)
    count(replace, -1)
  }
  return lost
}

/** Whether an edit that quotes its page exactly would be `placed`. Asked thousands of times, so it searches little. */
export function wouldBePlaced(blocks: readonly TextBlock[], edit: Edit): boolean {
  const { find, replace } = edit
  const [at, second] = findPlaces(blocks, find)
  if (!at || second) return false
  const mayBeMade = at.original === replace || (replace.length > find.length && replace.includes(find))
  return !mayBeMade || judge(placesOf(blocks, edit)).status === 'placed'
}

/** Whether an edit still looks open on the page that it has made, where its words or like ones stand again. */
export function wouldBeRepeated(blocks: readonly TextBlock[], edit: Edit): boolean {
  // New words show it as made.
  if (findPlaces(blocks, edit.find).length === 0 && !onlyCuts(edit)) return false
  return judge(placesOf(blocks, edit)).status === 'placed'
}

interface Places {
  /** With its replacement in the author's own words. */
  edit: Edit
  result: FindResult
  /** Where the page has the replacement, and so the edit may have been made. */
  made: readonly FindPlace[]
}

const NOT_FOUND = { result: { status: 'not_found' }, made: [] } as const

function placesOf(blocks: readonly TextBlock[], edit: Edit): Places {
  if (edit.style) return { edit, result: locateParagraph(blocks, edit.find), made: [] }
  const result = locateChange(blocks, edit.find)
  if (result.status === 'placed') return placesIn(blocks, edit, inOwnWords(blocks, edit, result.at))
  if (result.status === 'not_found') return placesAmongOwnWords(blocks, edit)
  return { edit, result, made: madeAround(blocks, edit, findPlaces(blocks, edit.find)) }
}

/** The author has changed the words that the edit quotes, has made the edit herself, or has cut them. */
function placesAmongOwnWords(blocks: readonly TextBlock[], edit: Edit): Places {
  const own = rebased(blocks, edit)
  if (own === 'changed') return { edit, ...NOT_FOUND }
  const made = replacementPlaces(blocks, edit.replace)
  // The edit was made, and `own` is only another passage with like words.
  if (own && made.length > 0 && made.every(({ from, to }) => to < own.at.from || own.at.to < from))
    return { edit, ...NOT_FOUND }
  // A replacement that brings nothing is left wherever she has cut or rewritten the rest.
  if (made.length > 0 && !onlyCuts(edit)) return { edit, ...NOT_FOUND, made: stillSays(blocks, edit) ? [] : made }
  return own ? placesIn(blocks, edit, own) : { edit, ...NOT_FOUND }
}

function placesIn(blocks: readonly TextBlock[], edit: Edit, own: Rebased | 'changed'): Places {
  if (own === 'changed') return { edit, ...NOT_FOUND }
  const { at, replace } = own
  const inPlace = { ...edit, replace }
  const places = (made: readonly FindPlace[]): Places => ({ edit: inPlace, result: { status: 'placed', at }, made })
  // It only added a picture, which brings no words that could show it as made.
  if (edit.find === edit.replace) return places([])
  return places(changesNothing(own) ? [at] : madeAround(blocks, inPlace, [at]))
}

function judge({ edit, result, made }: Places, pairedPlace?: FindPlace): Found {
  if (result.status === 'not_found') return made.length === 1 ? { status: 'accepted', at: made[0] } : result
  const at = pairedPlace ?? (result.status === 'placed' ? result.at : undefined)
  if (!at) return { status: 'ambiguous' }
  const standing = pairedPlace ? holderOf(made, pairedPlace) : made[0]
  const placed: Placed = { status: 'placed', at, replace: edit.replace }
  return standing ? { status: 'accepted', at: standing, ifOpen: placed } : placed
}

function onlyCuts({ find, replace }: Edit): boolean {
  return suggestionEdits(find, replace).every(({ gone, insert }) => gone.trim() && !insert.trim())
}

/** Whether words that the edit takes out stand anywhere: she may have put them there. */
function stillSays(blocks: readonly TextBlock[], { find, replace }: Edit): boolean {
  const now = [{ pos: 0, text: replace }]
  return suggestionEdits(find.toLowerCase(), replace.toLowerCase()).some(({ gone }) =>
    gone.split(BREAK).some((line) => {
      const passage = line.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '')
      const words = wordsIn(passage)
      if (words.length === 0 || timesSaid(now, passage) > 0) return false
      const stands = (word: string) => isTelling(word) && timesSaid(blocks, word) === 1
      return words.every(stands) || (words.length > 1 && timesSaid(blocks, passage) > 0)
    }),
  )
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
  const place = places[countLeading(places, ({ from }) => from <= at.from) - 1]
  return place && holds(place, at) ? place : undefined
}

function holds(outer: FindPlace, inner: FindPlace): boolean {
  return outer.from <= inner.from && inner.to <= outer.to
}
