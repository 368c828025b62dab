/*
 * Checks both searches in lcs.ts against a slower or more general one on random lists. `lcsPairs`
 * is held to a plain length table, and `inSameOrder` to `lcsPairs` itself with weights.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { inSameOrder, lcsPairs } from './lcs'

test('lcsPairs finds a common subsequence as long as the full table does', () => {
  // Long enough for `LARGE_TABLE`, and with items that only one list has.
  const list = fc.array(fc.oneof(fc.nat(3), fc.nat(200)), { maxLength: 90, size: 'max' })
  fc.assert(
    fc.property(list, list, (a, b) => {
      let row: number[] = Array(b.length + 1).fill(0)
      for (const item of a) {
        const next = [0]
        // `row[j]` is the diagonal, `next[j]` the left and `row[j + 1]` the cell above: for [1]
        // against [2, 1] the row becomes [0, 0, 1].
        for (const [j, other] of b.entries())
          next.push(item === other ? (row[j] ?? 0) + 1 : Math.max(next[j] ?? 0, row[j + 1] ?? 0))
        row = next
      }
      const pairs = lcsPairs(a, b)
      expect(pairs).toHaveLength(row.at(-1) ?? 0)
      for (const [k, [i, j]] of pairs.entries()) {
        const [lastI, lastJ] = pairs[k - 1] ?? [-1, -1]
        expect(a[i] === b[j] && i > lastI && j > lastJ).toBe(true)
      }
    }),
    { numRuns: 500 },
  )
})

test('inSameOrder finds as heavy items as lcsPairs, where no list has one twice', () => {
  const list = fc.uniqueArray(fc.nat(60), { maxLength: 40, size: 'max' })
  const weightOf = (item: number) => 1 + (item % 5)
  const weigh = (items: number[]) => items.reduce((sum, item) => sum + weightOf(item), 0)
  fc.assert(
    fc.property(list, list, (a, b) => {
      const found = inSameOrder(a, b, weightOf)
      const [inA, inB] = [a, b].map((items) => items.filter((item) => found.has(item)))
      expect(inA).toEqual(inB)
      // Weights are compared, not the items, since two different choices may be equally heavy.
      expect(weigh([...found])).toBe(weigh(lcsPairs(a, b, weightOf).map(([index]) => a[index] ?? 0)))
    }),
    { numRuns: 500 },
  )
})
