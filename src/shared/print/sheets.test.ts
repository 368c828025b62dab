import { expect, test } from 'vitest'
import { setupForTrim } from '../book/paper/bindings'
import { DEFAULT_PAGE_SETUP, type PageSetup } from '../book/paper/pageSetup'
import { type BookStyle, DEFAULT_BOOK_STYLE } from '../bookStyle/bookStyle'
import { BUILT_IN_POD, type PodSpec } from './podSpec'
import { printBookCss } from './sheets'

function sheet(setup: Partial<PageSetup>, style: Partial<BookStyle> = {}, pod?: PodSpec) {
  return printBookCss({ ...DEFAULT_PAGE_SETUP, ...setup }, { language: 'en' }, { ...DEFAULT_BOOK_STYLE, ...style }, pod)
}

test.each([
  [
    sheet({ bleed: true }),
    [
      'size: 6.125in 9.25in; margin-top: 0.875in',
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
    ['margin-top: 0.875in; margin-bottom: 0.775in', 'padding: 0.495in 0.675in 0'],
  ],
  [sheet({ size: 'k825x6' }), ['img { max-height: 3.65in']],
])('the measures follow from the trim, the margins and the printer’s cuts (%#)', (css, parts) => {
  for (const part of parts) expect(css).toContain(part)
})

test('a book printed on one side is bound on the left of every page, and only its page breaks ask for a side', () => {
  const css = sheet({ binding: 'spiral', sides: 'one', margins: { top: 1, bottom: 1, left: 1, right: 0.5 } })
  expect(css.match(/@page :\w+ { margin-left: 0.5in; margin-right: 0in; }/g)).toHaveLength(2)
  expect(css.match(/break-\w+: (recto|verso)/g)).toEqual(['break-after: recto', 'break-after: verso'])
})

test('heads and folios can be switched off', () => {
  const counters = (style: Partial<BookStyle>) => sheet({}, style).match(/counter\(.*?\)/g)
  expect(counters({ runningHeads: false })).toEqual(['counter(page, book-folios)'])
  expect(counters({ pageNumbers: false })).toEqual(['counter(page, book-heads)'])
})
