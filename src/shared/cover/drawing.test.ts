/*
 * Checks how a design turns into drawn blocks, and the figures behind them. The first test runs
 * the whole path from layers to sheet to markup; the others call single steps directly, such as
 * gradient stops, picture frames, blur scale, text sizes and sample words. Most expected values
 * are worked out by hand from small round inputs, so a changed constant in those steps shows up
 * here.
 */
import { expect, test } from 'vitest'
import { COVER_META, coverOf } from '../../../test/support/covers'
import { backShade, fadeStops } from './colors'
import { FRONT_PHOTO, type ImageLayer, type TextSource } from './design'
import { imageFrame, steadyFocus } from './imageFrame'
import { imageStyle } from './layerStyle'
import { fadeLayer, imageLayer, textLayer } from './layers'
import { coverHtml, designSheet } from './sheet'
import { nextSize, shrinkToFit, sizeToFill } from './textSizes'
import { coverWords, followDetails, placeholderText } from './words'

test('a sheet holds what is printed, and words take a colour that can be read on their panel', () => {
  const layers = [
    imageLayer(FRONT_PHOTO, 1, 'back'),
    textLayer('title', 'front'),
    textLayer('tagline', 'front'),
    textLayer('custom', 'front', { text: 'genre' }),
    textLayer('subtitle', 'front', { hidden: true }),
    textLayer('author', 'back', { text: '<b>Me</b>' }),
  ]
  const sheet = (view: 'front' | 'wrap') => designSheet(coverOf(layers, { backColor: '#f4efe6' }), COVER_META, '', view)
  const title = { text: 'Low Tide', style: { color: '#ffffff' } }
  // An array given to toMatchObject must match in length too, so this also proves that the empty
  // tagline, the sample word and the hidden subtitle are dropped.
  expect(sheet('front').blocks).toMatchObject([title])
  // The backdrop comes first and ends where the front begins: 0.125 bleed + 6 trim + 0.4504 spine
  // = 6.5754.
  expect(sheet('wrap').blocks).toMatchObject([
    { style: { background: '#f4efe6', left: '0in', width: '6.5754in' } },
    title,
    { style: { color: '#111111' } },
  ])
  expect(coverHtml(sheet('wrap'))).toContain('>&lt;b&gt;Me&lt;/b&gt;<')
})

test('a fade eases out from its edge, or in towards it', () => {
  // Skips the solid stop at 0%. At t = 0.125 the easing gives 0.957, and 0.957 × 255 rounds to
  // 244, or f4.
  expect(fadeStops(fadeLayer(), '#1f2a44').slice(1, 4)).toEqual(['#1f2a44 0%', '#1f2a44f4 12.5%', '#1f2a44d7 25%'])
  // The inset's share of the whole reach stays solid: 0.1 / (0.1 + 0.3) = 25%. Towards the edge
  // the stops run the other way, so solid is reached at 75%.
  expect(fadeStops(fadeLayer({ w: 0.3, inset: 0.1 }), '#000000')[1]).toBe('#000000 25%')
  const towards = fadeStops(fadeLayer({ w: 0.3, inset: 0.1, direction: 'left' }), '#000000')
  expect([towards[0], ...towards.slice(-2)]).toEqual(['#00000000 0%', '#000000 75%', '#00000000 100%'])
  // Luminance is about 0.16, under 0.22, so each channel goes 22% of the way to 255: 31 becomes
  // 80, or 50 in hex.
  expect(backShade('#1f2a44')).toBe('#50596d')
})

// The box is 4 wide and the picture square. With zoom 3 it crops 8, so focus 1.25 gives -8 for the
// part up to 1 and -0.25 × 4 beyond it: -9.
test.each<[Partial<ImageLayer>, number]>([
  [{ zoom: 2, focusX: 1 }, -4],
  [{ zoom: 0.5 }, 1],
  [{ zoom: 0.5, focusX: 0 }, 0],
  [{ focusX: -1 }, 4],
  [{ zoom: 3, focusX: 1.25 }, -9],
])('a cropped picture with %o starts at %d, and stays there when it becomes steady', (placing, left) => {
  const box = { w: 4, h: 4 }
  const layer = imageLayer('a.png', 1, 'front', { fill: true, ...placing })
  expect(imageFrame(layer, box)?.left).toBe(left)
  expect(imageFrame({ ...layer, steady: true, ...steadyFocus(layer, box) }, box)?.left).toBeCloseTo(left)
})

test('a softened picture covers its box to the edge, unless it is smaller', () => {
  const scaleOf = (placing: Partial<ImageLayer>) =>
    imageStyle(imageLayer('a.png', 1, 'front', { fill: true, ...placing }), { w: 4, h: 4 }).scale
  // A blur of 0.1 on a picture flush with its box needs 1 + 2 × 0.2 / 4 = 1.1. Zoom 2 already
  // reaches 2 in. past the box, and zoom 0.5 leaves its edges in view anyway.
  expect([{ blur: 0.1 }, { blur: 0.1, zoom: 2 }, { blur: 0.1, zoom: 0.5 }, {}].map(scaleOf)).toEqual([
    '1.1000',
    undefined,
    undefined,
    undefined,
  ])
})

test('sizes step, shrink and grow within their range', () => {
  const both = (size: number) => [nextSize(size, -1), nextSize(size, 1)]
  expect([24, 25, 9.5, 4, 200].flatMap(both)).toEqual([23, 26, 23, 27, 9, 10, 4, 5, 198, 200])
  expect([shrinkToFit(14, 3, 2), shrinkToFit(14, 3, 4), shrinkToFit(14, 0, 2), sizeToFill(14, 2, 4)]).toEqual([
    9.3, 14, 14, 27.8,
  ])
})

test('typed words give way to Book Details only where it has words', () => {
  const typed = (source: TextSource, text: string) => textLayer(source, 'front', { text })
  const layers = [typed('title', 'Old'), typed('author', ' Marta Ellison'), typed('bio', 'Born'), typed('year', '1')]
  // The author matches Book Details once trimmed, so it is set to null without being listed as
  // updated.
  expect(followDetails(layers, { ...COVER_META, year: '2020' })).toMatchObject({
    layers: [{ text: null }, { text: null }, { text: 'Born' }, { text: '1' }],
    updated: ['title'],
  })
  expect(coverWords(coverOf(layers)).map(({ text }) => text)).toEqual(['Old', 'Marta Ellison', 'Born'])
})

test('a sample paragraph ends above the next box', () => {
  const box = textLayer('description', 'back', { y: 0.1, size: 10 })
  const above = (y: number) => placeholderText(box, [box, textLayer('bio', 'back', { y })], { w: 6, h: 9 })
  expect(above(0.9)).toContain('laborum.\n\nLorem')
  expect(above(0.16)).toMatch(/^Lorem.*dolore magna aliqua\.$/)
  // From 0.1 to 0.12 of 9 in. is 0.18 in., about 13 points: too little for a sentence at size 10,
  // so the label stands in.
  expect(above(0.12)).toBe('Back cover description')
})
