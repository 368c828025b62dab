// What other programs get when a piece of a page is copied.

import { Extension } from '@tiptap/core'
import { DOMSerializer, type Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { BOOK_FIELD_LABELS, fieldText, isBookField } from '../../shared/book/details/fields'
import { bookFieldValues, type FieldValues } from './bookFieldValues'

export const copying = Extension.create<{ fieldValues?: FieldValues }>({
  name: 'copying',
  addProseMirrorPlugins() {
    const { fieldValues } = this.options
    const shownName = ({ attrs }: Node) => shownText(attrs.name, fieldValues ?? bookFieldValues.get())
    const leafText = (leaf: Node) => {
      if (leaf.type.name === 'hardBreak') return '\n'
      return leaf.type.name === 'field' ? shownName(leaf) : ''
    }
    const { schema } = this.editor
    const nodes = DOMSerializer.nodesFromSchema(schema)
    nodes.field = (node) => ['span', { 'data-field': node.attrs.name }, shownName(node)]
    return [
      new Plugin({
        props: {
          clipboardSerializer: new DOMSerializer(nodes, DOMSerializer.marksFromSchema(schema)),
          // Tiptap's would part the items of a list by six empty lines.
          clipboardTextSerializer: ({ content }) => content.textBetween(0, content.size, '\n\n', leafText),
        },
      }),
    ]
  },
})

/** A field's words as they stand on the page, not the name by which only we know it. */
function shownText(name: string, { values, contents }: FieldValues): string {
  if (!isBookField(name)) return fieldText(name)
  if (name === 'contents') return contents.map(({ title }) => title).join('\n')
  return (name !== 'publisherMark' && values[name]) || `[${BOOK_FIELD_LABELS[name]}]`
}
