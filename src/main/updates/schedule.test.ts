/*
 * Runs the schedule on a fake clock and compares the time and reason of each check it asks for.
 * The check used here notes its own time as the last one, since the schedule leaves that to its
 * caller.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { AFTER_WAKE_MS, FIRST_CHECK_AFTER_MS, makeSchedule } from './schedule'

const HOUR = 3_600_000
/**
 * The string names no zone, so it is read as local time.
 */
const march = (dayAndTime: string) => Date.parse(`2026-03-${dayAndTime}`)

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Every night's check is planned for 02:55. */
function started(now: string, lastCheck?: string) {
  vi.useFakeTimers({ now: march(now) })
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
  let last = lastCheck === undefined ? undefined : march(lastCheck)
  const checks: [number, string][] = []
  const schedule = makeSchedule(
    () => last,
    (reason) => {
      last = Date.now()
      checks.push([last, reason])
    },
  )
  schedule.start()
  return { schedule, checks }
}

// 01:30 is before the planned 02:55, yet the check comes at 01:30:15. The rest of the twelve hours
// brings no second one, as the first covers that night.
test.each([
  [undefined, 'first start'],
  ['10T02:00', 'at start: a night went by unchecked'],
])('a check that is owed at the start does not wait for its time in the night', (last, reason) => {
  const { checks } = started('11T01:30', last)
  vi.advanceTimersByTime(12 * HOUR)
  expect(checks).toEqual([[march('11T01:30') + FIRST_CHECK_AFTER_MS, reason]])
})

test('checks once a night, at the first look after the time planned for that night', () => {
  const { checks } = started('11T00:32', '10T02:00')
  vi.advanceTimersByTime(24 * HOUR)
  // One value is enough, as a time is drawn once a night. It moves the second night's plan later
  // than 02:55.
  vi.mocked(Math.random).mockReturnValueOnce(1)
  vi.advanceTimersByTime(24 * HOUR)
  expect(checks).toEqual([
    [march('11T02:57'), 'at night'],
    [march('12T04:52'), 'at night'],
  ])
})

// The first waking plans a look for 08:00:30. The second, at 08:00:10, replaces it with one at
// 08:00:40, so there is a single check.
test('makes up for a night slept through, soon after the last waking', () => {
  const { schedule, checks } = started('10T23:00', '10T02:00')
  vi.setSystemTime(march('11T08:00'))
  schedule.wake()
  vi.advanceTimersByTime(10_000)
  schedule.wake()
  vi.advanceTimersByTime(HOUR)
  expect(checks).toEqual([[march('11T08:00:10') + AFTER_WAKE_MS, 'a night went by unchecked']])
})

test('leaves no timer once it is stopped, however often it was started or woken', () => {
  const { schedule } = started('11T09:00')
  schedule.start()
  schedule.wake()
  schedule.stop()
  // A waking after the stop must not set a new timer.
  schedule.wake()
  expect(vi.getTimerCount()).toBe(0)
})
