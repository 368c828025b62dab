// Blocks that the editor shows but does not edit. Each keeps its text from the page file in `raw`, and that is what
// is written back.

import { Node } from '@tiptap/core'
import { CLASS } from '../../../shared/book/markup'
import { PAGE_BREAK, PAGE_BREAK_LABELS, pageBreakSide } from '../../../shared/book/text/pageBreaks'
import { classicTableView, illustrationView, pageBreakView, rawBlockView, writeLineView } from '../look/blockViews'
import { textAttribute } from './attributes'

const WRITE_LINE = '_'.repeat(47)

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
  // A click or an arrow key must not select it, for the next letter would replace it. See `guardedBlocks`.
  selectable: false,
  renderHTML: ({ HTMLAttributes }) => [
    'div',
    { ...HTMLAttributes, class: CLASS.rawBlock, title: 'Hidden Markdown (kept as is)' },
  ],
  addNodeView: () => rawBlockView,
})

export const illustration = Node.create({
  name: 'illustration',
  ...atomBlock('data-illus'),
  draggable: true,
  renderHTML: ({ HTMLAttributes }) => ['div', { ...HTMLAttributes, class: CLASS.illustration }],
  addNodeView: () => illustrationView,
})

export const pageBreak = Node.create({
  name: 'pageBreak',
  ...atomBlock('data-pagebreak', PAGE_BREAK),
  renderHTML: ({ node, HTMLAttributes }) => [
    'div',
    { ...HTMLAttributes, class: CLASS.pageBreakLine },
    PAGE_BREAK_LABELS[pageBreakSide(node.attrs.raw)],
  ],
  addNodeView: () => pageBreakView,
})

export const writeLine = Node.create({
  name: 'writeLine',
  ...atomBlock('data-write-line', WRITE_LINE),
  renderHTML: ({ HTMLAttributes }) => ['div', { ...HTMLAttributes, class: CLASS.writeLine }],
  addNodeView: () => writeLineView,
})

export const classicTable = Node.create({
  name: 'classicTable',
  ...atomBlock('data-table'),
  renderHTML: ({ HTMLAttributes }) => ['div', HTMLAttributes],
  addNodeView: () => classicTableView,
})
