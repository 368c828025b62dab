import { Extension } from '@tiptap/core'
import { NodeSelection, Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/** One of these can hold a whole footnote, the front matter or a table, and shows little of it. */
const GUARDED = ['rawBlock', 'classicTable', 'illustration']

/** Backspace or Delete beside such a block selects it, and only the next press removes it. */
export const guardedBlocks = Extension.create({
  name: 'guardedBlocks',
  // Before Tiptap's keys, but after a classic list line has lost its marker.
  priority: 150,
  addProseMirrorPlugins: () => [new Plugin({ props: { handleKeyDown: selectBeforeDeleting } })],
})

function selectBeforeDeleting(view: EditorView, { key }: KeyboardEvent): boolean {
  const { selection, tr } = view.state
  if ((key !== 'Backspace' && key !== 'Delete') || !selection.empty) return false
  const backward = key === 'Backspace'
  const { $head } = selection
  const { parent, parentOffset } = $head
  if (parent.isTextblock && parentOffset !== (backward ? 0 : parent.content.size)) return false
  const $edge = parent.isTextblock ? tr.doc.resolve(backward ? $head.before() : $head.after()) : $head
  const block = backward ? $edge.nodeBefore : $edge.nodeAfter
  if (!block || !GUARDED.includes(block.type.name)) return false

  const start = backward ? $edge.pos - block.nodeSize : $edge.pos
  const index = $head.index(-1)
  // An empty line goes, as it does beside any other block.
  if (parent.isTextblock && parent.childCount === 0 && $head.node(-1).canReplace(index, index + 1))
    tr.delete($head.before(), $head.after())
  view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, tr.mapping.map(start))).scrollIntoView())
  return true
}
