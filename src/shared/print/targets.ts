// What each printer needs of a cover. Lengths are in inches.

import { asRecord, asText, clamp, isNumber, oneOf } from '../values'
import type { PodSpec } from './podSpec'

/** In the order in which lists offer them. */
export const PRINT_TARGETS = [
  'kdp-paperback',
  'lulu-paperback',
  'copies-paperback',
  'other-paperback',
  'kdp-hardcover',
  'other-hardcover',
] as const

export type PrintTarget = (typeof PRINT_TARGETS)[number]
export type Paper = 'white' | 'cream'

export const DEFAULT_PRINT_TARGET: PrintTarget = 'kdp-paperback'

/** Words, and whatever must not be cut, stay this far inside the trim. */
export const SAFE = 0.25
/** Words on the spine stay this far clear of each fold. */
export const SPINE_SAFE = 0.0625
/** How far printing may shift the spine either way. */
export const SPINE_SHIFT = 0.125
/** How deep a line's ink is, as a share of its type size. */
export const SPINE_INK = 0.72
export const BARCODE = { width: 2, height: 1.2, inset: 0.25 }
export const SPINE_TEXT_MIN_PAGES = 79

export interface PrintTargetSpec {
  label: string
  /** "Other" is the author's own printer. */
  printer: 'KDP' | 'Lulu' | 'Other'
  binding: 'paperback' | 'hardcover'
  /** On a hardcover, the wrap that goes round the boards. */
  bleed: number
  spine(pages: number, paper: Paper): number
  /** Where the printer puts its own barcode on the back, when it does. */
  barcode: typeof BARCODE | null
  spineTextMinPages: number
  note: string
  /** The figures should be checked against the printer's own template before a first proof. */
  confirm: boolean
  printerName?: string
}

const KDP_PAGE_THICKNESS = { white: 0.002252, cream: 0.0025 }

function kdpSpine(extra: number): PrintTargetSpec['spine'] {
  return (pages, paper) => Math.max(0, pages) * KDP_PAGE_THICKNESS[paper] + extra
}

function spineAt(pagesPerInch: number, extra: number): PrintTargetSpec['spine'] {
  return (pages) => Math.max(0, pages) / pagesPerInch + extra
}

const PAPERBACK = { binding: 'paperback', bleed: 0.125, spineTextMinPages: SPINE_TEXT_MIN_PAGES } as const
const HARDCOVER = { binding: 'hardcover', bleed: 0.625, spineTextMinPages: SPINE_TEXT_MIN_PAGES } as const
const LULU = { ...PAPERBACK, printer: 'Lulu', spine: spineAt(444, 0.06), barcode: BARCODE, confirm: false } as const

export const PRINT_TARGET_SPECS: Record<PrintTarget, PrintTargetSpec> = {
  'kdp-paperback': {
    ...PAPERBACK,
    label: 'Paperback (KDP)',
    printer: 'KDP',
    spine: kdpSpine(0),
    barcode: BARCODE,
    confirm: false,
    note: 'Amazon’s paperback: an eighth of an inch of bleed, its barcode lower right on the back, words on the spine from 79 pages.',
  },
  'kdp-hardcover': {
    ...HARDCOVER,
    label: 'Hardcover (KDP)',
    printer: 'KDP',
    spine: kdpSpine(0.06),
    barcode: BARCODE,
    confirm: true,
    note: 'Amazon’s case laminate hardcover: the cover wraps five eighths of an inch around the boards on every side, and the spine is wider than a paperback’s for the same pages. Check the spine and wrap against KDP’s Cover Calculator template before the first proof.',
  },
  'other-paperback': {
    ...PAPERBACK,
    label: 'Paperback (other printer)',
    printer: 'Other',
    spine: spineAt(444, 0),
    barcode: null,
    confirm: true,
    note: 'A printer of your own: type its bleed, its paper’s pages per inch and any spine allowance from its template.',
  },
  'other-hardcover': {
    ...HARDCOVER,
    label: 'Hardback (other printer)',
    printer: 'Other',
    spine: spineAt(444, 0.06),
    barcode: null,
    confirm: true,
    note: 'A printer of your own: type its wrap, its paper’s pages per inch and the spine allowance for the boards from its template.',
  },
  'lulu-paperback': {
    ...LULU,
    label: 'Paperback (Lulu)',
    note: 'Lulu’s perfect-bound paperback on standard paper: an eighth of an inch of bleed, a spine of the page count over 444 plus 0.06 in, and its barcode lower right on the back when it supplies the ISBN. Keep that corner clear.',
  },
  'copies-paperback': {
    ...LULU,
    label: 'Paperback (printed copies)',
    note: 'The cover of printed copies, made for the printer they come from.',
  },
}

export function cleanTarget(value: unknown): PrintTarget {
  return oneOf(PRINT_TARGETS, value) ?? DEFAULT_PRINT_TARGET
}

/** A printer with figures of its own: the author's, as a cover design keeps it, or that of printed copies. */
export interface CustomPrinter {
  label: string
  bleed: number
  /** Pages in an inch of spine. */
  ppi: number
  spineExtra: number
  /** The printer puts its own barcode on the back. */
  barcode: boolean
}

const DEFAULT_CUSTOM_PRINTER = { label: 'Other printer', bleed: 0.125, ppi: 444 }

export function cleanCustom(value: unknown): CustomPrinter {
  const { label, bleed, ppi, spineExtra, barcode } = asRecord(value)
  return {
    label: asText(label).trim().slice(0, 60) || DEFAULT_CUSTOM_PRINTER.label,
    bleed: isNumber(bleed) ? clamp(bleed, 0, 1) : DEFAULT_CUSTOM_PRINTER.bleed,
    ppi: isNumber(ppi) ? clamp(ppi, 100, 1200) : DEFAULT_CUSTOM_PRINTER.ppi,
    spineExtra: isNumber(spineExtra) ? clamp(spineExtra, 0, 0.5) : 0,
    barcode: barcode === true,
  }
}

/** The printer of printed copies, as the `custom` of an order's cover. */
export function copiesPrinter({ name, bleed, spinePpi, spineExtra }: PodSpec): CustomPrinter {
  return { label: name, bleed, ppi: spinePpi, spineExtra, barcode: true }
}

export function inchesSaid(inches: number): string {
  if (inches === 0.125) return 'an eighth of an inch'
  if (inches === 0.625) return 'five eighths of an inch'
  return `${inches.toFixed(3)} in`
}

function forPrintedCopies(row: PrintTargetSpec, { label, bleed, ppi, spineExtra }: CustomPrinter): PrintTargetSpec {
  const extra = spineExtra ? ` plus ${spineExtra} in` : ''
  return {
    ...row,
    label: `Paperback (${label})`,
    printerName: label,
    bleed,
    spine: spineAt(ppi, spineExtra),
    note: `${label}’s perfect-bound paperback, which printed copies are made by: ${inchesSaid(bleed)} of bleed, a spine of the page count over ${ppi}${extra}, and its barcode lower right on the back when it supplies the ISBN. Keep that corner clear.`,
  }
}

function forOwnPrinter(row: PrintTargetSpec, own: CustomPrinter): PrintTargetSpec {
  return {
    ...row,
    label: `${row.binding === 'hardcover' ? 'Hardback' : 'Paperback'} (${own.label})`,
    bleed: own.bleed,
    spine: spineAt(own.ppi, own.spineExtra),
    barcode: own.barcode ? BARCODE : null,
  }
}

/** A target's row, with the printer's own figures put in. */
export function specFor(target: PrintTarget, custom?: unknown): PrintTargetSpec {
  const row = PRINT_TARGET_SPECS[target]
  if (row.printer === 'Other') return forOwnPrinter(row, cleanCustom(custom))
  return target === 'copies-paperback' && custom ? forPrintedCopies(row, cleanCustom(custom)) : row
}

export function spineWidth(pages: number, paper: Paper, target = DEFAULT_PRINT_TARGET, custom?: unknown): number {
  return specFor(target, custom).spine(pages, paper)
}
