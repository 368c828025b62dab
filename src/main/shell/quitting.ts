import type { Shell } from '../../desktop/port'
import { answerWithin } from '../answerWithin'

const SETTLE_WAIT_MS = 6500

export interface Quitting {
  /** The first quit waits for this work, but only for some seconds. A failure counts as done. */
  beforeQuit(work: () => Promise<unknown>): void
  mayQuit(): boolean
  /** The main window stays after all. */
  abandon(): void
  /** The main window, which held the quit up, has closed. */
  resume(): void
}

export function makeQuitting(shell: Shell): Quitting {
  const works: (() => Promise<unknown>)[] = []
  let state: 'unsettled' | 'settling' | 'running' | 'quitting' = 'unsettled'

  async function settle(): Promise<void> {
    state = 'settling'
    await answerWithin(SETTLE_WAIT_MS, Promise.allSettled(works.map(async (work) => work())))
    state = 'running'
    shell.quit()
  }

  return {
    beforeQuit: (work) => void works.push(work),
    mayQuit() {
      if (state === 'unsettled') void settle()
      else if (state === 'running') state = 'quitting'
      return state === 'quitting'
    },
    abandon() {
      if (state === 'quitting') state = 'running'
    },
    resume() {
      if (state === 'quitting') shell.quit()
    },
  }
}
