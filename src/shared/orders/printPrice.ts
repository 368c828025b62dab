import { clamp } from '../values'

/** In US cents. */
const PRINT_PRICES = { copy: 1996, pageExtra: 2, shippingFirst: 499, shippingExtra: 150 }

/** The pages that the price of a copy covers. */
export const PAGE_LIMIT = 400
export const MAX_COPIES = 10
export const EXTRA_COPY_SHIPPING_CENTS = PRINT_PRICES.shippingExtra

/** For the whole order, without sales tax: the payment page adds that. */
export interface PrintQuote {
  copyCents: number
  pageExtraCents: number
  shippingCents: number
  totalCents: number
}

export function cleanCopies(value: unknown): number {
  return clamp(Math.floor(Number(value)) || 1, 1, MAX_COPIES)
}

export function cleanPageCount(value: unknown): number {
  return Math.max(0, Math.floor(Number(value)) || 0)
}

export function printPrice(pages: number, copies: number): PrintQuote {
  const count = cleanCopies(copies)
  const copyCents = PRINT_PRICES.copy * count
  const pageExtraCents = PRINT_PRICES.pageExtra * Math.max(0, cleanPageCount(pages) - PAGE_LIMIT) * count
  const shippingCents = PRINT_PRICES.shippingFirst + PRINT_PRICES.shippingExtra * (count - 1)
  return { copyCents, pageExtraCents, shippingCents, totalCents: copyCents + pageExtraCents + shippingCents }
}

export function copiesText(copies: number): string {
  return copies === 1 ? 'one copy' : `${copies} copies`
}
