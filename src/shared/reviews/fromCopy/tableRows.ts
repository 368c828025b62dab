// A review changes the words in a table's cells, and cuts whole rows and tables. What else became of rows and columns is
// told.

import { groupBy, groupsOf } from '../../values'
import { placeAfter, plainLine, saidWhole } from '../byHand'
import { alignedPairs, alignedStretches, likeness, wordSet } from '../text/align'
import type { Pair } from '../text/lcs'
import { PARAGRAPH_BREAK } from '../text/lines'
import { hasPhrase } from '../text/phrases'
import { keyOf, type PageParagraph, type Step } from './pageSteps'
import type { TableCell } from './tableCells'

interface Cell {
  cell: TableCell
  paragraphs: PageParagraph[]
  text: string
  words: Set<string>
}

/** By rows. */
type Table = Cell[][]

/** The edited page, with its tables in the shape that they have on the author's. */
export interface ShapedPage {
  paragraphs: PageParagraph[]
  /** The author's paragraphs in each row or table that the editor has removed. */
  gone: PageParagraph[][]
  /** The sentences in new rows and columns. */
  added: string[]
  /** What only the author can do. */
  told: string[]
}

export function withTablesOf(was: PageParagraph[], now: PageParagraph[], page: string, sender: string): ShapedPage {
  const [old, current] = [tablesOf(was), tablesOf(now)]
  const shaped: ShapedPage = { paragraphs: now, gone: [], added: [], told: [] }
  if (old.length + current.length === 0) return shaped
  const pairs =
    old.length === current.length
      ? inPlace(old)
      : alignedPairs(old, current, (a, b) => likeness(cellTexts(a), cellTexts(b)))
  const [isKept, partners] = [new Set(pairs.map(([i]) => i)), new Map(pairs.map(([i, j]) => [j, i]))]
  shaped.gone.push(...old.filter((_, index) => !isKept.has(index)).map((table) => table.flatMap(paragraphsOf)))
  const tables = current.map((table, index) => {
    const partner = old[partners.get(index) ?? -1]
    // The number of a new one must be none of the author's.
    return partner ? inShapeOf(partner, table, shaped, page, sender) : numbered(table, old.length + index)
  })
  const places = new Map(current.map((table, index) => [paragraphsOf(table.flat())[0], tables[index]]))
  shaped.paragraphs = now.flatMap((paragraph) => (paragraph.cell ? (places.get(paragraph) ?? []) : paragraph))
  return shaped
}

const inPlace = (list: readonly unknown[]) => list.map((_, index): Pair => [index, index])
const paragraphsOf = (cells: Cell[]) => cells.flatMap(({ paragraphs }) => paragraphs)
const textsOf = (cells: Cell[]) => cells.flatMap(({ text }) => text || [])
const cellTexts = (table: Table) => new Set(textsOf(table.flat()))

function columnsOf(table: Table): Table {
  return (table[0] ?? []).map((_, column) => table.flatMap((row) => row[column] ?? []))
}

function tablesOf(paragraphs: PageParagraph[]): Table[] {
  const inCells = paragraphs.flatMap((paragraph) => (paragraph.cell ? { cell: paragraph.cell, paragraph } : []))
  return groupsOf(inCells, ({ cell }) => cell.table).map((held) => {
    const [{ cell }] = held
    const byIndex = groupBy(held, ({ cell }) => cell.index)
    const cells = Array.from({ length: cell.of }, (_, index): Cell => {
      const own = byIndex.get(index)?.map(({ paragraph }) => paragraph) ?? []
      const text = own.map(keyOf).join('\n')
      return { cell: { ...cell, index }, paragraphs: own, text, words: wordSet(text) }
    })
    const rows = Math.ceil(cell.of / cell.columns)
    return Array.from({ length: rows }, (_, row) => cells.slice(row * cell.columns, (row + 1) * cell.columns))
  })
}

function numbered(table: Table, number: number): PageParagraph[] {
  return table.flat().flatMap(({ cell, paragraphs }) => {
    const own = { ...cell, table: number }
    return paragraphs.map((paragraph) => ({ ...paragraph, cell: own }))
  })
}

/** The paragraphs of an edited table, in the cells of the author's. */
function inShapeOf(was: Table, now: Table, shaped: ShapedPage, page: string, sender: string): PageParagraph[] {
  const [oldColumns, newColumns] = [columnsOf(was), columnsOf(now)]
  const { rows, columns } = partnersIn(was, now)
  const [rowOf, columnOf] = [new Map(rows), new Map(columns)]

  function tell(did: string, cells: Cell[], before?: Cell[]): void {
    const where = before ? `${placeAfter(textsOf(before).at(-1))}, ` : ''
    const words = cells.map(({ text }) => plainLine(text) || '(empty)').join(' | ')
    shaped.told.push(...saidWhole(`On “${page}”, ${where}${sender} ${did}`, words))
  }
  function tellNew(what: string, lines: Table, partners: Pair[], placeOf: (line: Cell[]) => Cell[]): Cell[][] {
    const old = new Set(partners.map(([, index]) => index))
    return lines.filter((line, index) => {
      if (old.has(index)) return false
      tell(`added a table ${what}`, line, placeOf(lines[index - 1] ?? []))
      // Figures and the like stand in many, and have come from nowhere else.
      shaped.added.push(...textsOf(line).filter(hasPhrase))
      return true
    })
  }

  const newRows = tellNew('row', now, rows, (row) => row)
  tellNew('column', newColumns, columns, (column) => column.slice(0, 1))
  for (const [index, column] of oldColumns.entries()) if (!columnOf.has(index)) tell('removed a table column', column)

  return was.flatMap((row, index) => {
    // One that has moved stays, with his corrections.
    const moved = rowOf.has(index) ? undefined : newRows.find((other) => haveSameName(row, other))
    const partner = moved ?? now[rowOf.get(index) ?? -1]
    if (moved) tell('took a table row elsewhere', row)
    if (partner)
      return row.flatMap(({ cell, paragraphs }, k) => {
        const column = columnOf.get(k)
        if (column === undefined) return paragraphs
        return partner[column]?.paragraphs.map((paragraph) => ({ ...paragraph, cell })) ?? []
      })
    // On her page, one of a single cell could not be told from one that was emptied.
    if (textsOf(row).length > 1) {
      shaped.gone.push(paragraphsOf(row))
      return []
    }
    tell('removed a table row', row)
    return paragraphsOf(row)
  })
}

/** A row is known by its first words, for figures and the like stand in many. One of two, such as “The”, tells nothing. */
function haveSameName(row: Cell[], other: Cell[]): boolean {
  const [name, otherName] = [row, other].map((cells) => cells.find(({ text }) => text)?.words)
  return !!name && !!otherName && likeness(name, otherName) > 0.6
}

/** Which rows and columns stand for which. As many as can be do, for what has no partner cannot come. */
function partnersIn(was: Table, now: Table): { rows: Pair[]; columns: Pair[] } {
  const [old, current] = [columnsOf(was), columnsOf(now)]
  // Nothing can be put into an empty cell.
  const isFilled = was.some((row, i) => row.some(({ text }, k) => !text && now[i]?.[k]?.text))
  const countOf = (row: Cell[], table: Table) => table.filter((other) => haveSameName(row, other)).length
  const isIn = (row: Cell[], there: Table, here: Table) => countOf(row, there) >= (countOf(row, here) || 1)
  // One that was moved is not what now stands in its place, nor what stood there before.
  const isMoved = ([i, j]: Pair) => {
    const [row = [], partner = []] = [was[i], now[j]]
    return i > 0 && !haveSameName(row, partner) && (isIn(row, now, was) || isIn(partner, was, now))
  }
  if (was.length === now.length && old.length === current.length && !isFilled && !inPlace(was).some(isMoved))
    return { rows: inPlace(was), columns: inPlace(old) }
  const columns = alignedPairs(old, current, (a, b) => 0.001 + sharedTexts(a, b))
  // The first row is the header, whatever its words.
  const rows = alignedPairs(was, now, (a, b) =>
    (a === was[0]) === (b === now[0]) ? 0.001 + likenessOf(a, b, columns) : 0,
  )
  return { rows: rows.filter((pair) => !isMoved(pair)), columns }
}

function sharedTexts(a: Cell[], b: Cell[]): number {
  const texts = new Set(textsOf(b))
  return textsOf(a).filter((text) => texts.has(text)).length + Number(a[0]?.text === b[0]?.text)
}

function likenessOf(a: Cell[], b: Cell[], columns: Pair[]): number {
  let alike = 0
  for (const [i, j] of columns) {
    const [cell, other] = [a[i], b[j]]
    if (!cell?.text || !other?.text) continue
    alike += cell.text === other.text ? 1 : likeness(cell.words, other.words) / 2
  }
  return alike
}

/**
 * Whether an edit of several paragraphs might put the words of one cell into another: accepting it compares them anew, and
 * knows one for one only what is all in a table.
 */
export function couldMixCells(covered: readonly Step[], was: PageParagraph[], find: string, replace: string): boolean {
  const [first, last] = [covered[0], covered.at(-1)]
  if (!first || first === last || !replace) return false
  const cells = was.slice(first.gone[0], last?.gone[1]).map(({ cell }) => cell)
  if (!cells.some(Boolean)) return false
  const [before, after] = [find.split(PARAGRAPH_BREAK), replace.split(PARAGRAPH_BREAK)]
  const isOneForOne = cells.every((cell) => cell?.table === cells[0]?.table) && before.length === after.length
  const found = isOneForOne
    ? inPlace(before)
    : alignedStretches(before, after).flatMap(({ kind, gone, came }) =>
        kind === 'unaligned' ? [] : [[gone[0], came[0]]],
      )
  const wanted = covered.flatMap(({ kind, gone, came }) =>
    kind === 'cut' || kind === 'add' ? [] : [[gone[0] - first.gone[0], came[0] - first.came[0]]],
  )
  return found.join() !== wanted.join()
}
