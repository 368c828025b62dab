/** The Book Details that a page can show, in the order in which they are offered. */
export const BOOK_FIELD_LABELS = {
  title: 'Book title',
  subtitle: 'Subtitle',
  author: 'Author',
  publisher: 'Publisher',
  publisherMark: 'Publisher’s mark',
  year: 'Year',
  isbn: 'Paperback ISBN',
  ebookIsbn: 'eBook ISBN',
  firstPublished: 'First published',
  copyright: 'Copyright line',
  rights: 'Rights statement',
  translation: 'Translated by (line)',
  original: 'Original title (line)',
  contents: 'Contents',
} as const

export type BookField = keyof typeof BOOK_FIELD_LABELS

export const BOOK_FIELDS = Object.keys(BOOK_FIELD_LABELS) as readonly BookField[]

export function isBookField(name: string): name is BookField {
  return Object.hasOwn(BOOK_FIELD_LABELS, name)
}

/** A field in a page's text. Its name need not be one that we know. */
export const FIELD_RE = /\{\{(\w+)\}\}/g

export function fieldText(name: string): string {
  return `{{${name}}}`
}
