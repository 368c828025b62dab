// Each printer's rules on the page setup and the page count, as sentences that name the setting to change.

import { isSpiral } from '../book/paper/bindings'
import { hasBleed, type PageSetup } from '../book/paper/pageSetup'
import { PAGE_SIZES, sizeName } from '../book/paper/pageSizes'
import { HARDCOVER_PAGES, PAPERBACK_MIN_PAGES, SPIRAL_HOLE_MARGIN } from '../book/paper/printLimits'
import { APP_SITE } from '../shell/site'
import { decimal } from '../values'
import { inches, kdpInsideMargin } from './figures'
import { type PodSpec, sizesOf } from './podSpec'

/**
 * In inches, like the two below: the least top, bottom and outside margins when no printer spec is
 * given.
 */
const KDP_MARGIN = 0.25
const KDP_BLEED_MARGIN = 0.375
const OFFICE_PRINTER_EDGE = 0.3

/** The sentences whose test held. */
export function sentences(...found: (string | false | undefined)[]): string[] {
  // A condition that fails leaves false or undefined, which becomes an empty array and so
  // vanishes; a sentence stays whole, and the order is kept.
  return found.flatMap((sentence) => sentence || [])
}

/** How near to the trim anything may be printed at the top, the bottom and the outside. */
export function leastMargin(setup: PageSetup, pod?: PodSpec): number {
  // A printer's spec comes first, so its safety holds even for a spiral-bound setup or one with
  // bleed.
  if (pod) return pod.safety
  if (isSpiral(setup)) return OFFICE_PRINTER_EDGE
  return hasBleed(setup) ? KDP_BLEED_MARGIN : KDP_MARGIN
}

/**
 * The left margin is left out because it is the binding side, which has a larger need and a
 * sentence of its own.
 */
function leastOuterMargin({ margins }: PageSetup): number {
  return Math.min(margins.top, margins.bottom, margins.right)
}

/**
 * Both bounds are allowed values: with a minimum of 75 pages, 74 is refused and 75 passes.
 */
function hardcoverChecks(pages: number, { size }: PageSetup): string[] {
  const { min, max } = HARDCOVER_PAGES
  return sentences(
    !PAGE_SIZES[size].hardcover && `KDP does not make hardcovers at ${sizeName(size)} (Settings → Page).`,
    pages < min && `KDP hardcovers need at least ${min} pages; this is ${pages}.`,
    pages > max && `KDP hardcovers can have at most ${max} pages; this is ${pages}.`,
  )
}

function paperbackChecks(pages: number, { size }: PageSetup): string[] {
  // The page limit belongs to the size, since larger pages may allow fewer: US Letter stops at
  // 590, so 591 is refused.
  const { paperback, maxPages } = PAGE_SIZES[size]
  return sentences(
    !paperback && `KDP makes ${sizeName(size)} only as a hardcover (Settings → Page).`,
    pages < PAPERBACK_MIN_PAGES && `KDP paperbacks need at least ${PAPERBACK_MIN_PAGES} pages; this is ${pages}.`,
    pages > maxPages &&
      `A KDP paperback of ${sizeName(size)} can have at most ${maxPages} pages (fewer on cream paper or in color); this is ${pages}.`,
  )
}

/**
 * Reached only for bindings other than spiral and without a printer's spec, so the least margin
 * here is 0.25 in, or 0.375 in with bleed. The inside margin depends on the page count instead, so
 * a book that grows can start to fail with its settings unchanged.
 */
function kdpChecks(pages: number, setup: PageSetup): string[] {
  const inside = setup.margins.left
  const needed = kdpInsideMargin(pages)
  const least = leastMargin(setup)
  const whose = hasBleed(setup) ? 'a KDP book with bleed (Settings → Page)' : 'KDP'
  return sentences(
    ...(setup.binding === 'hardcover' ? hardcoverChecks(pages, setup) : paperbackChecks(pages, setup)),
    inside < needed &&
      `Inside margin is ${inside} in; KDP needs at least ${needed} in for ${pages} pages (Settings → Page → Inside margin).`,
    leastOuterMargin(setup) < least && `Top, bottom and outside margins must be at least ${least} in for ${whose}.`,
  )
}

/**
 * Takes no page count, as no limit on pages is applied to a book that is printed at home or in a
 * copy shop. The figures are advice about holes and office printers.
 */
function spiralChecks(setup: PageSetup): string[] {
  const { size, margins } = setup
  return sentences(
    margins.left < SPIRAL_HOLE_MARGIN &&
      `The binding-edge margin is ${margins.left} in; the holes for a coil or rings need about ${SPIRAL_HOLE_MARGIN} in (Settings → Page).`,
    leastOuterMargin(setup) < OFFICE_PRINTER_EDGE &&
      `Most office printers cannot print closer than about ${OFFICE_PRINTER_EDGE} in to the edge of the paper (Settings → Page → Margins).`,
    size !== 'letter' &&
      size !== 'a4' &&
      `The page is ${sizeName(size)}. Home and copy-shop printing is simplest on US Letter or A4 (Settings → Page).`,
  )
}

/** A book that was never laid out has 0 pages, which is not too few. */
export function luluChecks(pages: number, setup: PageSetup, pod: PodSpec): string[] {
  // These limits come from the spec and not from constants, so a new spec changes both the tests
  // and the wording.
  const { minPages, maxPages, safety, gutter } = pod
  const sizes = sizesOf(pod)
  // Compared with safety and gutter together, 0.5 + 0.2 = 0.7 in for the built-in spec. The sum is
  // rounded first, because 0.4 + 0.2 comes to slightly more than 0.6 in floating point and would
  // refuse a margin of exactly 0.6.
  const inside = setup.margins.left
  // The first entry has three outcomes: no known size asks for an update, an unlisted size names
  // those on offer, and a listed size adds nothing.
  return sentences(
    sizes.length === 0
      ? `This copy of Folvane cannot make files for the printer printed copies come from now. Update Folvane (${new URL(APP_SITE).host}) to order them.`
      : !sizes.includes(setup.size) &&
          `Printed copies come in ${sizes.map(sizeName).join(' or ')} for now; this book is ${sizeName(setup.size)} (Settings → Page).`,
    isSpiral(setup) && 'A spiral-bound book cannot be ordered as printed copies: they are perfect-bound paperbacks.',
    pages > 0 && pages < minPages && `Printed copies need at least ${minPages} pages; this book is ${pages}.`,
    pages > maxPages && `Printed copies can have at most ${maxPages} pages; this book is ${pages}.`,
    leastOuterMargin(setup) < safety &&
      `Top, bottom and outside margins must be at least ${inches(safety)} for printed copies (Settings → Page → Margins).`,
    inside < decimal(safety + gutter) &&
      `The inside margin must be at least ${inches(safety + gutter)} for printed copies (${inches(safety)} of safety plus ${inches(gutter)} of gutter); it is ${inches(inside)} (Settings → Page → Inside margin).`,
  )
}

/** The checks as Author view shows them, which has no page settings to send the author to. */
export function checksForAuthor(checks: string[]): string[] {
  // The hint is added once, at the end, however many checks mention the settings. It is found by
  // the literal words, so a check that words the path differently would go without it.
  return sentences(
    ...checks,
    checks.some((check) => check.includes('Settings → Page')) &&
      '“Settings → Page” is in Editor view. If you have Author view only, ask your editor or publisher.',
  )
}

/**
 * One set of rules applies at a time: with a spec the KDP and spiral rules are skipped, and
 * luluChecks itself turns down spiral binding.
 */
export function printChecks(pages: number, setup: PageSetup, pod?: PodSpec): string[] {
  if (pod) return luluChecks(pages, setup, pod)
  return isSpiral(setup) ? spiralChecks(setup) : kdpChecks(pages, setup)
}
