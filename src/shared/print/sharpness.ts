// How large a picture prints, and so how sharp. Lengths are in inches.

import { hasBleed, type PageSetup } from '../book/paper/pageSetup'
import { PAGE_SIZES, PIXELS_PER_INCH } from '../book/paper/pageSizes'
import { PICTURE_SIZES, type PictureSize } from '../book/pictures/pictureSizes'
import { decimal } from '../values'
import { KDP_BLEED, textHeightOf, textWidthOf } from './figures'
import type { Pixels } from './survey'

/** The dots per inch that a picture needs to print sharp. */
export const KDP_DPI = 300
/** Printers can show little more than they ask for. */
export const PHOTO_DPI = 400

/** Without any of these a picture prints at its natural size. */
export interface Placement {
  /** It fills its page. */
  page?: boolean
  ownPage?: boolean
  /** Of the text's width. */
  share?: number
}

/** The sheet that a picture covers when it fills its page. */
export function filledPageSize(setup: PageSetup): { width: number; height: number } {
  const { width, height } = PAGE_SIZES[setup.size]
  return hasBleed(setup) ? { width: width + KDP_BLEED, height: height + 2 * KDP_BLEED } : { width, height }
}

/** The most that a picture takes on a page of its own. */
export function ownPageRoom(setup: PageSetup): { width: number; height: number } {
  return { width: textWidthOf(setup), height: textHeightOf(setup) - 0.5 }
}

function printedWidth({ width, height }: Pixels, setup: PageSetup, how: Placement): number {
  const textWidth = textWidthOf(setup)
  if (how.page) {
    const sheet = filledPageSize(setup)
    return Math.max(sheet.width, (sheet.height * width) / height)
  }
  if (how.ownPage) return Math.min(textWidth, (ownPageRoom(setup).height * width) / height)
  return how.share ? textWidth * how.share : Math.min(width / PIXELS_PER_INCH, textWidth)
}

export function printSharpness(pixels: Pixels, setup: PageSetup, how: Placement = {}): { inches: number; dpi: number } {
  const inches = printedWidth(pixels, setup, how)
  return { inches: decimal(inches, 2), dpi: Math.round(pixels.width / Math.max(0.01, inches)) }
}

/** The ordinary picture size that comes nearest to a printed width; of two that are as near, the smaller. */
export function sizeForWidth(inches: number, setup: PageSetup): PictureSize['id'] {
  const percent = (100 * inches) / textWidthOf(setup)
  const distance = (size: { percent: number }) => decimal(Math.abs(size.percent - percent))
  const ordinary = PICTURE_SIZES.filter(({ id }) => id !== 'mark' && id !== 'page')
  return ordinary.reduce((nearest, size) => (distance(size) < distance(nearest) ? size : nearest)).id
}
