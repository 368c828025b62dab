// The paragraphs that an editor has taken from their pages for new ones: what the author has made of each, where he has put it,
// and which belong together.

import { inOwnParagraphs } from '../../../shared/reviews/merge/rebase'
import { endTaken, haveSameWords, movedSearch } from '../../../shared/reviews/moves/pageMoves'
import type { SuggestedEdit } from '../../../shared/reviews/review'
import { isMostLeft } from '../../../shared/reviews/text/heirs'
import { linesOf, linesTaken, partsBeside } from '../../../shared/reviews/text/lines'
import type { TextBlock } from '../../../shared/reviews/text/locate'
import {
  bareText,
  hasMostOf,
  hasPhrase,
  isLong,
  phraseSearch,
  phrasesIn,
  phrasesOf,
  sentencesWithPhrase,
  sharingSearch,
  wordsIn,
} from '../../../shared/reviews/text/phrases'
import { SENTENCE_GAP } from '../../../shared/reviews/text/sentenceGaps'
import { cached, groupBy } from '../../../shared/values'
import { type BothBooks, lookalikeSearch, newPageSearch } from '../copyPages'
import { type Quoted, quoteSearch, type Together } from '../ownPlaces'

/** A paragraph that an edit takes from its page. */
export interface Taken extends Quoted {
  page: string
  file?: string
  /** Whether the edit can be put into the author's words. */
  isTold: boolean
}

export const isChanged = ({ line, own }: Taken) => own?.join('\n') !== line

/** Those that belong together, as one of the two has joined them. */
export function joined(all: readonly Taken[], areJoined: (one: Taken, other: Taken) => boolean): Taken[][] {
  let groups: Taken[][] = []
  for (const one of all) {
    const isNear = (group: Taken[]) => group.some((other) => areJoined(other, one))
    groups = [...groups.filter((group) => !isNear(group)), [...groups.filter(isNear).flat(), one]]
  }
  return groups
}

/** Whether the author has joined the other paragraph, of which nothing stands in its own place, to what she has made of one. */
export const hasJoined = (one: Taken, other: Taken) =>
  one.file === other.file && other.own?.length === 0 && !!one.own?.some((own) => hasMostOf(own)(other.line))

/**
 * Returns whether one stands no more by itself, but within what the author has made of another that is taken, wherever she has
 * put that, or has given way to it. What she has made of both belongs to the first. `linesIn` are the paragraphs of hers in a
 * file.
 */
export function joinedSearch(all: readonly Taken[], linesIn: (file?: string) => readonly string[]) {
  const changed = groupBy(
    all.filter((one) => one.isTaken && isChanged(one)),
    ({ file }) => file,
  )
  const standingIn = cached((file?: string) => new Set(linesIn(file)))
  return (one: Taken): boolean => {
    const others = (one.isTaken && changed.get(one.file)) || []
    const isWithin = ({ line, own = [] }: Taken) =>
      !line.includes(one.line) && own.some((words) => words.includes(one.line))
    if (isChanged(one)) {
      const heirs = others.filter(({ line, own = [] }) => own[0] === one.own?.[0] && isMostLeft([line], own))
      if (!heirs.includes(one)) return heirs.length > 0
      const words = one.own?.join('\n')
      const turn = heirs.filter(({ own }) => own?.join('\n') === words).indexOf(one)
      return turn > 0 && linesIn(one.file).filter((line) => line === words).length <= turn
    }
    return !standingIn(one.file).has(one.line) && others.some(isWithin)
  }
}

/** As `quoteSearch`, but a paragraph whose place does not tell is told by its words. `missing` are those that no page has. */
export function ownSearch(
  both: BothBooks,
  edits: readonly SuggestedEdit[],
  missing: ReadonlySet<string>,
  blocksOf: (file: string) => TextBlock[],
) {
  const { texts, copy } = both
  const lookalikesOf = lookalikeSearch(both, edits)
  const quotedBy = quoteSearch(both)
  const isInBook = hasMostOf(missing.size > 0 ? [...texts.values()].join('\n') : '')
  function ownByWords(edit: SuggestedEdit, line: string): string[] | undefined {
    if (!missing.has(line)) return [line]
    // She has deleted it, whatever she has made of those around it.
    if (edit.file && edit.find === line && !line.split(SENTENCE_GAP).some(isInBook)) return []
    const lookalikes = lookalikesOf({ ...edit, find: line })
    const blocks = blocksOf(edit.file ?? '')
    const isAnothers = edits.some((other) => other !== edit && linesTaken(other).includes(line))
    const own = isAnothers ? undefined : inOwnParagraphs(blocks, line, lookalikes)
    if (own) return linesOf(own)
    const [part, second] = blocks
      .flatMap(({ text }) => partsBeside(text, lookalikes))
      .filter((one) => isMostLeft([line], [one]) && isMostLeft([one], [line]))
    return part && !second ? [part] : undefined
  }
  /** Nothing of hers is in its place, but she may have moved it, and corrected it there. */
  function movedOwn(edit: SuggestedEdit, { line, own, isTaken }: Quoted): string[] | undefined {
    const moved = isTaken && own?.length === 0 && missing.has(line) ? ownByWords(edit, line) : undefined
    const stands = blocksOf(edit.file ?? '').some(({ text }) => text.trim() === moved?.join('\n'))
    return moved && stands && isMostLeft(moved, [line]) ? moved : undefined
  }
  function endQuoted(edit: SuggestedEdit): Quoted[] {
    const line = endTaken(edit)?.end ?? ''
    if (!missing.has(line)) return []
    const [find = ''] = linesTaken(edit)
    const own = endTaken(edit, inOwnParagraphs(blocksOf(edit.file ?? ''), find, lookalikesOf({ ...edit, find })))?.own
    return own ? [{ line, isTaken: true, own: [own] }] : []
  }
  const isOnNewPage = newPageSearch(copy)
  const taken = edits.flatMap((edit) => linesTaken(edit).flatMap((line) => (isLong(line) ? { ...edit, line } : [])))
  // What she has joined to others, and that stays or comes from another page.
  const joinedIn = cached((file?: string) => {
    const standing = new Set(blocksOf(file ?? '').map(({ text }) => text.trim()))
    const sent = copy.flatMap((page) => (page.file === file ? page.accepted : []))
    const staying = sent.filter((line) => !standing.has(line) && !isOnNewPage(line))
    const gone = taken.filter(({ line }) => !standing.has(line))
    return cached((page: string) => [...staying, ...gone.flatMap((one) => (one.page === page ? [] : one.line))])
  })
  return (edit: SuggestedEdit, together?: Together): Quoted[] => {
    const withoutJoined = (words: string) => partsBeside(words, joinedIn(edit.file)(edit.page))[0] ?? words
    const quoted = quotedBy(edit, together).map((one) => ({
      ...one,
      own:
        movedOwn(edit, one) ??
        one.own?.map((words) => (one.isTaken ? withoutJoined(words) : words)) ??
        ownByWords(edit, one.line),
    }))
    return quoted.length > 0 ? quoted : endQuoted(edit)
  }
}

/** Returns where the editor has put one of the paragraphs that he has `taken` among these of his, corrected, parted or joined. */
export function placeSearch(lines: readonly string[], taken: readonly Taken[]) {
  const sharing = sharingSearch([...lines.keys()], (index) => phrasesOf(lines[index] ?? ''))
  const placeOfMoved = movedSearch(lines, taken)
  const others = new Set(taken.map(({ line }) => line))
  const shortPartsOf = shortPartSearch(lines, taken)
  return cached((one: Taken): number[] => {
    const at = placeOfMoved(one) ?? -1
    if (haveSameWords(lines[at] ?? '', one.line)) return [at]
    const sentences = sentencesWithPhrase(one.line)
    const isFrom = hasMostOf(one.line)
    const isPart = (index: number) => {
      const line = lines[index] ?? ''
      // A few words may be of any.
      const isMeant = isLong(line) || index === at || one.line.includes(line)
      if (others.has(line) || !isMeant) return false
      const hasSentence =
        sentences.some((sentence) => line.includes(sentence)) || sentencesWithPhrase(line).some(isFrom)
      return hasSentence || isMostLeft([line], [one.line]) || (index === at && hasMostOf(line)(one.line))
    }
    // One corrected word leaves few phrases of a short paragraph.
    const like = new Set([at, ...sharing(phrasesOf(one.line)).keys()])
    const parts = [...like].filter(isPart)
    return [...new Set([...parts, ...shortPartsOf(one, parts)])].sort((a, b) => a - b)
  })
}

/**
 * Returns where those sentences of a few words stand that the editor has parted from the rest of a paragraph, of which he has
 * `parts` elsewhere. One may be of any, unless only one of those `taken` has its words.
 */
function shortPartSearch(lines: readonly string[], taken: readonly Taken[]) {
  const short = [...lines.entries()].flatMap(([index, line]) =>
    line.split(SENTENCE_GAP).flatMap((sentence) => (hasPhrase(sentence) ? [] : { index, words: bareText(sentence) })),
  )
  const all = new Set(short.map(({ words }) => words))
  const runsOf = (words: string[]) => [...phrasesIn(words, 1), ...phrasesIn(words, 2)]
  const holders = sharingSearch(taken, ({ line }) => runsOf(wordsIn(line)).filter((run) => all.has(run)))
  const shortOf = groupBy(short, ({ words }) => {
    const [holder, ...others] = holders([words]).keys()
    return others.length === 0 ? holder : undefined
  })
  return (one: Taken, parts: readonly number[]): number[] => {
    const own = shortOf.get(one) ?? []
    const isOwn = (sentence: string) => own.some(({ words }) => words === bareText(sentence))
    // Where nothing else of the paragraph is, he may have written them himself.
    if (parts.length === 0 && !one.line.split(SENTENCE_GAP).every(isOwn)) return []
    const isLeft = phraseSearch(parts.map((index) => lines[index]).join('\n'))
    return own.flatMap(({ index, words }) => (isLeft(words) ? [] : index))
  }
}
