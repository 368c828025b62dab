/*
 * Checks the card's position for a card of 320 by 200 in a window of 1000 by 700; in the first
 * case it is centred at (300 + 400 - 200) / 2 = 250 and starts at 200 + 14 = 214.
 */
import { expect, test } from 'vitest'
import { type Place, placeTourBubble } from './placing'

test.each<[string, number[], Place, number[]]>([
  ['beside its target', [300, 200, 400, 0], 'right', [250, 214]],
  ['on the other side at the window’s edge', [300, 1000, 400, 900], 'right', [250, 566]],
  ['inside the window in a corner', [0, 40, 30, 0], 'below', [44, 12]],
  ['at the foot of its target when there is no room beside it', [20, 900, 690, 200], 'left', [488, 580]],
])('the card stands %s', (_, [top = 0, right = 0, bottom = 0, left = 0], place, expected) => {
  const at = placeTourBubble(
    { top, right, bottom, left },
    place,
    { width: 320, height: 200 },
    { width: 1000, height: 700 },
  )
  expect([at.top, at.left]).toEqual(expected)
})
