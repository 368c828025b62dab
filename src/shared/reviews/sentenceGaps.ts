import type { Pair } from './lcs'

/** Put before a stop, it leaves out those of titles. */
export const NO_TITLE = String.raw`(?<!\b(?:Mrs?|Ms|Dr|St|Prof|Mme|Mlle|Hr|Fr))`
/** What ends a sentence. */
export const STOP = String.raw`${NO_TITLE}[.!?…]["”’“»')\]]*`
const ENDS_SENTENCE = new RegExp(`${STOP}$`)
/** What parts two sentences. Behind a speech, "he said" still belongs to it. */
export const SENTENCE_GAP = new RegExp(String.raw`(?<=${STOP})\s+(?!\p{Ll})`, 'gu')

/** Whether a sentence ends with these words, or none is before them. */
export function endsSentence(before: string): boolean {
  return !before.trim() || ENDS_SENTENCE.test(before.trimEnd())
}

/**
 * The pairs of two texts, moved so that what only one of them has is whole sentences where it can be. "He sat. He ran."
 * without its first sentence has lost "He sat.", but "sat. He" leaves the same words, and a comparison may find that.
 * `isStart` tells where in a list sentences begin.
 */
export function leavingSentences<T>(
  pairs: readonly Pair[],
  a: readonly T[],
  b: readonly T[],
  isStart: (list: readonly T[], index: number) => boolean,
): Pair[] {
  const result = [...pairs]
  for (let next = 1; next <= pairs.length; next++) {
    const [i, j] = result[next - 1] ?? [0, 0]
    const [toA, toB] = result[next] ?? [a.length, b.length]
    // Only one side may have something between these pairs.
    const isCut = toB === j + 1
    if (isCut === (toA === i + 1)) continue
    const [list, start, end] = isCut ? [a, i + 1, toA] : [b, j + 1, toB]
    const isPaired = (by: number) => result[next - by]?.[0] === i + 1 - by && result[next - by]?.[1] === j + 1 - by
    const isSettled = (by: number) => isStart(list, start - by) || (by > 0 && !isPaired(by + 1))
    // Back, until it begins where a sentence does.
    let by = 0
    while (list[start - by - 1] === list[end - by - 1] && isPaired(by + 1) && !isSettled(by)) by++
    if (by > 0 && isSettled(by))
      for (let k = 1; k <= by; k++) result[next - k] = isCut ? [end - k, j + 1 - k] : [i + 1 - k, end - k]
    if (isSettled(by)) continue
    // Or on, as where "He sat! He ran!" has lost its last sentence and signs stand alone.
    const follows = (k: number) => result[next + k]?.[0] === toA + k && result[next + k]?.[1] === toB + k
    let on = 0
    while (list[start + on] === list[end + on] && follows(on) && !isStart(list, start + on)) on++
    if (!isStart(list, start + on)) continue
    for (let k = 0; k < on; k++) result[next + k] = isCut ? [start + k, toB + k] : [toA + k, start + k]
  }
  return result
}
