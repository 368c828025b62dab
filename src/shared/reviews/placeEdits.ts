// Which of a page's edits can be shown, and which are in the page already.

import { groupBy } from '../values'
import { alignedStretches, PARAGRAPH_BREAK } from './align'
import {
  type FindPlace,
  type FindResult,
  findPlaces,
  locateChange,
  locateFind,
  locateParagraph,
  type TextBlock,
} from './locate'
import { BREAK, withoutNewObjects } from './suggestionEdits'

interface Edit {
  find: string
  replace: string
  style?: string
}

export type Placement = FindResult | { status: 'accepted' }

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
 */
export function placeEdits(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  { pairDuplicates = true } = {},
): Placement[] {
  const paired = pairDuplicateFinds(blocks, pairDuplicates ? edits : [])
  // One change is often made in thousands of places, and each search goes through the whole page.
  const places = new Map<string, Places>()
  const searches = edits.map((edit, index): Search => {
    const key = JSON.stringify([edit.find, edit.replace, edit.style])
    const found = places.get(key) ?? placesOf(blocks, edit)
    places.set(key, found)
    return judge(edit, found, paired.get(index))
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
  return searches.map(({ result }) => result)
}

/**
 * The edit, taking in what the author has since written at the end of its last paragraph or the start of its first.
 * Otherwise a paragraph that is added there would part her sentences. A replacement that ends in a break parts them.
 */
export function besideOwnWords<Wanted extends Edit>(blocks: readonly TextBlock[], edit: Wanted): Wanted {
  const [before, after] = [edit.find.split(BREAK), edit.replace.split(BREAK)]
  if (edit.style || after.length < 2 || !after[0] || !after.at(-1)) return edit
  const found = locateChange(blocks, edit.find)
  if (found.status !== 'placed') return edit
  const { at } = found
  const stretches = alignedStretches(before, after).filter(({ gone, came }) => gone[0] < gone[1] && came[0] < came[1])
  const start = stretches.find(({ gone }) => gone[0] === 0)?.came[0] ?? 0
  const end = stretches.find(({ gone }) => gone[1] === before.length)?.came[1] ?? after.length
  if (start === 0 && end === after.length) return edit

  const made = replacementPlaces(blocks, withoutNewObjects(edit.find, edit.replace))
  if (made.some((place) => holds(place, at))) return edit
  const partsAt = (position: number) => {
    const block = blocks.find(({ pos, text }) => pos <= position && position <= pos + text.length)
    return [block?.text.slice(0, position - block.pos) ?? '', block?.text.slice(position - block.pos) ?? ''] as const
  }
  const head = start > 0 ? partsAt(at.from)[0] : ''
  const tail = end < after.length ? partsAt(at.to)[1] : ''
  if (!head.trim() && !tail.trim()) return edit
  after[start] = head + after[start]
  after[end - 1] += tail
  return { ...edit, find: head + edit.find + tail, replace: after.join(PARAGRAPH_BREAK) }
}

/** Whether an edit that quotes its page exactly would be `placed`. Asked thousands of times, so it searches little. */
export function wouldBePlaced(blocks: readonly TextBlock[], edit: Edit): boolean {
  const { find, replace } = edit
  const [at, second] = findPlaces(blocks, find)
  if (!at || second) return false
  const mayBeMade = at.original === replace || (replace.length > find.length && replace.includes(find))
  return !mayBeMade || judge(edit, placesOf(blocks, edit)).result.status === 'placed'
}

interface Search {
  edit: Edit
  result: Placement
  /** The places of the replacement that this edit may have made. */
  standing: FindPlace[]
}

interface Places {
  result: FindResult
  /** Of the replacement. */
  standing: FindPlace[]
  /** Those of `standing` in which the edit may have been made. */
  made: FindPlace[]
}

function placesOf(blocks: readonly TextBlock[], edit: Edit): Places {
  if (edit.style) return { result: locateParagraph(blocks, edit.find), standing: [], made: [] }
  const result = locateChange(blocks, edit.find)
  const standing = onlyCutsParagraphs(edit) ? [] : replacementPlaces(blocks, edit.replace)
  const found = result.status === 'placed' ? [result.at] : findPlaces(blocks, edit.find)
  return { result, standing, made: madeAround(edit, found, standing) }
}

/** Where accepting may have put the replacement: never with two of its paragraphs in one, which a search finds too. */
function replacementPlaces(blocks: readonly TextBlock[], replace: string): FindPlace[] {
  const hasBreak = replace.trim().includes('\n')
  return findPlaces(blocks, replace).filter(({ original }) => original.includes('\n') === hasBreak)
}

function judge(edit: Edit, { result, standing, made }: Places, pairedPlace?: FindPlace): Search {
  if (result.status === 'not_found')
    return { edit, result: standing.length === 1 ? { status: 'accepted' } : result, standing }
  if (result.status === 'ambiguous' && !pairedPlace) return { edit, result, standing: made }
  const around = pairedPlace ? madeAround(edit, [pairedPlace], made) : made
  if (around.length > 0) return { edit, result: { status: 'accepted' }, standing: around }
  return { edit, result: pairedPlace ? { status: 'placed', at: pairedPlace } : result, standing }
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
  let before = 0
  for (let end = places.length; before < end; ) {
    const middle = (before + end) >> 1
    if ((places[middle]?.from ?? 0) <= at.from) before = middle + 1
    else end = middle
  }
  const place = places[before - 1]
  return place && holds(place, at) ? place : undefined
}

function holds(outer: FindPlace, inner: FindPlace): boolean {
  return outer.from <= inner.from && inner.to <= outer.to
}
