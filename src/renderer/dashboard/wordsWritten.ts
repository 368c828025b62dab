// The words written in all the author's books over the last day, week or month.
import { addDays } from '../../shared/days'
import { type ProgressLog, totalsOf } from '../../shared/shelf/progress'
import type { WritingLog } from '../../shared/shelf/shelf'
import { sum } from '../../shared/values'

const DEFAULT_DAILY_GOAL = 500

export interface DayWords {
  day: string
  words: number
}

export interface WordsWritten {
  words: number
  goal: number
  /** Oldest first. */
  days: DayWords[]
  bestDay: DayWords | undefined
  writingDays: number
  /** Those that were written in, most words first. */
  books: { folder: string; title: string; words: number }[]
}

/** The log of the days before, by which a copy of the book is told. There is none before the book's first words. */
function pastOf({ days, starts }: ProgressLog, day: string): string | undefined {
  const past = Object.entries(days).filter(([earlier]) => earlier < day)
  const hasWords = past.some(([earlier, total]) => total !== starts?.[earlier])
  return hasWords ? JSON.stringify(past.sort()) : undefined
}

/** `counted` has what was counted after each past, in the logs before this one. */
function wordsPerDay(log: ProgressLog, days: string[], counted: Map<string, number>): number[] {
  const totalAt = totalsOf(log)
  return days.map((day) => {
    const total = log.days[day]
    if (total === undefined) return 0
    const before = log.starts?.[day] ?? totalAt(addDays(day, -1)) ?? total
    const words = Math.max(0, total - before)
    const past = words > 0 && pastOf(log, day)
    if (!past) return words
    const from = `${day} ${before} ${past}`
    const inCopy = counted.get(from) ?? 0
    counted.set(from, Math.max(words, inCopy))
    return Math.max(0, words - inCopy)
  })
}

/** Over the `span` days that end with today. `todayGoal` is that of the open book's challenge. */
export function wordsWrittenStats(logs: WritingLog[], today: string, span: number, todayGoal?: number): WordsWritten {
  const dates = Array.from({ length: span }, (_, place) => addDays(today, place + 1 - span))
  const before = new Map<string, number>()
  const counted = logs.map(({ folder, title, log }) => ({ folder, title, counts: wordsPerDay(log, dates, before) }))
  const days = dates.map((day, place) => ({ day, words: sum(counted.map(({ counts }) => counts[place] ?? 0)) }))
  const written = days.filter(({ words }) => words > 0)
  return {
    words: sum(days.map(({ words }) => words)),
    goal: span * (todayGoal || DEFAULT_DAILY_GOAL),
    days,
    bestDay: written.toSorted((a, b) => b.words - a.words)[0],
    writingDays: written.length,
    books: counted
      .map(({ counts, ...book }) => ({ ...book, words: sum(counts) }))
      .filter(({ words }) => words > 0)
      .sort((a, b) => b.words - a.words || a.title.localeCompare(b.title)),
  }
}
