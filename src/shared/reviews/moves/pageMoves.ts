// Paragraphs that one edit takes out and another brings, on whatever pages.

import { groupBy } from '../../values'
import { merged } from '../merge/merge'
import { isMostLeft } from '../text/heirs'
import { linesOf, PARAGRAPH_BREAK } from '../text/lines'
import { bareText } from '../text/phrases'
import { SENTENCE_GAP } from '../text/sentenceGaps'

/** A scene break has no words. */
const keyOf = (line: string) => bareText(line) || line.trim()
/** But for signs and capitals. */
const haveSameWords = (line: string, other: string) => keyOf(line) === keyOf(other)

/** A paragraph that the editor takes off a page. */
interface Taken {
  page: string
  line: string
}

/**
 * Returns where one of the paragraphs that he has `taken` elsewhere stands among these, be it corrected. Of several that are
 * alike, such as “Yes.”, each comes in its turn. Undefined if it could be another.
 */
export function movedSearch(lines: readonly string[], taken: readonly Taken[]) {
  const takenBy = groupBy(taken, ({ line }) => keyOf(line))
  const standing = groupBy([...lines.keys()], (index) => keyOf(lines[index] ?? ''))
  // One that he took elsewhere as it was is no other one corrected.
  const left = [...standing].flatMap(([key, places]) => (takenBy.has(key) ? [] : places))
  return (one: Taken): number | undefined => {
    const key = keyOf(one.line)
    const alike: readonly Taken[] = takenBy.get(key) ?? []
    const same: readonly number[] = standing.get(key) ?? []
    const inTurn = alike.length === same.length && alike.every(({ page }) => page === one.page)
    if (same.length > 0 || alike.length > 1) return inTurn ? same[alike.indexOf(one)] : undefined
    const [found, second] = left.filter((index) => isMostLeft([one.line], [lines[index] ?? '']))
    return second === undefined ? found : undefined
  }
}

/** What the editor has moved, and may have joined, with what both have corrected. Undefined where that is the same. */
export function inWordsOfBoth(was: string[], his: string, own: readonly string[]): readonly string[] | undefined {
  if (was.join(PARAGRAPH_BREAK) === his) return own
  const whole = was.join(' ')
  const beside = ` ${his} `.split(` ${whole} `)
  // Between other sentences, what she has written there stays with these. He may have got it with an earlier return.
  const isHis = (sentence: string) => beside.join().includes(sentence)
  const isPut = beside.length === 2 && !own.flatMap((line) => line.split(SENTENCE_GAP)).some(isHis)
  const moved = isPut ? whole : his
  // Where she has changed the same signs, hers stay.
  const both = merged(was, linesOf(moved), own) ?? (haveSameWords(moved, whole) ? own : undefined)
  return both && isPut ? linesOf(beside.join(` ${both.join(PARAGRAPH_BREAK)} `)) : both
}
