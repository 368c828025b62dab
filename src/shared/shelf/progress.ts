import { addDays, isDay } from '../days'
import { asRecord, isNumber } from '../values'

/** A book's total words by local day, written YYYY-MM-DD. */
export interface ProgressLog {
  /** At the day's last count. */
  days: Record<string, number>
  /** At the day's first count, for a day that follows a gap. */
  starts?: Record<string, number>
}

function cleanTotals(value: unknown): Record<string, number> {
  const totals = Object.entries(asRecord(value)).flatMap(([day, total]) =>
    isDay(day) && isNumber(total) ? [[day, Math.max(0, Math.round(total))]] : [],
  )
  return Object.fromEntries(totals)
}

export function cleanProgressLog(value: unknown): ProgressLog {
  const days = cleanTotals(asRecord(value).days)
  const starts = cleanTotals(asRecord(value).starts)
  return Object.keys(starts).length > 0 ? { days, starts } : { days }
}

export function withCount(log: ProgressLog, today: string, total: number): ProgressLog {
  const days = { ...log.days, [today]: total }
  const afterGap = !(today in log.days || addDays(today, -1) in log.days)
  return afterGap ? { days, starts: { ...log.starts, [today]: total } } : { ...log, days }
}

/** Returns a lookup of the last total that was logged on or before a day, and not before `since`. */
export function totalsOf({ days }: ProgressLog, since = ''): (day: string) => number | undefined {
  const logged = Object.entries(days).filter(([day]) => day >= since)
  logged.sort(([a], [b]) => (a < b ? -1 : 1))
  return (day) => logged.findLast(([earlier]) => earlier <= day)?.[1]
}

/** How long the open book is. */
export interface Progress {
  /** Words. */
  total: number
  /** Printed pages at the last layout; null when it was never laid out. */
  pages: number | null
  log: ProgressLog
}

/** A page with fewer words than this to a printed page says nothing about the book. */
const LEAST_WORDS_A_PAGE = 100

/** The book's printed pages, if the rest of it is set as the open page is. */
export function estimatedPages(pages: number, pageWords: number, bookWords: number): number | undefined {
  if (pages <= 0 || bookWords <= 0 || pageWords < pages * LEAST_WORDS_A_PAGE) return undefined
  return Math.max(pages, Math.round((pages * bookWords) / pageWords))
}

export const wholeNumber = (value: number) => Math.round(value).toLocaleString()
