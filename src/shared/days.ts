// Calendar days, written 2026-02-01. They are moved in UTC, where no change of summer time makes a day 23 hours long.

export const HOUR_MS = 3_600_000
export const DAY_MS = 24 * HOUR_MS

export function isDay(value: unknown): value is string {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(value)) return false
  // `Date` reads 2026-02-30 as a day in March.
  return new Date(value).getUTCDate() === Number(value.slice(8))
}

/** The day on the author's own clock. */
export function dayString(time = new Date()): string {
  return utcDay(Date.UTC(time.getFullYear(), time.getMonth(), time.getDate()))
}

const utcDay = (time: number) => new Date(time).toISOString().slice(0, 10)

function utcTime(day: string): number {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  return Date.UTC(year, month - 1, date)
}

export function addDays(day: string, days: number): string {
  return utcDay(utcTime(day) + days * DAY_MS)
}

/** Negative when `to` is the earlier one. */
export function daysBetween(from: string, to: string): number {
  return (utcTime(to) - utcTime(from)) / DAY_MS
}

/** In the user's locale. */
export function dayText(day: string, form: Intl.DateTimeFormatOptions = { month: 'short', day: 'numeric' }): string {
  return new Date(utcTime(day)).toLocaleDateString(undefined, { ...form, timeZone: 'UTC' })
}

const SHORT_DATE = { month: 'short', day: 'numeric', year: 'numeric' } as const

/** "Mar 5, 2026" in every locale; empty without a time. */
export function usShortDate(time: number | string | null): string {
  return time ? new Date(time).toLocaleDateString('en-US', SHORT_DATE) : ''
}

/** "Mar 5, 2026" in the user's locale; empty without a time. */
export function localShortDate(time: number | null): string {
  return time ? new Date(time).toLocaleDateString(undefined, SHORT_DATE) : ''
}

/** "Mar 5, 2026, 3:07 PM", in the user's locale. */
export function formatDateTime(time: number): string {
  return new Date(time).toLocaleString(undefined, { ...SHORT_DATE, hour: 'numeric', minute: '2-digit' })
}
