import { type DependencyList, useEffect, useMemo, useState } from 'react'
import { errorText } from '../../shared/errors'

interface Outcome<Value> {
  request: object
  value?: Value
  problem?: string
}

/**
 * Calls `load` whenever `deps` change, debounced by `delayMs`. `value` and `problem` always belong to the current
 * `deps`: a late result is dropped. Only `reload` leaves the old value standing while it waits.
 */
export function useAwaited<Value>(load: () => Value | Promise<Value>, deps: DependencyList, delayMs = 0) {
  const request = useMemo(() => ({ load }), deps)
  const [round, setRound] = useState(0)
  const [outcome, setOutcome] = useState<Outcome<Value> & { round: number }>()

  useEffect(() => {
    let late = false
    async function run(): Promise<void> {
      try {
        const value = await request.load()
        if (!late) setOutcome({ request, round, value })
      } catch (failure) {
        if (!late) setOutcome({ request, round, problem: errorText(failure) })
      }
    }
    const timer = delayMs ? setTimeout(run, delayMs) : void run()
    return () => {
      late = true
      clearTimeout(timer)
    }
  }, [request, round, delayMs])

  const current = outcome?.request === request ? outcome : undefined
  const waiting = current?.round !== round
  return {
    value: current?.value,
    waiting,
    problem: (!waiting && current.problem) || null,
    reload: () => setRound((count) => count + 1),
  }
}
