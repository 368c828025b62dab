// A comparison of two texts finds what only one has; that reads best as whole sentences and phrases.

import type { Pair } from './lcs'

/**
 * The pairs of two texts, moved so that what only one of them has is whole where it can be. "He sat. He ran." without its
 * first sentence has lost "He sat.", but "sat. He" leaves the same words, and a comparison may find that.
 */
export function leavingWhole(
  pairs: readonly Pair[],
  a: readonly string[],
  b: readonly string[],
  startsSentence: (text: readonly string[], index: number) => boolean,
): Pair[] {
  const result = [...pairs]
  for (let next = 1; next <= pairs.length; next++) {
    const [i, j] = result[next - 1] ?? [0, 0]
    const [toA, toB] = result[next] ?? [a.length, b.length]
    // Only one side may have something between these pairs.
    const isCut = toB === j + 1
    if (isCut === (toA === i + 1)) continue
    const [list, start, end, at] = isCut ? [a, i + 1, toA, toB] : [b, j + 1, toB, toA]
    const pair = (index: number, place: number): Pair => (isCut ? [index, place] : [place, index])
    const precedes = (k: number) => result[next - k]?.[0] === i + 1 - k && result[next - k]?.[1] === j + 1 - k
    const follows = (k: number) => result[next + k]?.[0] === toA + k && result[next + k]?.[1] === toB + k
    // Back first, and then on, as where "He sat! He ran!" has lost its last sentence and signs stand alone.
    const moves = [0]
    for (let k = 1; list[start - k] === list[end - k] && precedes(k); k++) moves.push(-k)
    // A phrase begins with what leads to it: "The wind, the rain, the cold" has lost ", the rain". But what comes in there has its
    // comma behind it, and so loses none when the author takes out the thing before. It only joins the change before it.
    const joinsLast = precedes(moves.length) ? 0 : moves.at(-1)
    const phrase = isCut ? moves.findLast((move) => list[start + move]?.trim()) : joinsLast
    for (let k = 0; list[start + k] === list[end + k] && follows(k); k++) moves.push(k + 1)
    const by = moves.find((move) => startsSentence(list, start + move)) ?? phrase ?? 0
    for (let k = 1; k <= -by; k++) result[next - k] = pair(end - k, at - k)
    for (let k = 0; k < by; k++) result[next + k] = pair(start + k, at + k)
  }
  return result
}
