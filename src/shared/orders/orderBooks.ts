import { asId } from '../ids'
import { asRecord, asText, isNumber } from '../values'

/** Which book, and which version of it, a print order was made from. */
export interface OrderBook {
  bookId: string
  fingerprint: string
  at: number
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
