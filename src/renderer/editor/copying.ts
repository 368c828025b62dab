// What other programs get when a piece of a page is copied.

import { Extension } from '@tiptap/core'
import { DOMSerializer, type Fragment, type Node, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { BOOK_FIELD_LABELS, fieldText, isBookField } from '../../shared/book/details/fields'
import { bookFieldValues, type FieldValues } from './bookFieldValues'
import { markPictures } from './copiedPictures'
import { cutNodes } from './model/cutNodes'

interface CopyingOptions {
  fieldValues?: FieldValues
  bookTitle?(): string | undefined
}

export const copying = Extension.create<CopyingOptions>({
  name: 'copying',
  addProseMirrorPlugins() {
    const { fieldValues, bookTitle } = this.options
    const shownName = ({ attrs }: Node) => shownText(attrs.name, fieldValues ?? bookFieldValues.get())
    const leafText = (leaf: Node) => {
      if (leaf.type.name === 'hardBreak') return '\n'
      return leaf.type.name === 'field' ? shownName(leaf) : ''
    }
    const { schema } = this.editor
    const nodes = DOMSerializer.nodesFromSchema(schema)
    nodes.field = (node) => ['span', { 'data-field': node.attrs.name }, shownName(node)]
    if (bookTitle) markPictures(nodes, bookTitle)
    return [
      new Plugin({
        props: {
          transformCopied: withoutEmptyEnd,
          clipboardSerializer: new DOMSerializer(nodes, DOMSerializer.marksFromSchema(schema)),
          // Tiptap's would part the items of a list by six empty lines.
          clipboardTextSerializer: ({ content }) => content.textBetween(0, content.size, '\n\n', leafText),
        },
      }),
    ]
  },
})

/**
 * A whole line is often selected up to the start of the next block. Copied along, that block's beginning would make a list
 * item, say, of the paragraph above which the line is pasted.
 */
function withoutEmptyEnd(slice: Slice): Slice {
  const rest = withoutEmptyLast(slice.content, slice.openEnd)
  const { content, openEnd } = rest?.content.size ? rest : slice
  return new Slice(content, slice.openStart, Math.max(openEnd, cutNodes(content, 'lastChild')))
}

/** Undefined when there is something in the text block with which this ends. */
function withoutEmptyLast(content: Fragment, open: number): Slice | undefined {
  const last = content.lastChild
  if (!last || open === 0) return undefined
  const before = content.cut(0, content.size - last.nodeSize)
  if (last.isTextblock) return last.childCount === 0 ? new Slice(before, 0, 0) : undefined
  const inner = withoutEmptyLast(last.content, open - 1)
  if (!inner?.content.size) return inner && new Slice(before, 0, 0)
  return new Slice(before.addToEnd(last.copy(inner.content)), 0, inner.openEnd + 1)
}

/** A field's words as they stand on the page, not the name by which only we know it. */
function shownText(name: string, { values, contents }: FieldValues): string {
  if (!isBookField(name)) return fieldText(name)
  if (name === 'contents') return contents.map(({ title }) => title).join('\n')
  return (name !== 'publisherMark' && values[name]) || `[${BOOK_FIELD_LABELS[name]}]`
}
