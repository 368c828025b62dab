/*
 * Pins down the figures that printing depends on: where sheets are cut, what a page count means
 * for spine, gutter or coil, and how sharply a picture prints. Table rows change a default page
 * setup, and the expected values are worked out for its 6 × 9 in page.
 */
import { expect, test } from 'vitest'
import { DEFAULT_PAGE_SETUP, type PageSetup } from '../book/paper/pageSetup'
import { bleedCutVars } from './figures'
import { BUILT_IN_POD } from './podSpec'
import { proofStats } from './proof'
import { printSharpness, sizeForWidth } from './sharpness'

const setup = (changes: Partial<PageSetup> = {}) => ({ ...DEFAULT_PAGE_SETUP, ...changes })

// The lengths run top, bottom, left and right of an even page, then left and right of an odd one.
// A setup with bleed leaves the bound edge uncut, so Hebrew swaps each pair; a pod spec cuts that
// edge too.
test.each([
  [{}, 'en', undefined, undefined],
  [{ bleed: true }, 'en', undefined, '0.125in 0.125in 0.125in 0in 0in 0.125in'],
  [{ bleed: true }, 'he', undefined, '0.125in 0.125in 0in 0.125in 0.125in 0in'],
  [{}, 'en', { ...BUILT_IN_POD, bleed: 0.2 }, '0.2in 0.2in 0.2in 0.2in 0.2in 0.2in'],
] as const)('the cuts of %j in “%s”, printed copies: %j', (changes, language, pod, cuts) => {
  const vars = bleedCutVars(setup(changes), language, pod)
  expect(vars ? Object.values(vars).join(' ') : undefined).toBe(cuts)
})

// For 99 pages on both sides, 50 sheets are 0.2 in thick and need 0.2 × 1.15 + 0.08 = 0.31 in, so
// the 5/16 coil fits. A thousand sheets need 4.68 in, more than the largest coil, and none is
// named.
test.each<[number, Partial<PageSetup>, string]>([
  [214, {}, '6 × 9 in paperback · spine ≈ 0.482 in on white paper, 0.535 in on cream · gutter needed ≥ 0.5 in'],
  [90, { binding: 'hardcover' }, '6 × 9 in hardcover · gutter needed ≥ 0.375 in'],
  [
    99,
    { binding: 'spiral' },
    '6 × 9 in · spiral-bound, printed on both sides · 50 sheets, about 0.20 in thick (a 5/16 in coil)',
  ],
  [
    100,
    { binding: 'spiral', sides: 'one' },
    '6 × 9 in · spiral-bound, printed on one side · 100 sheets, about 0.40 in thick (a 9/16 in coil)',
  ],
  [
    1000,
    { binding: 'spiral', sides: 'one' },
    '6 × 9 in · spiral-bound, printed on one side · 1000 sheets, about 4.00 in thick',
  ],
])('the figures of %i pages of %j', (pages, changes, figures) => {
  expect(proofStats(pages, setup(changes))).toBe(`${pages} pages · ${figures}`)
})

test.each([
  [{}, { inches: 4.5, dpi: 200 }],
  [{ share: 0.4 }, { inches: 1.8, dpi: 500 }],
  [{ ownPage: true }, { inches: 3.5, dpi: 257 }],
  [{ page: true }, { inches: 6, dpi: 150 }],
])('a picture of 900 × 1800 pixels placed as %j prints as %j', (how, printed) => {
  expect(printSharpness({ width: 900, height: 1800 }, setup(), how)).toEqual(printed)
})

test('a width takes the nearest ordinary size, and the smaller of two', () => {
  expect([0.5, 2.25, 2.3, 9].map((inches) => sizeForWidth(inches, setup()))).toEqual([
    'small',
    'small',
    'medium',
    'full',
  ])
})
