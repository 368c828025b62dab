import { asRecord, isNumber } from '../values'

/** The label names a shelf in menus, the tab on the Bookshelf. */
export const BOOK_SHELVES = [
  { id: 'draft', label: 'Draft', tab: 'Drafts' },
  { id: 'proof', label: 'Proof', tab: 'Proofs' },
  { id: 'completed', label: 'Published', tab: 'Published' },
  { id: 'archived', label: 'Archived', tab: 'Archived' },
] as const
export type BookShelf = (typeof BOOK_SHELVES)[number]['id']

/** The shelf that a book stands on, and since when. A book without a mark is a draft. */
export interface ShelfMark {
  is: Exclude<BookShelf, 'draft'>
  at: number
}

export function isBookShelf(value: unknown): value is BookShelf {
  return BOOK_SHELVES.some((shelf) => shelf.id === value)
}

export function shelfOf(mark?: ShelfMark | null): BookShelf {
  return mark?.is ?? 'draft'
}

/** `done` is how older books said that they were published. */
export function cleanShelfMark(shelf: unknown, done?: unknown): ShelfMark | undefined {
  const { is, at } = asRecord(shelf)
  if (isBookShelf(is) && is !== 'draft' && isNumber(at)) return { is, at }
  const { at: doneAt } = asRecord(done)
  return isNumber(doneAt) ? { is: 'completed', at: doneAt } : undefined
}
