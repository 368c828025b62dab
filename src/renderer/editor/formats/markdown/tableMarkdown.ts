/*
 * Writes a table as Markdown rows between pipes if that form can hold it, and otherwise as HTML.
 * The shape of the cells is checked first, then their text is written; a single cell that fails at
 * either step turns the whole table into HTML.
 */
import type { Node } from '@tiptap/pm/model'
import type { Definitions } from '../../../../shared/pageHtml/markdownToHtml'
import { htmlLine, needsHtml } from './htmlLine'
import { inlineMarkdown } from './inlineMarkdown'

const SEPARATORS: Readonly<Record<string, string>> = { left: ':---', center: ':---:', right: '---:' }

export function tableMarkdown(table: Node, definitions?: Definitions): string {
  return pipeTable(table, definitions) ?? htmlTable(table)
}

/** Undefined when the paragraph does not fit on one line. */
function markdownCell(paragraph: Node, definitions?: Definitions): string | undefined {
  const text = inlineMarkdown(paragraph, { kind: 'cell', definitions })
  // A bare pipe would end the cell, so `a|b` is written as `a\|b`.
  return text?.includes('\n') ? undefined : text?.replaceAll('|', '\\|')
}

/** Undefined when the table is more than a grid of single lines under a header. */
function pipeTable(table: Node, definitions?: Definitions): string | undefined {
  const header = table.child(0).children
  // Markdown has one header row and one alignment for a whole column, so a body cell that is
  // aligned differently from its header cell rules the pipe form out.
  const isSimple = (row: Node, index: number) =>
    row.childCount === header.length &&
    row.children.every(
      (cell, column) =>
        isPlainCell(cell) &&
        cell.type.name === (index === 0 ? 'tableHeader' : 'tableCell') &&
        cell.attrs.align === header[column]?.attrs.align,
    )
  if (header.length === 0 || !table.children.every(isSimple)) return undefined

  const rows = table.children.map((row) => row.children.map((cell) => markdownCell(cell.child(0), definitions)))
  if (rows.flat().includes(undefined)) return undefined
  const separators = header.map((cell) => SEPARATORS[cell.attrs.align] ?? '---')
  return rows
    .toSpliced(1, 0, separators)
    .map((cells) => `| ${cells.join(' | ')} |`)
    .join('\n')
}

function isPlainCell(cell: Node): boolean {
  const { colspan, rowspan, colwidth } = cell.attrs
  const block = cell.child(0)
  const isOneParagraph = cell.childCount === 1 && block.type.name === 'paragraph' && !needsHtml(block)
  return isOneParagraph && colspan === 1 && rowspan === 1 && !colwidth
}

/** Without what the editor works out again by itself. */
function htmlTable(table: Node): string {
  // The spans go only when both are 1. A cell with colspan 2 and rowspan 1 keeps both attributes.
  return htmlLine(table)
    .replace(/<colgroup>.*?<\/colgroup>/s, '')
    .replace(/^<table style="[^"]*">/, '<table>')
    .replace(/(<t[dh]) colspan="1" rowspan="1"/g, '$1')
}
