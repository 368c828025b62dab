/*
 * Tests the printed book's stylesheet as text, without a browser. Each test builds it from the
 * default setup and style with a few changes, then picks out declarations by fragment or pattern.
 * Some of the expected figures follow from the arithmetic of trim, margins and cuts, so a change
 * to those sums shows up here.
 */
import { expect, test } from 'vitest'
import { setupForTrim } from '../book/paper/bindings'
import { DEFAULT_PAGE_SETUP, type PageSetup } from '../book/paper/pageSetup'
import { PAGE_SIZES, type PageSizeId } from '../book/paper/pageSizes'
import { type BookStyle, DEFAULT_BOOK_STYLE } from '../bookStyle/bookStyle'
import { BUILT_IN_POD, type PodSpec } from './podSpec'
import { printBookCss } from './sheets'

function sheet(setup: Partial<PageSetup>, style: Partial<BookStyle> = {}, pod?: PodSpec) {
  return printBookCss({ ...DEFAULT_PAGE_SETUP, ...setup }, { language: 'en' }, { ...DEFAULT_BOOK_STYLE, ...style }, pod)
}

// With bleed, 6 × 9 in grows by 0.125 in once in width and twice in height, to 6.125 × 9.25 in;
// the printer's spec widens both sides, to 6.25 in.
test.each([
  [
    sheet({ bleed: true }),
    [
      'size: 6.125in 9.25in; margin-top: 0.75in',
      'padding-top: 2.25in',
      'min-height: 7.4in',
      'max-height: 5in',
      'max-height: 7in',
    ],
  ],
  [sheet({}, {}, BUILT_IN_POD), ['size: 6.25in 9.25in', 'padding-inline: 0.875in']],
  // Half of the empty rest of a full page is above the text, away from the running head.
  [
    sheet({ size: 'novel5x8', ...setupForTrim('novel5x8') }, {}, BUILT_IN_POD),
    ['margin-top: 0.75in; margin-bottom: 0.65in', 'padding: 0.495in 0.6719in 0'],
  ],
  [sheet({ size: 'k825x6' }), ['img { max-height: 3.65in']],
])('the measures follow from the trim, the margins and the printer’s cuts (%#)', (css, parts) => {
  for (const part of parts) expect(css).toContain(part)
})

test('a book printed on one side is bound on the left of every page, and only its page breaks ask for a side', () => {
  // The text is 4.5 in wide and the overhang takes the whole 0.5 in right margin, which leaves 1 −
  // 0.5 and 0.5 − 0.5, each plus 0.0005 for rounding.
  const css = sheet({ binding: 'spiral', sides: 'one', margins: { top: 1, bottom: 1, left: 1, right: 0.5 } })
  expect(css.match(/@page :\w+ { margin-left: 0.5005in; margin-right: 0.0005in; }/g)).toHaveLength(2)
  expect(css.match(/break-\w+: (recto|verso)/g)).toEqual(['break-after: recto', 'break-after: verso'])
})

test.each(Object.keys(PAGE_SIZES) as PageSizeId[])('a line of a %s page is as long as on screen', (size) => {
  const css = sheet({ size, margins: { top: 1, bottom: 1, left: 0.82, right: 0.61 } })
  // A pattern that finds nothing gives NaN, which fails the comparison below.
  const inches = (pattern: RegExp) => Number(pattern.exec(css)?.[1])
  const margins = inches(/:right { margin-left: ([\d.]+)in/) + inches(/:right {.* margin-right: ([\d.]+)in/)
  // Chromium widens what the margins leave to whole pixels.
  const area = Math.ceil((inches(/size: ([\d.]+)in/) - margins) * 96)
  // For 6 × 9 in the area is 555 pixels and the two paddings take about 116.28, which leaves
  // 438.72, or 96 × 4.57 in.
  const text = area - 2 * 96 * inches(/section.* { padding-inline: ([\d.]+)in/)
  expect(text).toBeCloseTo(96 * (PAGE_SIZES[size].width - 0.82 - 0.61), 1)
})

test('heads and folios can be switched off', () => {
  // A part that is switched off has its content set to none, so only the other counter is left to
  // match.
  const counters = (style: Partial<BookStyle>) => sheet({}, style).match(/counter\(.*?\)/g)
  expect(counters({ runningHeads: false })).toEqual(['counter(page, book-folios)'])
  expect(counters({ pageNumbers: false })).toEqual(['counter(page, book-heads)'])
})
