import { asId } from '../ids'
import { asRecord, asText, isNumber } from '../values'

/** A book as it was at a time. */
export interface BookVersion {
  fingerprint: string
  at: number
}

/** Which book, and which version of it, a print order was made from. */
export interface OrderBook extends BookVersion {
  bookId: string
}

const ORDER_BOOKS_KEPT = 200

export function cleanOrderBooks(value: unknown): Record<string, OrderBook> | undefined {
  const kept: [string, OrderBook][] = []
  for (const [orderId, entry] of Object.entries(asRecord(value))) {
    const { bookId, at } = asRecord(entry)
    const fingerprint = asText(asRecord(entry).fingerprint)
    if (!asId(orderId) || !/^[0-9a-f]{64}$/.test(fingerprint)) continue
    if (typeof bookId === 'string' && bookId.length <= 64 && isNumber(at))
      kept.push([orderId, { bookId, fingerprint, at }])
  }
  return kept.length ? Object.fromEntries(kept.slice(-ORDER_BOOKS_KEPT)) : undefined
}
