// The folder in a book's records where the connector, or any other program, leaves suggestions for the application.
import { META_DIR } from '../book/folders'
import { DAY_MS, HOUR_MS } from '../days'
import { DEFAULT_AI_PER_HOUR } from '../settings/settings'
import { cleanAiPerHour } from '../settings/settingValues'

export const INBOX_DIR = 'inbox'
/** From the book folder. */
export const INBOX = `${META_DIR}/${INBOX_DIR}`
/** Below the inbox, for the files that were taken. Their names start with the time of taking. */
export const OPENED_DIR = 'opened'
export const FAILED_DIR = 'failed'

const CLOCK_SKEW_MS = 5 * 60_000
const OPENED_KEPT_MS = 30 * DAY_MS

export function inboxKindOf(name: string): 'review' | 'details' | undefined {
  return /\.kvreview$/i.test(name) ? 'review' : /\.kvdetails$/i.test(name) ? 'details' : undefined
}

/** In UTC: "2026-12-21T19-07-22". */
export function fileStampNow(now = Date.now()): string {
  return new Date(now).toISOString().replace(/[:.]/g, '-').slice(0, 19)
}

/** NaN for a name without a stamp, which is then neither recent nor old. */
function takenAt(name: string): number {
  const [, hour, minute, second] = /^(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)/.exec(name) ?? []
  return hour ? Date.parse(`${hour}:${minute}:${second}Z`) : NaN
}

/** Sorts by name. A stamp has whole seconds and random digits follow it, so within a second the file's time decides. */
export function oldestFirst(a: { name: string; mtimeMs: number }, b: typeof a): number {
  const sameSecond = takenAt(a.name) === takenAt(b.name)
  return (sameSecond && a.mtimeMs - b.mtimeMs) || (a.name < b.name ? -1 : 1)
}

/** How many files a book takes in an hour. */
export function hourLimit(perHour: unknown, editor: boolean): number {
  return editor || perHour === 0 ? Infinity : (cleanAiPerHour(perHour) ?? DEFAULT_AI_PER_HOUR)
}

/** A stamp far ahead comes from a wrong clock, and must not block the inbox until then. */
export function takenLately(names: string[], now: number): number {
  return names.map(takenAt).filter((at) => at > now - HOUR_MS && at <= now + CLOCK_SKEW_MS).length
}

export function olderThanKept(name: string, now: number): boolean {
  return now - takenAt(name) > OPENED_KEPT_MS
}
