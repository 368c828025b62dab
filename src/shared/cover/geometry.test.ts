/*
 * Checks where things land on the sheet, in inches or as shares of a panel. The first tests pin
 * the boxes from geometryOf and layerBox; the next ones move or narrow layers until the printer's
 * barcode is clear, and the last turn a design for Hebrew and put its size into words. Nearly all
 * use a 6 × 9 in. trim with 0.125 in. bleed, and many run for both bound sides, since that side
 * decides where back and front lie.
 */
import { expect, test } from 'vitest'
import { COVER_META, coverOf } from '../../../test/support/covers'
import { fontValue } from '../fonts/fontList'
import { clearOfBarcode, coversBarcode, turnedFromBarcode } from './barcode'
import { boundByLanguage } from './boundSide'
import { coverForLanguage } from './coverLanguage'
import type { CoverLayer } from './design'
import { type Box, type CoverSpec, type CoverView, geometryOf, layerBox } from './geometry'
import { borderLayer, fadeLayer, imageLayer, textLayer } from './layers'
import { coverSizeSaid, printedCoverNote, spreadFigures, spreadFor } from './printedCover'

const SIZE = 'trade6x9'
/**
 * Rounds to four decimals, as the spine's width is a long fraction, and lets a missing box through
 * as undefined.
 */
const figures = (box?: Box) => box && [box.x, box.y, box.w, box.h].map((figure) => Number(figure.toFixed(4)))
const filling = (panel: CoverLayer['panel']) => imageLayer('a.png', 1, panel, { fill: true })

// The sheet is 2 × (0.125 + 6) + 0.4504 = 12.7004 wide. Bound on the left, the front starts at
// 6.5754 and gains bleed on its right, top and foot, but none at the spine. The front view starts
// at the trimmed page instead, so whatever runs past it gets negative places.
test.each<[string, CoverLayer, 'left' | 'right', CoverView, number[] | undefined]>([
  ['a front photo bleeds outwards only', filling('front'), 'left', 'wrap', [6.5754, 0, 6.125, 9.25]],
  ['… on the other side when bound on the right', filling('front'), 'right', 'wrap', [0, 0, 6.125, 9.25]],
  ['… and past the page in the front view', filling('front'), 'left', 'front', [0, -0.125, 6.125, 9.25]],
  ['a spine photo', filling('spine'), 'left', 'wrap', [6.125, 0, 0.4504, 9.25]],
  ['the whole photo under the front view', filling('whole'), 'left', 'front', [-6.5754, -0.125, 12.7004, 9.25]],
  ['… bound on the right', filling('whole'), 'right', 'front', [-0.125, -0.125, 12.7004, 9.25]],
  ['the back in the front view', filling('back'), 'left', 'front', undefined],
  ['a fade at the spine', fadeLayer({ w: 0.5 }), 'left', 'wrap', [6.5754, 0, 3, 9.25]],
  ['a fade at the outer edge', fadeLayer({ w: 0.5, edge: 'right' }), 'left', 'wrap', [9.7004, 0, 3, 9.25]],
  ['a fade at the foot', fadeLayer({ w: 0.2, inset: 0.3, edge: 'bottom' }), 'left', 'wrap', [6.5754, 4.75, 6.125, 4.5]],
  ['a border', borderLayer('back', '#000000', { inset: 2 }), 'left', 'wrap', [2.125, 2.125, 2, 5]],
  ['spine words', textLayer('title', 'spine', { y: 0.1, w: 0.5 }), 'left', 'wrap', [6.5754, 1.025, 4.5, 0.4504]],
  ['an uncropped picture', imageLayer('a.png', 0.5, 'back'), 'left', 'wrap', [1.925, 4.625, 2.4, 1.2]],
])('the box of %s', (_, layer, bound, view, box) => {
  // The unknown size falls back to trade6x9, so every row relies on that default as well.
  expect(figures(layerBox(layer, geometryOf('no such size', coverOf([], { bound }), view)))).toEqual(box)
})

test('the barcode lies on the back beside the spine, where the printer adds one', () => {
  const barcode = (spec: Partial<CoverSpec>) => figures(geometryOf(SIZE, coverOf([], spec), 'wrap').barcode)
  // The back ends at 6.125, so the label starts at 6.125 - 0.25 - 2 = 3.875. Bound on the right,
  // it sits 0.25 in. after the back's left edge, at 6.5754.
  expect(barcode({ bound: 'left' })).toEqual([3.875, 7.675, 2, 1.2])
  expect(barcode({ bound: 'right' })).toEqual([6.8254, 7.675, 2, 1.2])
  expect(barcode({ target: 'other-paperback' })).toBeUndefined()
})

// Each pair is the x and w expected of a layer, in order. Bound on the left, the label starts at
// 0.625 of the back and boxes must end at 0.605: the wide one is narrowed to 0.505, while the one
// at 0.65 keeps its width and moves to 0.305. Bound on the right, the limit is 0.395 from the
// other side. The first box ends above the label and stays.
test.each([
  ['left', [0.1, 0.8], [0.1, 0.505], [0.305, 0.3], [0.05, 0.3], [0.405, 0.2]],
  ['right', [0.1, 0.8], [0.395, 0.505], [0.65, 0.3], [0.395, 0.3], [0.5, 0.2]],
] as const)('nothing stays in the corner of a back that is bound on the %s', (bound, ...boxes) => {
  const box = (x: number, y: number, w: number) => textLayer('publisher', 'back', { x, y, w, align: 'justify' })
  const logo = imageLayer('logo.png', 1, 'back', { x: 0.5, y: 0.8, w: 0.2 })
  const design = coverOf([box(0.1, 0.8, 0.8), box(0.1, 0.9, 0.8), box(0.65, 0.9, 0.3), box(0.05, 0.9, 0.3), logo], {
    bound,
  })
  expect(coversBarcode(design, SIZE, COVER_META)).toBe(true)
  const layers = clearOfBarcode(design, SIZE)
  expect(coversBarcode({ ...design, layers }, SIZE, COVER_META)).toBe(false)
  expect(layers.map(({ x, w }) => [x, w])).toEqual(boxes)
})

test('bound on the right, words in the corner move across, or else are narrowed', () => {
  const box = (text: string, w: number) => textLayer('custom', 'back', { text, x: 0.1, y: 0.9, w, align: 'left' })
  // The narrow box swaps sides, to 1 - 0.1 - 0.4 = 0.5, and its alignment turns with it. A box 0.8
  // wide would land on 0.1 again, so it is narrowed instead. The empty one covers nothing and
  // stays.
  const design = coverOf([box('Press', 0.4), box('word '.repeat(20), 0.8), box('', 0.8)], { bound: 'right' })
  expect(turnedFromBarcode(design, SIZE, COVER_META).layers).toMatchObject([
    { x: 0.5, w: 0.4, align: 'right' },
    { x: 0.395, w: 0.505, align: 'left' },
    { x: 0.1, w: 0.8 },
  ])
})

test('a Hebrew copy is mirrored, bound on the right and set in fonts that have its letters', () => {
  const design = coverOf([
    fadeLayer(),
    textLayer('title', 'front', { w: 0.5, align: 'left', caps: true }),
    textLayer('author', 'spine', { font: 'Futura, sans-serif' }),
    textLayer('bio', 'back', { font: fontValue('Rubik') }),
  ])
  // The title goes to 1 - 0.1 - 0.5 = 0.4, while the spine's words keep their x and change only
  // their font.
  expect(coverForLanguage(design, 'en', 'he-IL')).toMatchObject({
    bound: 'right',
    layers: [
      { edge: 'right', direction: 'left' },
      { x: 0.4, align: 'right', caps: false, font: fontValue('Frank Ruhl Libre') },
      { x: 0.1, font: fontValue('Rubik') },
      { font: fontValue('Rubik') },
    ],
  })
  // A side that was chosen outright wins over the language.
  expect(boundByLanguage({ ...design, bound: 'left' }, 'he').bound).toBe('left')
})

test('the size and the printer are told in words', () => {
  // Two trims and two bleeds make 12.25 in.; with the 0.45 in. spine the spread is 12.7.
  expect(coverSizeSaid(spreadFigures(SIZE, spreadFor({ pages: 1.5, paper: 'white' })))).toBe(
    'Spread: 12.7 × 9.25 in. with bleed · Trim: 6 × 9 in. · Spine: 0.45 in.',
  )
  // Bound on the right, the back is the right half of the sheet, so its corner beside the spine is
  // the lower left one.
  expect(printedCoverNote(coverOf([], { target: 'kdp-hardcover', bound: 'right' }))).toBe(
    'The hardback cover, as it is printed. Amazon wraps five eighths of an inch around the boards on every side, and adds its barcode to the back, lower left. Bound on the right: the front is on the left of the sheet.',
  )
})
