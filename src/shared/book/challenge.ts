import { asRecord, clamp, isNumber } from '../values'

export interface WritingChallenge {
  /** The first day, as 2026-02-01. */
  start: string
  days: number
  words: number
  /** The book's word count when the challenge began. */
  baseline: number
}

function whole(value: unknown, least: number, most: number, fallback: number): number {
  return isNumber(value) ? clamp(Math.round(value), least, most) : fallback
}

export function cleanChallenge(value: unknown): WritingChallenge | undefined {
  const { start, days, words, baseline } = asRecord(value)
  if (typeof start !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(start)) return undefined
  return {
    start,
    days: whole(days, 1, 730, 90),
    words: whole(words, 100, 2_000_000, 50_000),
    baseline: whole(baseline, 0, 5_000_000, 0),
  }
}
