/*
 * Feeds stored values of doubtful shape to `cleanDesign` and checks what survives. Single fields
 * come first, then layers one at a time, then the rules that concern several layers together: ids,
 * the picture of the whole sheet and the old fade switch. Nearly all layer cases go through
 * `layersOf`, which wraps them in an otherwise empty design, so the layer code is tested by way of
 * the design.
 */
import { expect, test } from 'vitest'
import { cleanDesign } from './cleanDesign'
import { SERIF } from './design'

/**
 * The least that an image needs to be kept. The cases below spread more fields over it.
 */
const photo = { id: 'p', kind: 'image', panel: 'front', file: 'Cover/sea.jpg' }
const words = { id: 't', kind: 'text', panel: 'front' }
const layersOf = (...layers: unknown[]) => cleanDesign({ layers })!.layers

test.each([null, 'cover', [], {}, { layers: {} }])('%j is no design', (value) => {
  expect(cleanDesign(value)).toBeNull()
})

test('an empty design takes the defaults, and carries nothing unknown over', () => {
  // The strict comparison also fails on keys that are present but undefined, so this shows that
  // unset fields are left out altogether.
  expect(cleanDesign({ layers: [], version: 7, other: 1 })).toStrictEqual({
    version: 1,
    background: '#1f2a44',
    paper: 'white',
    pages: 200,
    layers: [],
  })
})

// Field, stored value, value kept. 23.6 pages are raised to 24 and 829 lowered to 828, but the
// string '300' is no number and takes the default of 200. A template name may have 310 characters,
// so 311 lose it.
test.each([
  ['background', '#AABBCC', '#aabbcc'],
  ['backColor', 'red', undefined],
  ['pages', 23.6, 24],
  ['pages', 829, 828],
  ['pages', '300', 200],
  ['target', 'kdp-hardcover', 'kdp-hardcover'],
  ['target', 'scroll', undefined],
  ['template', ' look:my series ', ' look:my series '],
  ['template', 'a\tb', undefined],
  ['template', 'x'.repeat(311), undefined],
  ['scheme', 'a b', undefined],
  ['backHidden', ['gone'], undefined],
  ['backHidden', ['gone', 'p'], ['p']],
  ['custom', 0, undefined],
  ['custom', true, expect.objectContaining({ bleed: expect.any(Number) })],
] as const)('%s %j', (field, given, kept) => {
  // The photo gives the design one layer with the id 'p', the one id that `backHidden` can name
  // here; 'gone' matches no layer and falls away.
  expect(cleanDesign({ layers: [photo], [field]: given })![field]).toEqual(kept)
})

/**
 * The place that a layer gets when it stores none.
 */
const box = { x: 0.1, y: 0.1, w: 0.8 }

// Each pair is a stored layer and its repaired form. The border and the first fade are stored on
// the spine and end up on the front. That fade also pairs the edge 'top' with the direction
// 'right', which don't go together, so its edge becomes 'left'.
test.each([
  [
    { ...words, color: '#AABBCC', font: 'x"}<', size: 900, bold: 1, fitted: 9, x: -3 },
    {
      ...words,
      ...box,
      x: -0.5,
      source: 'custom',
      text: null,
      font: SERIF,
      size: 200,
      color: '#AABBCC',
      align: 'center',
      bold: false,
      italic: false,
      caps: false,
      spacing: 1.2,
    },
  ],
  [
    {
      ...photo,
      panel: 'whole',
      rotate: 0.4,
      brightness: 100.4,
      contrast: 20,
      zoom: 1,
      focusX: 0.5,
      focusY: 9,
      blur: -1,
    },
    { ...photo, ...box, panel: 'whole', fill: true, opacity: 1, ratio: 1, rotate: 0, contrast: 50, focusY: 2 },
  ],
  [
    { id: 'b', kind: 'border', panel: 'spine', x: 0.5, color: '#FFFFFF', double: {}, hidden: true },
    {
      id: 'b',
      kind: 'border',
      panel: 'front',
      x: 0,
      y: 0,
      w: 1,
      hidden: true,
      weight: 1,
      color: '#ffffff',
      inset: 0.4,
      double: { gap: 0.08, weight: 0.75 },
    },
  ],
  [
    { id: 'l', kind: 'line', panel: 'back', weight: 99 },
    { id: 'l', kind: 'line', panel: 'back', ...box, weight: 24, color: '#c9a227' },
  ],
  [
    { id: 'f', kind: 'fade', panel: 'spine', edge: 'top', direction: 'right', inset: 0 },
    { id: 'f', kind: 'fade', panel: 'front', x: 0, y: 0, w: 0.35, edge: 'left', direction: 'right' },
  ],
  [
    { id: 'f', kind: 'fade', panel: 'back', edge: 'top', direction: 'up', w: 3, inset: 0.2 },
    { id: 'f', kind: 'fade', panel: 'back', x: 0, y: 0, w: 1, edge: 'top', direction: 'up', inset: 0.2 },
  ],
])('repairs the layer %j', (given, kept) => {
  expect(layersOf(given)).toStrictEqual([kept])
})

// These are absolute, climb out of the folder, pass through a hidden one, or hold a character that
// the markup or the path can't take.
test.each(['', '/etc/passwd', 'Cover\\a.png', '../a.png', 'Cover/.hidden/a.png', 'a".png', 'a<b.png', 'a\n.png'])(
  'drops a picture of the file %j',
  (file) => expect(layersOf({ ...photo, file })).toEqual([]),
)

test('drops what is no layer, and looks at sixty entries only', () => {
  expect(layersOf(7, { ...words, panel: 'whole' }, { ...words, kind: 'star' })).toEqual([])
  // The sixty nulls use up the limit although none of them becomes a layer, so the good text box
  // after them is not reached.
  expect(layersOf(...Array(60).fill(null), words)).toEqual([])
})

test('a repeated id is replaced', () => {
  const ids = layersOf(words, words, words).map((layer) => layer.id)
  // The first to use an id keeps it, so what refers to 't' still finds that layer.
  expect(ids[0]).toBe('t')
  expect(new Set(ids).size).toBe(3)
})

test('only the first picture of the whole sheet stays, at the bottom', () => {
  const layers = layersOf(words, { ...photo, panel: 'whole' }, { ...photo, id: 'q', panel: 'whole' })
  // The photo moves below the text that was stored before it, and 'q' is dropped, not moved to
  // another panel.
  expect(layers.map((layer) => layer.id)).toEqual(['p', 't'])
})

test('the fade switch of an older file becomes a layer just above the photo', () => {
  const kinds = (...layers: unknown[]) => cleanDesign({ fade: true, layers })!.layers.map((layer) => layer.kind)
  // A filling photo gets the fade right above it; without one, the fade goes to the bottom. In the
  // last case a stored fade makes the switch count for nothing.
  expect(kinds({ ...photo, fill: true }, words)).toEqual(['image', 'fade', 'text'])
  expect(kinds(photo, words)).toEqual(['fade', 'image', 'text'])
  expect(kinds(words, { kind: 'fade', panel: 'back' })).toEqual(['text', 'fade'])
})

test.each(["'Señorita 2.0', cursive", "'思源宋体 (SC)', Georgia, serif", '"Times New Roman", serif'])(
  'a box keeps any font that a book may have: %s',
  (font) => {
    expect(cleanDesign({ layers: [{ ...words, font }] })!.layers).toMatchObject([{ font }])
  },
)
