// The HTML forms of nodes and marks as text, for Markdown pages and for the book's XHTML.

import { type Attrs, type DOMOutputSpec, Mark, type Node } from '@tiptap/pm/model'
import { attributesHtml, isVoidTag } from '../../../shared/elementHtml'
import { escapeHtml } from '../../../shared/escapeHtml'
import { isRecord } from '../../../shared/values'
import { isWrapMark } from '../model/foreignMarkdown'

export interface HtmlOptions {
  /** Changes a text before it is escaped. */
  text?: (text: string, parent: Node, index: number) => string
  /** Closes void elements. */
  xhtml?: boolean
  /** Elements that are left out with all they hold. */
  dropTags?: readonly string[]
  /** The HTML inside a text block that would be empty. */
  emptyTextblock?: string
  skip?: (node: Node) => boolean
  /** HTML in the place of a node, or nothing for its usual form. Its marks still wrap it. */
  render?: (node: Node, parent: Node) => string | null | undefined
  /** The attributes to write for an element. */
  attrs?: (tag: string, attrs: Attrs, source: Node | Mark | undefined) => Attrs
}

/** `content` is the HTML that fills the spec's hole. */
export function domSpecHtml(
  spec: DOMOutputSpec | string | undefined,
  content = '',
  source?: Node | Mark,
  options: HtmlOptions = {},
): string {
  if (typeof spec === 'string') return escapeHtml(spec)
  if (!Array.isArray(spec)) throw new Error('Unsupported render spec')
  const [name, ...children] = spec
  // A namespace may stand before the name.
  const tag = name.slice(name.lastIndexOf(' ') + 1)
  if (options.dropTags?.includes(tag)) return ''
  const own: Attrs = isRecord(children[0]) ? children.shift() : {}
  const opening = `<${tag}${attributesHtml(options.attrs?.(tag, own, source) ?? own)}`
  if (isVoidTag(tag)) return opening + (options.xhtml ? '/>' : '>')
  const inside = children.map((child) => (child === 0 ? content : domSpecHtml(child, content, source, options)))
  return `${opening}>${inside.join('')}</${tag}>`
}

export function nodeHtml(node: Node, options: HtmlOptions = {}): string {
  const content = inlineHtml(node, options) || (node.isTextblock ? options.emptyTextblock : '')
  return domSpecHtml(node.type.spec.toDOM?.(node), content, node, options)
}

/** The HTML of the node's children. */
export function inlineHtml(node: Node, options: HtmlOptions = {}): string {
  const runs: { marks: readonly Mark[]; html: string }[] = []
  node.forEach((child, _, index) => {
    if (options.skip?.(child)) return
    const html =
      options.render?.(child, node) ??
      (child.text ? escapeHtml(options.text?.(child.text, node, index) ?? child.text) : nodeHtml(child, options))
    // Where the lines of a file end is no part of the book, and does not cut a text in two.
    const marks = child.marks.filter((mark) => !isWrapMark(mark))
    const run = runs.at(-1)
    if (run && child.isText && node.child(index - 1).isText && Mark.sameSet(run.marks, marks)) run.html += html
    else runs.push({ marks, html })
  })
  const wrap = (inner: string, mark: Mark) => domSpecHtml(mark.type.spec.toDOM?.(mark, true), inner, mark, options)
  return runs.map(({ marks, html }) => marks.reduceRight(wrap, html)).join('')
}
