// A row of a table that was cut goes with its words, and so does a table. One whose cells were emptied by themselves stays.

import type { Node } from '@tiptap/pm/model'
import type { Transform } from '@tiptap/pm/transform'
import { is } from '../../model/nodeQueries'
import type { Range } from '../ranges'

/** `before` is the document from which one edit has cut the range, and `done` how many steps there were then. */
export function removeEmptiedRows(tr: Transform, before: Node, { from, to }: Range, done: number): void {
  const places: number[] = []
  before.nodesBetween(from, to, (node, pos) => {
    const mayGo = is(node, 'table', 'tableRow') && wordedCells(node) > 1
    if (mayGo) places.push(pos)
    return !node.isTextblock
  })
  for (const place of places.reverse()) {
    const { pos, deletedAfter } = tr.mapping.slice(done).mapResult(place)
    const { nodeAfter, parent } = tr.doc.resolve(pos)
    if (deletedAfter || !nodeAfter || wordedCells(nodeAfter) > 0) continue
    // A table needs its header.
    if (nodeAfter !== parent.firstChild || is(nodeAfter, 'table')) tr.delete(pos, pos + nodeAfter.nodeSize)
  }
}

/** Those that hold words, or a picture or the like. */
function wordedCells(node: Node): number {
  if (is(node, 'table', 'tableRow')) return node.children.reduce((count, child) => count + wordedCells(child), 0)
  let isWorded = false
  node.descendants((child) => {
    isWorded ||= child.isText ? !!child.text?.trim() : child.isAtom
  })
  return Number(isWorded)
}
