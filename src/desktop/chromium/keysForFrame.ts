// Keys that were pressed in the page while a menu or dialog of the frame was on its way, and are meant for that.

import { setTimeout as sleep } from 'node:timers/promises'
import type { GuardCalls, SentKey } from './calls'
import type { Remote } from './peer'

/** How long they are waited for. A page that hangs keeps its keys, and not the dialog: Escape and the mouse close it. */
const LONGEST_WAIT = 5000

export function keysForFrame(guard: () => Remote<GuardCalls> | undefined) {
  /** When the frame last gave the keyboard back to the page. */
  let frameLeftAt = 0
  let taking: Promise<SentKey[]> | undefined

  const pass = (key: SentKey) => guard()?.tell('passKey', key)

  async function takeWaiting(): Promise<SentKey[]> {
    const leftBefore = frameLeftAt
    const asked = guard()
      ?.ask('takeKeys')
      .catch(() => [])
    const keys = await Promise.race([asked, sleep(LONGEST_WAIT)])
    if (keys && frameLeftAt === leftBefore) return keys
    // A busy page answers late. What was pressed since the frame gave the keyboard back is the page's own.
    void asked?.then((late) => late.filter(({ at }) => at > frameLeftAt).forEach(pass))
    return []
  }

  return {
    /** Gives a key that the frame has got to the page. */
    pass,
    take: () => (taking = takeWaiting()),
    /** Resolves when the last `take` has ended. */
    taken: () => taking,
    frameLeft: (at: number) => (frameLeftAt = at),
  }
}
