// The author's answers about a new book, and what each kind of book starts with.
import type { BookType } from './details/details'

export interface BookPlan {
  type: BookType
  summary: string
  genre: string
  audience: string
  promise: string
  period: string
  /** One chapter title per line. Blank lines are allowed and ignored. */
  outline: string[]
  /** Used when there is no outline; 0 means the default of the type. */
  chapterCount: number
  dedication: boolean
  epigraph: boolean
  /** What an imported draft brought for these pages. */
  dedicationText?: string
  epigraphText?: string
}

interface GenreDefaults {
  chapters: number
  dedication: boolean
  epigraph: boolean
  /** An Introduction before the chapters and a Conclusion after them. */
  bookends: boolean
  /** What the numbered pages are called. */
  word: string
}

export const GENRE_DEFAULTS: Readonly<Record<BookType, GenreDefaults>> = {
  fiction: { chapters: 10, dedication: true, epigraph: true, bookends: false, word: 'Chapter' },
  'short-stories': { chapters: 8, dedication: true, epigraph: true, bookends: false, word: 'Story' },
  romantasy: { chapters: 12, dedication: true, epigraph: true, bookends: false, word: 'Chapter' },
  memoir: { chapters: 10, dedication: true, epigraph: true, bookends: false, word: 'Chapter' },
  nonfiction: { chapters: 8, dedication: true, epigraph: false, bookends: true, word: 'Chapter' },
  'self-help': { chapters: 8, dedication: true, epigraph: false, bookends: true, word: 'Chapter' },
  poetry: { chapters: 3, dedication: true, epigraph: true, bookends: false, word: 'Part' },
  children: { chapters: 5, dedication: true, epigraph: false, bookends: false, word: 'Chapter' },
  workbook: { chapters: 8, dedication: false, epigraph: false, bookends: true, word: 'Chapter' },
  coloring: { chapters: 10, dedication: true, epigraph: false, bookends: false, word: 'Page' },
  other: { chapters: 5, dedication: false, epigraph: false, bookends: false, word: 'Chapter' },
}

export const MAX_PLANNED_CHAPTERS = 60
