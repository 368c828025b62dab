// A page's document as the plain texts that `shared/reviews` searches and compares.

import type { Node } from '@tiptap/pm/model'
import { OBJECT, positionalText, type TextBlock } from '../../../shared/reviews/text/locate'
import { is } from '../model/nodeQueries'

/** Neither white space nor an object. */
export const CHARACTER = /[^\s\ufffc]/g

export interface PageBlock extends TextBlock {
  readonly node: Node
  /** The page itself, or the list item, quotation or cell in which it stands. */
  readonly holder: Node | null
}

/** One character for each position. A line feed in a code block is a line break, not the end of a paragraph. */
export function textWithObjects(block: Node): string {
  let text = ''
  for (const child of block.children) text += child.text ?? OBJECT
  return block.type.spec.code ? text.replaceAll('\n', OBJECT) : text
}

/** As they read on the page, where a picture or a footnote's mark parts no word. */
export function wordsAmong(nodes: readonly Node[]): string {
  return nodes.map((node) => node.text ?? (is(node, 'hardBreak') ? ' ' : '')).join('')
}

/** The text blocks that the range touches, in order. */
export function textBlocksOf(doc: Node, from = 0, to = doc.content.size): PageBlock[] {
  const blocks: PageBlock[] = []
  doc.nodesBetween(from, to, (node, start, holder) => {
    if (node.isTextblock)
      blocks.push({ pos: start + 1, text: textWithObjects(node), note: is(node, 'note'), node, holder })
    return !node.isTextblock
  })
  return blocks
}

/** Without the Notes and empty lines that the range passes over. */
export function wordBlocksOf(doc: Node, from: number, to: number): PageBlock[] {
  return textBlocksOf(doc, from, to).filter(({ text, note }) => !note && text.trim())
}

/** As `FindPlace.original`: an offset in it plus `from` is a position. */
export function textBetweenBlocks(doc: Node, from: number, to: number): string {
  const blocks = wordBlocksOf(doc, from, to)
  const start = Math.min(from, blocks[0]?.pos ?? from)
  return positionalText(blocks, start).slice(from - start, to - start)
}
