/*
 * Checks the day arithmetic around clock changes, when a day is not 24 hours long and adding hours
 * could miss a date.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { addDays, dayString, daysBetween } from './days'

test.each([
  ['America/New_York', '2026-03-08'],
  ['Europe/Berlin', '2026-10-25'],
  // Here that day has no midnight.
  ['America/Santiago', '2026-09-06'],
])('in %s no day is lost or doubled when the clocks change on %s', (zone, day) => {
  // Set before any date is made, and undone afterwards even if the test fails.
  vi.stubEnv('TZ', zone)
  onTestFinished(() => void vi.unstubAllEnvs())
  const [before, after] = [addDays(day, -1), addDays(day, 1)]
  expect([before, day, after].map((each) => Number(each.slice(8)) - Number(day.slice(8)))).toEqual([-1, 0, 1])
  expect(daysBetween(before, after)).toBe(2)
  expect([dayString(new Date(`${day}T23:59`)), dayString(new Date(`${after}T00:01`))]).toEqual([day, after])
})
