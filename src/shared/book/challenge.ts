/*
 * Turns a stored writing challenge of unknown shape into one whose numbers are whole and within
 * bounds. A first day that is no valid day discards the challenge, while a number of the wrong
 * type only falls back to its default.
 */
import { isDay } from '../days'
import { asRecord, clamp, isNumber } from '../values'

export interface WritingChallenge {
  /** The first day, as 2026-02-01. */
  start: string
  days: number
  words: number
  /** The book's word count when the challenge began. */
  baseline: number
}

export const CHALLENGE_DEFAULTS = { days: 90, words: 50_000 }
export const MAX_CHALLENGE_DAYS = 730
export const LEAST_CHALLENGE_WORDS = 100

function whole(value: unknown, least: number, most: number, fallback: number): number {
  // Text is not converted: '5000' words gives the fallback 50,000, whereas 1000 days is clamped to
  // 730.
  return isNumber(value) ? clamp(Math.round(value), least, most) : fallback
}

export function cleanChallenge(value: unknown): WritingChallenge | undefined {
  const { start, days, words, baseline } = asRecord(value)
  if (!isDay(start)) return undefined
  return {
    start,
    days: whole(days, 1, MAX_CHALLENGE_DAYS, CHALLENGE_DEFAULTS.days),
    words: whole(words, LEAST_CHALLENGE_WORDS, 2_000_000, CHALLENGE_DEFAULTS.words),
    baseline: whole(baseline, 0, 5_000_000, 0),
  }
}
