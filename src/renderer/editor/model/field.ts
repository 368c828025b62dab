import { type Editor, Node } from '@tiptap/core'
import { type BookField, fieldText } from '../../../shared/book/details/fields'
import type { FieldValues } from '../bookFieldValues'
import { fieldView } from '../look/fieldView'
import { textAttribute } from './attributes'

/** A value of the Book Details in the running text. */
export const field = Node.create<{ values?: FieldValues }>({
  name: 'field',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => textAttribute('name', 'data-field', 'title'),
  parseHTML: () => [{ tag: 'span[data-field]' }],
  renderHTML: ({ node, HTMLAttributes }) => ['span', HTMLAttributes, fieldText(node.attrs.name)],
  renderText: ({ node }) => fieldText(node.attrs.name),
  addNodeView() {
    return ({ node }) => fieldView(node.attrs.name, this.options.values)
  },
})

/** Does nothing in a note or a code block, which Tiptap would cut in two to make room. */
export function insertField({ state, view }: Editor, name: BookField): void {
  view.focus()
  if (state.selection.$from.parent.type.spec.code) return
  view.dispatch(state.tr.replaceSelectionWith(state.schema.node('field', { name })).scrollIntoView())
}
