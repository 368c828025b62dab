/*
 * Pins the order in cleanShelfMark: a valid mark wins, else a numeric `at` in the older value
 * means completed, else nothing.
 */
import { expect, test } from 'vitest'
import { cleanShelfMark } from './shelves'

test.each([
  [{ is: 'proof', at: 1, other: 0 }, { at: 2 }, { is: 'proof', at: 1 }],
  [undefined, { at: 2 }, { is: 'completed', at: 2 }],
  [{ is: 'draft', at: 1 }, true, undefined],
  [{ is: 'proof', at: '1' }, undefined, undefined],
])('the mark %j beside the older %j', (shelf, done, mark) => {
  expect(cleanShelfMark(shelf, done)).toEqual(mark)
})
