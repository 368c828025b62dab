import { expect, test, vi } from 'vitest'
import type { SentKey } from './calls'
import { keysForFrame } from './keysForFrame'

// Its own timers cannot be faked.
vi.mock('node:timers/promises', () => ({ setTimeout: (ms: number) => new Promise((end) => setTimeout(end, ms)) }))

test('keys that a busy page hands over too late go back to it, except those for a dialog that has closed', async () => {
  vi.useFakeTimers()
  const keys = ['a', 'b'].map((key, at) => ({ key, at: at + 1 })) as SentKey[]
  const tell = vi.fn()
  const ask = () => new Promise((answer) => setTimeout(() => answer(keys), 6000))
  const { take, frameLeft } = keysForFrame(() => ({ ask, tell }) as never)
  for (const leftAt of [0, 1]) {
    const taken = take()
    await vi.advanceTimersByTimeAsync(5500)
    expect(await taken).toEqual([])
    frameLeft(leftAt)
    await vi.advanceTimersByTimeAsync(1000)
    expect(tell.mock.calls.splice(0)).toEqual(keys.slice(leftAt).map((key) => ['passKey', key]))
  }
})
