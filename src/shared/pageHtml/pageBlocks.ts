// A page's words for those who have no editor.

import type { BookFormat } from '../book/formats'
import { OBJECT, type TextBlock } from '../reviews/locate'
import { classicToHtml } from './classicToHtml'
import { isInlineName, TAG } from './knownTags'
import { decodeReferences, markdownToHtml } from './markdownToHtml'

const PIECE = new RegExp(`${TAG.source}|[^<]+`, 'gi')
/** A picture with its caption, a footnote, a classic table and whatever else the editor keeps as it is written. */
const FIXED_BLOCK = /<div data-(?:illus|md-raw|table)="([^"]*)"/g
const ATOM_SPAN = /^<span\b.* data-(field|md-inline)\b/is

function htmlOf(text: string, format: BookFormat): string {
  const lines = text.replace(/\r\n?/g, '\n')
  return format === 'classic' ? classicToHtml(lines) : markdownToHtml(lines)
}

/** The texts of the page's blocks that no suggestion can change, as they are written. */
export function fixedTexts(text: string, format: BookFormat): string[] {
  return [...htmlOf(text, format).matchAll(FIXED_BLOCK)].map(([, written = '']) => decodeReferences(written))
}

/** The page's text blocks with the texts that its document has, but without the Notes. The positions only part them. */
export function pageBlocks(text: string, format: BookFormat): TextBlock[] {
  const blocks: TextBlock[] = []
  let words = ''
  let pos = 1
  let inCode = false
  /** The element whose content is no text of the page, and how many of its name are open. */
  let hidden = ''
  let depth = 0
  function endBlock(): void {
    if (words) blocks.push({ pos, text: words })
    pos += words.length + 2
    words = ''
  }

  for (const [piece, slash, name] of htmlOf(text, format).matchAll(PIECE)) {
    const tag = name?.toLowerCase()
    if (depth > 0) {
      if (tag === hidden) depth += slash ? -1 : 1
    } else if (!tag) {
      const decoded = decodeReferences(piece)
      words += inCode ? decoded.replaceAll('\n', OBJECT) : decoded
    } else if (!isInlineName(tag)) {
      endBlock()
      inCode = tag === 'pre' && !slash
      hidden = tag
      depth = tag === 'div' ? 1 : 0
    } else if (tag === 'br' || tag === 'img') {
      words += OBJECT
    } else if (ATOM_SPAN.test(piece)) {
      words += OBJECT
      hidden = tag
      depth = 1
    }
  }
  endBlock()
  return blocks
}
