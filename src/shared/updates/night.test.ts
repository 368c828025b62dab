import { expect, test } from 'vitest'
import { checkNow, lastNightStart, nightCheckAt } from './night'

/** Without a zone, a date is read in the computer's own. */
const march = (dayAndTime: string) => Date.parse(`2026-03-${dayAndTime}`)

test('a night begins at one, also over the end of a month', () => {
  expect(lastNightStart(march('01T00:59'))).toBe(Date.parse('2026-02-28T01:00'))
  expect(lastNightStart(march('01T01:00'))).toBe(march('01T01:00'))
})

test.each([
  [-1, '01:00'],
  [0.5, '02:55'],
  [7, '04:50'],
])('the random number %d plans the check for %s', (random, time) => {
  expect(nightCheckAt(march('11T01:00'), random)).toBe(march(`11T${time}`))
})

test.each([
  ['10T02:00', '11T00:30', false],
  ['10T02:00', '11T02:59', false],
  ['10T02:00', '11T03:00', true],
  ['11T01:00', '11T03:00', false],
  ['11T00:59', '11T05:00', true],
  ['12T09:00', '11T09:00', true],
  ['not a time', '11T09:00', true],
])('last checked on %s and planned for three, a check on %s is due: %s', (last, now, due) => {
  expect(checkNow(march(last), march(now), march('11T03:00'))).toBe(due)
})
