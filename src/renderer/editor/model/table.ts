import { Table, TableCell, TableHeader, TableRow } from '@tiptap/extension-table'

// Tiptap's cells omit a span of 1. Ours always write both spans.
export const tableExtensions = [
  Table.configure({ resizable: false }),
  TableRow,
  TableHeader.extend({ renderHTML: ({ HTMLAttributes }) => ['th', HTMLAttributes, 0] }),
  TableCell.extend({ renderHTML: ({ HTMLAttributes }) => ['td', HTMLAttributes, 0] }),
]

/** The kit lays a table out square by square, so a span of millions would freeze the window. */
export function isSaneSpan(span: string | null | undefined): boolean {
  return /^[1-9]\d{0,2}$/.test(span ?? '1')
}
