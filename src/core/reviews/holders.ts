// What holds a paragraph: a list, a table's cell or the page. No change may bring one into a list from beside it, nor into a cell
// from above or below the table.

import type { CellPlace, ReadBlock } from '../../shared/pageHtml/pageBlocks'
import type { PageParagraph } from '../../shared/reviews/fromCopy/pageSteps'
import { lcsPairs } from '../../shared/reviews/text/lcs'
import { type Change, linesOf } from '../../shared/reviews/text/lines'
import { cached, groupBy, groupsOf } from '../../shared/values'

type Holder = 'cell' | 'list'

/** By their texts, the paragraphs in lists and tables, and the headings. */
export interface Known {
  holders: ReadonlyMap<string, Holder>
  headings: ReadonlySet<string>
}

const headingsIn = (blocks: readonly ReadBlock[]) => blocks.flatMap(({ text, heading }) => (heading ? text.trim() : []))

/** A heading that the editor has put in the place of another is known by his edits, or by his pages if they are `returned`. */
export function knownIn(
  hers: readonly ReadBlock[],
  { edits, returned }: { edits: readonly Change[]; returned: readonly ReadBlock[] },
): Known {
  const headings = new Set(headingsIn(hers))
  const reworded = edits.flatMap(({ find, replace }) => {
    const [was, now] = [linesOf(find), linesOf(replace)]
    return was.length === now.length ? now.filter((_, index) => headings.has(was[index] ?? '')) : []
  })
  return {
    holders: new Map(
      hers.flatMap(({ text, cell, list }) => (cell || list ? [[text.trim(), cell ? 'cell' : 'list'] as const] : [])),
    ),
    headings: new Set([...headings, ...reworded, ...headingsIn(returned)]),
  }
}

interface Merged {
  /** What the author has in the place of each paragraph. */
  before?: readonly (string | undefined)[]
  /** Those of the editor. */
  edits?: readonly Change[]
}

/** The paragraphs of a page, each with what begins or ends before it. */
export function withBorders(
  known: Known,
  lines: readonly string[],
  { before = lines, edits = [] }: Merged = {},
): PageParagraph[] {
  // What is new belongs to the paragraph before it, or to the next if the editor has put it before that.
  const leading = new Set(
    edits.flatMap(({ find, replace }) => {
      const [[first = ''], now] = [linesOf(find), linesOf(replace)]
      return now.slice(0, Math.max(0, now.indexOf(first)))
    }),
  )
  const holders = lines.map((line, index) => {
    const by = leading.has(line) ? 1 : -1
    let at = index
    while (at in before && before[at] === undefined) at += by
    const holder = known.holders.get(before[at] ?? '')
    return at !== index && holder === 'cell' ? undefined : holder
  })
  return lines.map((text, index) => {
    const [last, own] = [holders[index - 1], holders[index]]
    const walled = own === 'cell' || last === 'cell'
    return { text, walled, apart: own !== last || walled, heading: known.headings.has(before[index] ?? text) }
  })
}

/**
 * The paragraphs of a page, each in its cell of the table that the author has there. `before` is what stands in its place now. Rows of
 * which nothing is left are gone.
 */
export function inCells(
  blocks: readonly ReadBlock[],
  paragraphs: readonly PageParagraph[],
  before: readonly (string | undefined)[],
): PageParagraph[] {
  if (!blocks.some(({ cell }) => cell)) return [...paragraphs]
  const filled = blocks.filter(({ text }) => text.trim())
  const texts = filled.map(({ text }) => text.trim())
  const cellOf = new Map(lcsPairs(before, texts).map(([index, at]) => [index, filled[at]?.cell]))
  const standing = new Set(cellOf.values())
  const tables = groupBy(
    filled.flatMap(({ cell }) => cell ?? []),
    ({ table }) => table,
  )
  const shapeOf = cached((table: number) => {
    const cells = tables.get(table) ?? []
    // The first one is the header, whatever its words, and one with a single text cannot be told from one that was emptied.
    const isThere = (row: CellPlace[]) =>
      row[0]?.row === 0 || new Set(row).size < 2 || row.some((cell) => standing.has(cell))
    const rows = groupsOf(cells, ({ row }) => row).flatMap((cells) => (isThere(cells) ? cells[0].row : []))
    return { rows, columns: 1 + Math.max(...cells.map(({ column }) => column)) }
  })
  return paragraphs.map((paragraph, index) => {
    const cell = cellOf.get(index)
    if (!cell) return paragraph
    const { table, row, column } = cell
    const { rows, columns } = shapeOf(table)
    return {
      ...paragraph,
      cell: { table, index: rows.indexOf(row) * columns + column, columns, of: rows.length * columns },
    }
  })
}
