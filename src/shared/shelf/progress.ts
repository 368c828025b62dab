/** How long the open book is. */
export interface Progress {
  /** Words. */
  total: number
  /** Printed pages at the last layout; null when it was never laid out. */
  pages: number | null
}

/** A page with fewer words than this to a printed page says nothing about the book. */
const LEAST_WORDS_A_PAGE = 100

/** The book's printed pages, if the rest of it is set as the open page is. */
export function estimatedPages(pages: number, pageWords: number, bookWords: number): number | undefined {
  if (pages <= 0 || bookWords <= 0 || pageWords < pages * LEAST_WORDS_A_PAGE) return undefined
  return Math.max(pages, Math.round((pages * bookWords) / pageWords))
}
