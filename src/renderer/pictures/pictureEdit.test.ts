/*
 * Checks the numbers behind picture editing: how stored settings are cleaned, how they become a
 * filter and a size, and how the crop box moves, resizes and turns. Fixed examples pin down the
 * limits and the rounding, and random drags test that a crop with a fixed shape holds over a whole
 * series of changes.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { CROP_HANDLES, cropForRatio, moveCrop, sizeCrop } from './crop'
import {
  adjustedSize,
  adjustmentFilter,
  cleanPictureEdit,
  NO_PICTURE_EDIT,
  pictureEditChanges,
  type Trim,
  turnAdjustments,
} from './pictureEdit'

const trimOf = (top: number, right: number, bottom: number, left: number): Trim => ({ top, right, bottom, left })

test('a stored edit is held within bounds, and what is not a number counts as untouched', () => {
  // The text '90' and the flip of 1 have the wrong type and fall back to untouched. Numbers out of
  // range are clamped instead: 120 to 95, -3 to 0 and 500 to 300. The missing bottom becomes 0.
  const stored = {
    turn: '90',
    flip: 1,
    gray: true,
    trim: { top: 120, left: -3, right: 1.5 },
    tone: { brightness: 500 },
  }
  expect(cleanPictureEdit(stored)).toEqual({
    turn: 0,
    flip: false,
    gray: true,
    trim: trimOf(95, 1.5, 0, 0),
    tone: { brightness: 300, contrast: 100, saturation: 100 },
  })
  expect([null, [], { turn: 45, tone: { contrast: '7' } }].map(cleanPictureEdit).some(pictureEditChanges)).toBe(false)
})

test.each([
  [{ turn: 90 }, 'none'],
  [{ trim: { left: 1 } }, 'none'],
  [{ tone: { brightness: 120, contrast: 80, saturation: 0 } }, 'brightness(120%) contrast(80%) saturate(0%)'],
  [{ gray: true, tone: { saturation: 150 } }, 'grayscale(1)'],
])('%j is a change, drawn through %s', (stored, filter) => {
  // Turn and trim count as changes but need no filter. Gray replaces the saturation, so 150 does
  // not show up in the last row.
  const edit = cleanPictureEdit(stored)
  expect([pictureEditChanges(edit), adjustmentFilter(edit)]).toEqual([true, filter])
})

test('a crop stays on the same part of the picture when that turns', () => {
  const edit = { ...NO_PICTURE_EDIT, trim: trimOf(10, 20, 30, 40) }
  // Turned clockwise, the left cut of 40 becomes the top one. The picture is then 1000 by 3000,
  // and cuts of 40% across and 60% down leave 600 by 1200.
  const turned = turnAdjustments(edit, 90)
  expect(turned.trim).toEqual(trimOf(40, 10, 20, 30))
  expect(adjustedSize({ width: 3000, height: 1000 }, turned)).toEqual({ width: 600, height: 1200 })
  expect(turnAdjustments(turned, -90)).toEqual(edit)
  // Opposite cuts of 95 add up to more than the whole side, and the size still stops at one pixel.
  expect(adjustedSize({ width: 9, height: 9 }, { ...edit, trim: trimOf(95, 95, 95, 95) })).toEqual({
    width: 1,
    height: 1,
  })
})

test.each([
  ['a square', cropForRatio(1, { width: 3000, height: 2000 }), trimOf(0, 16.7, 0, 16.7)],
  ['a wide shape', cropForRatio(2, { width: 1000, height: 1000 }), trimOf(25, 0, 25, 0)],
  ['a move past the edge', moveCrop(trimOf(10, 10, 10, 10), 50, -4), trimOf(6, 0, 14, 20)],
  ['an edge dragged too far', sizeCrop(trimOf(10, 10, 10, 10), 'nw', 200, -50), trimOf(0, 10, 10, 82)],
  ['a shape that needs the whole width', sizeCrop(trimOf(60, 10, 20, 50), 'n', 0, -60, 0.5), trimOf(30, 0, 20, 0)],
  ['a shape that runs out of room above', sizeCrop(trimOf(20, 60, 60, 20), 'ne', 50, 0, 1), trimOf(0, 40, 60, 20)],
])('%s', (_, trim, expected) => {
  // For the shape that needs the whole width, the drag leaves a height of 80, which at 0.5 asks
  // for a width of 160. That is held to 100, so the height becomes 50 and the top 30.
  expect(trim).toEqual(expected)
})

test('whatever is dragged, the crop keeps its shape and stays on the picture', () => {
  // Drags can be longer than the picture's side, so the limits are reached in both directions.
  const travel = fc.integer({ min: -150, max: 150 })
  const drags = fc.array(fc.tuple(fc.constantFrom(...CROP_HANDLES), travel, travel))
  fc.assert(
    fc.property(fc.constantFrom(0.5, 1, 1.5), drags, (tallness, drags) => {
      // `cropForRatio` takes width over height, the inverse of `tallness`. On a square picture
      // percentages and lengths agree, so the box starts in the right shape.
      let trim = cropForRatio(1 / tallness, { width: 100, height: 100 })
      for (const [handle, dx, dy] of drags) trim = sizeCrop(trim, handle, dx, dy, tallness)
      const [width, height] = [100 - trim.left - trim.right, 100 - trim.top - trim.bottom]
      expect(Math.min(...Object.values(trim))).toBeGreaterThanOrEqual(0)
      expect(width).toBeGreaterThan(0)
      // Sides are rounded to tenths, so the shape is only kept roughly; zero digits allow a
      // difference of less than 0.5.
      expect(height).toBeCloseTo(width * tallness, 0)
    }),
  )
})
