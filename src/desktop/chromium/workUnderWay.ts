import { setTimeout as sleep } from 'node:timers/promises'

/** Counts pending work, so that others can wait until there is none. */
export function workUnderWay() {
  const running = new Set<unknown>()
  let begun = 0
  return {
    async track<T>(work: () => T): Promise<Awaited<T>> {
      begun++
      const result = work()
      running.add(result)
      try {
        return await result
      } finally {
        running.delete(result)
      }
    },
    /** Resolves when no work has been pending for this many milliseconds. */
    async rest(quiet: number): Promise<void> {
      for (let seen = -1; seen !== begun; ) {
        seen = begun
        await Promise.allSettled(running)
        await sleep(quiet)
      }
    },
  }
}
