/*
 * Tests the built-in starting designs together with the operations that later act on a design:
 * cleaning, recolouring, saving as a series look and joining or echoing photos. Most tests build a
 * design with `startingCover` or `coverOf`, pass it through one or two functions and compare the
 * layers that come back, in order. Where the result depends on what is drawn, the design goes
 * through `designSheet` and the blocks are inspected instead. The tests share only a sample
 * picture and a helper, so they can run in any order.
 */
import { expect, test } from 'vitest'
import { COVER_META, coverOf, startingCover } from '../../../test/support/covers'
import { PAGE_SIZES } from '../book/paper/pageSizes'
import { cleanDesign } from './cleanDesign'
import { type CoverDesign, FRONT_PHOTO, SERIES_PHOTO } from './design'
import { fadeLayer, imageLayer, lineLayer, textLayer } from './layers'
import { echoOnBack, joinedWholePhoto, withoutEcho } from './photos'
import { changeScheme, schemeFor, schemeOfDesign } from './schemes'
import { fromLook, lookFiles, lookOf } from './seriesLooks'
import { designSheet } from './sheet'
import { COVER_THEMES } from './themes'

const picture = { file: 'Cover/sea.jpg', ratio: 1.5 }
/**
 * Designs built separately may differ in their layer ids, so these are blanked before comparing.
 */
const withoutIds = (design: CoverDesign) => design.layers.map((layer) => ({ ...layer, id: '' }))

test.each(COVER_THEMES)('"$id" is a clean design, in any scheme', ({ id }) => {
  const design = startingCover(id, { picture })
  // A starting design must already be in the form that cleaning gives, or it would change when
  // cleaned.
  expect(cleanDesign(design)).toEqual(design)
  const midnight = startingCover(id, { picture, scheme: 'midnight' })
  expect(withoutIds(changeScheme(design, 'midnight'))).toEqual(withoutIds(midnight))
  // The stored name says sage but the colours are midnight's: the colours decide.
  expect(schemeOfDesign({ ...midnight, scheme: 'sage' })).toBe('midnight')
})

test('type grows with the trim, and a thin spine has no words', () => {
  // The table's 38 points are meant for a 5 in width. At 6 in that is 45.6, rounded to the nearest
  // half point.
  expect(startingCover('top').layers[0]).toMatchObject({ source: 'title', size: 45.5, text: null })
  const spineOf = (pages: number) => startingCover('low', { pages }).layers.filter(({ panel }) => panel === 'spine')
  // The title's 22 points would grow to 26.5 and are held at the spine's limit of 14. The author's
  // 9.5 become 11.5, which is under it.
  expect(spineOf(200)).toMatchObject([{ size: 14 }, { size: 11.5 }])
  expect(spineOf(24)).toMatchObject([{ hidden: true }, { hidden: true }])
})

// Each row gives extra Book Details and the further words they should print. The first shows that
// template hints and an untouched new box print nothing; the last, that a language without a
// heading here still prints the biography.
test.each([
  [{}, []],
  [{ year: '1987' }, ['1987']],
  [{ authorBio: 'Born by the sea.' }, ['About the author', 'Born by the sea.']],
  [{ authorBio: 'Am Meer geboren.', language: 'de-AT' }, ['Zur Person', 'Am Meer geboren.']],
  [{ authorBio: 'Ganwyd ger y môr.', language: 'cy' }, ['Ganwyd ger y môr.']],
])('beside the usual words, a framed cover with a new box prints for %j', (details, more) => {
  const design = startingCover('framed')
  const layers = [...design.layers, textLayer('custom', 'front')]
  const { blocks } = designSheet({ ...design, layers }, { ...COVER_META, ...details }, 'trade6x9', 'wrap')
  const { title, author, publisher, description } = COVER_META
  const usual = [title, author, publisher, description, '— ◆ —']
  // Blocks without words count as empty. Filtering by value also drops repeats, such as the title
  // on the spine.
  expect(blocks.flatMap(({ text = '' }) => (text && !usual.includes(text) ? text : []))).toEqual(more)
})

test.each(COVER_THEMES)('the lines of "$id" stay apart on every trim', ({ id }) => {
  for (const [size, { height }] of Object.entries(PAGE_SIZES)) {
    // A border runs round the whole panel, so it has no place in the order from top to bottom.
    const lines = startingCover(id, { size }).layers.filter(({ panel, kind }) => panel === 'front' && kind !== 'border')
    // Takes the first baseline as 0.8 of the type size below the top, turned from points into a
    // share of the height. On a 9 in trim, 45.5 points at 0.05 give about 0.106.
    const baselines = lines.map((line) => line.y + (line.kind === 'text' ? (0.8 * line.size) / 72 / height : 0))
    // After `slice(1)`, `index` points at the layer before. Only neighbours in the list are
    // compared, so a theme must list its front layers from top to bottom.
    const hit = lines.slice(1).filter(({ y }, index) => y < baselines[index]!)
    expect(hit, size).toEqual([])
  }
})

test('a design in colours of its own is recoloured by role', () => {
  // The first two colours differ only in case and must count as one, so both boxes become ink.
  const words = (source: 'title' | 'subtitle' | 'bio', color: string) => textLayer(source, 'front', { color })
  const layers = [words('title', '#AA0000'), words('subtitle', '#aa0000'), words('bio', '#00aa00')]
  const { ink, text, accent, background } = schemeFor('sage')
  const recoloured = changeScheme(coverOf([...layers, lineLayer('front', '#0000aa')], { backColor: '#010101' }), 'sage')
  expect(recoloured).toMatchObject({ background, layers: [ink, ink, text, accent].map((color) => ({ color })) })
  // The back's separate colour goes too, leaving the scheme's background for the whole cover.
  expect(recoloured).not.toHaveProperty('backColor')
})

test('a look leaves behind what is the book’s own, and takes the next book’s', () => {
  const look = lookOf(
    coverOf(
      [
        imageLayer('Cover/old.jpg', 1, 'front', { fill: true, zoom: 2, blur: 0.1 }),
        fadeLayer({ edge: 'right', direction: 'left' }),
        imageLayer('Cover/logo.png', 1, 'back'),
        textLayer('author', 'front', { text: 'Typed', fit: true, fitted: 9 }),
        textLayer('custom', 'front', { text: 'The Marsh Books' }),
      ],
      { bound: 'right', target: 'lulu-paperback' },
    ),
  )
  // The front photo becomes a placeholder and the typed author is dropped, while the custom words
  // stay. The fade of this right-bound cover is kept at the left edge.
  expect(look.layers).toMatchObject([{ file: SERIES_PHOTO }, { edge: 'left' }, {}, { text: null }, {}])
  expect(lookFiles(look)).toEqual(['Cover/logo.png'])

  // Two author boxes with different words: the first one's are carried over.
  const current = coverOf(['First', 'Second'].map((text) => textLayer('author', 'front', { text })))
  const laid = fromLook(look, { pages: 90, paper: 'cream' }, picture, current)
  expect(laid.layers).toMatchObject([{ ...picture, blur: 0.1 }, {}, {}, { text: 'First' }, { text: 'The Marsh Books' }])
  // Searching the JSON finds these names at any depth, in layers as well as in the design.
  expect(JSON.stringify(laid)).not.toMatch(/zoom|fitted|target|bound/)
  // With no picture given, the photo's layer is left out, so five layers become four.
  expect(fromLook(look, current).layers).toHaveLength(4)
})

test('three slices become one photo, and the front shows as it did', () => {
  const slice = (panel: 'back' | 'spine' | 'front') => imageLayer('a.jpg', 0.6, panel, { fill: true, focusX: 0.9 })
  const sliced = coverOf([slice('back'), slice('spine'), slice('front')])
  // Gives the photo's left edge on the front sheet and its width. Three decimals hide rounding
  // noise from the two ways of reaching the same place.
  const onFront = (design: CoverDesign) => {
    const { style, picture } = designSheet(design, COVER_META, 'trade6x9', 'front').blocks[0]!
    const inches = (length: unknown) => Number.parseFloat(String(length))
    return [inches(style.left) + inches(picture!.style.left), picture!.place.w].map((length) => length.toFixed(3))
  }
  expect(joinedWholePhoto(sliced).layers).toMatchObject([{ panel: 'whole' }])
  expect(onFront(joinedWholePhoto(sliced))).toEqual(onFront(sliced))
  const unsliced = coverOf([slice('back'), slice('front')])
  // Without a spine slice there is nothing to join, and the very same object comes back.
  expect(joinedWholePhoto(unsliced)).toBe(unsliced)
})

test('the back has one echo at most, over its own photo hidden', () => {
  // Applied twice on purpose: the second echo must not add another photo and fade.
  const echoed = echoOnBack(echoOnBack([imageLayer('a.jpg', 1, 'back', { fill: true })]))
  expect(echoed).toMatchObject([{ file: FRONT_PHOTO }, { kind: 'fade' }, { file: 'a.jpg', hidden: true }])
  expect(withoutEcho(echoed)).toHaveLength(1)
})
