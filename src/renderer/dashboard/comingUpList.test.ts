/*
 * Pins which dates the list gives for a fixed today, both for meetings written as free text and
 * for the turn of the year.
 */
import { expect, test } from 'vitest'
import { comingUpList } from './comingUpList'

test.each([
  ['Thursday, September 18 at 7pm', '2026-09-18'],
  ['the 18th Sept., by video', '2026-09-18'],
  ['Sep 18th', ''],
  ['Oct 2', ''],
  ['Sep 31', ''],
  ['Sep 0', ''],
  ['Sep 9', undefined],
])('on September 10 the meeting %j is listed under %j', (meeting, date) => {
  // 'Sep 31' runs over into October and 'Sep 0' back into August, so both keep an empty date,
  // which sorts first; September 9 is past and drops out.
  const items = comingUpList('2026-09-10', { club: { month: '2026-09', meeting } })
  expect(items.map((item) => item.date)).toEqual([date, '2026-10-01'].filter((day) => day !== undefined))
})

test('a challenge is listed up to its last day, and December is followed by January', () => {
  const challenge = { title: 'Tides', start: '2026-12-01', days: 30, words: 100, baseline: 0 }
  const dates = (today: string) => comingUpList(today, { challenge }).map(({ date }) => date)
  expect(dates('2026-12-30')).toEqual(['2026-12-30', '2027-01-01'])
  expect(dates('2026-12-31')).toEqual(['2027-01-01'])
})
