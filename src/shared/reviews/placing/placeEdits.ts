// Which of a page's edits can be shown, and which are in the page already.
//
// Most quote the page as it is. One in whose words the author has written since is merged with hers, together with those that move
// words to it or from it.

import { CONNECTOR_SIGNATURE } from '../../ai/aiApps'
import { countLeading, groupBy, groupsOf, tiedTogether } from '../../values'
import { mergedTogether } from '../merge/merge'
import { movesBetween, shareWords } from '../merge/movedTogether'
import type { Span } from '../text/align'
import { commonEnds } from '../text/lcs'
import { type Change, linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK } from '../text/lines'
import {
  type FindPlace,
  findPlaces,
  findWordPlaces,
  HEADING_MARKER,
  locateChange,
  locateFind,
  locateParagraph,
  paragraphsWith,
  placeIn,
  proseOf,
  type TextBlock,
} from '../text/locate'
import { SENTENCE_GAP } from '../text/sentenceGaps'
import { asWords, suggestionEdits } from '../text/suggestionEdits'
import { meetInWord } from '../text/words'
import { standingSearch } from './standing'

export interface Edit extends Change {
  id?: string
  style?: string
  /** Edits of different people are never tied. */
  by?: string
  standsOn?: string
  movesTo?: readonly string[]
  /** The other pages from which its words come. */
  takenFrom?: readonly unknown[]
  rebased?: Change
}

/** `replace` is what the words there become: the replacement in the author's own words. */
interface Placed {
  status: 'placed'
  at: FindPlace
  replace: string
  /** The edit's own replacement but for the sentences in which the author has changed the same words. She keeps those. */
  inPart?: string
}

type Found = Placed | { status: 'accepted' | 'ambiguous' | 'not_found' }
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
    const finds = suggested.flatMap(({ find, rebased }) => [find, rebased?.find ?? find])
    standing ??= standingSearch(blocks, finds, shareWords)
    return standing(passage)
  }
  const stands = (passage: string) => findPlaces(blocks, passage).length > 0 || !!standsIn(passage)
  const moves = movesAmong(suggested, stands)
  const groups = groupsOf([...suggested.keys()], (index) => moves.get(index) ?? ~index)
  const edits = [...suggested]
  for (const group of groups) {
    const words = wordsThere(
      blocks,
      group.map((index) => suggested[index] as Edit),
      standsIn,
    )
    for (const [k, index] of group.entries()) edits[index] = words[k] as Edit
  }
  const paired = pairDuplicateFinds(blocks, inTurn ? [] : edits)
  // One change is often made in thousands of places, and each search goes through the whole page.
  const quoted = new Map<string, Quoted>()
  function search(edit: Edit): Quoted {
    const key = JSON.stringify([edit.find, edit.replace, edit.style])
    const found = quoted.get(key) ?? asQuoted(blocks, edit)
    quoted.set(key, found)
    return found
  }
  const placements: Placement[] = []
  for (const group of groups) {
    const own = group.map((index) => edits[index] as Edit)
    const all = group.map((index, k): Quoted => {
      const at = paired.get(index)
      return at ? quotedAt(blocks, own[k] as Edit, at) : search(own[k] as Edit)
    })
    const move = moves.get(group[0])
    for (const [k, found] of foundTogether(blocks, own, all, standsIn).entries())
      placements[group[k] ?? -1] = move === undefined ? found : { ...found, move }
  }
  return withoutHalves(edits, placements, stands)
}

/** Where one has no place, others that may have its words would lose or double them. */
function withoutHalves(
  edits: readonly Edit[],
  placements: readonly Placement[],
  stands: (passage: string) => boolean,
): Placement[] {
  const isLost = (found: Placement) => (found.status === 'placed' ? !!found.inPart : found.status === 'not_found')
  const lost = placements.flatMap((found, index) => (isLost(found) ? index : []))
  const likely = tiedTogether(lost.length > 0 ? sharingWords(edits, stands, 1) : [])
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
  const known = edits.flatMap(({ movesTo = [] }, index) =>
    movesTo.flatMap((id) => [indexes.get(id) ?? []].flat().map((to) => [index, to] as const)),
  )
  const groups = tiedTogether([...known, ...sharingWords(edits, stands)])
  return new Map([...groups].map(([index, group]) => [index, Math.min(...group)]))
}

/** The indexes of edits between which words move, in pairs. */
function sharingWords(
  edits: readonly Edit[],
  stands: (passage: string) => boolean,
  length?: number,
): [number, number][] {
  // What stands on a new page has only words in common with what comes in here.
  const isElsewhere = ({ standsOn, movesTo }: Edit) => standsOn !== undefined && !movesTo?.length
  const here = edits.flatMap((edit, index) =>
    edit.style !== undefined || isElsewhere(edit) || isLong(edit) ? [] : { ...edit, index },
  )
  // What one writes, another may correct. Nobody writes a line in order to cut it.
  const isWritten = ({ find, replace }: Edit, by: Edit) => !!replace && by.replace.includes(find) && !stands(find)
  return groupsOf(here, ({ by }) => by)
    .flatMap((own) => movesBetween(own, length))
    .flatMap(([taker, bringer]) => (isWritten(taker, bringer) ? [] : [[taker.index, bringer.index]]))
}

/** Among the words that the author had around them when she last saved the page, or as they were sent. */
function wordsThere(blocks: readonly TextBlock[], edits: readonly Edit[], standsIn: StandsIn): readonly Edit[] {
  if (!edits.some(({ rebased }) => rebased)) return edits
  const all = [edits.map((edit) => ({ ...edit, ...edit.rebased })), edits]
  const stands = ({ find }: Edit) => findPlaces(blocks, find).length > 0 || !!standsIn(find)
  return all.find((edits) => edits.every(stands)) ?? edits
}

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

type Status<Name, More> = { status: Name } & More
/** `at` is where its words stand. One that is `changed` is merged with the author's words, or else made `asSent`. */
type Quoted =
  | Placed
  | Status<'accepted', { at: FindPlace; made: FindPlace }>
  | Status<'changed', { at?: FindPlace; asSent?: Placed }>
  | Status<'ambiguous' | 'not_found', { at?: undefined }>

/** No editor's change is longer, and a stranger's would take minutes. */
const MOST_LINES = 300
const isLong = ({ find, replace }: Change) => linesOf(find).length + linesOf(replace).length > MOST_LINES

function asQuoted(blocks: readonly TextBlock[], edit: Edit): Quoted {
  const { find, replace, style } = edit
  if (style) {
    const found = locateParagraph(blocks, find)
    return found.status === 'placed' ? { ...found, replace } : { status: found.status }
  }
  const found = locateChange(blocks, find)
  if (found.status === 'placed') return quotedAt(blocks, edit, found.at)
  if (found.status === 'ambiguous') return { status: 'ambiguous' }
  return { status: isLong(edit) ? 'not_found' : 'changed' }
}

type StandsIn = ReturnType<typeof standingSearch>

/** From the first to behind the last. */
function paragraphsAt(blocks: readonly TextBlock[], at: FindPlace): Span {
  const { paragraphs } = proseOf(blocks)
  const first = countLeading(paragraphs, ({ pos, text }) => pos + text.length < at.from)
  return [first, countLeading(paragraphs, ({ pos }) => pos <= at.to)]
}

/** A search for words passes over the fields at both ends. */
function holds(outer: FindPlace, { from, to, original }: FindPlace): boolean {
  const [lead = '', words = ''] = original.split(/([^\s\ufffc].*[^\s\ufffc]|[^\s\ufffc])/s)
  return words
    ? outer.from <= from + lead.length && from + lead.length + words.length <= outer.to
    : outer.from <= from && to <= outer.to
}

function quotedAt(blocks: readonly TextBlock[], { find, replace }: Edit, at: FindPlace): Quoted {
  const placed = (at: FindPlace, words = replace): Placed => ({ status: 'placed', at, replace: words })
  // It only added a picture, which brings no words that could show it as made.
  if (find === replace) return placed(at)
  // An equally long place counts only as written: loosely, a change of quotes or italics would always look made.
  const isMade = (place: FindPlace) =>
    holds(place, at) && (place.to - place.from > at.to - at.from || at.original === replace)
  const made = findWordPlaces(blocks, replace).find(isMade)
  if (made) return { status: 'accepted', at, made }
  if (linesOf(at.original).join('\n') !== linesOf(find.replace(HEADING_MARKER, '')).join('\n'))
    return { status: 'changed', at }

  const prose = proseOf(blocks)
  const before = /.*$/.exec(prose.text.slice(0, at.from))?.[0] ?? ''
  const after = /^.*/.exec(prose.text.slice(at.to))?.[0] ?? ''
  if (!replace) {
    // Without the space that the cut would leave beside another one, or at an end of the paragraph.
    const [leads, trails] = [/\s$/.test(before), /^\s/.test(after)]
    if (trails && (leads || !before)) return placed(placeIn(prose, at.from, at.to + 1))
    return placed(leads && !after ? placeIn(prose, at.from - 1, at.to) : at)
  }
  // Both may have written right behind a sign, such as a scene break's last star.
  const lead = meetInWord(before.slice(-1), replace.charAt(0)) ? ' ' : ''
  const trail = meetInWord(replace.slice(-1), after.charAt(0)) ? ' ' : ''
  const asSent = placed(at, lead + replace + trail)
  // What he adds to his paragraph comes behind what she has written on in it, and may be there.
  const isHers = (sentence: string) => sentence.includes(' ') && (before + after).includes(sentence)
  const isBesideHers = suggestionEdits(find, replace).some(
    ({ from, to, gone, insert }) =>
      ((gone + insert).includes('\n') || insert.trim().split(SENTENCE_GAP).some(isHers)) &&
      ((from === 0 && before.trim()) || (to === find.length && after.trim())),
  )
  return isBesideHers ? { status: 'changed', at, asSent } : asSent
}

const isOf =
  <Name extends Quoted['status']>(status: Name) =>
  (found: Quoted): found is Extract<Quoted, { status: Name }> =>
    found.status === status

const areSame = (lines: readonly string[], others: readonly string[]) => lines.join('\n') === others.join('\n')

/** Whether she has written on in the paragraphs that an editor quotes. An AI app may quote a part of one. */
function quotesPart(blocks: readonly TextBlock[], { by = '' }: Edit, at?: FindPlace): boolean {
  if (!at || !by || by.endsWith(CONNECTOR_SIGNATURE)) return false
  const own = proseOf(blocks).paragraphs.slice(...paragraphsAt(blocks, at))
  return own.map(({ trimmed }) => trimmed).join('\n') !== linesOf(at.original).join('\n')
}

/** Given that all of them are placed, or none. */
function foundTogether(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  quoted: readonly Quoted[],
  standsIn: StandsIn,
): Found[] {
  const all = (status: 'accepted' | 'ambiguous' | 'not_found'): Found[] => edits.map(() => ({ status }))
  const areAsQuoted = quoted.every(isOf('placed'))
  // What she has added to a paragraph goes along with it.
  const goes = edits.length > 1 || !edits[0]?.replace
  const movesMore = goes && edits.some((edit, index) => quotesPart(blocks, edit, quoted[index]?.at))
  if (areAsQuoted && !movesMore) return [...quoted]
  if (quoted.every(isOf('accepted'))) return all('accepted')
  if (quoted.some(isOf('ambiguous'))) return all('ambiguous')
  if (quoted.some(isOf('not_found'))) return all('not_found')
  const spans = edits.map(({ find }, index) => {
    const at = quoted[index]?.at
    return at ? paragraphsAt(blocks, at) : standsIn(find)
  })
  if (areMade(blocks, edits, quoted, spans, standsIn)) return all('accepted')
  const own = inHerWords(blocks, edits, spans)
  // What she has made herself is over, and the others can be made without it.
  if (own?.some(({ status }) => status === 'placed') && own.every(({ status }) => status !== 'not_found')) return own
  if (areAsQuoted && edits.length > 1) return [...quoted]
  const [one] = quoted
  return edits.length === 1 && one?.status === 'changed' && one.asSent ? [one.asSent] : all('not_found')
}

/** Whether all that they bring stands where they bring it, and what they take out nowhere else. */
function areMade(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  quoted: readonly Quoted[],
  spans: readonly (Span | undefined)[],
  standsIn: StandsIn,
): boolean {
  const { paragraphs } = proseOf(blocks)
  const isThere = (line: string) => findPlaces(blocks, line).length > 0 || !!standsIn(line)
  // What she has cut of what moves has not come.
  const taken = new Set(edits.flatMap(linesTaken))
  const cut = new Set([...taken].filter((line) => !isThere(line)))
  const places = edits.flatMap((edit, index) => {
    const [lines, span] = [linesBrought(edit).filter((line) => !cut.has(line)), spans[index]]
    if (!span)
      return findPlaces(blocks, edit.replace).length > 0 ? lines.flatMap((line) => paragraphsWith(blocks, line)) : -1
    const { head, tail } = commonEnds(linesOf(edit.find), linesOf(edit.replace))
    // On one side, if only that is known.
    const [isBehind, isBefore] = [head > 0 && tail === 0, tail > 0 && head === 0]
    const [start, end] = [span[0] - (isBehind ? 0 : lines.length), span[1] + (isBefore ? 0 : lines.length)]
    const near = paragraphs.slice(Math.max(0, start), end)
    return lines.map((line) => {
      const own = near.find(({ trimmed }) => asWords(trimmed) === asWords(line))
      const alike = own || taken.has(line) ? [] : paragraphs.filter(({ trimmed }) => trimmed === line)
      return (own ?? (alike.length === 1 ? alike[0] : undefined))?.index ?? -1
    })
  })
  // What has moved is only where it was brought.
  const areOver = (edit: Edit, index: number) =>
    linesTaken(edit).every((line) => {
      const [start, end] = (quoted[index]?.at ? spans[index] : standsIn(line)) ?? [0, 0]
      const standing = paragraphs
        .slice(start, end)
        .filter(({ trimmed }) => !quoted[index]?.at || trimmed.includes(line))
      return standing.every(({ index }) => places.includes(index))
    })
  return places.length > 0 && !places.includes(-1) && edits.every(areOver)
}

const isBetweenPages = ({ movesTo, takenFrom }: Edit) => !!(movesTo?.length || takenFrom?.length)

function inHerWords(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  spans: readonly (Span | undefined)[],
): Found[] | undefined {
  const prose = proseOf(blocks)
  const { paragraphs } = prose
  const here = spans.flatMap((span) => (span ? [span] : []))
  const meet = here.some(([start, end], index) =>
    here.some((other, k) => k !== index && start < other[1] && other[0] < end),
  )
  if (here.length === 0 || meet) return undefined
  const ids = new Set(edits.map(({ id }) => id))
  const leaving = edits.flatMap(({ find, replace, movesTo, standsOn }) =>
    standsOn !== undefined || movesTo?.some((id) => !ids.has(id))
      ? suggestionEdits(find, replace).flatMap(({ gone }) => linesOf(gone))
      : [],
  )
  const own = spans.map((span) => paragraphs.slice(...(span ?? [0, 0])).map(({ trimmed }) => trimmed))
  const together = mergedTogether(
    edits.map(({ find, replace }, index) => ({ was: find, wished: replace, own: [(own[index] ?? []).join('\n')] })),
    leaving,
  )
  return together?.made.map(({ pages, inPart }, index): Found => {
    const [edit, hers, [now = []], [start]] = [edits[index] as Edit, own[index] ?? [], pages, spans[index] ?? [0, 0]]
    if (inPart !== undefined && (areSame(hers, now) || isBetweenPages(edit))) return { status: 'not_found' }
    if (!spans[index] && now.length > 0) return { status: 'not_found' }
    // She has made that herself, or has cut what moves.
    if (areSame(hers, now)) return { status: 'accepted' }
    const { head, tail } = changedLines(hers, now)
    const [first, last] = [paragraphs[start + head], paragraphs[start + hers.length - tail - 1]]
    if (!first || !last) return { status: 'not_found' }
    const at = placeIn(prose, first.pos + first.text.indexOf(first.trimmed), last.pos + last.text.trimEnd().length)
    return { status: 'placed', at, replace: now.slice(head, now.length - tail).join(PARAGRAPH_BREAK), inPart }
  })
}

/** With a line of hers beside what is only added. */
function changedLines(hers: readonly string[], now: readonly string[]) {
  const { head, tail } = commonEnds(hers, now)
  if (head + tail < hers.length) return { head, tail }
  return head > 0 ? { head: head - 1, tail } : { head, tail: tail - 1 }
}
