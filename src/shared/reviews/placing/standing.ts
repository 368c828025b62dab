// Where a passage stands by now that the author has corrected, parted or put elsewhere.

import { groupBy } from '../../values'
import { sameSentences, sentencesOf, textsIn } from '../merge/passages'
import type { Span } from '../text/align'
import { linesOf } from '../text/lines'
import { proseOf, type TextBlock } from '../text/locate'

export type StandsIn = (passage: string) => Span | undefined

/** Returns which of the page's paragraphs, from the first to the last, have sentences of one of these passages. */
export function standingSearch(
  blocks: readonly TextBlock[],
  passages: readonly string[],
  areSame: (line: string, own: string) => boolean = () => true,
): StandsIn {
  const page = proseOf(blocks).paragraphs.map(({ trimmed }) => trimmed)
  const known = new Set(page)
  const isHere = (line: string) => known.has(line)
  const sentences = sentencesOf([[...new Set(passages.flatMap(textsIn))]])
  const standing = groupBy(sameSentences(sentences, sentencesOf([page])), ([{ text }]) => text)
  return (passage) => {
    const lines = linesOf(passage)
    const places = lines.map((line) => {
      const own = textsIn(line).flatMap((text) => (standing.get(text) ?? []).map(([, { paragraph }]) => paragraph))
      return own.filter((index) => areSame(line, page[index] ?? ''))
    })
    const all = places.flat()
    if (all.length === 0) return undefined
    let [start, end] = [Math.min(...all), Math.max(...all) + 1]
    // Scene breaks and other short lines of it are known by those beside them, whatever has gone from between.
    const isFound = ({ length }: number[]) => length > 0
    const before = lines.slice(0, places.findIndex(isFound)).filter(isHere)
    const behind = lines.slice(places.findLastIndex(isFound) + 1).filter(isHere)
    while (before.length > 0 && before.pop() === page[start - 1]) start--
    while (behind.length > 0 && behind.shift() === page[end]) end++
    return [start, end]
  }
}
