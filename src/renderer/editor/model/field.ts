import { Node } from '@tiptap/core'
import { fieldText } from '../../../shared/book/fields'
import { fieldClass } from '../../../shared/book/markup'
import { textAttribute } from './attributes'

/** A value of the Book Details in the running text. */
export const field = Node.create({
  name: 'field',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => textAttribute('name', 'data-field', 'title'),
  parseHTML: () => [{ tag: 'span[data-field]' }],
  renderHTML: ({ node, HTMLAttributes }) => ['span', HTMLAttributes, fieldText(node.attrs.name)],
  renderText: ({ node }) => fieldText(node.attrs.name),
  // On screen the book's style finds the lines of the title page by the fields in them.
  addNodeView: () => (props) => ({ dom: chip(props.node.attrs.name) }),
})

function chip(name: string): HTMLElement {
  const span = document.createElement('span')
  span.className = `book-field ${fieldClass(name)}`
  span.textContent = fieldText(name)
  return span
}
