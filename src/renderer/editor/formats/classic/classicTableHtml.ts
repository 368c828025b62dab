import { classicTableRows } from '../../../../shared/book/text/classicLines'
import { escapeHtml } from '../../../../shared/escapeHtml'

/** A classic table's lines as the table that the editor and the book show. It is XHTML as well. */
export function classicTableHtml(raw: string): string {
  const rows = classicTableRows(raw).map((cells, row) => {
    const tag = row === 0 ? 'th' : 'td'
    return `<tr>${cells.map((cell) => `<${tag}>${cellHtml(cell)}</${tag}>`).join('')}</tr>`
  })
  return `<table>${rows.join('')}</table>`
}

/**
 * An italic span may only contain whole bold ones: overlapping tags would make the e-book invalid. So no asterisk stays
 * inside a bold one, where an italic span could begin or end.
 */
function cellHtml(text: string): string {
  const italics = (part: string) => part.replace(/\*([^*]+)\*/g, '<em>$1</em>')
  const bold = escapeHtml(text).replace(
    /\*\*(.+?\*?)\*\*/g,
    (_, inner: string) => `<strong>${italics(inner).replaceAll('*', '&#42;')}</strong>`,
  )
  return italics(bold)
}
