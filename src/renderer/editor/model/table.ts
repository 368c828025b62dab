import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import type { Slice } from '@tiptap/pm/model'
import { Plugin, Selection, TextSelection } from '@tiptap/pm/state'
import { CellSelection, cellAround, fixTables, TableMap, tableEditingKey } from '@tiptap/pm/tables'
import type { EditorView } from '@tiptap/pm/view'
import { SelectionOverEdges } from './selectionOverEdges'

const table = Table.extend({
  addProseMirrorPlugins() {
    const plugins = this.parent?.() ?? []
    return plugins.map((plugin) => (plugin.spec.key === tableEditingKey ? withOwnHabits(plugin) : plugin))
  },
}).configure({ resizable: false, allowTableNodeSelection: true })

/**
 * The table's own plugin forgets one end of a selection that reaches out of it, and Shift+↓ would get no further. It also
 * lets go of selected cells at the end of their row, and the next Delete would take a letter from below the table. Pasted
 * cells it leaves selected, and the next letter would replace them all.
 */
function withOwnHabits({ spec }: Plugin): Plugin {
  return new Plugin({
    ...spec,
    props: {
      ...spec.props,
      handleKeyDown(view, event) {
        if (spec.props?.handleKeyDown?.call(this, view, event)) return true
        return event.shiftKey && event.key.startsWith('Arrow') && view.state.selection instanceof CellSelection
      },
      handlePaste(view, event, slice) {
        // It would take the cell at one end for the place.
        if (view.state.selection instanceof SelectionOverEdges) return false
        if (putBelowWords(view, slice)) return true
        const isDone = spec.props?.handlePaste?.call(this, view, event, slice) === true
        const { selection, tr } = view.state
        if (isDone) view.dispatch(tr.setSelection(Selection.near(selection.$to, -1)))
        return isDone
      },
    },
    appendTransaction(changes, before, state) {
      const { selection } = state
      const reachesOut =
        selection instanceof SelectionOverEdges && !(cellAround(selection.$from) && cellAround(selection.$to))
      return reachesOut ? fixTables(state, before) : spec.appendTransaction?.call(this, changes, before, state)
    },
  })
}

/** Pasted at the caret, a table fills the cells from there on. Where these have words, it goes below their table instead. */
function putBelowWords({ state, dispatch }: EditorView, { content }: Slice): boolean {
  const { selection, tr } = state
  const $cell = selection instanceof TextSelection && cellAround(selection.$from)
  const pasted = content.childCount === 1 && content.child(0)
  if (!$cell || !pasted || pasted.type.spec.tableRole !== 'table') return false
  const table = $cell.node(-1)
  const map = TableMap.get(table)
  const { left, top } = map.findCell($cell.pos - $cell.start(-1))
  const { width, height } = TableMap.get(pasted)
  const [right, bottom] = [Math.min(left + width, map.width), Math.min(top + height, map.height)]
  const isEmpty = (cell: number) => table.nodeAt(cell)?.content.size === 2
  if (map.cellsInRect({ left, top, right, bottom }).every(isEmpty)) return false
  const below = tr.deleteSelection().mapping.map($cell.after(-1))
  tr.insert(below, pasted)
  dispatch(tr.setSelection(Selection.near(tr.doc.resolve(below + pasted.nodeSize), -1)).scrollIntoView())
  return true
}

// Tiptap's cells omit a span of 1. Ours always write both spans.
export const tableExtensions = [
  table,
  TableRow,
  TableHeader.extend({ renderHTML: ({ HTMLAttributes }) => ['th', HTMLAttributes, 0] }),
  TableCell.extend({ renderHTML: ({ HTMLAttributes }) => ['td', HTMLAttributes, 0] }),
]
