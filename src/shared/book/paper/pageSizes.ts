/** In CSS, on screen as on paper. */
export const PIXELS_PER_INCH = 96
export const POINTS_PER_INCH = 72

export interface PageSize {
  label: string
  /** Inches. */
  width: number
  height: number
  /** The most pages that a KDP paperback of this size may have. */
  maxPages: number
  paperback: boolean
  hardcover: boolean
  /** Offered first. */
  common?: true
}

/**
 * `extra` is spread last, so it can override the defaults: a paperback, no hardcover and 828
 * pages. A size that exists only as a hardcover has to switch `paperback` off.
 */
function size(label: string, width: number, height: number, maxPages = 828, extra?: Partial<PageSize>): PageSize {
  return { label, width, height, maxPages, paperback: true, hardcover: false, ...extra }
}

/**
 * The keys are the ids that a page setup holds, so renaming one makes setups with the old id
 * invalid. The order matters too: sizes that are not among the common ones are offered in the
 * order in which they stand here.
 */
export const PAGE_SIZES = {
  novel5x8: size('5 × 8 in (compact: mass-market style fiction, poetry)', 5, 8, 828, { common: true }),
  k506x781: size('5.06 × 7.81 in', 5.06, 7.81),
  k525x8: size('5.25 × 8 in', 5.25, 8),
  digest55x85: size('5.5 × 8.5 in (trade paperbacks, personal stories)', 5.5, 8.5, 828, {
    hardcover: true,
    common: true,
  }),
  trade6x9: size('6 × 9 in (the usual size: novels, memoirs, nonfiction)', 6, 9, 828, {
    hardcover: true,
    common: true,
  }),
  k614x921: size('6.14 × 9.21 in', 6.14, 9.21, 828, { hardcover: true }),
  k669x961: size('6.69 × 9.61 in', 6.69, 9.61),
  k7x10: size('7 × 10 in (textbooks, guides)', 7, 10, 828, { hardcover: true }),
  k744x969: size('7.44 × 9.69 in', 7.44, 9.69),
  k75x925: size('7.5 × 9.25 in', 7.5, 9.25),
  k8x10: size('8 × 10 in (picture books, cookbooks)', 8, 10),
  k825x6: size('8.25 × 6 in (landscape)', 8.25, 6, 800),
  k825x825: size('8.25 × 8.25 in (square)', 8.25, 8.25, 800),
  k85x85: size('8.5 × 8.5 in (square, children’s books)', 8.5, 8.5, 590),
  letter: size('8.5 × 11 in (US Letter: workbooks, journals, coloring books)', 8.5, 11, 590, { common: true }),
  a4: size('8.27 × 11.69 in (A4)', 8.27, 11.69, 780),
  k825x11: size('8.25 × 11 in (large hardcover)', 8.25, 11, 550, { paperback: false, hardcover: true }),
} as const

export type PageSizeId = keyof typeof PAGE_SIZES

/**
 * Checks own keys only; with `in`, an inherited name such as "toString" would pass as a size.
 */
export function isPageSizeId(value: unknown): value is PageSizeId {
  return typeof value === 'string' && Object.hasOwn(PAGE_SIZES, value)
}

/** The label without its note in brackets. */
export function sizeName(id: PageSizeId): string {
  // "6 × 9 in (the usual size: novels, memoirs, nonfiction)" becomes "6 × 9 in". A label without
  // brackets stays as it is.
  return PAGE_SIZES[id].label.replace(/\s+\(.*\)/, '')
}
