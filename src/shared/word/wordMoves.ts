// Finds the paragraphs that the editor has moved: cut in one place of a Word file, and added in another.

import { rebased } from '../reviews/merge/rebase'
import { blocksOf, COMMON_LENGTH } from '../reviews/text/locate'
import { isTelling, wordsIn } from '../reviews/text/phrases'
import { groupBy, uniqueBy } from '../values'
import { keyOf } from './asRead'
import type { BookPage } from './bookParagraphs'
import type { TrackedParagraph } from './trackedChanges'

/** A paragraph that the editor cut in one place and added in another, where he may have corrected or split it. */
export interface Move {
  /** The index of the paragraph that he cut. */
  from: number
  /** Its words where he added it. */
  now: string
}

/** With fewer telling words in common, such as those of “she said quietly”, two paragraphs may be alike by chance. */
const LEAST_SHARED = 3

function isLike(text: string, other: string): boolean {
  const words = new Set(wordsIn(other))
  return wordsIn(text).filter((word) => isTelling(word) && words.has(word)).length >= LEAST_SHARED
}

/** By the paragraphs that were cut, and by those that were added. `pages` has the page of each paragraph. */
export function movesIn(
  paragraphs: readonly TrackedParagraph[],
  pages: (BookPage | undefined)[],
): Map<TrackedParagraph | undefined, Move> {
  const moves = new Map<TrackedParagraph | undefined, Move>()
  const indexes = new Map(paragraphs.map((paragraph, index) => [paragraph, index]))
  const indexOf = (paragraph?: TrackedParagraph) => (paragraph && indexes.get(paragraph)) ?? 0
  function add(cut: TrackedParagraph, added: TrackedParagraph[]): void {
    const move = { from: indexOf(cut), now: added.map(({ now }) => now).join(' ') }
    for (const paragraph of [cut, ...added]) moves.set(paragraph, move)
  }
  function distance(cut: TrackedParagraph, [first]: TrackedParagraph[]): number {
    const [from, to] = [indexOf(cut), indexOf(first)]
    return Math.abs(from - to) + (pages[from] === pages[to] ? 0 : paragraphs.length)
  }
  /** Other chapters may have the line as well, and have lost it or changed it otherwise. */
  function addNearest(pairs: [TrackedParagraph, TrackedParagraph[]][]): void {
    for (const [cut, added] of pairs.sort((a, b) => distance(...a) - distance(...b)))
      if (![cut, ...added].some((paragraph) => moves.has(paragraph))) add(cut, added)
  }

  // He may have written another one in the place of a cut one.
  const cut = paragraphs.filter(
    ({ was, now }) => was && (!now || (keyOf(was).length >= COMMON_LENGTH && !isLike(was, now))),
  )
  const added = paragraphs.filter(({ was, now }) => now && !was)
  const addedAs = groupBy(added, ({ now }) => keyOf(now))

  for (const [key, equals] of groupBy(cut, ({ was }) => keyOf(was)))
    addNearest(equals.flatMap((one) => (addedAs.get(key) ?? []).map((other) => [one, [other]])))

  // A corrected one is found as on a page in which the author has written since.
  function addCorrected(): void {
    const changed = uniqueBy(
      added.filter((paragraph) => !moves.has(paragraph)),
      ({ now }) => keyOf(now),
    )
    const blocks = blocksOf(changed.map(({ now }) => keyOf(now)))
    addNearest(
      cut.flatMap((paragraph): [TrackedParagraph, TrackedParagraph[]][] => {
        const key = keyOf(paragraph.was)
        const found = moves.has(paragraph) ? undefined : rebased(blocks, { find: key, replace: key })
        if (!found || found === 'changed' || !isLike(key, found.at.original)) return []
        const { from, to } = found.at
        const others = blocks.flatMap(({ pos }, k) => (from <= pos && pos < to ? (changed[k] ?? []) : []))
        const [only, more] = others
        return only && !more
          ? (addedAs.get(keyOf(only.now)) ?? []).map((one) => [paragraph, [one]])
          : [[paragraph, others]]
      }),
    )
  }
  // Of two that were alike, the second is found once the first is.
  let found: number
  do {
    found = moves.size
    addCorrected()
  } while (moves.size > found)
  return moves
}
