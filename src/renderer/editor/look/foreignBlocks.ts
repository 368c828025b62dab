// Paragraphs that are not in the book's script, such as a Hebrew one in an English book, whose words and punctuation
// would otherwise stand in the book's order. A right-to-left one also begins on the right. A left-to-right one keeps its
// place, as the copyright page of a Hebrew book does, which is often in English.

import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, PluginKey } from '@tiptap/pm/state'
import { Decoration } from '@tiptap/pm/view'
import { type Direction, foreignDirection } from '../../../shared/book/languages'
import { CLASS } from '../../../shared/book/markup'
import { is } from '../model/nodeQueries'
import { leadingTabs } from './blockClasses'
import { type BlockMarks, blockMarksPlugin } from './blockMarks'
import { storeSetting } from './settingPlugin'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    foreignBlocks: { setBookDirection(direction: Direction): ReturnType }
  }
}

/** Undefined for a block that runs as the book does. A line that hangs from its side of the page always does. */
export function foreignBlockDirection(block: Node, book: Direction): Direction | undefined {
  if (!is(block, 'paragraph', 'heading') || block.attrs.marker || block.attrs.hanging) return undefined
  return foreignDirection(block.textContent, book)
}

function directionDecorations(doc: Node, book: Direction, from: number, to: number): Decoration[] {
  const marks: Decoration[] = []
  doc.nodesBetween(from, to, (node, start) => {
    const direction = foreignBlockDirection(node, book)
    if (direction === 'rtl') marks.push(Decoration.node(start, start + node.nodeSize, { dir: direction }))
    if (direction === 'ltr') {
      const tabs = node.type.schema.nodes.classicTable ? leadingTabs(node) : 0
      const words = start + 1 + tabs
      // The tabs are the indent, and stay on the book's side of the page.
      marks.push(
        tabs
          ? Decoration.inline(words, words + 1, { class: CLASS.leftToRight })
          : Decoration.node(start, start + node.nodeSize, { class: CLASS.leftToRight }),
      )
      // The order of the words is settled anew after each line break.
      node.forEach((child, offset) => {
        const at = start + 1 + offset
        if (is(child, 'hardBreak'))
          marks.push(Decoration.inline(at, at + 1, { nodeName: 'span', class: CLASS.leftToRightAfter }))
      })
    }
    return !node.isTextblock
  })
  return marks
}

const key = new PluginKey<BlockMarks<Direction>>('foreignBlocks')

export function bookDirection(state: EditorState): Direction {
  return key.getState(state)?.setting ?? 'ltr'
}

export const foreignBlocks = Extension.create({
  name: 'foreignBlocks',
  addCommands: () => ({ setBookDirection: storeSetting(key) }),
  addProseMirrorPlugins: () => [blockMarksPlugin<Direction>(key, 'ltr', { decorate: directionDecorations })],
})
