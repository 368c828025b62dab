// What the author deletes or types over may begin on the page and end in a note or a table's cell. ProseMirror would
// join what is left on both sides, and so print the note, or take words out of the book.

import { Extension } from '@tiptap/core'
import { deleteSelection } from '@tiptap/pm/commands'
import { type Node, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, Selection, TextSelection, type Transaction } from '@tiptap/pm/state'

export class SelectionOverEdges extends TextSelection {
  override replace(tr: Transaction, content = Slice.empty): void {
    deleteBlockByBlock(tr, this)
    if (content.size > 0) tr.selection.replace(tr, content)
  }

  override replaceWith(tr: Transaction, node: Node): void {
    deleteBlockByBlock(tr, this)
    tr.selection.replaceWith(tr, node)
  }
}

export const selectionOverEdges = Extension.create({
  name: 'selectionOverEdges',
  // Tiptap's deletes the range without asking the selection.
  addCommands: () => ({
    deleteSelection:
      () =>
      ({ state, dispatch }) =>
        deleteSelection(state, dispatch),
  }),

  addProseMirrorPlugins: () => [
    new Plugin({
      // Whatever selects text, the state has it as such a selection when it reaches over an edge.
      appendTransaction(_transactions, _before, state) {
        const { selection } = state
        const { $anchor, $head, $from, $to } = selection
        if (!(selection instanceof TextSelection) || selection instanceof SelectionOverEdges) return null
        return isolatedFrom($from) === isolatedFrom($to)
          ? null
          : state.tr.setSelection(new SelectionOverEdges($anchor, $head))
      },
      props: {
        handleDOMEvents: {
          // Left to the browser. The keys for tables would forget where the selection began.
          keydown: ({ state }, { key, shiftKey }) =>
            shiftKey && key.startsWith('Arrow') && state.selection instanceof SelectionOverEdges,
        },
      },
    }),
  ],
})

/** Where the note or cell round this position begins, or 0 in the page's own text. */
function isolatedFrom($pos: ResolvedPos): number {
  for (let depth = $pos.depth; depth > 0; depth--) if ($pos.node(depth).type.spec.isolating) return $pos.start(depth)
  return 0
}

/** Takes from each block what is selected of it. Leaves the caret where the selection began. */
export function deleteBlockByBlock(tr: Transaction, { $from, $to }: TextSelection): void {
  const steps = tr.steps.length
  const shared = $from.sharedDepth($to.pos)
  // A note or table that is selected from end to end goes altogether, not only its words.
  const first = isolatedBlock($from, shared, (depth) => $from.pos - $from.start(depth))
  const last = isolatedBlock($to, shared, (depth) => $to.end(depth) - $to.pos)
  const start = first ? $from.before(first) : $from.pos
  const end = last ? $to.after(last) : $to.pos

  const cuts: [from: number, to: number][] = []
  tr.doc.nodesBetween(start, end, (node, at) => {
    const after = at + node.nodeSize
    // A table that is selected in part keeps its cells, empty.
    const isWhole = at >= start && after <= end && !['row', 'cell', 'header_cell'].includes(node.type.spec.tableRole)
    if (isWhole) cuts.push([at, after])
    else if (node.isTextblock) cuts.push([Math.max(start, at + 1), Math.min(end, after - 1)])
    return !isWhole && !node.isTextblock
  })
  for (const [from, to] of cuts.toReversed()) tr.delete(from, to)
  // Or the next words would go to a block that was not selected.
  if (first && last) tr.insert(start, tr.doc.type.schema.node('paragraph'))
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.slice(steps).map(start, -1))))
}

/** The depth of the outermost note or table, below the `shared` blocks, at whose very edge this position is. */
function isolatedBlock($pos: ResolvedPos, shared: number, toEdge: (depth: number) => number): number | undefined {
  for (let depth = shared + 1; depth <= $pos.depth; depth++) {
    const { type } = $pos.node(depth)
    if (type.spec.isolating && type.isInGroup('block') && toEdge(depth) === $pos.depth - depth) return depth
  }
  return undefined
}
