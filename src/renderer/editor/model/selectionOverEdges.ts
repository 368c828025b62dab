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

  /**
   * A note that is copied or dragged in part stays a note, and takes in nothing where it is put. One in which nothing is
   * selected stays behind.
   */
  override content(): Slice {
    const { $from, $to } = this
    const { doc } = $from
    const shared = $from.sharedDepth($to.pos)
    const first = isolatedBelow($from, shared)
    const last = isolatedBelow($to, shared)
    const $start = first && isAtEnd($from, first) ? doc.resolve($from.after(first)) : $from
    const $end = last && isAtStart($to, last) ? doc.resolve($to.before(last)) : $to
    const openings = ($pos: ResolvedPos) => (isolatedBelow($pos, 0) ?? $pos.depth + 1) - 1
    return new Slice(doc.slice($start.pos, $end.pos, true).content, openings($start), openings($end))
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
        if (!(selection instanceof TextSelection) || selection instanceof SelectionOverEdges) return null
        const { $anchor, $head } = selection
        const shared = $anchor.sharedDepth($head.pos)
        const isOverEdge = isolatedBelow($anchor, shared) || isolatedBelow($head, shared)
        return isOverEdge ? state.tr.setSelection(new SelectionOverEdges($anchor, $head)) : null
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

/** The depth of the outermost note, table or cell round this position, of those that lie deeper than `above`. */
function isolatedBelow($pos: ResolvedPos, above: number): number | undefined {
  for (let depth = above + 1; depth <= $pos.depth; depth++) if ($pos.node(depth).type.spec.isolating) return depth
  return undefined
}

const isAtStart = ($pos: ResolvedPos, depth: number) => $pos.pos - $pos.start(depth) === $pos.depth - depth
const isAtEnd = ($pos: ResolvedPos, depth: number) => $pos.end(depth) - $pos.pos === $pos.depth - depth

/** Takes from each block what is selected of it. Leaves the caret where the selected words began. */
export function deleteBlockByBlock(tr: Transaction, { $from, $to }: TextSelection): void {
  const steps = tr.steps.length
  const shared = $from.sharedDepth($to.pos)
  const first = isolatedBelow($from, shared)
  const last = isolatedBelow($to, shared)
  // A note or table that is selected from end to end goes altogether, not only its words. A cell stays.
  const isBlock = (node: Node) => node.type.isInGroup('block')
  const takesFirst = first && isBlock($from.node(first)) && isAtStart($from, first)
  const takesLast = last && isBlock($to.node(last)) && isAtEnd($to, last)
  // A selection upwards from a line often ends behind the last word of the note above, in which nothing is selected.
  const passesFirst = first && !last && isAtEnd($from, first)
  const start = takesFirst ? $from.before(first) : passesFirst ? $from.after(first) : $from.pos
  const end = takesLast ? $to.after(last) : $to.pos

  const cuts: [from: number, to: number][] = []
  tr.doc.nodesBetween(start, end, (node, at) => {
    const after = at + node.nodeSize
    // A table that is selected in part keeps its cells, empty.
    const isCovered = at >= start && after <= end && !['row', 'cell', 'header_cell'].includes(node.type.spec.tableRole)
    if (isCovered) cuts.push([at, after])
    else if (node.isTextblock) cuts.push([Math.max(start, at + 1), Math.min(end, after - 1)])
    return !isCovered && !node.isTextblock
  })
  for (const [from, to] of cuts.toReversed()) tr.delete(from, to)
  // Or the next words would go to another note, or to a block that was not selected.
  if (takesFirst && last) tr.insert(start, tr.doc.type.schema.node('paragraph'))
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.slice(steps).map(start, -1))))
}
