// The HTML from which the schema reads what both formats have in common.

import { isIllustration } from '../book/text/illustrations'
import { parseNote } from '../book/text/notes'
import { isPageBreak } from '../book/text/pageBreaks'
import { elementHtml } from '../elementHtml'
import { escapeHtml } from '../escapeHtml'

/** What a comment that stands alone becomes. */
export function commentBlockHtml(comment: string): string {
  if (isIllustration(comment)) return atomBlockHtml('data-illus', comment)
  if (isPageBreak(comment)) return atomBlockHtml('data-pagebreak', comment)
  const note = parseNote(comment)
  // A comment that is no note either is kept whole, as raw text.
  if (!note) return atomBlockHtml('data-md-raw', comment)
  const { by, role, color, text } = note
  const attributes = { 'data-note': '', 'data-by': by || null, 'data-role': role, 'data-color': color || null }
  // Line feeds are replaced after the escaping, which would otherwise escape the "&" of the
  // reference too: "a\nb" becomes "a&#10;b".
  return elementHtml('div', attributes, escapeHtml(text).replaceAll('\n', '&#10;'))
}

/**
 * The raw text is the attribute's value, from which fixedTexts reads illustrations and raw blocks
 * back.
 */
export function atomBlockHtml(attribute: string, raw: string): string {
  return elementHtml('div', { [attribute]: raw })
}

/**
 * pageBlocks counts this span as a single object character, whatever the name's length.
 */
export function fieldHtml(name: string): string {
  return elementHtml('span', { 'data-field': name })
}
