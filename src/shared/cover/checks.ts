// What a printer or a store would object to. Each check is a sentence for the author; none stops an export.

import type { BookMeta } from '../book/details/details'
import { PAGE_SIZES, POINTS_PER_INCH, sizeName } from '../book/paper/pageSizes'
import { sentences } from '../print/printerChecks'
import { type Paper, SPINE_INK, SPINE_SAFE, SPINE_SHIFT, spineWidth } from '../print/targets'
import { coversBarcode } from './barcode'
import { boundFor, boundOf, spineSide } from './boundSide'
import type { CoverDesign, Panel, TextLayer } from './design'
import { drawnBox, geometryOf, layerBox, targetOf, trimSizeId } from './geometry'
import { isMovable } from './layers'
import { printerOf } from './printedCover'
import { SMALLEST_SPINE_WORDS, spineWordsRaw, textSize } from './textSizes'
import { layerText, templateHint, visibleText } from './words'

/** How far, in inches, a box may pass the sheet's edge unremarked. */
const OVERRUN_ALLOWED = 0.02

/** For the printed wrap. */
export function coverChecks(design: CoverDesign, meta: BookMeta, size: string): string[] {
  const trim = trimSizeId(size)
  // Empty when no box holds sample words, which makes the `samples &&` below yield nothing. The
  // other checks answer undefined or false when content, and the order of the arguments is the
  // order in which the author reads the sentences.
  const samples = sampleWords(visibleText(design))
  return sentences(
    thinSpineCheck(design, meta),
    spineCheck(design, meta),
    barcodeCheck(design, meta, size),
    languageCheck(design, meta),
    boundOf(design) === 'right' && rightBoundCheck(design),
    edgeCheck(design, size),
    titleCheck(design, meta),
    isKdpHardcover(design) &&
      !PAGE_SIZES[trim].hardcover &&
      `KDP does not make hardcovers at ${sizeName(trim)}. Export the paperback cover, or have the book set at a size KDP binds as a hardcover.`,
    samples &&
      `The cover still has the template’s sample words on it (${samples}). They show only here and are not printed. Type your own over them, or remove those boxes in Layers.`,
  )
}

/** For the eBook's cover. */
export function frontChecks(design: CoverDesign, meta: BookMeta): string[] {
  // Sample words on the back or the spine don't matter here, since the eBook's cover is the front
  // alone.
  const samples = sampleWords(visibleText(design).filter((layer) => layer.panel === 'front'))
  return sentences(
    titleCheck(design, meta),
    samples &&
      `The front still has the template’s sample words on it (${samples}). They show only here and are not in the eBook’s cover. Type your own over them, or remove those boxes in Layers.`,
  )
}

/** For a finished cover of the author's own, when the book's spine is no longer the one it was made for. */
export function printCoverDrift(meta: BookMeta, pages: number, paper: Paper): string | undefined {
  // Without a record of the pages and paper that the file was made for there is nothing to
  // compare, so no drift is reported.
  const was = meta.printCoverFor
  if (!meta.printCover || !was || (was.pages === pages && was.paper === paper)) return undefined
  // The judgement is on the file, not on the book: a file for 200 white pages is too wide once the
  // book has 150, and too narrow if the paper turns to cream.
  const judgement = spineWidth(pages, paper) > spineWidth(was.pages, was.paper) ? 'too narrow' : 'too wide'
  return `Your printed cover file was made for ${was.pages} pages on ${was.paper} paper; the book is now ${pages} on ${paper}, so its spine is ${judgement}. Replace the file with one sized for the book as it is, or set the pages and paper back.`
}

/** For the printed wrap, whoever made it: what lies in the design under a finished cover is not printed. */
export function wrapNotes(design: CoverDesign, meta: BookMeta, size: string): string[] {
  // The design's own pages and paper stand for the book as it is now, even when a finished file
  // replaces its artwork.
  return meta.printCover
    ? sentences(printCoverDrift(meta, design.pages, design.paper))
    : coverChecks(design, meta, size)
}

function printedOn(panel: Panel, design: CoverDesign, meta: BookMeta): TextLayer[] {
  // A box counts by the words it ends up with for this book, so one whose text comes out blank or
  // as mere spaces is no printed text. The title check and both spine checks rest on this.
  return visibleText(design).filter((layer) => layer.panel === panel && layerText(layer, meta).trim())
}

function sampleWords(boxes: TextLayer[]): string {
  // Boxes without a hint drop out through the empty list, and the Set names repeated words once:
  // two boxes that both say Genre give “Genre”. No hints at all give an empty string.
  return [...new Set(boxes.flatMap((box) => templateHint(box) ?? []))].map((words) => `“${words}”`).join(', ')
}

function isKdpHardcover(design: CoverDesign): boolean {
  return design.target === 'kdp-hardcover'
}

export function barcodeCheck(design: CoverDesign, meta: BookMeta, size: string): string | undefined {
  if (!coversBarcode(design, size, meta)) return undefined
  // The corner is the one next to the spine. On a book bound on the left the back touches the
  // spine with its right side, so the sentence says lower right; bound on the right, it says lower
  // left.
  return `Something on the back cover reaches into the lower ${spineSide('back', boundOf(design))} corner, where ${printerOf(design)} prints its barcode. Move it clear of the marked box.`
}

export function titleCheck(design: CoverDesign, meta: BookMeta): string | undefined {
  // Goes by the box's source, so a title typed into a custom box does not count. A title box that
  // comes out blank does not count either.
  if (printedOn('front', design, meta).some((layer) => layer.source === 'title')) return undefined
  return 'The front cover has no title on it.'
}

/** For words on a spine that is too thin to have any: `then` says what comes of them. */
export function thinSpineCheck(
  design: CoverDesign,
  meta: BookMeta,
  then = 'Remove the spine words, or they will be refused.',
): string | undefined {
  const { pages } = design
  const { spineTextMinPages } = targetOf(design)
  // The minimum itself is enough: where words need 79 pages, a book of 79 passes and one of 60
  // gets the sentence.
  if (pages >= spineTextMinPages || !printedOn('spine', design, meta).length) return undefined
  return `${printerOf(design)} prints words on the spine only from ${spineTextMinPages} pages; this book has ${pages}. ${then}`
}

/** A cover is often begun before the book's pages are counted. */
export function withoutRefusedSpineWords(design: CoverDesign): CoverDesign {
  // With enough pages the same object comes back. Otherwise the result is a copy without the
  // spine's text boxes; pictures on the spine stay, and the given design is left as it was.
  if (design.pages >= targetOf(design).spineTextMinPages) return design
  return { ...design, layers: design.layers.filter(({ kind, panel }) => kind !== 'text' || panel !== 'spine') }
}

/** Words that the printer takes, but may not print within the spine. */
export function spineCheck(design: CoverDesign, meta: BookMeta): string | undefined {
  const boxes = printedOn('spine', design, meta)
  const { pages, paper, target, custom } = design
  // A book below the minimum is left to `thinSpineCheck`, so the two never speak about the same
  // design.
  if (!boxes.length || pages < targetOf(design).spineTextMinPages) return undefined

  const spine = spineWidth(pages, paper, target, custom)
  // The height in points between the safe margins on both sides of the spine. At 100 pages 14 pt
  // words exceed it, and the advice rounds down to a whole 7 pt.
  const room = (spine - 2 * SPINE_SAFE) * POINTS_PER_INCH
  if (boxes.some((box) => box.size > room))
    return `The spine words are too tall for a ${pages}-page spine. Make them ${Math.max(5, Math.floor(room))} pt or smaller.`

  // The bare strip on one side of the largest words, in inches. `SPINE_INK` is the share of the
  // type size that counts as ink, and halving assumes that the words are centred. At 22 pt on a
  // 0.450 in spine about 0.12 in is left, just short of the shift allowed for.
  const beside = (spine - (SPINE_INK * Math.max(...boxes.map(textSize))) / POINTS_PER_INCH) / 2
  // With the margin, the size that the sentence advises passes.
  if (beside >= SPINE_SHIFT - 1e-9) return undefined
  // The 22 pt words above are told 20 pt. On a 100-page spine even 6 pt words lie too near the
  // folds and the fitting size is below `SMALLEST_SPINE_WORDS`, so the advice is to have no words.
  const fits = spineWordsRaw(pages, paper, target, custom)
  const advice = fits >= SMALLEST_SPINE_WORDS ? `Make them ${fits} pt or smaller` : 'Leave the spine without words'
  return `The spine words leave about ${beside.toFixed(2)} in beside them on a ${spine.toFixed(3)} in spine, and printing can shift a spine up to 1/8 in either way, so they may land on a fold, or over it onto the front or back. ${advice}, or keep them and accept that they may print off-centre.`
}

export function languageCheck(design: CoverDesign, { language }: BookMeta): string | undefined {
  // A design with no side of its own counts as bound on the left, so a right-to-left book whose
  // cover was never turned is caught here.
  if (boundFor(language) === boundOf(design)) return undefined
  return boundOf(design) === 'left'
    ? 'This book reads right to left, but its cover is bound on the left, so the front cover would be at the back of the book. Set Bound to “On the right” (Design, under Book Details).'
    : 'This book reads left to right, but its cover is bound on the right, so the front cover would be at the back of the book. Set Bound to “On the left” (Design, under Book Details).'
}

function rightBoundCheck(design: CoverDesign): string | undefined {
  // Expects a design bound on the right; `coverChecks` sees to that. The hardcover comes first
  // because it ends the matter, while the sentences below only advise on laying out or checking
  // such a cover.
  if (isKdpHardcover(design))
    return 'KDP does not make hardcovers that are bound on the right: its Hebrew and Yiddish hardcovers are left to right only. Export the paperback cover for KDP, or choose another printer for the hardback.'
  const { printer, barcode } = targetOf(design)
  // Where the printer adds no barcode, this check has nothing to say.
  if (!barcode) return undefined
  if (printer === 'KDP')
    return 'This cover is bound on the right, laid out as KDP lays out a right-to-left book: the front to the left of the spine, and KDP’s barcode in the back’s lower left. KDP does not say which way the spine’s words should run; here they read downwards, so look at the spine on a proof copy before a print run.'
  if (printer === 'Lulu')
    return 'This cover is bound on the right, laid out as Lulu asks for a right-to-left book: the front on the left of the file and the back on the right. Lulu does not say where its barcode goes on such a cover, or which way the spine’s words should run, so check its cover template and a proof copy. Lulu’s website will show the back cover as the book’s picture, and Lulu asks for the inside pages’ PDF in reverse order (the first page last): check the inside file before ordering.'
  return `This cover is bound on the right. Before the first order, check ${printerOf(design)}’s own cover template for a right-to-left book: where it wants the barcode, and which way the spine’s words run.`
}

function edgeCheck(design: CoverDesign, size: string): string | undefined {
  const sheet = geometryOf(size, design, 'wrap')
  // Hidden layers aren't drawn and fixed ones can't be pulled in, so neither is measured. A layer
  // for which `layerBox` gives nothing drops out as well.
  const overruns = design.layers
    .filter((layer) => !layer.hidden && isMovable(layer))
    .flatMap((layer) => layerBox(layer, sheet) ?? [])
    .map((box) => {
      // Measured as drawn, because long spine words are turned and their stored width then runs
      // down the sheet.
      const { x, y, w, h } = drawnBox(box)
      // The farthest reach past any of the four edges; a negative result means that the box lies
      // inside. A box that starts at x = -0.05 gives 0.05 and is reported, one at -0.01 is within
      // the allowance. Where the height is automatic, the foot adds 0 and can't cause a report.
      return Math.max(-x, x + w - sheet.width, -y, box.hAuto ? 0 : y + h - sheet.height)
    })
    .filter((overrun) => overrun > OVERRUN_ALLOWED)
  if (!overruns.length) return undefined
  // The words that change with the number of boxes. The sentence counts the boxes but gives the
  // reach of the worst one only.
  const [boxes, is, it] =
    overruns.length === 1 ? ['A box runs', 'is', 'it'] : [`${overruns.length} boxes run`, 'are', 'them']
  return `${boxes} past the edge of the cover (up to ${Math.max(...overruns).toFixed(2)} in beyond the bleed) and ${is} cut off there. Pull ${it} in if the cut is not wanted.`
}
