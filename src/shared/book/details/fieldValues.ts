import { copyrightLines } from './copyright'
import type { BookMeta } from './details'
import type { BookField } from './fields'
import { translationFieldValues } from './translationLines'

/** The publisher's mark is the path of its picture. The contents are made of the pages, so they have no value. */
export type BookValues = Partial<Record<BookField, string>>

export function fieldValues(meta: BookMeta): BookValues {
  const { title, subtitle, author, publisher, publisherMark, year, isbn, ebookIsbn, firstPublished } = meta
  const asStored = { title, subtitle, author, publisher, publisherMark, year, isbn, ebookIsbn, firstPublished }
  return { ...asStored, ...copyrightLines(meta), ...translationFieldValues(meta) }
}
