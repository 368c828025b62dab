import type { Shell } from '../../desktop/port'
import { answerWithin } from '../answerWithin'

const SETTLE_WAIT_MS = 6500

export interface Quitting {
  /** The first quit waits a few seconds for this work. A rejection counts as done. */
  beforeQuit(work: () => Promise<unknown>): void
  /** An ordinary quit, with a callback for when the author cancels it. */
  quit(onAbandoned: () => void): void
  mayQuit(): boolean
  /** The main window stays after all. */
  abandon(): void
  /** The main window, which held the quit up, has closed. */
  resume(): void
}

export function makeQuitting(shell: Shell): Quitting {
  const works: (() => Promise<unknown>)[] = []
  const waiting: (() => void)[] = []
  let state: 'unsettled' | 'settling' | 'running' | 'quitting' = 'unsettled'

  async function settle(): Promise<void> {
    state = 'settling'
    await answerWithin(SETTLE_WAIT_MS, Promise.allSettled(works.map(async (work) => work())))
    state = 'running'
    shell.quit()
  }

  return {
    beforeQuit: (work) => void works.push(work),
    quit(onAbandoned) {
      waiting.push(onAbandoned)
      shell.quit()
    },
    mayQuit() {
      if (state === 'unsettled') void settle()
      else if (state === 'running') state = 'quitting'
      return state === 'quitting'
    },
    abandon() {
      if (state !== 'quitting') return
      state = 'running'
      for (const onAbandoned of waiting.splice(0)) onAbandoned()
    },
    resume() {
      if (state === 'quitting') shell.quit()
    },
  }
}
