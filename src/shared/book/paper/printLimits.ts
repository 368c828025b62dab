import { PAGE_SIZES, type PageSizeId } from './pageSizes'

/** The inside margin that the holes of a coil or rings need, in inches. */
export const SPIRAL_HOLE_MARGIN = 0.75

// What KDP binds. The most pages of a paperback depend on its size.
export const HARDCOVER_PAGES = { min: 75, max: 550 } as const
export const PAPERBACK_MIN_PAGES = 24

/** The papers of a printer at home, in inches. */
export const PRINTER_PAPER = {
  letter: { label: 'US Letter', width: 8.5, height: 11 },
  a4: { label: 'A4', width: 8.27, height: 11.69 },
} as const

/** The large sizes cost more to print. */
export function isLargeTrim(size: PageSizeId): boolean {
  return PAGE_SIZES[size].width > 6.12 || PAGE_SIZES[size].height > 9
}

/** Two such pages fit side by side on a sheet that is turned sideways. */
export function isNarrowTrim(size: PageSizeId): boolean {
  return PAGE_SIZES[size].width <= 7
}
