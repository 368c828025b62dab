// What printers cut from a page and what they ask of a book of so many pages. Lengths are in inches.

import { isRtl } from '../book/languages'
import { isOneSidedSpiral } from '../book/paper/bindings'
import { hasBleed, type PageSetup } from '../book/paper/pageSetup'
import { PAGE_SIZES } from '../book/paper/pageSizes'
import { decimal } from '../values'
import type { PodSpec } from './podSpec'
import { type Paper, spineWidth } from './targets'

export const KDP_BLEED = 0.125

export interface BleedCuts {
  top: number
  bottom: number
  inside: number
  outside: number
}

/** For a sentence: "0.125 in". */
export function inches(length: number): string {
  return `${decimal(length, 3)} in`
}

export function textWidthOf({ size, margins }: PageSetup): number {
  return PAGE_SIZES[size].width - margins.left - margins.right
}

export function textHeightOf({ size, margins }: PageSetup): number {
  return PAGE_SIZES[size].height - margins.top - margins.bottom
}

export function bleedCuts(setup: PageSetup, pod?: PodSpec): BleedCuts {
  const cut = pod ? pod.bleed : hasBleed(setup) ? KDP_BLEED : 0
  return { top: cut, bottom: cut, inside: pod ? cut : 0, outside: cut }
}

/**
 * The page to print on where ink must reach a sheet's edges, in inches. Chromium rounds a page to whole pixels, points
 * and printer's dots, which would leave a white line. So the sheet is drawn in the lower left of a larger page, and
 * `finishPdf` cuts that down. A twelfth of an inch is whole in all three units.
 */
export function oversizePage({ width, height }: { width: number; height: number }) {
  const twelfths = (length: number) => Math.ceil(decimal(length * 12)) / 12
  return { width: twelfths(width), height: twelfths(height) }
}

/**
 * An inside and an outside length as they lie on a page: [left, right]. The odd pages are the "right-hand" ones
 * also in a book that reads right to left, though that is bound on their right.
 */
export function leftAndRight(
  { inside, outside }: { inside: number; outside: number },
  page: 'odd' | 'even',
  setup: PageSetup,
  language: string,
): [number, number] {
  const boundOnLeft = isOneSidedSpiral(setup) || (page === 'odd') !== isRtl(language)
  return boundOnLeft ? [inside, outside] : [outside, inside]
}

/** The custom properties by which the proof draws where the printer will cut; none when nothing is cut. */
export function bleedCutVars(setup: PageSetup, language: string, pod?: PodSpec): Record<string, string> | null {
  const cuts = bleedCuts(setup, pod)
  if (Object.values(cuts).every((cut) => cut === 0)) return null
  const even = leftAndRight(cuts, 'even', setup, language)
  const odd = leftAndRight(cuts, 'odd', setup, language)
  return {
    '--cut-top': `${cuts.top}in`,
    '--cut-bottom': `${cuts.bottom}in`,
    '--cut-left-on-left': `${even[0]}in`,
    '--cut-right-on-left': `${even[1]}in`,
    '--cut-left-on-right': `${odd[0]}in`,
    '--cut-right-on-right': `${odd[1]}in`,
  }
}

/** The least inside margin that KDP takes. */
export function kdpInsideMargin(pages: number): number {
  if (pages <= 150) return 0.375
  if (pages <= 300) return 0.5
  if (pages <= 500) return 0.625
  return pages <= 700 ? 0.75 : 0.875
}

/** On either paper, since the cover is designed for one of them. */
export function kdpSpines(pages: number): string {
  const width = (paper: Paper) => spineWidth(pages, paper, 'kdp-paperback').toFixed(3)
  return `${width('white')} in on white paper, ${width('cream')} in on cream`
}

const SPIRAL_SHEET_THICKNESS = 0.004

const COIL_SIZES = [
  [0.25, '1/4'],
  [0.3125, '5/16'],
  [0.375, '3/8'],
  [0.4375, '7/16'],
  [0.5, '1/2'],
  [0.5625, '9/16'],
  [0.625, '5/8'],
  [0.75, '3/4'],
  [0.875, '7/8'],
  [1, '1'],
  [1.25, '1 1/4'],
  [1.5, '1 1/2'],
  [2, '2'],
] as const

export function spiralSheets(pages: number, setup: PageSetup): { sheets: number; thickness: number; coil?: string } {
  const sheets = isOneSidedSpiral(setup) ? pages : Math.ceil(pages / 2)
  const thickness = sheets * SPIRAL_SHEET_THICKNESS
  // The leaves need room to turn, and the covers come on top.
  const needed = decimal(thickness * 1.15 + 0.08)
  return { sheets, thickness, coil: COIL_SIZES.find(([size]) => size >= needed)?.[1] }
}
