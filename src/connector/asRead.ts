// The words of a page's file as the author's page has them, in which an AI app's changes are looked for.

import { decodeReferences } from '../core/word/xml'
import { FIELD_RE } from '../shared/book/details/fields'
import type { BookFormat } from '../shared/book/formats'
import { replaceComments } from '../shared/book/text/delimited'
import { FOOTNOTE_MARK } from '../shared/book/text/footnoteMark'
import { OBJECT } from '../shared/reviews/locate'
import { INLINE_TAG } from '../shared/translation/lines'

// Each is given up at the paragraph's end, and where the same mark opens again: unclosed marks would take quadratic time.
const STARS = /(?<!\\)(\*\*|\*|~~)(?=\S)((?:(?!\n\n|\s\1\S).)*?[^\s\\])\1/gs
/** Not those inside a word, nor a line to write on. */
const UNDERSCORES = /(?<![\\\p{L}\p{N}_])(__?)(?=[^\s_])((?:(?!\n\n|[^\p{L}\p{N}]_).)*?[^\s\\_])\1(?![\p{L}\p{N}_])/gsu
const INLINE_TAGS = new RegExp(INLINE_TAG, 'gi')
const FOOTNOTE_MARKS = new RegExp(FOOTNOTE_MARK, 'g')
const CODE = /(?<![`\\])`([^`\n]+)`(?!`)/g
const LINK = /(?<![!\\])\[([^[\]]*)\]\([^()]*\)/g
const ESCAPE = /\\([!-/:-@[-`{-~])/g
const LINE_BREAK = /(\\|(?<! ) {2,})\n(?=.)/g
/** With the indent or the quotation's sign that the next line has too. */
const LINE_WRAP = /(?<=.)\n[> \t]*(?=[^\s>])/g

function withoutEmphasis(text: string, format: BookFormat): string {
  const words = text.replace(STARS, '$2')
  return format === 'classic' ? words : words.replace(UNDERSCORES, '$2')
}

/**
 * A field, a note, a footnote's mark and a line break are one `OBJECT` each on the page, and no change can be placed
 * across it.
 */
export function asRead(text: string, format: BookFormat): string {
  const prose = replaceComments(text.replace(/\r\n/g, '\n'), OBJECT)
  // Twice, since bold and italic nest.
  const words = withoutEmphasis(withoutEmphasis(prose, format), format)
    .replace(/^#{1,6}[ \t]*/gm, '')
    .replace(INLINE_TAGS, '')
    .replace(FIELD_RE, OBJECT)
  if (format === 'classic') return words
  const unwrapped = words.replace(FOOTNOTE_MARKS, OBJECT).replace(LINE_BREAK, OBJECT).replace(LINE_WRAP, ' ')
  return decodeReferences(unwrapped.replace(CODE, '$1').replace(LINK, '$1')).replace(ESCAPE, '$1')
}
