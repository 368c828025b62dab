import type { ShelfMark } from '../shelf/shelfMark'

/** The label names a shelf in menus, the tab on the Bookshelf. */
export const BOOK_SHELVES = [
  { id: 'draft', label: 'Draft', tab: 'Drafts' },
  { id: 'proof', label: 'Proof', tab: 'Proofs' },
  { id: 'completed', label: 'Published', tab: 'Published' },
  { id: 'archived', label: 'Archived', tab: 'Archived' },
] as const
export type BookShelf = (typeof BOOK_SHELVES)[number]['id']

export function isBookShelf(value: unknown): value is BookShelf {
  return BOOK_SHELVES.some((shelf) => shelf.id === value)
}

export function shelfOf(mark?: ShelfMark | null): BookShelf {
  return mark?.is ?? 'draft'
}
