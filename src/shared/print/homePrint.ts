// Printing at home on ordinary paper: a reading copy, or the book's own pages two to a sheet. Lengths are in inches.

import { withoutForbiddenSigns } from '../book/names'
import { PRINTER_PAPER } from '../book/paper/printLimits'
import { stamp } from '../exportName'
import { asList, asRecord, asText, compact, oneOf } from '../values'

export type HomePaper = keyof typeof PRINTER_PAPER

export interface LocalPrint {
  layout: 'reading' | 'two-up'
  paper: HomePaper
  twoSided: boolean
  /** The whole book is laid out, so that each page has its side and number, and only these sections are printed. */
  keep?: string[]
  /** Names what is printed, for the window and the file. */
  what: string
}

/** A cancelled dialog is `ok` without a file. */
export type SavePdfResult = { ok: true; file?: string } | { ok: false; error: string }

const MOST_KEPT = 2000
const NAME_CHARS = 80
/** Kept free at the paper's edges, where a printer cannot print. */
const SHEET_EDGE = 0.3

const cutName = (text: string) => text.slice(0, NAME_CHARS).replace(/\p{Surrogate}$/u, '')

export function cleanLocal(value: unknown): LocalPrint | null {
  const given = asRecord(value)
  const layout = oneOf(['reading', 'two-up'] as const, given.layout)
  if (!layout) return null
  const keep = asList(given.keep)
    .map((id) => asText(id))
    .filter((id) => /^ch\d{3,4}$/.test(id))
  return compact<LocalPrint>({
    layout,
    paper: given.paper === 'a4' ? 'a4' : 'letter',
    twoSided: given.twoSided === true,
    keep: keep.length > 0 ? keep.slice(0, MOST_KEPT) : undefined,
    what: cutName(withoutForbiddenSigns(asText(given.what))) || 'Pages',
  })
}

/** The name that Save PDF offers, without its extension. */
export function draftName(title: string, { layout, paper, what }: LocalPrint, today = new Date()): string {
  const book =
    cutName(
      withoutForbiddenSigns(title)
        .replace(/^[. ]+/, '')
        .trim(),
    ) || 'Untitled'
  const kind = layout === 'two-up' ? `Book Pages, 2 per ${PRINTER_PAPER[paper].label} sheet` : 'Reading Copy'
  return [book, what, kind, stamp(today).day].join(' - ')
}

/** The paper turned sideways, and how much smaller a book's page is printed on it. */
export function twoUpSheet(page: { width: number; height: number }, paper: HomePaper) {
  const { width: height, height: width } = PRINTER_PAPER[paper]
  const scale = Math.min((width / 2 - SHEET_EDGE) / page.width, (height - 2 * SHEET_EDGE) / page.height, 1)
  return { width, height, scale }
}

export function readingStats(pages: number, { paper }: LocalPrint): string {
  return `${pages} ${PRINTER_PAPER[paper].label} pages · reading copy, with room to write`
}

export function twoUpStats(printed: number, all: number, { paper, keep }: LocalPrint): string {
  const pages = keep ? `${printed} of the book’s ${all} pages, with their own page numbers` : `${all} book pages`
  return `${pages}, two to a sheet · ${Math.ceil(printed / 2)} ${PRINTER_PAPER[paper].label} sheet sides, turned sideways`
}
