// How a writing challenge is going, worked out from the book's progress log.

import type { WritingChallenge } from '../book/challenge'
import { addDays, daysBetween } from '../days'
import { clamp, countText } from '../values'
import { type Progress, totalsOf } from './progress'

/** A day with fewer words is not a writing day. */
const STREAK_MIN_WORDS = 50

export interface ChallengeDay {
  day: string
  /** From 1. */
  number: number
  words: number
  /** The book's total at the end of the day; null for a day still ahead. */
  total: number | null
  state: 'ahead' | 'met' | 'today' | 'some' | 'none'
}

export interface ChallengeStats {
  /** 0 before the first day, `days + 1` after the last. */
  dayNumber: number
  /** Today included; at least 1. */
  daysLeft: number
  total: number
  todayWords: number
  /** What is left, shared over the days that are left. */
  todayGoal: number
  goalMet: boolean
  streak: number
  /** Words ahead of an even pace; below 0 when behind. */
  pace: number
  finished: boolean
  cells: ChallengeDay[]
}

/** The words of one day at an even pace. */
export function dailyShare({ words, baseline, days }: Omit<WritingChallenge, 'start'>): number {
  return Math.max(0, Math.ceil((words - baseline) / Math.max(1, days)))
}

export function lastDayOf({ start, days }: WritingChallenge): string {
  return addDays(start, days - 1)
}

export function challengeStats(
  challenge: WritingChallenge,
  { total, log }: Pick<Progress, 'total' | 'log'>,
  today: string,
): ChallengeStats {
  const { start, days, words: goal, baseline } = challenge
  // The log's `starts` are not used: the goal is the book's size, however its words got there.
  const logged = totalsOf(log, start)
  const totalAt = (day: string) => (day === today ? total : (logged(day) ?? baseline))
  const yesterday = addDays(today, -1)
  // A day is logged once something is written in it. Until then, words that are not in the log came from elsewhere.
  const startOfToday = today in log.days ? totalAt(yesterday) : total
  const wordsOn = (day: string) =>
    Math.max(0, totalAt(day) - (day === today ? startOfToday : totalAt(addDays(day, -1))))

  const dayNumber = clamp(daysBetween(start, today) + 1, 0, days + 1)
  const daysLeft = Math.max(1, days - Math.max(1, dayNumber) + 1)
  const todayWords = wordsOn(today)
  const todayGoal = Math.max(0, Math.ceil((goal - startOfToday) / daysLeft))
  const share = Math.max(1, dailyShare(challenge))

  function cellOf(number: number): ChallengeDay {
    const day = addDays(start, number - 1)
    if (day > today) return { day, number, words: 0, total: null, state: 'ahead' }
    const words = wordsOn(day)
    const met = words >= (day === today ? Math.max(1, todayGoal) : share)
    const short = day === today ? 'today' : words >= STREAK_MIN_WORDS ? 'some' : 'none'
    return { day, number, words, total: totalAt(day), state: met ? 'met' : short }
  }

  let streak = 0
  // Today is not over, so it does not break the streak.
  let day = todayWords >= STREAK_MIN_WORDS ? today : yesterday
  for (; day >= start && wordsOn(day) >= STREAK_MIN_WORDS; day = addDays(day, -1)) streak++

  const evenPace = baseline + ((goal - baseline) * Math.min(dayNumber, days)) / days
  return {
    dayNumber,
    daysLeft,
    total,
    todayWords,
    todayGoal,
    goalMet: todayGoal > 0 && todayWords >= todayGoal,
    streak,
    // A rounded -0.4 would be shown as "-0".
    pace: Math.round(total - evenPace) || 0,
    finished: total >= goal,
    cells: Array.from({ length: days }, (_, place) => cellOf(place + 1)),
  }
}

export function challengeStatusLine(stats: ChallengeStats, { days, words: goal }: WritingChallenge): string {
  const { finished, dayNumber, total, goalMet, pace, todayGoal, todayWords } = stats
  if (finished) return 'You reached your goal. The book has its words.'
  if (dayNumber === 0) return 'The challenge has not started yet.'
  if (dayNumber > days)
    return `The ${days} days are over; ${countText(goal - total, 'word')} to go. Keep going, or set a new challenge.`
  if (goalMet)
    return pace >= 0 ? `Today’s goal is met. You are ${countText(pace, 'word')} ahead.` : 'Today’s goal is met.'
  if (pace >= 0) return `You are ${countText(pace, 'word')} ahead of an even pace.`
  const toGo = Math.max(0, todayGoal - todayWords)
  return -pace <= toGo + 1
    ? `${countText(toGo, 'word')} to go today.`
    : `${countText(toGo, 'word')} to go today: a little extra each day catches up on the days missed.`
}
