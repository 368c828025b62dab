import { Node } from '@tiptap/core'
import type { Node as PageNode } from '@tiptap/pm/model'
import { ATTRIBUTE, CLASS } from '../../../shared/book/markup'
import { type Note, noteColor, noteRole } from '../../../shared/book/notes'

export const note = Node.create({
  name: 'note',
  group: 'block',
  content: 'text*',
  marks: '',
  code: true,
  defining: true,

  addAttributes: () => ({
    by: {
      default: '',
      parseHTML: (element) => element.getAttribute('data-by'),
      renderHTML: ({ by }) => (by ? { 'data-by': by } : null),
    },
    role: {
      default: 'author',
      parseHTML: (element) => noteRole(element.getAttribute(ATTRIBUTE.role)),
      renderHTML: ({ role }) => ({ [ATTRIBUTE.role]: noteRole(role) }),
    },
    color: {
      default: '',
      parseHTML: (element) => noteColor(element.getAttribute('data-color')),
      renderHTML: ({ color }) => (color ? { 'data-color': color } : null),
    },
  }),

  parseHTML: () => [{ tag: 'div[data-note]', preserveWhitespace: 'full' }],
  renderHTML: ({ HTMLAttributes }) => ['div', { 'data-note': '', class: CLASS.bookNote, ...HTMLAttributes }, 0],
})

export function noteOf({ attrs, textContent }: PageNode): Note {
  return { by: attrs.by, role: attrs.role, color: attrs.color, text: textContent }
}
