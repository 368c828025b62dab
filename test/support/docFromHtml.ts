import { DOMParser, type Node } from '@tiptap/pm/model'
import { schemaFor } from '../../src/renderer/editor/model/schema'
import type { BookFormat } from '../../src/shared/book/formats'

/** A document from the HTML forms of its nodes, with no page format in between. */
export function docFromHtml(html: string, format: BookFormat = 'markdown'): Node {
  const body = document.createElement('body')
  body.innerHTML = html
  return DOMParser.fromSchema(schemaFor(format)).parse(body, { preserveWhitespace: 'full' })
}
