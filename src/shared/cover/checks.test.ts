/*
 * Builds small covers with the helpers and compares the sentences that the checks return for them.
 * The table runs the wrap's checks on one design a row and expects the whole list in order, so an
 * extra sentence fails a row as much as a missing one. The later tests turn to hardcover sizes,
 * the eBook's front, the themes' starting covers, and a finished cover that no longer suits the
 * book's pages or paper.
 */
import { expect, test } from 'vitest'
import { COVER_META, coverOf, startingCover } from '../../../test/support/covers'
import { cleanCustom } from '../print/targets'
import { coverChecks, frontChecks, printCoverDrift, wrapNotes } from './checks'
import type { CoverDesign, CoverLayer } from './design'
import { imageLayer, textLayer } from './layers'
import { COVER_THEMES } from './themes'

const spine = (size: number) => textLayer('title', 'spine', { size, y: 0.05 })
const corner = textLayer('publisher', 'back', { x: 0.6, y: 0.9, w: 0.3 })
/**
 * One repeat is five characters, so `length` counts characters: 2600 make 520 words. The box is
 * given no height here, so the rows with 2600 and 1900 differ only in how far down the words run.
 */
const blurb = (length: number) =>
  textLayer('custom', 'back', { text: 'word '.repeat(length / 5), x: 0.1, y: 0.2, w: 0.8, size: 10, spacing: 1.4 })
const genre = () => textLayer('custom', 'back', { text: ' Genre' })
const own = (barcode: boolean) => cleanCustom({ label: 'Inkwell', barcode })

// The expected strings are read as patterns: the brackets around “Genre” are escaped for that
// reason, and `0.4[78]` accepts either hundredth.
test.each<[string, CoverLayer[], Partial<CoverDesign>, string[]]>([
  ['spine words that fit', [spine(20)], {}, []],
  ['too few pages', [spine(14)], { pages: 60 }, ['only from 79 pages; this book has 60']],
  ['tall spine words', [spine(14)], { pages: 100 }, ['100-page spine. Make them 7 pt']],
  ['spine words near a fold', [spine(22)], {}, ['about 0.12 in beside them on a 0.450 in spine.*Make them 20 pt']],
  ['no room at any size', [spine(6)], { pages: 100 }, ['Leave the spine without words']],
  ['words in the corner', [corner], {}, ['lower right corner, where KDP']],
  ['words that run down into it', [blurb(2600)], {}, ['lower right corner, where KDP']],
  ['words that end above it', [blurb(1900)], {}, []],
  ['hidden words there', [{ ...corner, hidden: true }], {}, []],
  ['a printer without a barcode', [corner], { target: 'other-paperback', custom: own(false) }, []],
  [
    'the wrong side',
    [],
    { bound: 'right', target: 'other-paperback', custom: own(true) },
    ['reads left to right', 'check Inkwell’s own cover template'],
  ],
  ['words below the sheet', [textLayer('author', 'front', { y: 1.2 })], {}, []],
  ['a picture past the edge', [imageLayer('a.png', 1, 'front', { x: 0.7 })], {}, ['A box runs.*up to 0.4[78] in']],
  ['long spine words, which are turned', [textLayer('title', 'spine', { y: 0, w: 1 })], {}, []],
  ['spine words past the foot', [textLayer('title', 'spine', { y: 0.6, w: 0.5 })], {}, ['A box runs.*up to 0.7[78]']],
  ['sample words', [genre(), genre()], {}, ['sample words on it \\(“Genre”\\)']],
])('%s', (_, layers, more, expected) => {
  // The added title keeps the missing-title sentence out of the lists.
  const checks = coverChecks(coverOf([textLayer('title', 'front'), ...layers], more), COVER_META, 'trade6x9')
  expect(checks).toEqual(expected.map((words) => expect.stringMatching(words)))
})

test('KDP binds only some sizes as hardcovers, and the eBook is judged by its front alone', () => {
  const design = coverOf([genre()], { target: 'kdp-hardcover' })
  // With no title on it, the design draws that sentence first and the one about the size second,
  // hence the index 1.
  expect(coverChecks(design, COVER_META, 'novel5x8')[1]).toMatch('KDP does not make hardcovers at 5 × 8 in.')
  // The sample box lies on the back, so the front's checks pass over it.
  expect(frontChecks(design, COVER_META)).toEqual(['The front cover has no title on it.'])
})

test.each(COVER_THEMES)('the theme "$id" starts with nothing amiss but its sample words', ({ id }) => {
  for (const size of ['novel5x8', 'trade6x9', 'k825x6', 'letter'])
    for (const pages of [24, 130, 140, 400])
      expect(coverChecks(startingCover(id, { size, pages }), COVER_META, size)).toEqual([
        expect.stringMatching('sample words'),
      ])
})

test('an uploaded cover drifts with the pages and the paper', () => {
  const meta = { ...COVER_META, printCover: 'Cover/a.pdf', printCoverFor: { pages: 200, paper: 'white' as const } }
  expect(printCoverDrift(meta, 200, 'white')).toBeUndefined()
  // Cream makes a thicker spine of the same 200 pages, so the file falls short. Fifty white pages
  // fewer turn the judgement round.
  expect(printCoverDrift(meta, 200, 'cream')).toMatch('too narrow')
  expect(printCoverDrift(meta, 150, 'white')).toMatch('too wide')
  // The design under it has no title, but is not what is printed.
  expect(wrapNotes(coverOf(), meta, 'trade6x9')).toEqual([])
  // The present page count is read from the design, the earlier one from `printCoverFor`.
  expect(wrapNotes(coverOf([], { pages: 150 }), meta, 'trade6x9')).toEqual([expect.stringMatching('too wide')])
})
