/** How the text of a book's pages is written. */
export const BOOK_FORMATS = ['classic', 'markdown'] as const
export type BookFormat = (typeof BOOK_FORMATS)[number]
