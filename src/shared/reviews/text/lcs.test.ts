import fc from 'fast-check'
import { expect, test } from 'vitest'
import { lcsPairs } from './lcs'

test('lcsPairs finds a common subsequence as long as the full table does', () => {
  // Long enough for `LARGE_TABLE`, and with items that only one list has.
  const list = fc.array(fc.oneof(fc.nat(3), fc.nat(200)), { maxLength: 90, size: 'max' })
  fc.assert(
    fc.property(list, list, (a, b) => {
      let row: number[] = Array(b.length + 1).fill(0)
      for (const item of a) {
        const next = [0]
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
