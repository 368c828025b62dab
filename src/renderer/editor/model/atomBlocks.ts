// Blocks that the editor shows but does not edit. Each keeps its text from the page file in `raw`, and that is what
// is written back.

import { Node } from '@tiptap/core'
import { CLASS } from '../../../shared/book/markup'
import { PAGE_BREAK, PAGE_BREAK_LABELS, pageBreakSide } from '../../../shared/book/text/pageBreaks'
import { classicTableView, illustrationView } from '../look/blockViews'
import { textAttribute } from './attributes'

export const WRITE_LINE = '_'.repeat(47)

function atomBlock(htmlName: string, raw = '') {
  return {
    group: 'block',
    atom: true,
    addAttributes: () => textAttribute('raw', htmlName, raw),
    parseHTML: () => [{ tag: `div[${htmlName}]` }],
  }
}

/** What the page keeps and never prints: a comment, front matter, a footnote's text, HTML that we do not know. */
export const rawBlock = Node.create({
  name: 'rawBlock',
  ...atomBlock('data-md-raw'),
  selectable: false,
  renderHTML: ({ HTMLAttributes }) => [
    'div',
    { ...HTMLAttributes, class: CLASS.rawBlock, title: 'Hidden Markdown (kept as is)' },
  ],
})

export const illustration = Node.create({
  name: 'illustration',
  ...atomBlock('data-illus'),
  draggable: true,
  renderHTML: ({ HTMLAttributes }) => ['div', { ...HTMLAttributes, class: CLASS.illustration }],
  addNodeView: () => (props) => ({ dom: illustrationView(props.node.attrs.raw) }),
})

export const pageBreak = Node.create({
  name: 'pageBreak',
  ...atomBlock('data-pagebreak', PAGE_BREAK),
  renderHTML: ({ node, HTMLAttributes }) => [
    'div',
    { ...HTMLAttributes, class: CLASS.pageBreakLine },
    PAGE_BREAK_LABELS[pageBreakSide(node.attrs.raw)],
  ],
})

export const writeLine = Node.create({
  name: 'writeLine',
  ...atomBlock('data-write-line', WRITE_LINE),
  renderHTML: ({ HTMLAttributes }) => ['div', { ...HTMLAttributes, class: CLASS.writeLine }],
})

export const classicTable = Node.create({
  name: 'classicTable',
  ...atomBlock('data-table'),
  renderHTML: ({ HTMLAttributes }) => ['div', HTMLAttributes],
  addNodeView: () => (props) => ({ dom: classicTableView(props.node.attrs.raw) }),
})
