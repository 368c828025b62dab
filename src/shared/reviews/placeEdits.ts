// Which of a page's edits can be shown, and which are in the page already.

import { countLeading, groupBy, groupsOf } from '../values'
import { PARAGRAPH_BREAK } from './align'
import {
  type FindPlace,
  type FindResult,
  findPlaces,
  locateChange,
  locateFind,
  locateParagraph,
  looseText,
  proseOf,
  type TextBlock,
  timesSaid,
} from './locate'
import { hasTaken, isTelling, movesOf, wordsIn } from './moves'
import { inOwnWords, type Rebased, rebased } from './rebase'
import { BREAK, linesOf, suggestionEdits } from './suggestionEdits'

interface Edit {
  find: string
  replace: string
  style?: string
}

/** `replace` is what the words there become: the replacement in the author's own words. */
type Found = { status: 'placed'; at: FindPlace; replace: string } | { status: 'ambiguous' | 'not_found' | 'accepted' }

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
  const searches = edits.map((edit, index): Search => {
    const key = JSON.stringify([edit.find, edit.replace, edit.style])
    const found = places.get(key) ?? placesOf(blocks, edit)
    places.set(key, found)
    return judge(found, paired.get(index))
  })

  // A find that lies inside what a made edit inserted is a false match, as with the cut of a moved paragraph.
  // `settled` grows while it is iterated, since an edit that is settled here may settle others.
  const settled = searches.filter(({ result, standing }) => result.status !== 'placed' && standing.length > 0)
  for (const made of settled) {
    for (const other of searches) {
      const { edit, result } = other
      if (edit.style || result.status !== 'placed' || !holderOf(made.standing, result.at)) continue
      if (edit.replace && other.standing.length === 0) continue
      other.result = { status: made.result.status === 'accepted' ? 'accepted' : 'ambiguous' }
      settled.push(other)
    }
  }
  return bothEndsOrNone(
    blocks,
    edits,
    searches.map(({ result }) => result),
    inTurn,
  )
}

/** Of edits that move words between them, one alone would lose or double those words. */
function bothEndsOrNone(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  found: readonly Found[],
  inTurn: boolean,
): Placement[] {
  const moves = movesOf(blocks, edits)
  const placements = found.map((result, index): Placement => {
    const move = moves.get(index)
    const isThere = !move || result.status !== 'placed' || hasTaken(move, result.at.original)
    return { ...(isThere ? result : NOT_FOUND.result), move: move?.first }
  })
  /** Where her words hold one that moves already, the edit that brings it would not do so. */
  function isBalanced(ends: number[]): boolean {
    const gains = new Map<string, number>()
    const count = (text: string, by: number) => {
      for (const word of wordsIn(text)) gains.set(word, (gains.get(word) ?? 0) + by)
    }
    for (const index of ends) {
      const [edit, placement] = [edits[index], placements[index]]
      if (!edit || placement?.status !== 'placed') return true
      for (const text of [placement.replace, edit.find]) count(text, 1)
      for (const text of [placement.at.original, edit.replace]) count(text, -1)
    }
    return ends.every((index) => [...(moves.get(index)?.taken ?? [])].every((word) => !gains.get(word)))
  }
  const indexes = [...moves.keys()].sort((a, b) => a - b)
  for (const ends of groupsOf(indexes, (index) => moves.get(index)?.first)) {
    const newLines = new Set<string>()
    const statuses = new Set<Placement['status']>()
    for (const index of ends) {
      const { find = '', replace = '' } = edits[index] ?? {}
      const status = placements[index]?.status ?? 'not_found'
      const isNew = (line: string) => newLines.has(line) && findPlaces(blocks, line).length === 0
      const comesLater = inTurn && status === 'not_found' && linesOf(find).every(isNew)
      if (!comesLater) statuses.add(status)
      for (const line of linesOf(replace)) newLines.add(line)
    }
    if (statuses.size === 1 && isBalanced(ends)) continue
    // What looks made at one end only is like words that stood there before.
    const status = statuses.has('not_found') ? 'not_found' : 'ambiguous'
    for (const index of ends) placements[index] = { status, move: moves.get(index)?.first }
  }
  return placements
}

/** Whether an edit that quotes its page exactly would be `placed`. Asked thousands of times, so it searches little. */
export function wouldBePlaced(blocks: readonly TextBlock[], edit: Edit): boolean {
  const { find, replace } = edit
  const [at, second] = findPlaces(blocks, find)
  if (!at || second) return false
  const mayBeMade = at.original === replace || (replace.length > find.length && replace.includes(find))
  return !mayBeMade || judge(placesOf(blocks, edit)).result.status === 'placed'
}

interface Search {
  edit: Edit
  result: Found
  /** The places of the replacement that this edit may have made. */
  standing: readonly FindPlace[]
}

interface Places {
  edit: Edit
  result: FindResult
  /** Of the replacement. */
  standing: readonly FindPlace[]
  /** Those of `standing` in which the edit may have been made. */
  made: readonly FindPlace[]
}

const NOT_FOUND = { result: { status: 'not_found' }, standing: [], made: [] } as const

function placesOf(blocks: readonly TextBlock[], edit: Edit): Places {
  if (edit.style) return { edit, result: locateParagraph(blocks, edit.find), standing: [], made: [] }
  const result = locateChange(blocks, edit.find)
  if (result.status === 'not_found') return placesAmongOwnWords(blocks, edit)
  if (result.status === 'placed') return placesIn(blocks, edit, inOwnWords(blocks, edit, result.at))
  const standing = onlyCutsParagraphs(edit) ? [] : replacementPlaces(blocks, edit.replace)
  return { edit, result, standing, made: madeAround(edit, findPlaces(blocks, edit.find), standing) }
}

/** The author has changed the words that the edit quotes, has made the edit herself, or has cut them. */
function placesAmongOwnWords(blocks: readonly TextBlock[], edit: Edit): Places {
  const standing = replacementPlaces(blocks, edit.replace)
  const own = rebased(blocks, edit)
  if (own === 'changed') return { edit, ...NOT_FOUND }
  // Her words are there still, and the replacement is only like another passage of the page.
  if (own && standing.length > 0 && standing.every(({ from, to }) => to < own.at.from || own.at.to < from))
    return { edit, ...NOT_FOUND }
  // A replacement that brings nothing is left wherever she has cut or rewritten the rest.
  if (standing.length > 0 && !onlyCuts(edit))
    return { edit, ...NOT_FOUND, standing: stillSays(blocks, edit) ? [] : standing }
  if (!own || (changesNothing(own) && !(isMadeAt(blocks, edit, own.at) && !stillSays(blocks, edit))))
    return { edit, ...NOT_FOUND }
  return placesIn(blocks, edit, own)
}

function placesIn(blocks: readonly TextBlock[], edit: Edit, own: Rebased | 'changed'): Places {
  if (own === 'changed') return { edit, ...NOT_FOUND }
  const { at, replace } = own
  if (edit.find !== edit.replace && changesNothing(own))
    return { edit, result: { status: 'placed', at }, standing: [at], made: [at] }
  const standing = onlyCutsParagraphs(edit) ? [] : replacementPlaces(blocks, replace)
  const inPlace = { ...edit, replace }
  return { edit: inPlace, result: { status: 'placed', at }, standing, made: madeAround(inPlace, [at], standing) }
}

const changesNothing = ({ at, replace }: Rebased) => at.original.replace(BREAK, PARAGRAPH_BREAK) === replace

/** Where accepting may have put the replacement: never with two of its paragraphs in one, which a search finds too. */
function replacementPlaces(blocks: readonly TextBlock[], replace: string): FindPlace[] {
  const hasBreak = replace.trim().includes('\n')
  return findPlaces(blocks, replace).filter(({ original }) => original.includes('\n') === hasBreak)
}

function judge({ edit, result, standing, made }: Places, pairedPlace?: FindPlace): Search {
  const placed = (at: FindPlace): Found => ({ status: 'placed', at, replace: edit.replace })
  if (result.status === 'not_found')
    return { edit, result: standing.length === 1 ? { status: 'accepted' } : result, standing }
  if (result.status === 'ambiguous' && !pairedPlace) return { edit, result: { status: 'ambiguous' }, standing: made }
  const around = pairedPlace ? madeAround(edit, [pairedPlace], made) : made
  if (around.length > 0) return { edit, result: { status: 'accepted' }, standing: around }
  if (pairedPlace) return { edit, result: placed(pairedPlace), standing }
  return { edit, result: result.status === 'placed' ? placed(result.at) : { status: 'ambiguous' }, standing }
}

function onlyCuts({ find, replace }: Edit): boolean {
  return suggestionEdits(find, replace).every(({ gone, insert }) => gone.trim() && !insert.trim())
}

/** Not when words that the edit takes out still stand beside its replacement. */
function isMadeAt(blocks: readonly TextBlock[], { find, replace }: Edit, { from, to }: FindPlace): boolean {
  const { paragraphs } = proseOf(blocks)
  const start = paragraphs.findLastIndex(({ pos }) => pos < from) - 1
  const end = paragraphs.findIndex(({ pos, text }) => pos + text.length >= to) + 1
  // She may have put words before one that began its sentence.
  const asCompared = (text: string) => looseText(text).toLowerCase()
  const near = paragraphs.slice(Math.max(0, start), end + 1).map(({ text }) => asCompared(text))
  return !suggestionEdits(find, replace).some(({ gone }) =>
    gone.split(BREAK).some((line) => asCompared(line) && near.some((text) => text.includes(asCompared(line)))),
  )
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

/** The replacement of such an edit is on the page both before and after, so finding it proves nothing. */
function onlyCutsParagraphs({ find, replace }: Edit): boolean {
  const [before, after] = [find.split(BREAK), replace.split(BREAK)]
  let kept = 0
  for (const paragraph of before) if (paragraph === after[kept]) kept++
  return kept === after.length
}

/** The places of the replacement that hold one of the found places, and so may be this edit's work. */
function madeAround(edit: Edit, found: readonly FindPlace[], standing: readonly FindPlace[]): FindPlace[] {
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
