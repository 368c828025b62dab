import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { Plugin } from '@tiptap/pm/state'
import { CellSelection, cellAround, fixTables, tableEditingKey } from '@tiptap/pm/tables'
import { SelectionOverEdges } from './selectionOverEdges'

const table = Table.extend({
  addProseMirrorPlugins() {
    const plugins = this.parent?.() ?? []
    return plugins.map((plugin) => (plugin.spec.key === tableEditingKey ? withLastingSelections(plugin) : plugin))
  },
}).configure({ resizable: false, allowTableNodeSelection: true })

/**
 * The table's own plugin forgets one end of a selection that reaches out of it, and Shift+↓ would get no further. It also
 * lets go of selected cells at the end of their row, and the next Delete would take a letter from below the table.
 */
function withLastingSelections({ spec }: Plugin): Plugin {
  return new Plugin({
    ...spec,
    props: {
      ...spec.props,
      handleKeyDown(view, event) {
        if (spec.props?.handleKeyDown?.call(this, view, event)) return true
        return event.shiftKey && event.key.startsWith('Arrow') && view.state.selection instanceof CellSelection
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

// Tiptap's cells omit a span of 1. Ours always write both spans.
export const tableExtensions = [
  table,
  TableRow,
  TableHeader.extend({ renderHTML: ({ HTMLAttributes }) => ['th', HTMLAttributes, 0] }),
  TableCell.extend({ renderHTML: ({ HTMLAttributes }) => ['td', HTMLAttributes, 0] }),
]
