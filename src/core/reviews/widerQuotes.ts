// An AI app quotes only the words that it changes, and the author may write the same words again before she decides. An
// editor's edit quotes whole paragraphs. So an AI app's takes in some of the words around.

import type { ProjectRecord } from '../../shared/book/project'
import { LOOKS, looksAt, pageBlocks, type ReadBlock } from '../../shared/pageHtml/pageBlocks'
import { type Change, linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { type FindPlace, findPlaces, OBJECT, type TextBlock } from '../../shared/reviews/locate'
import { wordsIn } from '../../shared/reviews/phrases'
import { placeEdits } from '../../shared/reviews/placeEdits'
import { isUndecided, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { groupBy } from '../../shared/values'
import { readPageText } from '../book/pages/pageStore'
import { withFiles } from './reviewedFiles'
import { seamAt, withoutStop } from './seam'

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
  const wider = new Map<string, Change>()
  for (const [file = '', edits] of groupBy(named, ({ file }) => file)) {
    const blocks = pageBlocks(await readPageText(project.folder, file).catch(() => ''), project.format)
    for (const [id, change] of widerOn(blocks, edits)) wider.set(id, change)
  }
  return { ...review, edits: review.edits.map((edit) => ({ ...edit, ...wider.get(edit.id) })) }
}

/** By id. */
function widerOn(blocks: readonly ReadBlock[], edits: readonly SuggestedEdit[]): [string, Change][] {
  const found = placeEdits(blocks, edits)
  const cuts = found.flatMap((placement) => (placement.status === 'placed' && !placement.replace ? placement.at : []))
  const quoted = found.flatMap((placement) => (placement.status === 'placed' && placement.replace ? placement.at : []))
  const whole = new Map<FindPlace, FindPlace>()
  const stretches = stretchesOf(blocks, cuts)
  const lines = stretches.map((stretch) => withLineEnd(blocks, stretch))
  for (const [index, { parts }] of stretches.entries()) {
    const line = lines[index] as FindPlace
    // What a change of other words quotes is left to that.
    const start = Math.max(0, ...quoted.flatMap(({ to }) => (to <= line.from ? to : [])))
    const end = Math.min(...quoted.flatMap(({ from }) => (from >= line.to ? from : [])))
    const own = withSeam(blocks, withLineBreak(blocks, line, lines), { start, end })
    for (const [part, at] of partsOf(own, parts)) whole.set(part, at)
  }
  const wholeOf = (at: FindPlace) => whole.get(at) ?? at
  const places = found.flatMap((placement) => (placement.status === 'placed' ? wholeOf(placement.at) : []))
  const wider = edits.map((edit, index) => {
    const [placement, lines] = [found[index], linesOf(edit.find)]
    // Words that are found only loosely may have marks.
    const isInLine = placement?.status === 'placed' && placement.at.original.trim() === edit.find.trim() && !lines[1]
    const addsParagraph = linesOf(edit.replace).length > lines.length
    if (addsParagraph) return inWholeParagraphs(blocks, edit)
    // No other change may be made within a passage that gets italics.
    const enough = edit.replace.includes('*') ? 1 : ENOUGH
    return isInLine ? inContext(blocks, { ...placement, at: wholeOf(placement.at) }, places, enough) : undefined
  })
  // Edits with the same words are told apart by their number, so they are all widened or none.
  const asSent = new Set(edits.flatMap(({ find }, index) => (wider[index] ? [] : find)))
  return edits.flatMap(({ id, find }, index) => {
    const change = wider[index]
    return change && !asSent.has(find) ? [[id, change]] : []
  })
}

interface Stretch extends FindPlace {
  parts: FindPlace[]
}

/** The cuts, with those as one that have only a comma, a stop or the like between them. */
function stretchesOf(blocks: readonly TextBlock[], cuts: readonly FindPlace[]): Stretch[] {
  const stretches: Stretch[] = []
  for (const cut of cuts.toSorted((a, b) => a.from - b.from)) {
    const { pos = 0, text = '' } = blocks.findLast(({ pos }) => pos <= cut.from) ?? {}
    const last = stretches.at(-1)
    const isNext = last && last.from >= pos && /^[\s,;:.!?…—–-]*$/.test(text.slice(last.to - pos, cut.from - pos))
    if (!isNext) stretches.push({ ...cut, parts: [cut] })
    else {
      const { from, parts } = last
      stretches.splice(-1, 1, {
        from,
        to: cut.to,
        original: text.slice(from - pos, cut.to - pos),
        parts: [...parts, cut],
      })
    }
  }
  return stretches
}

/** Each part with what is cut for it. Where the sign or the space before the first goes, so does the one before each. */
function partsOf(whole: FindPlace, parts: readonly FindPlace[]): [FindPlace, FindPlace][] {
  const [first] = parts
  const lead = whole.original.slice(0, Math.max(0, (first?.from ?? 0) - whole.from))
  let { from } = whole
  return parts.map((part, index) => {
    const next = parts[index + 1]
    const upToNext = whole.original.slice(0, next && next.from - whole.from)
    const own = lead.trim() ? upToNext.replace(/[\s,;:—–]+$/, '') : lead ? upToNext.trimEnd() : upToNext
    const to = next ? Math.max(from, whole.from + own.length) : whole.to
    const at = { from, to, original: whole.original.slice(from - whole.from, to - whole.from) }
    from = to
    return [part, at]
  })
}

/** With the sign at its end, if the words are a whole line of verse but for that. */
function withLineEnd(blocks: readonly ReadBlock[], cut: FindPlace): FindPlace {
  const { pos = 0, text = '' } = blocks.findLast(({ pos }) => pos <= cut.from) ?? {}
  const isLineStart = [undefined, OBJECT].includes(text[cut.from - pos - 1])
  const sign = (isLineStart && /^[,;:.!?…—–]+(?=\uFFFC|$)/.exec(text.slice(cut.to - pos))?.[0]) || ''
  return { from: cut.from, to: cut.to + sign.length, original: cut.original + sign }
}

/** With a line of verse that is cut goes the line break behind it, or the one before it where only lines above are left. */
function withLineBreak(blocks: readonly ReadBlock[], cut: FindPlace, cuts: readonly FindPlace[]): FindPlace {
  const lookAt = (from: number) => looksAt(blocks, { from, to: from + 1 })
  const isFirst = ({ from }: FindPlace): boolean =>
    !lookAt(from - 1) ||
    (lookAt(from - 1) === LOOKS.lineBreak && cuts.some((last) => last.to === from - 1 && isFirst(last)))
  const isLast = ({ to }: FindPlace): boolean =>
    !lookAt(to) || (lookAt(to) === LOOKS.lineBreak && cuts.some((next) => next.from === to + 1 && isLast(next)))
  const { from, to, original } = cut
  const [before, after] = [lookAt(from - 1), lookAt(to)]
  if ([before, after].some((look) => look && look !== LOOKS.lineBreak)) return cut
  if (!isFirst(cut) && isLast(cut)) return { from: from - 1, to, original: OBJECT + original }
  return after ? { from, to: to + 1, original: original + OBJECT } : cut
}

/** With the signs and spaces around the words that nothing needs any more, as far as they are `free`. */
function withSeam(blocks: readonly TextBlock[], cut: FindPlace, free: { start: number; end: number }): FindPlace {
  const { pos = 0, text = '' } = blocks.findLast(({ pos }) => pos <= cut.from) ?? {}
  const quoted = cut.original.trim()
  const start = cut.from - pos + cut.original.indexOf(quoted)
  if (!quoted || start + quoted.length > text.length) return cut
  const before = text.slice(0, start)
  const isBesideOther = free.start > pos && !text.slice(free.start - pos, start).trim()
  const words = isBesideOther ? quoted : withoutStop(before, quoted, text.slice(start + quoted.length))
  const end = start + words.length
  const [lead, trail] = seamAt(before, words, text.slice(end))
  const from = Math.max(start - lead.length, free.start - pos)
  // Where the space before them stays, the one behind goes.
  const isSpaceLeft = start - from < lead.length && /\s$/.test(before)
  const behind = trail || (isSpaceLeft && /^\s/.exec(text.slice(end))?.[0]) || ''
  const to = Math.min(end + behind.length, Math.max(end, free.end - pos))
  return { from: pos + from, to: pos + to, original: text.slice(from, to) }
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
  const wordsAhead = before.slice(start - pos).split(/(?<=\s)(?=\S)/)
  const wordsBehind = after.slice(0, end - to).split(/(?<=\S)(?=\s)/)
  const inLine = withPieces(wordsAhead, wordsBehind, enough)
  const isNextTo = (words: string, isOther: boolean) => isOther && !words.trim()
  if (
    inLine ||
    isNextTo(before.slice(start - pos), start > pos) ||
    isNextTo(after.slice(0, end - to), end < pos + text.length)
  )
    return inLine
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
  return around(before, edit, after)
}
