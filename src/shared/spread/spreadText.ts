// Tells by its text that a page prints as a spread. The editor's document tells it exactly (`spreadStateOf`).

import type { BookMeta } from '../book/details/details'
import { commentsIn } from '../book/text/delimited'
import { headingsOf } from '../book/text/headings'
import { namedPictures } from '../draft/pictures'
import { pictureFiles, readSpreadComment } from './design'

/** A spread prints no heading. One that is put on a page without a design of its own even ends its spread. */
export function readsAsSpread(text: string, { bookType }: BookMeta): boolean {
  if (/<!--\s*SPREAD:/.test(text)) return true
  if (bookType !== 'children' || headingsOf(text).length > 0) return false
  const { illus, images } = namedPictures(text)
  return illus.length + images.length > 0
}

/** The pictures of the page's own design, by their paths in the book. */
export function picturesOfDesign(text: string): string[] {
  return commentsIn(text).flatMap((comment) => pictureFiles(readSpreadComment(comment)?.layers ?? []))
}
