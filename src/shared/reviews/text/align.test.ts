/*
 * Times alignedStretches on one paragraph of 6000 words against the 120 it was parted into, each
 * with one word changed, and expects a single changed stretch.
 */
import { expect, test } from 'vitest'
import { alignedStretches } from './align'

test('a book of one paragraph that was parted into hundreds and corrected is known again in no time', () => {
  let seed = 1
  const word = () => {
    // The fixed seed gives the same words on each run.
    seed = (seed * 48271) % 0x7fffffff
    return `word${seed % 1000}`
  }
  const parts = Array.from({ length: 120 }, () => Array.from({ length: 50 }, word))
  const now = parts.map((words, index) => words.with(index % 50, 'corrected').join(' '))
  const start = performance.now()
  const stretches = alignedStretches([parts.flat().join(' ')], now)
  expect(performance.now() - start).toBeLessThan(3000)
  expect(stretches).toEqual([{ kind: 'changed', gone: [0, 1], came: [0, now.length] }])
})
