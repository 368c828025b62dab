import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'

// Tiptap's cells omit a span of 1. Ours always write both spans.
export const tableExtensions = [
  Table.configure({ resizable: false, allowTableNodeSelection: true }),
  TableRow,
  TableHeader.extend({ renderHTML: ({ HTMLAttributes }) => ['th', HTMLAttributes, 0] }),
  TableCell.extend({ renderHTML: ({ HTMLAttributes }) => ['td', HTMLAttributes, 0] }),
]
