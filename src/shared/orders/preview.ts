// What the main process, the order's preview window and the order dialog tell each other. Lengths are in inches.

import type { ProofFile } from '../print/proof'
import { decimal } from '../values'
import type { PrintFinding } from './findings'
import type { BookVersion } from './orderBooks'
import type { ShipTo } from './shipTo'

export const PREVIEW_TITLE = 'Preview the Printed Book'

/** What the author chose in the dialog's form. */
export interface OrderForm {
  copies: number
  shipTo: ShipTo
}

export interface OrderRequest {
  quantity: number
  shipTo: ShipTo
  /** The PDF that `publishPrint` has just saved, and its page count. */
  interiorFile: string
  pages: number
  /** What that has found wrong with its words. */
  ofWords?: string[]
  /** The book when its pages were read: the author may go on writing while they are laid out. */
  version: BookVersion
}

export interface OrderPreviewJob {
  title: string
  pages: number
  /** A book that reads right to left opens the other way round. */
  rightToLeft: boolean
  interior: ProofFile
  /** The whole wrap, as a data URL. */
  coverPreview: string
  wrap: Size & { bleed: number; spine: number; frontOnLeft?: boolean }
  trim: Size
  bleed: number
  safety: number
  findings: PrintFinding[]
  totalCents: number
  copies: number
}

export type OrderPreviewStatus =
  | { state: 'sending' | 'checking' | 'app-problems' }
  | { state: 'ready'; totalCents: number; pages: number }
  | { state: 'printer-problems'; problems: string[] }
  | { state: 'error'; text: string }

export interface ApprovedOrder {
  orderId: string
  totalCents: number
  pages: number
}

/** They carry the order's form, since the dialog may have been closed or changed meanwhile. */
export type OrderPreviewEvent =
  ({ type: 'approved' } & ApprovedOrder & OrderForm) | ({ type: 'remake' } & OrderForm) | { type: 'closed' }

/** The pages that face each other. The first stands alone, and so does the last of an even number. */
export function spreadsOf(pages: number): number[][] {
  const count = pages < 1 ? 0 : Math.floor(pages / 2) + 1
  return Array.from({ length: count }, (_, index) =>
    [2 * index, 2 * index + 1].filter((page) => page >= 1 && page <= pages),
  )
}

interface Size {
  width: number
  height: number
}

export interface Box extends Size {
  left: number
  top: number
}

/** A box in inches as percentages of its sheet. */
export function shareOf({ left, top, width, height }: Box, sheet: Size): Box {
  const percent = (length: number, whole: number) => decimal((100 * length) / whole, 2)
  return {
    left: percent(left, sheet.width),
    top: percent(top, sheet.height),
    width: percent(width, sheet.width),
    height: percent(height, sheet.height),
  }
}

function inset(sheet: Size, by: number): Box {
  return shareOf({ left: by, top: by, width: sheet.width - 2 * by, height: sheet.height - 2 * by }, sheet)
}

/** A page with its bleed. */
export function interiorPageSize(trim: Size, bleed: number): Size {
  return { width: trim.width + 2 * bleed, height: trim.height + 2 * bleed }
}

/** In percent of the page with its bleed. */
export function pageGuides(trim: Size, bleed: number, safety: number): { trim: Box; safety: Box } {
  const sheet = interiorPageSize(trim, bleed)
  return { trim: inset(sheet, bleed), safety: inset(sheet, bleed + safety) }
}

/** In percent of the wrap. */
export function wrapGuides(wrap: OrderPreviewJob['wrap']): { trim: Box; spine: Box } {
  const spine = { left: (wrap.width - wrap.spine) / 2, top: 0, width: wrap.spine, height: wrap.height }
  return { trim: inset(wrap, wrap.bleed), spine: shareOf(spine, wrap) }
}
