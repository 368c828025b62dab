/*
 * Every test runs on one challenge and one log and changes only the day and the book's total. The
 * first two check the numbers of `challengeStats`; the table sends them on through
 * `challengeStatusLine`.
 */
import { expect, test } from 'vitest'
import { challengeStats, challengeStatusLine } from './challengeStats'

// Ten days of 100 words, across the American change to summer time.
const challenge = { start: '2026-03-05', days: 10, words: 2000, baseline: 1000 }
/**
 * The entry before the start must not count: measured from 5 and not from the baseline, the first
 * day would have 1095 words.
 */
const days = { '2026-03-01': 5, '2026-03-05': 1100, '2026-03-07': 1160, '2026-03-08': 1400, '2026-03-09': 1410 }
/**
 * This start must change nothing: the 7th still has 1160 - 1100 = 60 words.
 */
const log = { days, starts: { '2026-03-07': 1160 } }

test('a missed day is shared over the days left, and words of a gap count on the day after it', () => {
  // Today began at 1400, so (2000 - 1400) / 6 days gives 100.
  const stats = challengeStats(challenge, { total: 1430, log }, '2026-03-09')
  expect(stats).toMatchObject({ dayNumber: 5, daysLeft: 6, todayWords: 30, todayGoal: 100, streak: 2, pace: -70 })
  expect(stats.cells.slice(0, 6).map(({ words, total, state }) => [words, total, state])).toEqual([
    [100, 1100, 'met'],
    [0, 1100, 'none'],
    [60, 1160, 'some'],
    [240, 1400, 'met'],
    [30, 1430, 'today'],
    [0, null, 'ahead'],
  ])
})

test('words that came from elsewhere are not today’s', () => {
  // The log has no entry for the 11th, so the day starts at 1800 and 200 words are shared over 4
  // days.
  const stats = challengeStats(challenge, { total: 1800, log }, '2026-03-11')
  expect(stats).toMatchObject({ todayWords: 0, todayGoal: 50, total: 1800, streak: 0 })
})

// On the 7th, 900 words over 8 days make 112.5, rounded up to 113.
test.each([
  ['2026-03-04', 1000, 0, 'The challenge has not started yet.'],
  ['2026-03-05', 1000, 1, '100 words to go today.'],
  ['2026-03-05', 1099, 1, '1 word to go today.'],
  ['2026-03-05', 1130, 1, 'Today’s goal is met. You are 30 words ahead.'],
  ['2026-03-07', 1100, 3, '113 words to go today: a little extra each day catches up on the days missed.'],
  ['2026-03-07', 1220, 3, 'Today’s goal is met.'],
  ['2026-03-09', 2000, 5, 'You reached your goal. The book has its words.'],
  ['2026-05-01', 1410, 11, 'The 10 days are over; 590 words to go. Keep going, or set a new challenge.'],
])('on %s with %i words it is day %i: %s', (today, total, dayNumber, line) => {
  const stats = challengeStats(challenge, { total, log }, today)
  expect([stats.dayNumber, challengeStatusLine(stats, challenge)]).toEqual([dayNumber, line])
})
