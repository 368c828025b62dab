// A table as its page's file has it, with other words.

import { alignedStretches } from '../../../shared/reviews/text/align'
import { linesOf } from '../../../shared/reviews/text/lines'
import type { Written } from './writtenPage'

/** For each cell, which of the lines it has now. */
function linesOfCells(cells: string[], lines: string[]): Map<number, number> {
  if (lines.length === cells.length) return new Map(cells.map((_, index) => [index, index]))
  return new Map(
    alignedStretches(cells, lines, { pairLone: true }).flatMap(({ kind, gone: [i, end], came: [j, last] }) =>
      kind === 'unaligned'
        ? []
        : Array.from({ length: Math.min(end - i, last - j) }, (_, k) => [i + k, j + k] as const),
    ),
  )
}

/** With these lines, and without the rows that have none left. What belongs to no cell comes behind it. */
export function tableWith(
  { written, words }: Written,
  lines: string[],
  cellWith: (cell: Written, line: string) => string,
): { table: string[]; behind: string[] } {
  const cells = linesOf(words)
  const now = linesOfCells(cells, lines)
  let at = 0
  const rows = written
    .trim()
    .split('\n')
    .flatMap((row, index) => {
      const first = at
      const parts = row.split(/(?<!\\)(\|)/).map((part) => {
        // The second row only parts the header from the others.
        if (part === '|' || !part.trim() || index === 1) return part
        const [was, line] = [cells[at] ?? '', lines[now.get(at++) ?? -1] ?? '']
        return line === was ? part : ` ${line && cellWith({ written: part.trim(), words: was }, line)} `
      })
      const isCut = index > 1 && first < at && cells.slice(first, at).every((_, k) => !now.has(first + k))
      return isCut ? [] : parts.join('')
    })
  const inCells = new Set(now.values())
  return { table: now.size > 0 ? [rows.join('\n')] : [], behind: lines.filter((_, index) => !inCells.has(index)) }
}
