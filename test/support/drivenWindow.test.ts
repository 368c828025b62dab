/*
 * Checks that a process never gets the same port twice from `freePort`.
 */
import { expect, test } from 'vitest'
import { freePort } from './drivenWindow'

test('no port is given out twice, though nothing listens on it yet', async () => {
  const ports = new Set<number>()
  // With 6000 ports to draw from, 300 random draws would almost surely repeat one if earlier ones
  // were not held.
  for (let given = 0; given < 300; given++) ports.add(await freePort())
  expect(ports.size).toBe(300)
})
