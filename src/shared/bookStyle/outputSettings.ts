import { type BookStyle, DEFAULT_BOOK_STYLE } from './bookStyle'
import { cleanStyle } from './cleanStyle'

/** A look as a book takes it: numbering, chapter starts, running heads, page numbers and drop cap stay the book's. */
export function withOutputSettings(look: BookStyle, book: BookStyle): BookStyle {
  const { chapterNumbers, chapterNumberWords, chapterNumberLabel, chapterStart, runningHeads, pageNumbers, dropCap } =
    book
  const output = { chapterNumbers, chapterNumberWords, chapterNumberLabel, chapterStart, runningHeads, pageNumbers }
  return cleanStyle({ ...look, ...output, dropCap })
}

/** For comparing looks. */
export function withoutOutputSettings(style: BookStyle): BookStyle {
  return withOutputSettings(style, DEFAULT_BOOK_STYLE)
}
