import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'

// The kit's cells leave out a span of 1. Ours always write both.
export const tableExtensions = [
  Table.configure({ resizable: false }),
  TableRow,
  TableHeader.extend({ renderHTML: ({ HTMLAttributes }) => ['th', HTMLAttributes, 0] }),
  TableCell.extend({ renderHTML: ({ HTMLAttributes }) => ['td', HTMLAttributes, 0] }),
]
