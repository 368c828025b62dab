import { isRtl } from '../languages'
import { copyrightLines } from './copyright'
import type { BookMeta } from './details'
import type { BookField } from './fields'
import { translationFieldValues } from './translationLines'

/** The publisher's mark is the path of its picture. The contents are made of the pages, so they have no value. */
export type BookValues = Partial<Record<BookField, string>>

const LEFT_TO_RIGHT_MARK = '\u200e'

export function fieldValues(meta: BookMeta): BookValues {
  const { title, subtitle, author, publisher, publisherMark, year, isbn, ebookIsbn, firstPublished } = meta
  const asStored = { title, subtitle, author, publisher, publisherMark, year, isbn, ebookIsbn, firstPublished }
  // These two are English in every book. In one that reads right to left, the last full stop would lead its line.
  const english = (line: string) => (isRtl(meta.language) && line.endsWith('.') ? line + LEFT_TO_RIGHT_MARK : line)
  const { copyright, rights } = copyrightLines(meta)
  return { ...asStored, copyright: english(copyright), rights: english(rights), ...translationFieldValues(meta) }
}
