// A page as the texts of its paragraphs, and what some edits make of them.

import { inFolder } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks, type ReadBlock } from '../../shared/pageHtml/pageBlocks'
import { pageEditsFromCopy } from '../../shared/reviews/fromCopy/pageEdits'
import type { PageParagraph } from '../../shared/reviews/fromCopy/pageSteps'
import { shareWords } from '../../shared/reviews/merge/movedTogether'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { quotesPart } from '../../shared/reviews/placing/quotedEdit'
import { standingSearch } from '../../shared/reviews/placing/standing'
import type { DraftEdit, SuggestedEdit } from '../../shared/reviews/review'
import { linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { blocksOf, findPlaces, positionalText } from '../../shared/reviews/text/locate'
import { suggestionEdits, type TextEdit, withEditsMade } from '../../shared/reviews/text/suggestionEdits'

export const paragraphsIn = (blocks: readonly ReadBlock[]) => blocks.flatMap(({ text }) => text.trim() || [])
export const paragraphsOf = (text: string, { format }: Pick<ProjectRecord, 'format'>) =>
  paragraphsIn(pageBlocks(text, format))

function paragraphsToCompare(text: string, { format }: Pick<ProjectRecord, 'format'>): PageParagraph[] {
  const blocks = pageBlocks(text, format).filter(({ text }) => text.trim())
  return blocks.map(({ text, heading, cell, list, quoted }, index) => {
    const last = blocks[index - 1]
    const walled = cell !== last?.cell
    const apart = walled || list !== last?.list || quoted !== !!last?.quoted
    return { text: text.trim(), heading, cell, walled, apart }
  })
}

/**
 * Returns what a review can bring an author of these texts, which a publishing house has of her pages now. Of a page that it has
 * removed, only what stands elsewhere goes.
 */
export function editsTo(project: Pick<ProjectRecord, 'format'>, now: ReadonlyMap<string, string>, sender?: string) {
  const pages = new Map([...now].map(([file, text]) => [file, paragraphsToCompare(text, project)]))
  const standing = new Set([...pages.values()].flat().map(({ text }) => text))
  return (name: string, folder: string, text: string): SuggestedEdit[] => {
    const was = paragraphsToCompare(text, project)
    const left = pages.get(inFolder(folder, `${name}.md`)) ?? was.filter(({ text }) => !standing.has(text))
    return pageEditsFromCopy(name, was, left, sender).edits.map((edit) => ({ ...edit, id: crypto.randomUUID() }))
  }
}

type Stretch = Pick<TextEdit, 'from' | 'to'> & Partial<TextEdit>

/** At one place, a new paragraph comes before the words that begin the next one, or behind those that end the last. */
const rankOf = ({ insert = '' }: Stretch) =>
  Number(insert.startsWith(PARAGRAPH_BREAK)) - Number(insert.endsWith(PARAGRAPH_BREAK))

/** Two insertions at one place do, too, but for words and a paragraph. */
const meet = (a: Stretch, b: Stretch) =>
  (a.from < b.to && b.from < a.to) || (a.from === b.from && a.to === b.to && rankOf(a) === rankOf(b))

/** The paragraphs with these edits made. */
export const made = (paragraphs: string[], edits: readonly DraftEdit[]) => withEdits(paragraphs, edits).lines

/**
 * Of edits that change the same words, the one that takes out most comes first: an AI app may correct a sentence that it also
 * moves to another page. The rest is made in what this leaves, and is not `done` if it has no place there.
 */
export function withEdits<E extends DraftEdit>(
  paragraphs: string[],
  edits: readonly E[],
): { lines: string[]; done: E[] } {
  if (edits.length === 0) return { lines: paragraphs, done: [] }
  const blocks = blocksOf(paragraphs)
  const text = positionalText(blocks)
  const placed = placeEdits(blocks, edits).flatMap((placement, index) => {
    const edit = edits[index]
    return edit && placement.status === 'placed' ? { ...placement, edit } : []
  })
  const takenOut = ({ at, replace }: (typeof placed)[number]) => at.to - at.from - replace.length
  placed.sort((a, b) => takenOut(b) - takenOut(a))
  const changes: TextEdit[] = []
  const [now, later]: [E[], E[]] = [[], []]
  for (const { edit, at, replace } of placed) {
    const whole = { from: at.from, to: at.to, gone: text.slice(at.from, at.to), insert: replace }
    // What others quote too is left as it is, but for the words that change.
    const isQuoted = placed.some((other) => other.at !== at && meet(other.at, whole))
    const own = isQuoted
      ? suggestionEdits(whole.gone, replace).map((one) => ({ ...one, from: at.from + one.from, to: at.from + one.to }))
      : [whole]
    const isFree = !own.some((one) => changes.some((other) => meet(one, other)))
    if (isFree) changes.push(...own)
    ;(isFree ? now : later).push(edit)
  }
  changes.sort((a, b) => a.from - b.from || a.to - b.to || rankOf(a) - rankOf(b))
  const { lines, done } = withEdits(linesOf(withEditsMade(text, changes)), later)
  return { lines, done: [...now, ...done] }
}

/** The paragraphs as these edits quote them, whatever the author has made of them since. What stands there no more is at the end. */
export function withQuotes(paragraphs: string[], edits: readonly SuggestedEdit[]): string[] {
  const blocks = blocksOf(paragraphs)
  // What she has added to a paragraph that goes is no part of it.
  const isAsQuoted = (edit: SuggestedEdit) => {
    const [at] = findPlaces(blocks, edit.find)
    return at && (edit.replace || !quotesPart(blocks, edit, at))
  }
  const changed = edits.filter((edit) => !isAsQuoted(edit))
  if (changed.length === 0) return paragraphs
  const finds = edits.map(({ find }) => find)
  const standsIn = standingSearch(blocks, finds, shareWords)
  const places = changed.map(({ find }) => ({ find, span: standsIn(find) ?? [paragraphs.length, paragraphs.length] }))
  const quoted: string[] = []
  let [at, beside] = [0, new Set<string>()]
  for (const { find, span } of places.sort((a, b) => a.span[0] - b.span[0])) {
    const [start, end] = span
    // Two of them may quote the same paragraph.
    if (start > at) beside = new Set()
    const lines = linesOf(find).filter((line) => !beside.has(line))
    quoted.push(...paragraphs.slice(at, start), ...lines)
    for (const line of lines) beside.add(line)
    at = Math.max(at, end)
  }
  return [...quoted, ...paragraphs.slice(at)]
}
