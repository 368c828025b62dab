// The HTML from which the schema reads what both formats have in common.

import { isIllustration } from '../../../shared/book/text/illustrations'
import { parseNote } from '../../../shared/book/text/notes'
import { isPageBreak } from '../../../shared/book/text/pageBreaks'
import { escapeHtml } from '../../../shared/escapeHtml'
import { domSpecHtml } from './nodeHtml'

/** What a comment that stands alone becomes. */
export function commentBlockHtml(comment: string): string {
  if (isIllustration(comment)) return atomBlockHtml('data-illus', comment)
  if (isPageBreak(comment)) return atomBlockHtml('data-pagebreak', comment)
  const note = parseNote(comment)
  if (!note) return atomBlockHtml('data-md-raw', comment)
  const { by, role, color, text } = note
  const attributes = { 'data-note': '', 'data-by': by || null, 'data-role': role, 'data-color': color || null }
  return domSpecHtml(['div', attributes, 0], escapeHtml(text).replaceAll('\n', '&#10;'))
}

export function atomBlockHtml(attribute: string, raw: string): string {
  return domSpecHtml(['div', { [attribute]: raw }])
}

export function fieldHtml(name: string): string {
  return domSpecHtml(['span', { 'data-field': name }])
}
