// What is left of a quoted passage in a paragraph in which the author has changed it.

import type { Span } from './align'
import { looseText } from './locate'
import { wordTokens } from './wordDiff'

/** What each new word among the passage's own counts against them. One that stands further off is there by chance. */
const NEW_WORD = 0.5

/** The part of the text with the most of the passage's words in their order. Undefined when no part has half of them. */
export function likestPart(text: string, passage: string): Span | undefined {
  const [own, words] = [tokensOf(text), tokensOf(passage)]
  // For each place between two tokens, the best part before it, by the words of the passage so far.
  const scores = new Float64Array(own.length + 1)
  const starts = Int32Array.from(scores.keys())
  for (const { key } of words) {
    let score = 0
    let start = 0
    for (const [index, token] of own.entries()) {
      const end = index + 1
      const [scoreBefore, startBefore] = [score, score > 0 ? start : index]
      score = scores[end] ?? 0
      start = starts[end] ?? 0
      const withNew = (scores[index] ?? 0) - NEW_WORD
      if (withNew > score) {
        scores[end] = withNew
        starts[end] = starts[index] ?? 0
      }
      if (token.key === key && scoreBefore + 1 > (scores[end] ?? 0)) {
        scores[end] = scoreBefore + 1
        starts[end] = startBefore
      }
    }
  }
  const most = scores.reduce((best, score) => Math.max(best, score))
  const end = scores.indexOf(most)
  const [first, last] = [own[starts[end] ?? 0], own[end - 1]]
  return first && last && most * 2 > words.length ? [first.from, last.to] : undefined
}

/** The words and signs. */
function tokensOf(text: string) {
  let to = 0
  return wordTokens(text).flatMap((token) => {
    const from = to
    to += token.length
    const key = looseText(token)
    return key ? { key, from, to } : []
  })
}
