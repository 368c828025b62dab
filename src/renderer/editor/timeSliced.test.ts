import { expect, test } from 'vitest'
import { timeSliced } from './timeSliced'

test('other tasks run during long work, and every item comes in its order', async () => {
  const items = Array.from({ length: 20 }, (_, n) => n)
  const done: number[] = []
  const doneAtTimer = new Promise<number>((resolve) => setTimeout(() => resolve(done.length)))
  for await (const item of timeSliced(items)) {
    const end = performance.now() + 6
    while (performance.now() < end);
    done.push(item)
  }
  expect(done).toEqual(items)
  expect(await doneAtTimer).toBeLessThan(items.length)
})
