/*
 * Checks the cover figures that each printer's row yields, after an author's or a copies printer's
 * own numbers have been merged in through `specFor`.
 */
import { expect, test } from 'vitest'
import { BUILT_IN_POD } from './podSpec'
import { BARCODE, cleanTarget, copiesPrinter, specFor, spineWidth } from './targets'

// The last row passes no custom figures, so the defaults replace the table's 0.06 allowance: 444 /
// 444 + 0 = 1. A negative page count is taken as 0, which leaves Lulu's 0.06.
test.each([
  ['kdp-paperback', 200, 'white', 0.4504],
  ['kdp-paperback', 200, 'cream', 0.5],
  ['kdp-hardcover', 200, 'cream', 0.56],
  ['lulu-paperback', 444, 'white', 1.06],
  ['lulu-paperback', -5, 'white', 0.06],
  ['other-hardcover', 444, 'cream', 1],
] as const)('the spine of %s with %i %s pages is %f in', (target, pages, paper, inches) => {
  expect(spineWidth(pages, paper, target)).toBeCloseTo(inches, 6)
})

test('the figures of the author’s own printer are moved into their bounds', () => {
  // A ppi of 50 rises to 100 and an extra of 2 drops to 0.5, so 100 pages give 100 / 100 + 0.5 =
  // 1.5. Text is no number, so the bleed falls back to 0.125, not the hardcover row's 0.625.
  const spec = specFor('other-hardcover', { ppi: 50, spineExtra: 2, bleed: '1', barcode: 'yes' })
  expect(spec).toMatchObject({ label: 'Hardback (Other printer)', bleed: 0.125, barcode: null })
  expect(spec.spine(100, 'white')).toBe(1.5)
  expect(specFor('other-paperback', { label: ' Reed ', barcode: true })).toMatchObject({
    label: 'Paperback (Reed)',
    barcode: BARCODE,
  })
})

test('the cover of printed copies follows their printer’s record', () => {
  expect(specFor('copies-paperback', copiesPrinter(BUILT_IN_POD)).note).toContain(
    'an eighth of an inch of bleed, a spine of the page count over 444 plus 0.06 in, and',
  )
  // With no extra, the note must leave out its "plus" clause.
  const reed = { ...BUILT_IN_POD, name: 'Reed', bleed: 0.2, spinePpi: 400, spineExtra: 0 }
  const spec = specFor('copies-paperback', copiesPrinter(reed))
  expect(spec).toMatchObject({ label: 'Paperback (Reed)', printerName: 'Reed', bleed: 0.2 })
  expect(spec.note).toContain('0.200 in of bleed, a spine of the page count over 400, and')
  expect(spec.spine(200, 'cream')).toBe(0.5)
})

test('an unknown target is a KDP paperback', () => {
  // "constructor" is a property that plain objects inherit, so a bare key lookup would find
  // something for it.
  expect([cleanTarget('other-hardcover'), cleanTarget('constructor')]).toEqual(['other-hardcover', 'kdp-paperback'])
})
