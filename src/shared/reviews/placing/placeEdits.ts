// Which of a page's edits can be shown, and which are in the page already.
//
// Most quote the page as it is. One in whose words the author has written since is merged with hers, together with those that move
// words to it or from it.

import { groupBy, groupsOf, tiedTogether } from '../../values'
import { movesBetween, shareWords } from '../merge/movedTogether'
import { type FindPlace, findPlaces, paragraphsAt, proseOf, type TextBlock } from '../text/locate'
import { type Found, inHerWords } from './inHerWords'
import { areMade } from './madeAlready'
import { asQuoted, type Edit, isTooLong, type Quoted, quotedAt, quotesPart } from './quotedEdit'
import { type StandsIn, standingSearch } from './standing'

/** `move` is the same for edits that move words between them. All of those are placed, or none. */
export type Placement = Found & { move?: number }

/**
 * One placement for each edit (not for remarks), all against the same text. Places may overlap. Pass all of the page's edits
 * together: only then is a moved paragraph not cut again when a review is reopened.
 * Edits that are made `inTurn` may build on each other.
 */
export function placeEdits(
  blocks: readonly TextBlock[],
  suggested: readonly Edit[],
  { inTurn = false } = {},
): Placement[] {
  let standing: StandsIn | undefined
  const standsIn = (passage: string) => {
    standing ??= standingSearch(
      blocks,
      suggested.flatMap(({ find, rebased }) => [find, rebased?.find ?? find]),
      shareWords,
    )
    return standing(passage)
  }
  const stands = (passage: string) => findPlaces(blocks, passage).length > 0 || !!standsIn(passage)
  const moves = movesAmong(suggested, stands)
  const groups = groupsOf([...suggested.keys()], (index) => moves.get(index) ?? ~index)
  const edits = [...suggested]
  for (const group of groups) {
    const words = wordsThere(
      group.map((index) => suggested[index] as Edit),
      stands,
    )
    for (const [k, index] of group.entries()) edits[index] = words[k] as Edit
  }
  const paired = pairDuplicateFinds(blocks, inTurn ? [] : edits)
  // One change is often made in thousands of places, and each search goes through the whole page.
  const quoted = new Map<string, Quoted>()
  function search(edit: Edit, together: readonly Edit[], move?: number): Quoted {
    const key = JSON.stringify([edit.find, edit.replace, edit.style, move])
    const found = quoted.get(key) ?? asQuoted(blocks, edit, together)
    quoted.set(key, found)
    return found
  }
  const placements: Placement[] = []
  for (const group of groups) {
    const own = group.map((index) => edits[index] as Edit)
    const move = moves.get(group[0])
    const all = group.map((index, k): Quoted => {
      const at = paired.get(index)
      return at ? quotedAt(blocks, own[k] as Edit, at, own) : search(own[k] as Edit, own, move)
    })
    for (const [k, found] of foundTogether(blocks, own, all, standsIn).entries())
      placements[group[k] ?? -1] = move === undefined ? found : { ...found, move }
  }
  return withoutHalves(placements, () => [...groups, ...sharingWords(edits, stands, proseOf(blocks).text)])
}

/** Where one has no place, others that may have its words would lose or double them. */
function withoutHalves(placements: readonly Placement[], ties: () => readonly (readonly number[])[]): Placement[] {
  const isLost = (found: Placement) => (found.status === 'placed' ? !!found.inPart : found.status !== 'accepted')
  const lost = placements.flatMap((found, index) => (isLost(found) ? index : []))
  const likely = tiedTogether(lost.length > 0 ? ties() : [])
  const halves = new Set(lost.flatMap((index) => likely.get(index) ?? []))
  return placements.map((placement, index) =>
    placement.status === 'placed' && halves.has(index) ? { status: 'not_found' } : placement,
  )
}

export const placeEdit = (blocks: readonly TextBlock[], edit: Edit) => placeEdits(blocks, [edit])[0] as Placement

/** Whether an edit that quotes its page exactly is still to be made. */
export const isOpenOn = (blocks: readonly TextBlock[], edit: Edit) =>
  findPlaces(blocks, edit.find).length === 1 && placeEdit(blocks, edit).status === 'placed'

/** For each edit of a page that moves words to or from others, the index of the first of them. */
function movesAmong(edits: readonly Edit[], stands: (passage: string) => boolean): Map<number, number> {
  const indexes = new Map(edits.map(({ id }, index) => [id, index]))
  const known = edits.map(({ movesTo = [] }, index) => [index, ...movesTo.flatMap((id) => indexes.get(id) ?? [])])
  const groups = tiedTogether([...known, ...sharingWords(edits, stands)])
  return new Map([...groups].map(([index, group]) => [index, Math.min(...group)]))
}

/** The indexes of edits between which words move, in pairs. */
function sharingWords(edits: readonly Edit[], stands: (passage: string) => boolean, page?: string): [number, number][] {
  // What stands on a new page has only words in common with what comes in here.
  const isElsewhere = ({ standsOn, movesTo }: Edit) => standsOn !== undefined && !movesTo?.length
  const here = edits.flatMap((edit, index) =>
    edit.style !== undefined || isElsewhere(edit) || isTooLong(edit) ? [] : { ...edit, index },
  )
  // What one writes, another may correct. Nobody writes a line in order to cut it.
  const isWritten = ({ find, replace }: Edit, by: Edit) => !!replace && by.replace.includes(find) && !stands(find)
  return groupsOf(here, ({ by }) => by)
    .flatMap((own) => movesBetween(own, page))
    .flatMap(([taker, bringer]) => (isWritten(taker, bringer) ? [] : [[taker.index, bringer.index]]))
}

/** Among the words that the author had around them when she last saved the page, or as they were sent. */
function wordsThere(edits: readonly Edit[], stands: (passage: string) => boolean): readonly Edit[] {
  const rebased = edits.map((edit) => ({ ...edit, ...edit.rebased }))
  return edits.some((edit) => edit.rebased) && rebased.every(({ find }) => stands(find)) ? rebased : edits
}

/** When n edits share a find that occurs n times, each gets its place, in order. The keys are indexes of `edits`. */
function pairDuplicateFinds(blocks: readonly TextBlock[], edits: readonly Edit[]): Map<number, FindPlace> {
  const groups = groupBy([...edits.keys()], (index) => !edits[index]?.style && edits[index]?.find)
  const paired = new Map<number, FindPlace>()
  for (const [find, indexes] of groups) {
    const places = find && indexes.length > 1 ? findPlaces(blocks, find) : []
    // Those across paragraphs may overlap.
    if (places.length !== indexes.length || places.some(({ original }) => original.includes('\n'))) continue
    for (const [k, place] of places.entries()) paired.set(indexes[k] ?? -1, place)
  }
  return paired
}

/** Given that all of them are placed, or none. */
function foundTogether(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  quoted: readonly Quoted[],
  standsIn: StandsIn,
): Found[] {
  const all = (status: 'accepted' | 'ambiguous' | 'not_found'): Found[] => edits.map(() => ({ status }))
  const placed = quoted.flatMap((found) => (found.status === 'placed' ? found : []))
  const areAsQuoted = placed.length === edits.length
  // What she has added to a paragraph goes along with it, and may clash with his words.
  const isWrittenOn = edits.some((edit, index) => quotesPart(blocks, edit, quoted[index]?.at))
  if (areAsQuoted && !isWrittenOn) return placed
  const statuses = quoted.map(({ status }) => status)
  if (statuses.every((status) => status === 'accepted')) return all('accepted')
  if (statuses.includes('ambiguous')) return all('ambiguous')
  if (statuses.includes('not_found')) return all('not_found')
  const spans = edits.map(({ find }, index) => {
    const at = quoted[index]?.at
    return at ? paragraphsAt(blocks, at) : standsIn(find)
  })
  if (areMade(blocks, edits, quoted, spans, standsIn)) return all('accepted')
  const own = inHerWords(blocks, edits, spans)
  // What she has made herself is over, and the others can be made without it.
  if (own?.some(({ status }) => status === 'placed') && own.every(({ status }) => status !== 'not_found')) return own
  if (areAsQuoted && edits.length > 1) return placed
  const [one] = quoted
  return edits.length === 1 && one?.status === 'changed' && one.asSent ? [one.asSent] : all('not_found')
}
