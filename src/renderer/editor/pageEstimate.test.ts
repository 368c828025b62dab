import { expect, test } from 'vitest'
import { pageBreakPositions } from './pageEstimate'

test.each<[string, number, [number, number][], number[]]>([
  ['a short text', 50, [], []],
  ['exactly two pages', 200, [], [100]],
  ['a forced break where a page ends anyway', 300, [[100, 110]], [110, 210]],
  [
    'two forced breaks in a row, found out of order',
    90,
    [
      [40, 50],
      [20, 30],
    ],
    [30, 50],
  ],
])('%s', (_, height, forced, breaks) => {
  expect(
    pageBreakPositions(
      height,
      100,
      forced.map(([top, bottom]) => ({ top, bottom })),
    ),
  ).toEqual(breaks)
})
