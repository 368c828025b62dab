import { setImmediate as breathe } from 'node:timers/promises'
import type { Steps } from '../../shared/steps'

/** A whole book in one file takes a while, and the open book's saves must not wait for it. */
export async function inSlices<Result>(steps: Steps<Result>): Promise<Result> {
  for (let step = steps.next(); ; step = steps.next()) {
    if (step.done) return step.value
    await breathe()
  }
}
