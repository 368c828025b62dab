// The nodes that hold no text of their own: the book gets what they stand for.

import type { Node } from '@tiptap/pm/model'
import { CLASS, classes } from '../../shared/book/markup'
import { bookPath } from '../../shared/book/pictures/bookPath'
import { CAPTION_LINE_BREAK, parseIllustration, pictureClass } from '../../shared/book/text/illustrations'
import { pageBreakSide } from '../../shared/book/text/pageBreaks'
import { escapeHtml } from '../../shared/escapeHtml'
import { classicTableHtml } from '../editor/formats/classic/classicTableHtml'
import { isField, valueOfField } from '../editor/model/nodeQueries'
import { element } from './element'
import type { BookContext } from './packageOptions'

const BREAK_CLASSES = { next: CLASS.breakNext, recto: CLASS.breakRecto, verso: CLASS.breakVerso }

/** Undefined for any other node. */
export function atomXhtml(node: Node, book: BookContext): string | undefined {
  switch (node.type.name) {
    case 'field':
      return isField(node, 'publisherMark') ? publisherMark(book) : escapeHtml(valueOfField(node, book.values))
    case 'classicTable':
      return classicTableHtml(node.attrs.raw)
    case 'pageBreak': {
      const side = book.target === 'print' ? pageBreakSide(node.attrs.raw) : 'next'
      return element('div', { class: classes(CLASS.pageBreak, BREAK_CLASSES[side]) })
    }
    case 'illustration':
      return illustration(node.attrs.raw, book)
    default:
      return undefined
  }
}

function publisherMark({ values, imageSrc }: BookContext): string {
  if (!values.publisherMark) return ''
  const alt = values.publisher?.trim() || 'Publisher'
  return element('img', { class: CLASS.bookMark, src: imageSrc(values.publisherMark), alt })
}

function illustration(comment: string, { folders, imageSrc }: BookContext): string {
  const drawn = parseIllustration(comment)
  const { file, caption, full, width = full ? 100 : undefined } = drawn
  const lines = caption.split(CAPTION_LINE_BREAK)
  const picture = element('img', {
    src: imageSrc(bookPath(folders.illustrations, file)),
    alt: lines.join(' '),
    class: classes(pictureClass(drawn)),
    style: width && `width:${width}%`,
  })
  const words = caption && element('p', { class: CLASS.caption }, lines.map(escapeHtml).join('<br/>'))
  return element('div', { class: classes(CLASS.illus, full && CLASS.full) }, picture + words)
}
