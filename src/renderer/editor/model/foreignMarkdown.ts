// What the document remembers of Markdown that another program wrote, so that saving the page does not change it.

import { Extension, Mark, Node } from '@tiptap/core'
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
 * On a space at which a line of the file ends. For everything but saving it is a space like any other; a line feed
 * in the text would show as a break, and turn into one at the first key.
 */
export const lineWrap = Mark.create({
  name: 'lineWrap',
  inclusive: false,
  keepOnSplit: false,
  parseHTML: () => [{ tag: 'span[data-md-wrap]' }],
  renderHTML: () => ['span', { 'data-md-wrap': '' }, 0],
})

/** `adjoins`: in the file this paragraph begins with a tab on the very next line after the one before it. */
export const adjoiningParagraphs = Extension.create({
  name: 'adjoiningParagraphs',
  addGlobalAttributes: () => [
    {
      types: ['paragraph'],
      attributes: {
        adjoins: { default: false, rendered: false, parseHTML: (element) => element.hasAttribute('data-md-adjoins') },
      },
    },
  ],
})
