// An AI app quotes only the words that it changes, and the author may write the same words again before she decides. An
// editor's edit quotes whole paragraphs. So an AI app's takes in some of the words around.

import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks, type ReadBlock } from '../../shared/pageHtml/pageBlocks'
import { movedTogether } from '../../shared/reviews/merge/movedTogether'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { isChange, isUndecided, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { type Change, linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { type FindPlace, findPlaces, isWordless, type TextBlock } from '../../shared/reviews/text/locate'
import { wordsIn } from '../../shared/reviews/text/phrases'
import { withOldObjects } from '../../shared/reviews/text/suggestionEdits'
import { groupBy } from '../../shared/values'
import { readPageText } from '../book/pages/pageStore'
import { withFiles } from './reviewedFiles'
import { wholeCuts } from './wholeCuts'

/** A passage of so many words is found again although the author has changed some of them. */
const ENOUGH = 12

/** The space behind words that are replaced stays, so that cutting the next words can take it. */
function withoutLastSpace<T extends Change>(edit: T): T {
  const { find, replace } = edit
  const isKept = find.trim() && find.endsWith(' ') && replace.endsWith(' ')
  return isKept ? { ...edit, find: find.slice(0, -1), replace: replace.slice(0, -1) } : edit
}

export async function withWiderQuotes<T extends Review>(project: ProjectRecord, received: T): Promise<T> {
  const review = { ...received, edits: received.edits.map(withoutLastSpace) }
  const named = await withFiles(project, { ...review, edits: review.edits.filter(isUndecided) })
  const moving = new Set(movedTogether(named.filter(isChange)).keys())
  const wider = new Map<string, Change>()
  for (const [file = '', edits] of groupBy(named, ({ file }) => file)) {
    const blocks = pageBlocks(await readPageText(project.folder, file).catch(() => ''), project.format)
    for (const [id, change] of widerOn(blocks, edits, moving)) wider.set(id, change)
  }
  return { ...review, edits: review.edits.map((edit) => ({ ...edit, ...wider.get(edit.id) })) }
}

/** By id. */
function widerOn(
  blocks: readonly ReadBlock[],
  edits: readonly SuggestedEdit[],
  moving: ReadonlySet<SuggestedEdit>,
): [string, Change][] {
  const found = placeEdits(blocks, edits)
  const placed = edits.flatMap((edit, index) => {
    const placement = found[index]
    return placement?.status === 'placed' ? { ...placement, moves: moving.has(edit) } : []
  })
  const whole = wholeCuts(blocks, placed)
  const wholeOf = (at: FindPlace) => whole.get(at) ?? at
  const places = placed.map(({ at }) => wholeOf(at))
  const wider = edits.map((edit, index) => {
    const [placement, lines] = [found[index], linesOf(edit.find)]
    if (linesOf(edit.replace).length > lines.length) return inWholeParagraphs(blocks, edit)
    // Words that are found only loosely may have marks.
    const isExact = placement?.status === 'placed' && placement.at.original.trim() === edit.find.trim()
    if (!isExact || lines.length > 1) return undefined
    // No other change may be made within a passage that gets italics.
    const enough = edit.replace.includes('*') ? 1 : ENOUGH
    return inContext(blocks, behindObjects(blocks, { ...placement, at: wholeOf(placement.at) }), places, enough)
  })
  // Edits with the same words are told apart by their number, so they are all widened or none.
  const asSent = new Set(edits.flatMap(({ find }, index) => (wider[index] ? [] : find)))
  return edits.flatMap(({ id, find }, index) => {
    const change = wider[index]
    return change && !asSent.has(find) ? [[id, change]] : []
  })
}

/** The mark of a footnote belongs to the words before it, and so does a picture. A line break has words behind it. */
const OBJECTS_BEHIND = /^\ufffc+(?=\s|$)/

/** What is only added behind the words comes behind those, too. */
function behindObjects<T extends { at: FindPlace; replace: string }>(blocks: readonly TextBlock[], change: T): T {
  const { at, replace } = change
  const added = replace.slice(at.original.length)
  if (!replace.startsWith(at.original) || added === added.trimStart()) return change
  const block = blocks.findLast(({ pos }) => pos <= at.from)
  const [objects = ''] = OBJECTS_BEHIND.exec(block?.text.slice(at.to - block.pos) ?? '') ?? []
  const original = at.original + objects
  return { ...change, at: { ...at, to: at.to + objects.length, original }, replace: original + added }
}

function around(before: string, { find, replace }: Change, after: string): Change {
  return { find: before + find + after, replace: before + replace + after }
}

/**
 * A change whose words stand on the page only once: with `enough` of its paragraph that no other edit changes, or else with
 * whole paragraphs. Undefined where the next word is changed, too: in "knock knock knock", one would be taken for another.
 */
function inContext(
  blocks: readonly TextBlock[],
  { at: { from, to, original }, replace }: { at: FindPlace; replace: string },
  places: readonly FindPlace[],
  enough: number,
): Change | undefined {
  const index = blocks.findLastIndex(({ pos }) => pos <= from)
  const { pos = 0, text = '' } = blocks[index] ?? {}
  const [before, after] = [text.slice(0, from - pos), text.slice(to - pos)]
  const start = places.reduce((last, other) => (other.to <= from ? Math.max(last, other.to) : last), pos)
  const end = places.reduce((next, other) => (other.from >= to ? Math.min(next, other.from) : next), pos + text.length)

  /** With as few of them as will do. */
  function withPieces(ahead: string[], behind: string[], least = 1): Change | undefined {
    const all = Math.max(ahead.length, behind.length)
    for (let count = 0; count <= all; count++) {
      const lead = ahead.slice(Math.max(0, ahead.length - count)).join('')
      const trail = behind.slice(0, count).join('')
      const change = around(lead.trimStart(), { find: original, replace }, trail.trimEnd())
      const isEnough = count === all || wordsIn(change.find).length >= least
      if (isEnough && findPlaces(blocks, change.find).length === 1) return change
    }
  }
  // The mark of another edit's words could be taken for the one of these.
  const [ahead, behind] = [before.slice(start - pos).replace(OBJECTS_BEHIND, ''), after.slice(0, end - to)]
  const inLine = withPieces(ahead.split(/(?<=\s)(?=\S)/), behind.split(/(?<=\S)(?=\s)/), enough)
  const isBesideOther = (start > pos && !ahead.trim()) || (end < pos + text.length && !behind.trim())
  if (inLine || isBesideOther) return inLine
  return withPieces(
    [...blocks.slice(0, index).map(({ text }) => text + PARAGRAPH_BREAK), before],
    [after, ...blocks.slice(index + 1).map(({ text }) => PARAGRAPH_BREAK + text)],
  )
}

/** So that a new one goes beside them, and never into what the author has joined since. */
export function inWholeParagraphs(blocks: readonly TextBlock[], edit: Change): Change | undefined {
  const [at, second] = /^\n|\n$/.test(edit.find) ? [] : findPlaces(blocks, edit.find)
  const first = blocks.findLast(({ pos }) => at && pos <= at.from)
  const last = blocks.findLast(({ pos }) => at && pos <= at.to)
  if (!at || second || !first || !last) return undefined
  const before = first.text.slice(0, at.from - first.pos).trimStart()
  const after = last.text.slice(at.to - last.pos).trimEnd()
  // A footnote's mark or a picture stays beside its words.
  const lead = isWordless(before) ? before : ''
  const trail = isWordless(after) ? after : (OBJECTS_BEHIND.exec(after)?.[0] ?? '')
  if (!lead && !trail) return around(before, edit, after)
  const own = { find: `${lead}${edit.find}${trail}`, replace: edit.replace }
  return around(before.slice(lead.length), { ...own, replace: withOldObjects(own) }, after.slice(trail.length))
}
