export type Pair = [number, number]

/** Passages whose words would fill a larger table than this are not compared: it would take seconds. */
export const MOST_CELLS = 2_000_000

const LARGE_TABLE = 2500

/**
 * The index pairs of the common subsequence with the most items, or the most weight, in order. Of equal items, each pair has
 * the first behind the pair before: of “A, x, B, x” only the end can go, whatever else has changed.
 * Memory is linear (Hirschberg's method): a draft that was never split into chapters has thousands of paragraphs.
 */
export function lcsPairs<T>(first: readonly T[], second: readonly T[], weightOf = (_: T) => 1): Pair[] {
  if (first.length * second.length < LARGE_TABLE) return longestCommon(first, second, weightOf)
  // A changed paragraph is in one list only. Without those, what is left is mostly common ends.
  const [a, b] = [sharedWith(first, second), sharedWith(second, first)]
  return longestCommon(a.items, b.items, weightOf).map(([i, j]) => [a.indexes[i] ?? 0, b.indexes[j] ?? 0])
}

function sharedWith<T>(list: readonly T[], other: readonly T[]) {
  const others = new Set(other)
  const indexes = [...list.keys()].filter((index) => others.has(list[index] as T))
  return { items: indexes.map((index) => list[index] as T), indexes }
}

function longestCommon<T>(first: readonly T[], second: readonly T[], weightOf: (item: T) => number): Pair[] {
  const { head, tail } = commonEnds(first, second)
  const ids = new Map<T, number>()
  const idOf = (item: T) => ids.get(item) ?? ids.set(item, ids.size).size - 1
  const middleOf = (list: readonly T[]) => Int32Array.from(list.slice(head, list.length - tail), idOf)
  const [a, b] = [middleOf(first), middleOf(second)]
  const weights = Float64Array.from(first.slice(head, first.length - tail), weightOf)
  const pairs: Pair[] = []

  function solve(top: number, bottom: number, left: number, right: number) {
    if (top === bottom || left === right) return
    if (bottom - top === 1) {
      const found = b.subarray(left, right).indexOf(a[top] ?? -1)
      if (found >= 0) pairs.push([head + top, head + left + found])
      return
    }
    const middle = (top + bottom) >> 1
    const column =
      left + crossing(a.subarray(top, bottom), b.subarray(left, right), middle - top, weights.subarray(top, bottom))
    solve(top, middle, left, column)
    solve(middle, bottom, column, right)
  }

  for (let i = 0; i < head; i++) pairs.push([i, i])
  solve(0, a.length, 0, b.length)
  for (let i = tail; i > 0; i--) pairs.push([first.length - i, second.length - i])
  let [i, j] = [0, 0]
  return pairs.map(([k, l]): Pair => {
    if (first[i] !== first[k]) i = k
    if (second[j] !== second[l]) j = l
    return [i++, j++]
  })
}

/** How many items two lists share at the start, and then at the end of what is left. */
export function commonEnds<T>(a: readonly T[], b: readonly T[]): { head: number; tail: number } {
  const most = Math.min(a.length, b.length)
  let head = 0
  let tail = 0
  while (head < most && a[head] === b[head]) head++
  while (head + tail < most && a[a.length - 1 - tail] === b[b.length - 1 - tail]) tail++
  return { head, tail }
}

/** The column in which the best path through the LCS table reaches row `middle`. Only one row is held at a time. */
function crossing(a: Int32Array, b: Int32Array, middle: number, weights: Float64Array): number {
  const lengths = new Float64Array(b.length + 1)
  const columns = Int32Array.from(lengths, (_, column) => column)
  for (let i = a.length - 1; i >= 0; i--) {
    const weight = weights[i] ?? 0
    let diagonalLength = 0
    let diagonalColumn = b.length
    for (let j = b.length - 1; j >= 0; j--) {
      const length = lengths[j] ?? 0
      const column = columns[j] ?? 0
      if (a[i] === b[j]) {
        lengths[j] = diagonalLength + weight
        if (i < middle) columns[j] = diagonalColumn
      } else if (length < (lengths[j + 1] ?? 0)) {
        lengths[j] = lengths[j + 1] ?? 0
        if (i < middle) columns[j] = columns[j + 1] ?? 0
      }
      diagonalLength = length
      diagonalColumn = column
    }
  }
  return columns[0] ?? 0
}

/**
 * The items of a list that stand in the same order in another one, as many or as heavy as can be. Neither list may have one twice,
 * and so this is much faster than to compare them all.
 */
export function inSameOrder<T>(list: readonly T[], other: readonly T[], weightOf: (item: T) => number): Set<T> {
  interface Chain {
    item: T
    before?: Chain
    weight: number
  }
  const placeOf = new Map(other.map((item, index) => [item, index + 1]))
  // The heaviest chain that ends in some places, as a Fenwick tree: each node has those of the next power of two.
  const heaviest: Chain[] = []
  const heavier = (one?: Chain, next?: Chain) => ((next?.weight ?? 0) > (one?.weight ?? 0) ? next : one)
  function heaviestUpTo(place: number): Chain | undefined {
    let best: Chain | undefined
    for (let node = place; node > 0; node -= node & -node) best = heavier(best, heaviest[node])
    return best
  }
  for (const item of list) {
    const place = placeOf.get(item)
    if (!place) continue
    const before = heaviestUpTo(place - 1)
    const chain = { item, before, weight: weightOf(item) + (before?.weight ?? 0) }
    for (let node = place; node <= other.length; node += node & -node)
      heaviest[node] = heavier(heaviest[node], chain) ?? chain
  }
  const found = new Set<T>()
  for (let last = heaviestUpTo(other.length); last; last = last.before) found.add(last.item)
  return found
}
