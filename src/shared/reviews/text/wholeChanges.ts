// A comparison of two texts finds what only one has; that reads best as whole sentences, or whole things of a list.

import type { Pair } from './lcs'

/** Whether what only one of two texts has, from `start` up to `end`, reads as a whole. `at` is its place in the other. */
export type IsWhole = (list: readonly string[], start: number, end: number, at: number) => boolean

/**
 * The pairs of two texts, moved so that what only one of them has is whole where it can be. "He sat. He ran." without its
 * first sentence has lost "He sat.", but "sat. He" leaves the same words, and a comparison may find that. Of several ways
 * to be whole, the first that is possible counts.
 */
export function leavingWhole(
  pairs: readonly Pair[],
  a: readonly string[],
  b: readonly string[],
  ...ways: readonly IsWhole[]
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
    const joinsLast = precedes(moves.length) ? 0 : moves.at(-1)
    for (let k = 0; list[start + k] === list[end + k] && follows(k); k++) moves.push(k + 1)
    const found = ways.map((isWhole) => moves.find((by) => isWhole(list, start + by, end + by, at + by)))
    const by = found.find((move) => move !== undefined) ?? joinsLast ?? 0
    for (let k = 1; k <= -by; k++) result[next - k] = pair(end - k, at - k)
    for (let k = 0; k < by; k++) result[next + k] = pair(start + k, at + k)
  }
  return result
}

/** Without the Dutch "en", which is "in" for others. */
const startsWithAnd = (text: string) => /^\s*(?:and|und|et|y|e)(?:\s|$)/u.test(text)

const JOINT = /^[,;:—–]$/

/** "The wind, the rain, the cold" has lost ", the rain", and not "rain, the". */
export const startsWithJoint: IsWhole = (list, start) => {
  // A space may lead to it.
  const [at, before] = [list[start]?.trim() ? start : start + 1, list[start - 1]?.trim() ? start - 1 : start - 2]
  return JOINT.test(list[at] ?? '') || (startsWithAnd(list[at] ?? '') && !JOINT.test(list[before] ?? ''))
}

/** The first of them has no joint before it. */
export const endsWithJoint: IsWhole = (list, _, end) => JOINT.test(list[end - 1]?.trim() || (list[end - 2] ?? ''))
