import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'
import { Plugin } from '@tiptap/pm/state'
import { cellAround, fixTables, tableEditingKey } from '@tiptap/pm/tables'
import { SelectionOverEdges } from './selectionOverEdges'

const table = Table.extend({
  addProseMirrorPlugins() {
    const plugins = this.parent?.() ?? []
    return plugins.map((plugin) => (plugin.spec.key === tableEditingKey ? withOuterSelections(plugin) : plugin))
  },
}).configure({ resizable: false, allowTableNodeSelection: true })

/** The table's own plugin forgets one end of a selection that reaches out of it, and Shift+↓ would get no further. */
function withOuterSelections({ spec }: Plugin): Plugin {
  return new Plugin({
    ...spec,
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
