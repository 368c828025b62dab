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
    /^\d{4}-\d\d-\d\d$/.test(day) && isNumber(total) ? [[day, Math.max(0, Math.round(total))]] : [],
  )
  return Object.fromEntries(totals)
}

export function cleanProgressLog(value: unknown): ProgressLog {
  const days = cleanTotals(asRecord(value).days)
  const starts = cleanTotals(asRecord(value).starts)
  return Object.keys(starts).length > 0 ? { days, starts } : { days }
}

/** How long the open book is. */
export interface Progress {
  /** Words. */
  total: number
  /** Printed pages at the last layout; null when it was never laid out. */
  pages: number | null
}

/** A page with fewer words than this to a printed page says nothing about the book. */
const LEAST_WORDS_A_PAGE = 100

/** The book's printed pages, if the rest of it is set as the open page is. */
export function estimatedPages(pages: number, pageWords: number, bookWords: number): number | undefined {
  if (pages <= 0 || bookWords <= 0 || pageWords < pages * LEAST_WORDS_A_PAGE) return undefined
  return Math.max(pages, Math.round((pages * bookWords) / pageWords))
}
