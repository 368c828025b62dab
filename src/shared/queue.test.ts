/*
 * Checks that `mapFew` keeps results in order, limits the work under way and stops after a
 * failure.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { mapFew } from './queue'

test('few items are in work at a time, and after a failure no other is begun', async () => {
  const begun: number[] = []
  async function work(item: number): Promise<number> {
    begun.push(item)
    await nextTurn()
    if (item === 3) throw new Error('offline')
    return 10 * item
  }
  expect(await mapFew([1, 2], 2, work)).toEqual([10, 20])
  await expect(mapFew([3, 4, 5, 6, 7], 2, work)).rejects.toThrow('offline')
  // Item 4 is still in work when 3 fails; these turns let its lane finish and show that it does
  // not take 5.
  for (let turn = 0; turn < 5; turn++) await nextTurn()
  expect(begun).toEqual([1, 2, 3, 4])
})
