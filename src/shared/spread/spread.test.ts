/*
 * Checks how a spread's design is cleaned, edited, laid on the sheet and rearranged. Test designs
 * are built from loose layers by way of `cleanSpread`, so results come in stacking order, not in
 * the order given. Longer results are told as one string per layer, and positions are measured on
 * one shared sheet.
 */
import { describe, expect, test } from 'vitest'
import { DEFAULT_PAGE_SETUP } from '../book/paper/pageSetup'
import { arrangePage, arrangeSpread, pageLayoutOf } from './arrangements'
import {
  cleanSpread,
  EMPTY_SPREAD,
  numbersFrom,
  readSpreadComment,
  type SpreadDesign,
  type SpreadLook,
  spreadComment,
  spreadParagraphs,
} from './design'
import { addSpreadPicture, addTextLayer, moveSpreadBox, moveSpreadLayer, resizeSpreadBox } from './edits'
import { isOnSide, spreadGeometry, spreadPrintBoxes } from './sheet'

const LOOK: SpreadLook = { font: 'Georgia, serif', size: 12, first: 'left' }
/**
 * The trim is 6 by 9 inches and the cut 0.125, so `half` is 6 + 0.125 = 6.125 and the sheet is
 * 12.25 by 9.25. The inches expected below rest on this.
 */
const SHEET = spreadGeometry({ ...DEFAULT_PAGE_SETUP, size: 'trade6x9', bleed: true })

const spreadWith = (...layers: unknown[]) => cleanSpread({ layers }) ?? EMPTY_SPREAD
const picture = (id: string, panel: string, more?: object) => ({ id, panel, kind: 'image', file: `${id}.png`, ...more })
const words = (panel: string, para?: unknown, to?: unknown, more?: object) => ({
  panel,
  kind: 'text',
  para,
  to,
  ...more,
})

/**
 * A ground is told by the presence of the `band` key, not by its value. A hidden picture loses its
 * page's name here but still tells whether it fills.
 */
function told({ layers }: SpreadDesign): string[] {
  return layers.map((layer) => {
    if (layer.kind === 'image')
      return `${layer.id} ${layer.hidden ? 'hidden' : layer.panel}${layer.fill ? ' fills' : ''}`
    return `${layer.panel} ${spreadParagraphs(layer).join('')} at ${layer.y}${'band' in layer ? ' on a ground' : ''}`
  })
}

describe('the record', () => {
  test('what a spread cannot hold is dropped, and pictures go under the words', () => {
    const { layers } = spreadWith(
      words('left', 1, 2, { id: 'a' }),
      picture('a', 'right'),
      picture('b', 'spread'),
      picture('c', 'spread'),
      picture('d', 'spine'),
      picture('e', 'left', { file: '../e.png' }),
      words('spread', 1),
      { panel: 'spread', kind: 'line' },
      { panel: 'left', kind: 'fade' },
    )
    // The ids run from the bottom of the stack, so b precedes a though it was given later. Two
    // layers were given the id a and only one may keep it. The second picture across both pages,
    // c, is gone.
    expect(layers.map(({ id }) => id)).toEqual(['b', 'layer-2-1', 'a'])
  })

  // A bad start shows no paragraph at all, even when it is a number in a string. A bad end leaves
  // the start standing alone: 5 to 61 shows just 5.
  test.each([
    [0, 2, []],
    ['3', 4, []],
    [2.5, 4, []],
    [5, 61, [5]],
    [5, 4, [5]],
    [59, 60, [59, 60]],
  ])('paragraphs %j to %j', (para, to, shown) => {
    expect(spreadWith(words('left', para, to)).layers.flatMap(spreadParagraphs)).toEqual(shown)
  })

  test('hyphens in a row come back, and never stand in the comment', () => {
    const design = spreadWith(picture('a--b', 'left', { file: 'a---b----.png' }))
    // The slice takes off the comment's own opening and closing marks, whose hyphens would
    // otherwise fail the check.
    expect(spreadComment(design).slice(4, -3)).not.toContain('--')
    expect(readSpreadComment(spreadComment(design))).toEqual(design)
    expect(readSpreadComment('<!-- SPREAD: {"layers": [ -->')).toBeNull()
  })
})

describe('boxes', () => {
  test('filling pictures run through the cut and meet at the fold', () => {
    const filled = spreadWith(picture('a', 'left', { fill: true }), picture('b', 'right', { fill: true }))
    expect(spreadPrintBoxes(filled, SHEET).map(({ extent }) => extent)).toEqual([
      { x: 0, y: 0, w: 6.125, h: 9.25 },
      { x: 6.125, y: 0, w: 6.125, h: 9.25 },
    ])
    // Pictures that fill are no free boxes, so both edits must hand the design back as it was.
    expect(moveSpreadBox(filled, 'a', 1, 1, SHEET)).toEqual(filled)
    expect(resizeSpreadBox(filled, 'a', 1, 1, SHEET)).toEqual(filled)
  })

  test('a box that was dragged over the fold is on both pages', () => {
    // Both boxes belong to the left page. The second starts at 0.125 + 0.6 × 6 = 3.725 inches and
    // runs past the fold at 6.125, so it counts for the right page too.
    const boxes = spreadPrintBoxes(spreadWith(words('left', 1), words('left', 2, 2, { x: 0.6 })), SHEET)
    expect(boxes.map((box) => isOnSide(box, 'left', SHEET))).toEqual([true, true])
    expect(boxes.map((box) => isOnSide(box, 'right', SHEET))).toEqual([false, true])
  })

  // A box 0.8 wide is centred at 0.5 - 0.4 = 0.1, where it starts. Snapping reaches 1/16 = 0.0625
  // inch: 0.05 falls back to the middle, 0.07 stays moved. Inches become page fractions by
  // dividing by 6.
  test.each([
    [0.05, true, 0.1],
    [0.07, true, 0.1 + 0.07 / 6],
    [0.05, false, 0.1 + 0.05 / 6],
  ])('moved %f in from the middle, snapping %j', (dx, snap, x) => {
    expect(moveSpreadBox(spreadWith(picture('a', 'left')), 'a', dx, 0, SHEET, snap).layers[0]?.x).toBeCloseTo(x, 6)
  })

  test('a second picture across both pages sends the first to a page', () => {
    const design = spreadWith(picture('a', 'spread'), picture('b', 'right'))
    // The two pictures trade places: a takes the right page and, as b did not fill it, becomes a
    // free box there.
    expect(told(moveSpreadLayer(design, 'b', 'spread'))).toEqual(['b spread fills', 'a right'])
    // The new picture is first put on the left page and then swapped with a. Added straight across
    // both pages, it would leave two there, of which the cleaning keeps one.
    expect(addSpreadPicture(design, 'spread', 'c.png', 1).design.layers).toHaveLength(3)
  })
})

test('words that are added one after another lie beside one another', () => {
  // Each design is fed into the next addition. Once the left page has words, the rest go right,
  // each at the first top more than 0.08 from those taken.
  const added = numbersFrom(1, 5).reduce((design, para) => addTextLayer(design, para, LOOK).design, EMPTY_SPREAD)
  expect(told(added)).toEqual([
    'left 1 at 0.76',
    'right 2 at 0.76',
    'right 3 at 0.65',
    'right 4 at 0.54',
    'right 5 at 0.43',
  ])
})

describe('arrangements', () => {
  const pictures = spreadWith(picture('a', 'spread'), picture('b', 'right'))

  // Five paragraphs split as three for the page read first and two for the other. Changing `first`
  // swaps the words but leaves the pictures on their pages.
  test.each([
    ['above', 'left', ['a left', 'b right', 'left 123 at 0.74', 'right 45 at 0.74']],
    ['band', 'left', ['a left fills', 'b right fills', 'left 123 at 0.8 on a ground', 'right 45 at 0.8 on a ground']],
    ['across', 'left', ['a spread fills', 'b hidden', 'left 123 at 0.8 on a ground', 'right 45 at 0.8 on a ground']],
    ['words', 'left', ['a hidden fills', 'b hidden', 'left 123 at 0.4', 'right 45 at 0.4']],
    ['above', 'right', ['a left', 'b right', 'right 123 at 0.74', 'left 45 at 0.74']],
  ] as const)('the spread as %s, read from the %s', (how, first, boxes) => {
    expect(told(arrangeSpread(pictures, how, 5, { ...LOOK, first }))).toEqual(boxes)
  })

  test('the pages keep their share of the words, and the boxes their ids and look', () => {
    const design = spreadWith(words('left', 1, 1, { id: 'mine', size: 30 }), words('right', 3))
    expect(arrangeSpread(design, 'words', 4, LOOK).layers).toMatchObject([
      { id: 'mine', size: 30, para: 1, to: 2 },
      { size: 14, para: 3, to: 4 },
    ])
  })

  // A page without words takes two of the five from a page that holds them all: 4 and 5 if it is
  // read second, 1 and 2 if first. A page turned into a picture hands its words to the other.
  test.each([
    ['left', 'picture', 'left', [words('left', 1, 2), words('right', 3, 4)], ['a left fills', 'right 1234 at 0.1']],
    ['left', 'picture', 'left', [words('left', 1, 2)], ['a left fills', 'right 12 at 0.4']],
    ['left', 'above', 'left', [words('right', 1, 5)], ['a left', 'right 345 at 0.1', 'left 12 at 0.74']],
    ['left', 'above', 'right', [words('right', 1, 5)], ['a left', 'right 123 at 0.1', 'left 45 at 0.74']],
    ['right', 'words', 'left', [words('left', 1, 5)], ['a hidden fills', 'left 123 at 0.1', 'right 45 at 0.4']],
    // The left page's two boxes become one, which would also show the paragraph between them.
    [
      'left',
      'band',
      'left',
      [words('left', 1), words('left', 3), words('right', 2)],
      ['a left fills', 'left 12 at 0.8 on a ground', 'right 3 at 0.1'],
    ],
    [
      'right',
      'band',
      'left',
      [words('right', 1, 2), words('left', 3, 4)],
      ['a right fills', 'right 12 at 0.8 on a ground', 'left 34 at 0.1'],
    ],
    ['right', 'band', 'left', [], ['a right fills', 'right 12345 at 0.8 on a ground']],
  ] as const)('the %s page as %s, read from the %s', (side, how, first, boxes, arranged) => {
    const design = arrangePage(spreadWith(picture('a', 'spread'), ...boxes), side, how, 5, { ...LOOK, first })
    expect(told(design)).toEqual(arranged)
    expect(pageLayoutOf(design, side)).toBe(how)
  })
})
