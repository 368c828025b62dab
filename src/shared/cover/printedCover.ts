// The printed cover as the screens tell of it: its figures, its printer and the kinds of export.

import { namePart } from '../exportName'
import { cleanCustom, cleanTarget, inchesSaid, type PrintTarget, SAFE } from '../print/targets'
import { asRecord, compact, decimal, isWhole, oneOf } from '../values'
import { boundOf, spineSide } from './boundSide'
import { BOUND_SIDES } from './design'
import { type CoverSpec, geometryOf, targetOf, trimOf } from './geometry'

export type CoverKind = 'kindle' | PrintTarget

export const COVER_EXPORT_KINDS = [
  { id: 'ebook', label: 'eBook', kinds: ['kindle'] },
  { id: 'paperback', label: 'Paperback', kinds: ['kdp-paperback', 'lulu-paperback', 'other-paperback'] },
  { id: 'hardcover', label: 'Hardback', kinds: ['kdp-hardcover', 'other-hardcover'] },
] as const satisfies { id: string; label: string; kinds: CoverKind[] }[]

export const KINDLE_EXPORT_NOTE =
  'The front alone as a JPEG, 3,000 pixels tall: one file that every store takes, Kindle, Apple Books, Kobo, Google Play and the rest. (To set the book’s cover image alone, with no export, press Create Thumbnail above the cover.)'

/** Lengths in inches; `width` and `height` are the whole wrap's, with bleed. */
export interface SpreadFigures {
  width: number
  height: number
  trim: { width: number; height: number }
  spine: number
  bleed: number
  safe: number
  printer: string
  binding: 'paperback' | 'hardcover'
}

/** Cleans a design, a `printCoverFor` or a page's request down to what sizes the wrap. */
export function spreadFor(value: unknown, fallbackPages = 200): CoverSpec {
  const { pages, paper, target, custom, bound } = asRecord(value)
  return compact({
    pages: isWhole(pages, 1) ? pages : fallbackPages,
    paper: paper === 'white' ? 'white' : 'cream',
    target: cleanTarget(target),
    custom: custom ? cleanCustom(custom) : undefined,
    bound: oneOf(BOUND_SIDES, bound),
  })
}

/** "KDP", "Lulu", or the name that the author gave her own printer. */
export function printerOf(spec: CoverSpec): string {
  const { printer } = targetOf(spec)
  return printer === 'Other' ? cleanCustom(spec.custom).label : printer
}

/** What a printed cover's file name says after the title. */
export function coverNameParts(spec: CoverSpec): string[] {
  const { binding, printerName = printerOf(spec) } = targetOf(spec)
  return [binding === 'hardcover' ? 'hc' : 'pb', namePart(printerName), `${spec.pages}pgs`]
}

export function spreadFigures(size: string, spec: CoverSpec): SpreadFigures {
  const { width, height, bleed, panels } = geometryOf(size, spec, 'wrap')
  const { binding } = targetOf(spec)
  const trim = trimOf(size)
  return { width, height, trim, spine: panels.spine.w, bleed, safe: SAFE, printer: printerOf(spec), binding }
}

/** "6 × 9" */
export function dimensions({ width, height }: { width: number; height: number }): string {
  return `${decimal(width, 3)} × ${decimal(height, 3)}`
}

export function coverSizeLines(figures: SpreadFigures): string[] {
  return [
    `Spread: ${dimensions(figures)} in. with bleed`,
    `Trim: ${dimensions(figures.trim)} in.`,
    `Spine: ${decimal(figures.spine, 3)} in.`,
  ]
}

export function coverSizeSaid(figures: SpreadFigures): string {
  return coverSizeLines(figures).join(' · ')
}

/** The line under a proof of the whole cover. */
export function printedCoverNote(spec: CoverSpec): string {
  const { printer, printerName, binding, bleed, barcode } = targetOf(spec)
  const bound = boundOf(spec)
  const name = printer === 'KDP' ? 'Amazon' : (printerName ?? printerOf(spec))
  const [kind, finish] =
    binding === 'hardcover'
      ? ['hardback', `wraps ${inchesSaid(bleed)} around the boards on every side`]
      : ['paperback', `trims ${inchesSaid(bleed)} off every outer edge`]
  const corner = barcode ? `, and adds its barcode to the back, lower ${spineSide('back', bound)}` : ''
  const turned = bound === 'right' ? ' Bound on the right: the front is on the left of the sheet.' : ''
  return `The ${kind} cover, as it is printed. ${name} ${finish}${corner}.${turned}`
}

export const isPdf = (file: string) => /\.pdf$/i.test(file)

/** The picture of a finished cover made elsewhere. A PDF's is the PNG that the window drew of it. */
export function uploadPictureOf(file: string): string {
  return isPdf(file) ? `${file}.png` : file
}

/** How a picture of these pixels suits a Kindle cover. The advice gives the height first, as KDP does. */
export function kindleSizeCheck(width: number, height: number): { good: boolean; says: string } {
  const size = `${width} × ${height} px`
  const ratio = height / width
  if (height < 1000 || width < 625)
    return { good: false, says: `Too small for KDP (${size}). Use at least 1,000 × 625; 2,560 × 1,600 is ideal.` }
  if (ratio < 1.5 || ratio > 1.7) {
    const says = `${size}. KDP’s ideal shape is 1.6 : 1 (height to width); this is ${ratio.toFixed(2)} : 1.`
    return { good: false, says }
  }
  return { good: true, says: `${size}. Good size and shape for Kindle.` }
}
