import type { Attrs } from '@tiptap/pm/model'
import { domSpecHtml } from '../editor/formats/nodeHtml'

/** An element as XHTML. `content` is XHTML already. */
export function element(tag: string, attrs: Attrs, content = ''): string {
  return domSpecHtml([tag, attrs, 0], content, undefined, { xhtml: true })
}
