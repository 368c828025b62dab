/** Returns an attribute of a cell. */
export type CellAttributes = (name: 'colspan' | 'rowspan') => string | null | undefined

/**
 * Tiptap lays a table out square by square and fills short rows with cells, so a little HTML with wide spans or
 * ragged rows can freeze the window. A table is sane while its grid stays in proportion to the cells that it has.
 */
export function isSaneTable(rows: CellAttributes[][]): boolean {
  const freedAtRow = new Map<number, number>()
  let [cells, width, widest] = [0, 0, 0]
  for (const [index, row] of rows.entries()) {
    width -= freedAtRow.get(index) ?? 0
    for (const cell of row) {
      const [columns, height] = [spanOf(cell('colspan')), spanOf(cell('rowspan'))]
      if (!columns || !height) return false
      freedAtRow.set(index + height, (freedAtRow.get(index + height) ?? 0) + columns)
      width += columns
    }
    cells += row.length
    widest = Math.max(widest, width)
  }
  return widest * rows.length <= 10 * cells + 100
}

function spanOf(attribute: string | null | undefined): number | undefined {
  return /^[1-9]\d{0,2}$/.test(attribute ?? '1') ? Number(attribute ?? 1) : undefined
}
