import { asRecord, isNumber, oneOf } from '../values'

const MARKED_SHELVES = ['proof', 'completed', 'archived'] as const

/** The shelf that a book stands on, and since when. A book without a mark is a draft. */
export interface ShelfMark {
  is: (typeof MARKED_SHELVES)[number]
  at: number
}

/** `done` is how older books said that they were published. */
export function cleanShelfMark(shelf: unknown, done?: unknown): ShelfMark | undefined {
  const mark = asRecord(shelf)
  const is = oneOf(MARKED_SHELVES, mark.is)
  if (is && isNumber(mark.at)) return { is, at: mark.at }
  const { at } = asRecord(done)
  return isNumber(at) ? { is: 'completed', at } : undefined
}
