// Sentences that went to the paragraph before or behind, as its border was moved.

import { looseText } from '../text/locate'
import { SENTENCE_GAP } from '../text/sentenceGaps'

const wordsOf = (side: readonly string[]) => looseText(side.join(' '))

/**
 * The first and the last sentences of a passage that end the text before it or begin the one behind, and stand in none of
 * those that are `left` of it.
 */
export function partedEnds(
  passage: readonly string[],
  left: readonly (readonly string[])[],
  { before = [], behind = [] }: { before?: readonly string[]; behind?: readonly string[] },
) {
  const was = wordsOf(passage)
  const gaps = [...was.matchAll(SENTENCE_GAP)]
  const texts = left.map(wordsOf)
  const isParted = (part: string) => !texts.some((text) => text.includes(part))
  const [ahead, next] = [` ${wordsOf(before)}`, `${wordsOf(behind)} `]
  const head = gaps
    .map(({ index }) => was.slice(0, index))
    .findLast((part) => ahead.endsWith(` ${part}`) && isParted(part))
  const tail = gaps
    .map(({ 0: { length }, index }) => was.slice(index + length))
    .find((part) => next.startsWith(`${part} `) && isParted(part))
  return { head, tail }
}
