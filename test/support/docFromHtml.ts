import type { Node } from '@tiptap/pm/model'
import { htmlToDoc } from '../../src/renderer/editor/formats/htmlToDoc'
import { schemaFor } from '../../src/renderer/editor/model/schema'
import type { BookFormat } from '../../src/shared/book/formats'

/** A document from the HTML forms of its nodes, with no page format in between. */
export function docFromHtml(html: string, format: BookFormat = 'markdown'): Node {
  return htmlToDoc(html, schemaFor(format))
}
