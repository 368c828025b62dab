// The page on the screen is the page on paper.

import { readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { PAGE_SIZES } from '../../src/shared/book/paper/pageSizes'
import { cleanStyle } from '../../src/shared/bookStyle/cleanStyle'
import { STYLES } from '../../src/shared/bookStyle/roles'
import { THEMES } from '../../src/shared/bookStyle/themes'
import { makePdf } from '../support/bookSteps'
import { everyBlock } from '../support/everyBlock'
import { launchApp } from '../support/launchApp'
import { tempFolder, writeFiles } from '../support/tempFolder'
import { printedWords, shownWords, type WordPlaces } from '../support/wordPlaces'

/** In inches. */
const TOLERANCE = 0.025

/** Every kind of line set otherwise than its look has it. */
const SET_BY_HAND = cleanStyle({
  headingFont: "'Oswald', sans-serif",
  headingOrnament: true,
  sectionCaps: true,
  justify: false,
  publisherPlace: 'foot',
  titleSize: 'xlarge',
  contentsSpacing: 'tight',
  contentsSize: 'small',
  styles: Object.fromEntries(STYLES.map(({ id }, at) => [id, { size: 0.8 + at / 40, before: 0.2, after: 0.1 }])),
})

const LOOKS = [
  ...THEMES.flatMap(({ looks }) => looks.slice(0, 1)),
  { id: 'set-by-hand', fontFamily: "'Lora', serif", fontSize: '10.5pt', style: SET_BY_HAND },
]

/** The blocks whose words print elsewhere than they are shown, each with its first such word and how far it is off. */
function blocksOff(shown: WordPlaces, printed: WordPlaces, pageHeight: number): string[] {
  // Keyed by block, so a shifted paragraph is reported once, by its first word, and not once for
  // each word in it.
  const off = new Map<string, string>()
  for (const [word, { left, baseline }] of Object.entries(shown)) {
    const place = printed[word]
    // A long list of contents goes on overleaf.
    if (!place && baseline > pageHeight - 1.2) continue
    // A word missing on paper gets infinite distances, which exceed the tolerance like any other
    // shift. Positive numbers mean that it printed further right or further down than it was
    // shown.
    const [right, down] = place ? [place.left - left, place.baseline - baseline] : [Infinity, Infinity]
    const block = word.replace(/\d+$/, '')
    // With a word shown at 1.00 in and printed at 1.03 in, the shift of 0.03 is over 0.025 and is
    // reported. At 1.02 in it passes.
    if (Math.max(Math.abs(right), Math.abs(down)) > TOLERANCE && !off.has(block))
      off.set(block, place ? `${word} ${right.toFixed(2)} in right, ${down.toFixed(2)} in down` : `${word} elsewhere`)
  }
  return [...off.values()]
}

// Each row gives the format, the language, the looks to try, the page sizes they take in turn, and
// the chapter opening that is laid over each look.
test.each([
  ['markdown', 'en', LOOKS, ['trade6x9', 'novel5x8'], { dropCap: 3, chapterNumbers: 'number' }],
  ['classic', 'en', LOOKS, ['novel5x8', 'trade6x9'], { dropCap: 2 }],
  ['classic', 'he', LOOKS.slice(0, 1), ['novel5x8'], { dropCap: 2 }],
] as const)('each word of a %s book in “%s” prints where it is shown', { timeout: 400_000 }, async (...book) => {
  const [format, language, looks, sizes, head] = book
  const { files, pages, bookJson } = everyBlock(format, language)
  const folder = tempFolder(files)
  // Rewrites book.json as a whole, while the application may already have the book open. The head
  // and the fixed settings are spread after the look's own style, so they win where both set the
  // same thing.
  const setLook = ({ id, style, fontFamily, fontSize }: (typeof LOOKS)[number], size: string) =>
    writeFiles(folder, {
      'book.json': JSON.stringify({
        ...bookJson,
        pageSetup: { fontFamily, fontSize, size },
        style: { ...style, ...head, chapterDrop: 0.3, chapterStart: 'next', runningHeads: false, pageNumbers: false },
        // The copyright page shows it, and so tells when the window has the look.
        meta: { ...bookJson.meta, year: id },
      }),
    })
  setLook(looks[0]!, sizes[0])
  const app = await launchApp({ book: folder })
  for (const section of ['Front', 'Chapters']) await app.unfold(section)
  await app.frame.keyboard.press('Control+0')

  const off: Record<string, string[]> = {}
  for (const [at, look] of looks.entries()) {
    // Sizes alternate through the looks: with two sizes, look 0 gets the first, look 1 the second,
    // look 2 the first again.
    const size = sizes[at % sizes.length]!
    setLook(look, size)
    await app.page.getByRole('button', { name: 'Copyright', exact: true }).dispatchEvent('click')
    // Measuring before the new look has arrived would compare the old screen with the new paper.
    await app.page.locator('.paper .ProseMirror', { hasText: look.id }).waitFor()
    const shown = await app.page.evaluate(shownWords, pages)

    const outcome = await makePdf(app)
    const published = join(folder, 'Publish')
    // Publish is removed after each round, so what is found here belongs to this look. When
    // nothing was written, the outcome of making the PDF becomes the error.
    const [file] = readdirSync(published)
    if (!file) throw new Error(outcome)
    const printed = await printedWords(readFileSync(join(published, file)))
    rmSync(published, { recursive: true })
    for (const [place, { name, ownWord }] of pages.entries()) {
      // The printed page is found by a word of its own and not by its number, since a long list of
      // contents can shift the numbers. If no page has it, the empty object makes its words count
      // as missing.
      const paper = printed.find((words) => ownWord in words) ?? {}
      const found = blocksOff(shown[place]!, paper, PAGE_SIZES[size].height)
      if (found.length > 0) off[`${look.id}, ${size}, ${name}`] = found
    }
  }
  // Compared once at the end, so a failure names all the looks, sizes and pages that are off.
  expect(off).toEqual({})
})
