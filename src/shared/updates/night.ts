// One check a night, by the computer's own clock, at a random time so that not every copy asks at once.
// Times are milliseconds since the epoch.

import { clamp, isNumber } from '../values'

const NIGHT_FROM_HOUR = 1
const NIGHT_TO_HOUR = 5
export const LOOK_EVERY_MS = 5 * 60_000

/** By the calendar, since not every day has 24 hours. */
function at(day: number, hour: number, daysBack = 0): number {
  const date = new Date(day)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() - daysBack, hour).getTime()
}

export function lastNightStart(now: number): number {
  const today = at(now, NIGHT_FROM_HOUR)
  return now >= today ? today : at(now, NIGHT_FROM_HOUR, 1)
}

export function isNight(now: number): boolean {
  return at(now, NIGHT_FROM_HOUR) <= now && now < at(now, NIGHT_TO_HOUR)
}

/** A last check in the future means that the clock was set back. */
export function checkOwed(lastCheck: number | undefined, now: number): boolean {
  return !isNumber(lastCheck) || lastCheck > now || lastCheck < lastNightStart(now)
}

/** Early enough that a look still comes within the night. `random` runs from 0 to 1. */
export function nightCheckAt(night: number, random: number): number {
  const from = at(night, NIGHT_FROM_HOUR)
  const to = at(night, NIGHT_TO_HOUR) - 2 * LOOK_EVERY_MS
  return from + Math.floor(clamp(random, 0, 1) * (to - from))
}

export function checkNow(lastCheck: number | undefined, now: number, planned: number): boolean {
  return checkOwed(lastCheck, now) && (!isNight(now) || now >= planned)
}
