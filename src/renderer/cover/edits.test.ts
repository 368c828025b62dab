/*
 * Checks the pure functions that take a cover design or an undo history and return a new one,
 * together with the drag arithmetic and the sharpness warnings. The expected values are worked out
 * by hand for one trade size with a small set of hand-named layers. Nothing is loaded, saved or
 * drawn, so a failure points at the calculation itself. The cases also pin down behaviour that the
 * designer's commit, colour picker and undo steps build on.
 */
import { describe, expect, test } from 'vitest'
import { COVER_META, coverOf } from '../../../test/support/covers'
import { type CoverDesign, type CoverLayer, FRONT_PHOTO } from '../../shared/cover/design'
import { geometryOf } from '../../shared/cover/geometry'
import { borderLayer, fadeLayer, imageLayer, textLayer } from '../../shared/cover/layers'
import type { DragMode } from '../design/Board'
import { BACK_COLOR, drawnColor, innerLineKey, withColor, withColorAsIn } from './colorEdits'
import { addTextBoxes, changeLayer, dropLayer, moveLayer, normalized, setBorder, setFade, withPhoto } from './edits'
import { dragged } from './gestures'
import { ebookSharpnessWarnings, printSharpnessWarnings } from './sharpness'
import { NO_HISTORY, recorded, redone, type UndoHistory, undone } from './undoHistory'

const SIZE = 'trade6x9'
const wrap = geometryOf(SIZE, coverOf(), 'wrap')
const words = (id: string, panel: 'front' | 'back' | 'spine' = 'front') => textLayer('custom', panel, { id })
/**
 * The ratio is height over width, so 1.5 is an upright picture, a little taller for its width than
 * the six by nine inch page needs without bleed.
 */
const photo = (id: string, panel: 'front' | 'back' | 'spine', file = `Cover/${id}.jpg`) =>
  imageLayer(file, 1.5, panel, { id, fill: true })
/**
 * Layers made by an edit get generated ids, which are shown as "new" and their kind. An id chosen
 * here must therefore not be an l followed by eight word characters.
 */
const order = ({ layers }: CoverDesign) =>
  layers.map(({ id, kind }) => (/^l\w{8}/.test(id) ? `new ${kind}` : id)).join(', ')

describe('layers', () => {
  // The list runs from the bottom layer to the top one. The back layer x sits between two front
  // layers, so a move that counted list places instead of front layers would show.
  const stack = coverOf([words('a'), words('x', 'back'), words('b'), words('c')])
  const pictured = coverOf([
    photo('echo', 'back', FRONT_PHOTO),
    photo('back', 'back'),
    photo('front', 'front'),
    words('a'),
    words('x', 'back'),
  ])
  const picture = { file: 'Cover/new.jpg', ratio: 1 }

  // The edits run while this table is built and share the same two designs, so the orders hold
  // only if an edit leaves its input alone. Moving a up one lands it above b, the next front
  // layer, and so past x as well.
  test.each([
    ['up passes the layers of other panels', moveLayer(stack, 'a', 1), 'x, b, a, c'],
    ['down too', moveLayer(stack, 'b', -1), 'b, a, x, c'],
    ['the bottom one stays', moveLayer(stack, 'a', -1), 'a, x, b, c'],
    ['a drop takes the target’s place', dropLayer(stack, 'c', 'a'), 'c, a, x, b'],
    ['but not on another panel', dropLayer(stack, 'c', 'x'), 'a, x, b, c'],
    ['a front photo goes under the front’s words', withPhoto(stack, 'front', picture).design, 'new image, a, x, b, c'],
    [
      'a second one takes the first one’s layer',
      withPhoto(pictured, 'front', picture).design,
      'echo, back, front, a, x',
    ],
    ['a whole photo leaves only the echo', withPhoto(pictured, 'whole', picture).design, 'new image, echo, a, x'],
    ['a fade lies on the photo', setFade(pictured, 'front', true), 'echo, back, front, new fade, a, x'],
    ['a border lies under the words', setBorder(pictured, 'back', true), 'echo, back, front, new border, a, x'],
  ])('%s', (_, design, expected) => expect(order(design)).toBe(expected))

  test('a change is held to what the file can hold', () => {
    const { layers } = changeLayer(stack, 'a', { x: 7, spacing: 0 })
    expect(layers[0]).toMatchObject({ x: 1.2, spacing: 0.8 })
  })

  test('the description goes on the back, unless the book has none', () => {
    const panels = [true, false].map((hasWrap) => addTextBoxes(coverOf(), ['description'], hasWrap).layers[0]?.panel)
    expect(panels).toEqual(['back', 'front'])
  })

  test('boxes of the author’s own words do not cover each other', () => {
    const { layers } = addTextBoxes(addTextBoxes(coverOf(), ['custom'], true), ['custom'], true)
    // The second box starts 0.07 lower than the first. That sum is a floating-point one, hence the
    // loose comparison.
    expect(layers.map(({ y }) => y)).toEqual([0.4, expect.closeTo(0.47)])
  })

  // The fourth argument is the present cover's side, which commit passes in. Without it Hebrew
  // gives right, and the fade drawn for a left-bound book is mirrored to the right edge. With left
  // given, the language has no say and the edge stays.
  test('a design without a bound side takes the cover’s, or else the language’s', () => {
    const hebrew = { ...COVER_META, language: 'he' }
    const faded = coverOf([fadeLayer({ edge: 'left' })])
    expect(normalized(faded, SIZE, hebrew)).toMatchObject({ bound: 'right', layers: [{ edge: 'right' }] })
    expect(normalized(faded, SIZE, hebrew, 'left')).toMatchObject({ bound: 'left', layers: [{ edge: 'left' }] })
  })
})

describe('colours', () => {
  test('taking a back colour back shows the pictures that it hid, and leaves later changes', () => {
    const before = coverOf([photo('back', 'back'), photo('spine', 'spine'), words('a')])
    const colored = withColor(before, BACK_COLOR, '#102030')
    expect(colored.layers.map((layer) => !!layer.hidden)).toEqual([true, true, false])
    const moved = (design: CoverDesign) => changeLayer(design, 'a', { y: 0.9 })
    // Only the colour goes back, while the move to 0.9 survives. closeColorEdit needs this to
    // build an undo step that holds the colour alone.
    expect(withColorAsIn(moved(colored), BACK_COLOR, before)).toEqual(moved(before))
  })

  // Taking the colour back must remove it, not store the #111111 that was drawn before. A stored
  // copy would stay when the border turns #333333.
  test('a second line follows the first again when its own colour is taken back', () => {
    const before = coverOf([borderLayer('front', '#111111', { id: 'b', double: { gap: 0.1, weight: 1 } })])
    const key = innerLineKey('b')
    const back = withColorAsIn(withColor(before, key, '#222222'), key, before)
    expect(drawnColor(withColor(back, 'b', '#333333'), key)).toBe('#333333')
  })
})

describe('a drag', () => {
  const box = { ...words('a'), x: 0.1, y: 0.4, w: 0.4 }
  const frame = imageLayer('Cover/a.jpg', 1, 'front', { h: 0.2 })
  // Twelve and a quarter inches wide at the panel's full height with bleed, so it has room to pan
  // sideways and none up or down.
  const wide = { ...photo('p', 'front'), ratio: 9.25 / 12.25 }

  // Drags are in inches and results are shares of the panel: 0.6 of six inches adds 0.1. A drag of
  // 1.25 would put x at 0.308, which snaps to 0.3, where a box 0.4 wide is centred.
  test.each<[string, CoverLayer, DragMode, [number, number, boolean?], Record<string, number>]>([
    ['moves by shares of the panel', box, 'move', [0.6, 0.9], { x: 0.2, y: 0.5 }],
    ['snaps near the middle', box, 'move', [1.25, 0], { x: 0.3 }],
    ['but not when it is free', box, 'move', [1.26, 0, true], { x: 0.31 }],
    ['sizes a spine box along the spine', words('s', 'spine'), 'width', [3, -0.9], { w: 0.7 }],
    ['leaves a box some width', box, 'width', [-9, 0], { w: 0.05 }],
    ['and some height', frame, 'height', [0, -9], { h: 0.03 }],
    ['pans a filling picture to its edge and no further', wide, 'move', [99, 99], { focusX: 0, focusY: 0.5 }],
    ['and one beyond its edge only back', { ...wide, steady: true, focusX: -0.4 }, 'move', [1, 0], { focusX: -0.4 }],
  ])('%s', (_, layer, mode, [dx, dy, free], expected) => {
    // Fields that a row does not name are not compared.
    const close = Object.entries(expected).map(([field, value]) => [field, expect.closeTo(value, 6)])
    expect(dragged(layer, mode, { dx, dy, free }, wrap).changes).toMatchObject(Object.fromEntries(close))
  })
})

describe('the undo history', () => {
  // The value recorded is the index of the change, standing for the design as it was before that
  // change.
  const changesAt = (...times: number[]) =>
    times.reduce<UndoHistory<number>>((history, at, value) => recorded(history, value, 10_000 + at), NO_HISTORY)
  const steps = (history: UndoHistory<number>) => history.past.map((step) => step.value)

  test('joins quick changes, and keeps the newest fifty steps', () => {
    // Joining is measured from the change that began the step, not from the latest one: 800 is
    // just 200 after 600, yet starts a new step.
    expect(steps(changesAt(0, 300, 600, 800))).toEqual([0, 3])
    const many = steps(changesAt(...Array.from({ length: 51 }, (_, index) => index * 1000)))
    expect([many.length, many[0]]).toEqual([50, 1])
  })

  test('a change after a redo is a step of its own, and one after an undo ends the redo', () => {
    const back = undone(changesAt(0), 1)!
    expect(recorded(back.history, 0, 10_001).future).toEqual([])
    // This change comes one millisecond after the recorded one and would join it by time alone, so
    // the redo has to end the joining.
    expect(steps(recorded(redone(back.history, 0)!.history, 1, 10_001))).toEqual([0, 1])
  })
})

test('soft pictures are named for print and for the eBook, but no softened or hidden ones', () => {
  const blurred = { ...photo('echo', 'back', FRONT_PHOTO), blur: 0.05 }
  const design = coverOf([
    blurred,
    { ...photo('off', 'back'), hidden: true },
    photo('back', 'back'),
    photo('front', 'front'),
  ])
  const widths = { 'Cover/front.jpg': 1200, 'Cover/back.jpg': 1800, 'Cover/off.jpg': 10 }
  // At a ratio of 1.5, filling 9.25 inches of height makes a picture about 6.17 inches wide, so
  // 1800 pixels give 292 dots and 1200 give 195.
  expect(printSharpnessWarnings(design, wrap, widths)).toEqual([
    expect.stringContaining('back.jpg on the back prints at about 292 dots'),
    expect.stringContaining('front.jpg on the front prints at about 195 dots'),
  ])
  expect(ebookSharpnessWarnings(design, geometryOf(SIZE, design, 'front'), widths)).toEqual([
    expect.stringMatching(/front\.jpg .* about 1\.5 times/),
  ])
})
