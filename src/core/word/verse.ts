// Verse stands in from the margin as its author typed or set it. A page keeps that as em spaces.

import { linesIn, type Span, type WordParagraph } from './paragraphs'

const EM_SPACE = '\u2003'
const EMS_OF_TAB = 3
const SPACES_TO_EM = 4
/** The ruler counts twentieths of a point. */
const RULER_TO_EM = 240

const plain = (text: string): Span => ({ text, bold: false, italic: false })

function emsOf(white: string, { ruler = 0 }: WordParagraph): number {
  const tabs = white.split('\t').length - 1
  return tabs * EMS_OF_TAB + (white.length - tabs) / SPACES_TO_EM + ruler / RULER_TO_EM
}

function indentsOf(paragraph: WordParagraph): number[] {
  const lines = paragraph.spans.map(({ text }) => text).join('')
  return lines.split('\n').flatMap((line) => (/\S/.test(line) ? emsOf(/^\s*/.exec(line)?.[0] ?? '', paragraph) : []))
}

function indentedSpans(paragraph: WordParagraph, margin: number): Span[] {
  /** What the line begins with, which may be spans of their own. Undefined below its first word. */
  let white: string | undefined = ''
  return paragraph.spans.flatMap((span) =>
    span.text.split('\n').flatMap((piece, n) => {
      if (n > 0) white = ''
      const lineBreak = n > 0 ? [plain('\n')] : []
      if (white === undefined) return [...lineBreak, { ...span, text: piece }]
      const words = piece.trimStart()
      white += piece.slice(0, piece.length - words.length)
      if (!words) return lineBreak
      const indent = EM_SPACE.repeat(Math.round(emsOf(white, paragraph) - margin))
      white = undefined
      return [...lineBreak, plain(indent), { ...span, text: words }]
    }),
  )
}

/**
 * Returns the chapter with some of its paragraphs as verse. What stands in least is at the margin: an indent that all lines
 * have is a habit. Where the author has set them in, lines that were paragraphs of their own are one stanza.
 */
export function withVerse(chapter: readonly WordParagraph[], verse: readonly WordParagraph[]): WordParagraph[] {
  const indents = verse.flatMap(indentsOf)
  const margin = Math.min(...indents)
  const isSet = Math.max(...indents) >= 1 + Math.min(...chapter.filter(({ heading }) => !heading).flatMap(indentsOf))
  const lines = new Set(isSet ? verse.filter((paragraph) => linesIn(paragraph).length === 1) : [])
  for (const paragraph of verse) paragraph.spans = indentedSpans(paragraph, margin)
  const set: WordParagraph[] = []
  for (const [at, paragraph] of chapter.entries()) {
    const above = chapter[at - 1]
    const stanza = above && lines.has(above) && !above.breakAfter ? set.at(-1) : undefined
    if (!stanza || !lines.has(paragraph) || paragraph.breakBefore || paragraph.pictures.length > 0) set.push(paragraph)
    else {
      stanza.spans.push(plain('\n'), ...paragraph.spans)
      stanza.breakAfter = paragraph.breakAfter
    }
  }
  return set
}
