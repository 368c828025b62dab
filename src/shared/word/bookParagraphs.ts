// The book's pages as a Word file has them: one paragraph after the other.

import { blocksOf, type TextBlock } from '../reviews/text/locate'
import { asRead, type ExportedPage, type Piece, pageTexts } from './asRead'

export interface BookPage {
  name: string
  /** Its text blocks that have words. */
  blocks: TextBlock[]
}

export interface BookParagraph {
  page: BookPage
  /** For each of its `pageTexts`, the index of the page's block, if it has words. */
  blocks: (number | undefined)[]
  pieces: Piece[]
  read: string
}

export function bookParagraphs(pages: readonly ExportedPage[]): BookParagraph[] {
  return pages
    .flatMap(({ name, paragraphs }) => {
      const texts: string[] = []
      const indexes = paragraphs.map((pieces) =>
        pageTexts(pieces).map((text) => (text ? texts.push(text) - 1 : undefined)),
      )
      const page: BookPage = { name, blocks: blocksOf(texts) }
      return paragraphs.map((pieces, at) => ({ page, blocks: indexes[at] ?? [], pieces, read: asRead(pieces) }))
    })
    .filter(({ read }) => read)
}
