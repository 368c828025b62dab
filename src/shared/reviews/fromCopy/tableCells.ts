// Each cell of a table is compared with the same one of the edited page, for figures often go from one to the next.

import { groupsOf } from '../../values'
import type { Span } from '../text/align'
import { lcsPairs } from '../text/lcs'

export interface TableCell {
  /** Which of the page's tables, which of its cells, and how many it has. */
  table: number
  index: number
  columns: number
  of: number
}

interface Paragraph {
  cell?: TableCell
}

/** A page's paragraphs, and what they are compared by. */
interface Page {
  paragraphs: readonly Paragraph[]
  keys: string[]
}

/** Where the cells begin and end of tables that have kept their place and size, as indexes of both pages. */
export function cellBorders(was: Page, now: Page): Span[] {
  const [old, current] = [tablesOf(was), tablesOf(now)]
  if (old.length === 0 || current.length === 0) return []
  const kept = lcsPairs(was.keys, now.keys).filter(([index]) => !was.paragraphs[index]?.cell)
  return old.flatMap((table): Span[] => {
    const same = current.find(([cell]) => cell.table === table[0].table)
    if (same?.[0].of !== table[0].of) return []
    const [before, after] = [bordersOf(was, table), bordersOf(now, same)]
    const borders = before.map((i, cell): Span => [i, after[cell] ?? 0])
    const isMoved = borders.some(([i, j]) => kept.some(([a, b]) => a < i !== b < j))
    return isMoved ? [] : borders
  })
}

type Table = readonly [TableCell, ...TableCell[]]

function tablesOf({ paragraphs }: Page): Table[] {
  return groupsOf(
    paragraphs.flatMap(({ cell }) => cell ?? []),
    ({ table }) => table,
  )
}

/** The last is the table's end. An empty cell has no paragraph, and so begins where it ends. */
function bordersOf({ paragraphs }: Page, cells: Table): number[] {
  const start = paragraphs.findIndex(({ cell }) => cell === cells[0])
  return Array.from({ length: cells[0].of + 1 }, (_, index) => {
    const first = cells.findIndex((cell) => cell.index >= index)
    return start + (first < 0 ? cells.length : first)
  })
}
