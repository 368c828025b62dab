/*
 * Pins down what follows when the trim or the binding of a page changes: which sizes are offered,
 * which margins and type size come with them, and how an earlier setup returns. The longest case
 * chains the switches, handing on the setup and the `kept` value of one call to the next, as a
 * caller has to.
 */
import { expect, test } from 'vitest'
import { setupForBinding, setupForTrim, sizeChoices, switchBinding, textAreaScale, withTrimSize } from './bindings'
import { DEFAULT_PAGE_SETUP, type PageSetup } from './pageSetup'
import type { PageSizeId } from './pageSizes'

const setupOf = (size: PageSizeId): PageSetup => ({ size, fontFamily: '', ...setupForTrim(size) })

test.each<[Parameters<typeof sizeChoices>, string]>([
  [['paperback', 'author', 'trade6x9'], 'novel5x8 digest55x85 trade6x9 letter'],
  [['hardcover', 'author', 'k7x10'], 'digest55x85 trade6x9 k7x10'],
  [['hardcover', 'editor', 'k7x10'], 'digest55x85 trade6x9 k614x921 k7x10 k825x11'],
  [['spiral', 'author', 'trade6x9'], 'letter a4'],
])('the sizes offered for %j', (given, sizes) => {
  expect(sizeChoices(...given).join(' ')).toBe(sizes)
})

// A 5 × 8 trim suggests 10.5pt, so that value counts as a suggestion, like an empty one, and gives
// way to 11pt. Only 12pt was set by hand and stays.
test.each([
  ['', '11pt'],
  ['10.5pt', '11pt'],
  ['12pt', '12pt'],
])('on a larger trim the type size %j becomes %j', (fontSize, after) => {
  expect(withTrimSize({ ...setupOf('novel5x8'), fontSize }, 'trade6x9')).toEqual({
    ...DEFAULT_PAGE_SETUP,
    fontSize: after,
  })
})

test.each([
  ['k85x85', 'hardcover', 'trade6x9'],
  ['letter', 'hardcover', 'k825x11'],
  ['k825x11', 'paperback', 'letter'],
  ['trade6x9', 'spiral', 'letter'],
] as const)('%s as a %s is %s', (size, binding, moved) => {
  expect(setupForBinding(setupOf(size), binding).size).toBe(moved)
})

test('a spiral that keeps the trim only makes room for the holes, and asks nothing', () => {
  const { setup, kept, changes } = switchBinding({ ...DEFAULT_PAGE_SETUP, size: 'letter' }, 'spiral')
  expect([setup.margins.left, setup.margins.right, kept, changes]).toEqual([1, 0.75, null, null])
})

test('a binding that changes the page says so, and going back restores the first setup', () => {
  const first = setupOf('novel5x8')
  const hardcover = switchBinding(first, 'hardcover')
  expect(hardcover.changes).toBe(
    'Hardcover does not come in 5 × 8 in. Choosing it changes the page from 5 × 8 in to 6 × 9 in, the margins and the type size to 11 pt. Going back to Paperback puts them back.',
  )
  const spiral = switchBinding(hardcover.setup, 'spiral', hardcover.kept)
  // The one-sided printing belongs to the spiral and has to go, while the font chosen meanwhile
  // has to stay. The strict comparison also fails on a `binding` or `sides` key that is left
  // behind as undefined.
  const back = switchBinding({ ...spiral.setup, sides: 'one', fontFamily: 'Lora' }, 'paperback', spiral.kept)
  expect(back).toStrictEqual({ setup: { ...first, fontFamily: 'Lora' }, kept: null, changes: null })
})

test('a page holds text by its area and by the square of the type size', () => {
  expect(textAreaScale(DEFAULT_PAGE_SETUP, { ...DEFAULT_PAGE_SETUP, fontSize: '12pt' })).toBeCloseTo(121 / 144)
  // The margins stay at 0.75 here, so only the trim differs: 5.5 × 8.5 inches of text against 4.5
  // × 7.5.
  expect(textAreaScale(DEFAULT_PAGE_SETUP, { ...DEFAULT_PAGE_SETUP, size: 'k7x10' })).toBeCloseTo(
    (5.5 * 8.5) / (4.5 * 7.5),
  )
})
