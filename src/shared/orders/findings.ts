// Judges a PDF as the printer would: what stops the printing is a problem, what prints worse than it should a warning.

import { inches } from '../print/figures'
import { SUPPORT_EMAIL } from '../shell/site'
import { firstFew, listText } from '../values'

/**
 * From this density up a picture raises no finding. Between the two limits it is a warning, and
 * below `BLURRY_PPI` a problem.
 */
const SHARP_PPI = 300
const BLURRY_PPI = 150
/**
 * In inches, for width and height alike.
 */
const SIZE_TOLERANCE = 0.02

/** One placement of a picture. `left` and `top` are inches from the page's top left corner. */
export interface PlacedImage {
  pixelsWide: number
  pixelsHigh: number
  inchesWide: number
  inchesHigh: number
  left: number
  top: number
}

export interface PageFacts {
  /** In inches. */
  width: number
  height: number
  fonts: { name: string; embedded: boolean }[]
  images: PlacedImage[]
}

export interface PdfFacts {
  pages: PageFacts[]
}

/** What is absent is not checked. */
interface Expected {
  what: 'interior' | 'cover'
  width?: number
  height?: number
  minPages?: number
  maxPages?: number
}

/** A box to draw, in inches from its page's top left corner. */
interface FindingMark {
  page: number
  left: number
  top: number
  width: number
  height: number
  note: string
}

export interface PrintFinding {
  kind: 'problem' | 'warning'
  what: Expected['what']
  text: string
  /** Counted from 1. Empty when it concerns the whole file. */
  pages: number[]
  marks: FindingMark[]
}

/** A finding whose text still lacks the file's name at its start. */
type Found = Pick<PrintFinding, 'text'> & Partial<PrintFinding>
/**
 * `page` counts from 1, as in the findings, unlike the index in `PdfFacts.pages`.
 */
type Picture = PlacedImage & { page: number; ppi: number }

/**
 * Up to four pages are all named. Five or more give their number and the first three.
 */
function pagesOf(pages: number[]): string {
  if (pages.length === 1) return `page ${pages[0]}`
  if (pages.length > 4) return `${pages.length} pages (${firstFew(pages.map(String), 3)})`
  return `pages ${listText(pages)}`
}

/**
 * The lower density of the two directions decides, so a stretched picture is judged by its worse
 * side. 1200 × 1200 pixels on 4 × 6 inches give 300 and 200, hence 200. A side without length
 * counts as infinitely sharp, which avoids dividing by zero.
 */
function ppiOf({ pixelsWide, pixelsHigh, inchesWide, inchesHigh }: PlacedImage): number {
  const density = (pixels: number, length: number) => (length > 0 ? pixels / length : Infinity)
  return Math.round(Math.min(density(pixelsWide, inchesWide), density(pixelsHigh, inchesHigh)))
}

/** Without the tag of a subset: "ABCDEF+Times-Roman" is "Times Roman". */
function cleanFontName(raw: string): string {
  const words = raw.replace(/^[A-Z]{6}\+/, '').replace(/[-_,]+/g, ' ')
  // A name made up only of separators would leave a gap in the sentence.
  return words.trim() || 'one font'
}

/**
 * A limit that is absent or 0 is skipped. The text starts with a space because `judgePrintFile`
 * puts the file's name directly before it.
 */
function pageCount({ length }: PageFacts[], { minPages, maxPages }: Expected): Found[] {
  if (minPages && length < minPages)
    return [{ text: ` has ${length} pages; printed copies need at least ${minPages}.` }]
  if (maxPages && length > maxPages)
    return [{ text: ` has ${length} pages; printed copies can have at most ${maxPages}.` }]
  return []
}

function pageSizes(all: PageFacts[], { width, height }: Expected): Found[] {
  if (!width || !height) return []
  // Width is compared with width and height with height, so a page lying on its side is wrong even
  // when its measures are right.
  const isWrong = (page: PageFacts) =>
    Math.max(Math.abs(page.width - width), Math.abs(page.height - height)) > SIZE_TOLERANCE
  // The message quotes the size of this page only, though other wrong pages may differ; `pages`
  // lists them all.
  const first = all.find(isWrong)
  if (!first) return []
  const pages = all.flatMap((page, index) => (isWrong(page) ? index + 1 : []))
  const text = `: ${pagesOf(pages)} ${pages.length > 1 ? 'are' : 'is'} ${inches(first.width)} × ${inches(first.height)}; the printer needs ${inches(width)} × ${inches(height)} (the book's size with its bleed). Make the files again; if it happens twice, tell ${SUPPORT_EMAIL}.`
  return [{ text, pages }]
}

function missingFonts(all: PageFacts[]): Found[] {
  // Keyed by the cleaned name, so two subsets of one font make a single finding. The sets hold a
  // page once, and in ascending order, because pages are visited in order.
  const pagesByFont = new Map<string, Set<number>>()
  for (const [index, { fonts }] of all.entries())
    for (const font of fonts.filter(({ embedded }) => !embedded)) {
      const name = cleanFontName(font.name)
      pagesByFont.set(name, (pagesByFont.get(name) ?? new Set<number>()).add(index + 1))
    }
  return [...pagesByFont].map(([font, [...pages]]) => ({
    text: `: the font ${font} is not inside the file (${pagesOf(pages)}). Choose a font that comes with the app, or add this one again (Settings → Text), and make the files again.`,
    pages,
  }))
}

/** Rounded first, or the noise in a PDF's matrices would ask for 1801 pixels at 6 inches. */
const pixelsNeeded = ({ inchesWide }: Picture) => Math.ceil(Number((inchesWide * SHARP_PPI).toFixed(1)))
const wanted = ({ ppi }: Picture) => `${ppi} pixels an inch; ${SHARP_PPI} are wanted`

/**
 * The ranges do not overlap, so a picture falls under one fault at most: 149 is a problem, 150 to
 * 299 a warning, 300 neither. `says` speaks for the whole group through its worst picture, `note`
 * for a single one.
 */
const PICTURE_FAULTS = [
  {
    kind: 'problem',
    holds: ({ ppi }: Picture) => ppi < BLURRY_PPI,
    says: (worst: Picture) =>
      `would print blurred (${wanted(worst)}). Use a larger original, at least ${pixelsNeeded(worst)} pixels wide at that size, or make the picture smaller on the page.`,
    note: (picture: Picture) => `blurred. Needs an original at least ${pixelsNeeded(picture)} pixels wide.`,
  },
  {
    kind: 'warning',
    holds: ({ ppi }: Picture) => ppi >= BLURRY_PPI && ppi < SHARP_PPI,
    says: (worst: Picture) => `may print a little soft (${wanted(worst)}).`,
    note: () => `a little soft (${SHARP_PPI} are wanted).`,
  },
] as const

function unsharpPictures(all: PageFacts[]): Found[] {
  // A picture placed several times is judged at each placement, since its size on the page sets
  // its density.
  const placed = all.flatMap(({ images }, index) =>
    images.map((image) => ({ ...image, page: index + 1, ppi: ppiOf(image) })),
  )
  return PICTURE_FAULTS.flatMap(({ kind, holds, says, note }) => {
    const pictures = placed.filter(holds)
    if (pictures.length === 0) return []
    // Reducing without a start value would throw on an empty list, which the return above
    // prevents.
    const worst = pictures.reduce((least, picture) => (picture.ppi < least.ppi ? picture : least))
    // Several pictures may share a page, which should be named once. The marks below still cover
    // every placement.
    const pages = [...new Set(pictures.map(({ page }) => page))]
    const marks = pictures.map((picture) => {
      const { page, left, top, inchesWide: width, inchesHigh: height, ppi } = picture
      return { page, left, top, width, height, note: `Prints at ${ppi} pixels an inch: ${note(picture)}` }
    })
    const count = pictures.length > 1 ? `${pictures.length} pictures` : 'a picture'
    return { kind, text: `: ${count} on ${pagesOf(pages)} ${says(worst)}`, pages, marks }
  })
}

/**
 * A file without pages gets that one finding and skips the other checks. Otherwise all four run,
 * so the author sees every kind of fault at once.
 */
export function judgePrintFile({ pages }: PdfFacts, expected: Expected): PrintFinding[] {
  const { what } = expected
  const name = what === 'cover' ? 'The cover' : 'The book'
  const found: Found[] =
    pages.length === 0
      ? [{ text: ' file has no pages in it. Make the files again.' }]
      : [
          ...pageCount(pages, expected),
          ...pageSizes(pages, expected),
          ...missingFonts(pages),
          ...unsharpPictures(pages),
        ]
  // The defaults come first, so `rest` replaces them where a check gave its own `kind`, `pages` or
  // `marks`. Only the picture check sets a kind; the others become problems.
  return found.map(({ text, ...rest }) => ({ kind: 'problem', what, text: name + text, pages: [], marks: [], ...rest }))
}

export interface Verdict {
  problems: string[]
  warnings: string[]
}

/**
 * Keeps the sentences alone, in the order of the findings, without their pages and marks.
 */
export function verdictOf(findings: PrintFinding[]): Verdict {
  const texts = (wantedKind: PrintFinding['kind']) =>
    findings.flatMap(({ kind, text }) => (kind === wantedKind ? text : []))
  return { problems: texts('problem'), warnings: texts('warning') }
}
