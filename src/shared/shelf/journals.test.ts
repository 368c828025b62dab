/*
 * The expected dates come from `dayText` too, so their wording is not fixed here.
 */
import { expect, test } from 'vitest'
import { dayText } from '../days'
import { entryTitles } from './journals'

test('entries are called by their days, by their times where a day has several, and as the author named them', () => {
  const [first, second] = ['2027-01-01', '2027-01-02'].map((day) =>
    dayText(day, { day: 'numeric', month: 'long', year: 'numeric' }),
  )
  // The third is alone on its day, so its time is dropped; the last has a date's form but is no
  // day.
  const names = ['2027-01-01 091500', '2027-01-01 203142', '2027-01-02_070000', '2027-01-02 Storm', '2027-13-40']
  expect(entryTitles(names)).toEqual([`${first}, 09:15`, `${first}, 20:31`, second, '2027-01-02 Storm', '2027-13-40'])
})
