// Verse stands in from the margin as its author typed or set it. A page keeps that as em spaces.

import type { Span, WordParagraph } from './paragraphs'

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

/** What stands in least is at the margin: an indent that all lines have is a habit. */
export function indentVerse(paragraphs: readonly WordParagraph[]): void {
  const margin = Math.min(...paragraphs.flatMap(indentsOf))
  for (const paragraph of paragraphs) paragraph.spans = indentedSpans(paragraph, margin)
}
