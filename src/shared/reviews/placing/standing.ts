// Where a passage stands by now that the author has corrected, parted or put elsewhere.

import { groupBy } from '../../values'
import { sameSentences, sentencesOf } from '../merge/passages'
import type { Span } from '../text/align'
import { linesOf } from '../text/lines'
import { proseOf, type TextBlock } from '../text/locate'

const textsIn = (passage: string) => sentencesOf([linesOf(passage)]).map(({ text }) => text)

/** Returns which of the page's paragraphs, from the first to the last, have sentences of one of these passages. */
export function standingSearch(
  blocks: readonly TextBlock[],
  passages: readonly string[],
  areSame: (line: string, own: string) => boolean = () => true,
): (passage: string) => Span | undefined {
  const page = proseOf(blocks).paragraphs.map(({ trimmed }) => trimmed)
  const sentences = sentencesOf([[...new Set(passages.flatMap(textsIn))]])
  const standing = groupBy(sameSentences(sentences, sentencesOf([page])), ([{ text }]) => text)
  return (passage) => {
    const places = linesOf(passage).flatMap((line) => {
      const own = textsIn(line).flatMap((text) => (standing.get(text) ?? []).map(([, { paragraph }]) => paragraph))
      return own.filter((index) => areSame(line, page[index] ?? ''))
    })
    if (places.length === 0) return undefined
    let [start, end] = [Math.min(...places), Math.max(...places) + 1]
    // Short lines beside them belong to it, and scene breaks.
    const lines = linesOf(passage)
    while (lines.includes(page[start - 1] ?? '')) start--
    while (lines.includes(page[end] ?? '')) end++
    return [start, end]
  }
}
