import { expect, test } from 'vitest'
import { DEFAULT_PAGE_SETUP as setup } from '../book/paper/pageSetup'
import { DEFAULT_BOOK_STYLE as style } from './bookStyle'
import { chapterDropFor, chapterDropPreset, chapterTitleHeight, chapterTitleTop } from './chapterDrop'

test.each([
  [0.5, 'top'],
  [1.88, 'third'],
  [3.42, 'half'],
  [3.43, 'custom'],
  [1.4, 'custom'],
])('a drop of %d inches on a 6 × 9 page is “%s”', (chapterDrop, preset) => {
  expect(chapterDropPreset({ ...style, chapterDrop }, setup)).toBe(preset)
})

test('a depth is turned into a drop and back, within the bounds of the drop', () => {
  expect(chapterTitleTop(style, setup)).toBeCloseTo(2.52)
  expect([2.52, 0.8, 9].map((depth) => chapterDropFor(depth, style, setup))).toEqual([1.4, 0, 4])
})

test('the title’s own size and the book’s type size set its height', () => {
  expect(chapterTitleHeight({ ...style, styles: { chapterTitle: { size: 2 } } }, { ...setup, fontSize: '12pt' })).toBe(
    0.5,
  )
})
