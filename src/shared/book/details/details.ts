import type { BookWatermark } from '../../exchange/watermark'

export const BOOK_TYPES = [
  { id: 'fiction', label: 'Fiction (novel)' },
  { id: 'short-stories', label: 'Short stories' },
  { id: 'romantasy', label: 'Romantasy (romance and fantasy)' },
  { id: 'memoir', label: 'Memoir' },
  { id: 'nonfiction', label: 'Nonfiction' },
  { id: 'self-help', label: 'Self-help' },
  { id: 'poetry', label: 'Poetry' },
  { id: 'children', label: 'Children’s' },
  { id: 'workbook', label: 'Workbook' },
  { id: 'coloring', label: 'Coloring book' },
  { id: 'other', label: 'Something else' },
] as const
export type BookType = (typeof BOOK_TYPES)[number]['id']

/** The Book Details. */
export interface BookMeta {
  language: string
  title: string
  subtitle: string
  seriesName: string
  seriesNumber: string
  edition: string
  author: string
  /** For the back cover. */
  description: string
  /** For the store's page and the Kindle file. */
  kindleDescription: string
  authorBio: string
  keywords: string[]
  categories: string[]
  publisher: string
  /** Of the text, not of this edition. */
  publicDomain: boolean
  /** The imprint that first published the text. */
  firstPublished: string
  year: string
  isbn: string
  ebookIsbn: string
  /** The three pictures are paths from the book folder. */
  cover: string
  /** The author's own spread: back, spine and front in one. */
  printCover: string
  publisherMark: string
  tagline: string
  backLine: string
  bookType: BookType | ''
  audience: string
  reviewWatermark: boolean
  watermarkText: string
  translator?: string
  originalTitle?: string
  originalLanguage?: string
  fileNamesWithAuthor?: true
  /** What `printCover` was made for. */
  printCoverFor?: { pages: number; paper: 'white' | 'cream' }
  /** Without it, the choice made for all books applies. */
  watermarkOwn?: BookWatermark
}

export const EMPTY_META: BookMeta = {
  language: 'en',
  title: '',
  subtitle: '',
  seriesName: '',
  seriesNumber: '',
  edition: '',
  author: '',
  description: '',
  kindleDescription: '',
  authorBio: '',
  keywords: [],
  categories: [],
  publisher: '',
  publicDomain: false,
  firstPublished: '',
  year: '',
  isbn: '',
  ebookIsbn: '',
  cover: '',
  printCover: '',
  publisherMark: '',
  tagline: '',
  backLine: '',
  bookType: '',
  audience: '',
  reviewWatermark: true,
  watermarkText: '',
}

export function kindleDescription(meta: Pick<BookMeta, 'description' | 'kindleDescription'>): string {
  return meta.kindleDescription.trim() ? meta.kindleDescription : meta.description
}
