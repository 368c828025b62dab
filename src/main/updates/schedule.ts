/*
 * Asks for an update check soon after the start if one is owed, and otherwise when a regular look
 * at the clock, or one shortly after waking, finds it due. Each look works this out anew from
 * `lastCheck`, so the caller's `check` has to move that time forward.
 */
import { checkNow, checkOwed, isNight, LOOK_EVERY_MS, lastNightStart, nightCheckAt } from '../../shared/updates/night'

export const FIRST_CHECK_AFTER_MS = 15_000
/** The network needs a moment to come back. */
export const AFTER_WAKE_MS = 30_000

export interface Schedule {
  start(): void
  stop(): void
  /** The computer has woken from sleep. */
  wake(): void
}

/** Polls the clock, since one long timer would miss sleep and clock changes. */
export function makeSchedule(lastCheck: () => number | undefined, check: (reason: string) => void): Schedule {
  let atStart: NodeJS.Timeout | undefined
  let looking: NodeJS.Timeout | undefined
  let afterWake: NodeJS.Timeout | undefined
  let plan: { night: number; time: number } | undefined

  function look(): void {
    const now = Date.now()
    const night = lastNightStart(now)
    // Drawn once a night; a new random time at each look would keep shifting the plan.
    if (plan?.night !== night) plan = { night, time: nightCheckAt(night, Math.random()) }
    if (checkNow(lastCheck(), now, plan.time)) check(isNight(now) ? 'at night' : 'a night went by unchecked')
  }

  function stop(): void {
    for (const timer of [atStart, looking, afterWake]) clearTimeout(timer)
    // Also the sign that the schedule is not running, which `wake` goes by.
    looking = undefined
  }

  return {
    stop,
    start() {
      // A second start replaces the timers of the first instead of adding to them.
      stop()
      const last = lastCheck()
      const reason = last === undefined ? 'first start' : 'at start: a night went by unchecked'
      // `unref` keeps a waiting timer from holding the process open.
      if (checkOwed(last, Date.now())) atStart = setTimeout(check, FIRST_CHECK_AFTER_MS, reason).unref()
      looking = setInterval(look, LOOK_EVERY_MS).unref()
    },
    wake() {
      if (!looking) return
      clearTimeout(afterWake)
      afterWake = setTimeout(look, AFTER_WAKE_MS).unref()
    },
  }
}
