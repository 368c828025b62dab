// What the main process, the order's preview window and the order dialog tell each other. Lengths are in inches.

import type { ProofFile } from '../print/proof'
import type { PrintFinding } from './findings'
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
  /** The PDF that `publish-print` has just saved, and its page count. */
  interiorFile: string
  pages: number
}

export interface OrderPreviewJob {
  title: string
  pages: number
  /** A book that reads right to left opens the other way round. */
  rightToLeft: boolean
  interior: ProofFile
  /** The whole wrap, as a data URL. */
  coverPreview: string
  wrap: { width: number; height: number; bleed: number; spine: number }
  trim: { width: number; height: number }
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
