/*
 * Defines how a book's page is laid out and turns untyped input into a valid setup.
 * `cleanPageSetup` takes each field by itself, so one bad value does not cost the others, and
 * leaves optional fields out where they do not apply. The page size and the margins fall back to a
 * given setup. What is stored depends on the size table, which decides whether a hardcover is
 * possible.
 */
import { cleanFont, cleanFontSize } from '../../bookStyle/styleValues'
import { asRecord, clamp, compact, isNumber } from '../../values'
import { isPageSizeId, PAGE_SIZES, type PageSizeId } from './pageSizes'

/** Inches. */
export interface Margins {
  top: number
  right: number
  bottom: number
  left: number
}

export interface PageSetup {
  size: PageSizeId
  margins: Margins
  /** Both are empty when the book style chooses. */
  fontFamily: string
  fontSize: string
  /** None is a paperback. */
  binding?: 'hardcover' | 'spiral'
  /** A spiral book that is printed on one side of each leaf. */
  sides?: 'one'
  bleed?: true
}

export const MAX_MARGIN = 3

export const DEFAULT_PAGE_SETUP: PageSetup = {
  size: 'trade6x9',
  margins: { top: 0.75, right: 0.75, bottom: 0.75, left: 0.75 },
  fontFamily: '',
  fontSize: '',
}

export const DEFAULT_TEXT_SIZE = '11pt'

/** In points. */
export function textSizeOf({ fontSize }: Pick<PageSetup, 'fontSize'>): number {
  return Number.parseFloat(fontSize || DEFAULT_TEXT_SIZE)
}

export function hasBleed(setup: { bleed?: unknown; binding?: unknown }): boolean {
  return setup.bleed === true && setup.binding !== 'spiral'
}

function clampMargin(value: unknown, fallback: number): number {
  // A blank string is not converted, because `Number` would make it 0, a valid margin, and the
  // fallback would not be used.
  const inches = typeof value === 'string' && value.trim() ? Number(value) : value
  return isNumber(inches) ? clamp(inches, 0, MAX_MARGIN) : fallback
}

/**
 * Judges by the size in the input itself, not by the fallback. A 5 × 8 hardcover loses its
 * binding, since that size has none, and `k825x11` becomes a hardcover even if no binding is
 * given, since it has no paperback. A spiral is accepted with any size.
 */
function cleanBinding({ size, binding, sides }: Record<string, unknown>): Pick<PageSetup, 'binding' | 'sides'> {
  if (binding === 'spiral') return sides === 'one' ? { binding, sides } : { binding }
  if (!isPageSizeId(size)) return {}
  const { hardcover, paperback } = PAGE_SIZES[size]
  return hardcover && (binding === 'hardcover' || !paperback) ? { binding: 'hardcover' } : {}
}

function cleanBleed(setup: Record<string, unknown>): true | undefined {
  // False becomes undefined, because the field is either true or absent.
  return hasBleed(setup) || undefined
}

/** A size or margin that is refused is taken from `current`; fonts and binding are not. */
export function cleanPageSetup(value: unknown, current = DEFAULT_PAGE_SETUP): PageSetup {
  const given = asRecord(value)
  const margin = (edge: keyof Margins) => clampMargin(asRecord(given.margins)[edge], current.margins[edge])
  return compact({
    size: isPageSizeId(given.size) ? given.size : current.size,
    margins: { top: margin('top'), right: margin('right'), bottom: margin('bottom'), left: margin('left') },
    fontFamily: cleanFont(given.fontFamily),
    fontSize: cleanFontSize(given.fontSize),
    ...cleanBinding(given),
    bleed: cleanBleed(given),
  })
}
