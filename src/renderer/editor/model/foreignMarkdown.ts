// What the document remembers of Markdown that another program wrote, so that saving the page does not change it.

import { Extension, Mark, Node } from '@tiptap/core'
import type { Mark as PageMark } from '@tiptap/pm/model'
import { CLASS } from '../../../shared/book/markup'
import { textAttribute } from './attributes'

/** A comment, a footnote's mark or a tag that we do not know, inside a paragraph. It is never printed. */
export const rawInline = Node.create({
  name: 'rawInline',
  group: 'inline',
  inline: true,
  atom: true,
  addAttributes: () => textAttribute('raw', 'data-md-inline', ''),
  parseHTML: () => [{ tag: 'span[data-md-inline]' }],
  renderHTML: ({ node, HTMLAttributes }) => [
    'span',
    { ...HTMLAttributes, class: CLASS.rawInline, title: `Hidden Markdown (kept as is): ${node.attrs.raw}` },
  ],
})

/**
 * Marks a space that is a soft line break in the file. A real line feed in the text would show as a break, and become
 * one at the first key.
 */
export const lineWrap = Mark.create({
  name: 'lineWrap',
  inclusive: false,
  keepOnSplit: false,
  parseHTML: () => [{ tag: 'span[data-md-wrap]' }],
  renderHTML: () => ['span', { 'data-md-wrap': '' }, 0],
})

/** Raised and lowered text. No command makes it, so what is typed after it must stand on the line again. */
function shiftedText(name: 'sup' | 'sub') {
  return Mark.create({ name, inclusive: false, parseHTML: () => [{ tag: name }], renderHTML: () => [name, 0] })
}

export const raised = shiftedText('sup')
export const lowered = shiftedText('sub')

export function isWrapMark(mark: PageMark): boolean {
  return mark.type.name === 'lineWrap'
}

export const writtenForms = Extension.create({
  name: 'writtenForms',
  addGlobalAttributes: () => [
    {
      types: ['paragraph'],
      attributes: {
        // It begins with a tab, on the very next line after the paragraph before it.
        adjoins: { default: false, rendered: false, parseHTML: (element) => element.hasAttribute('data-md-adjoins') },
      },
    },
    {
      types: ['link', 'image'],
      attributes: {
        // Its ending, such as "][name]", when a definition elsewhere on the page has the address.
        reference: {
          default: null,
          rendered: false,
          parseHTML: (element) => element.getAttribute('data-md-reference'),
        },
      },
    },
  ],
})
