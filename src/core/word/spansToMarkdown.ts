// Writes a Word paragraph's words as Markdown that the editor reads back as the same words with the same emphasis.

import { escapeClosing, escapeText, readsDelimiters, type TextPlace } from '../../shared/book/text/markdownEscapes'
import { areAlike, type Span } from './paragraphs'

const INSIDE_A_LINE: TextPlace = { startsLine: false, endsLine: false, keepsIndent: false, cautious: false }

function escaped(text: string, place: Partial<TextPlace> = {}): string {
  return escapeText(text, { ...INSIDE_A_LINE, ...place }).replace(/[[\]]/g, '\\$&')
}

function isMarked(span: Span | undefined): boolean {
  return span !== undefined && (span.bold || span.italic || span.struck === true || span.highlighted === true)
}

/** The spans of each line, trimmed, with single spaces and none at the edge of an emphasis. Other white space is verse's. */
export function linesOfSpans(spans: readonly Span[]): Span[][] {
  const lines: Span[][] = [[]]
  let space = false
  function add(line: Span[], span: Span): void {
    const last = line.at(-1)
    if (last && areAlike(last, span)) last.text += span.text
    else line.push(span)
  }
  for (const span of spans) {
    for (const [index, piece] of span.text.split('\n').entries()) {
      if (index > 0) lines.push([])
      const line = lines.at(-1) ?? []
      const words = piece.replace(/^[ \t]+|[ \t]+$/g, '')
      space ||= /^[ \t]/.test(piece)
      if (!words) continue
      if (space && line.length > 0) add(line, { text: ' ', bold: false, italic: false })
      add(line, { ...span, text: words.replace(/[ \t]+/g, ' ') })
      space = !piece.endsWith(words)
    }
  }
  const isFilled = (line: Span[]) => line.length > 0
  return lines.slice(lines.findIndex(isFilled), lines.findLastIndex(isFilled) + 1)
}

function inTags({ bold, italic, struck, highlighted }: Span, signs: string): string {
  const seen = highlighted ? `<mark>${signs}</mark>` : signs
  const words = struck ? `<s>${seen}</s>` : seen
  const inner = italic ? `<em>${words}</em>` : words
  return bold ? `<strong>${inner}</strong>` : inner
}

function lineMarkdown(line: readonly Span[], paragraphLine: TextPlace['paragraphLine']): string {
  const pieces = line.map((span, at) => {
    if (!isMarked(span))
      return escaped(span.text, { startsLine: at === 0, endsLine: at === line.length - 1, paragraphLine })
    const text = escaped(span.text)
    const [before, after] = [line[at - 1], line[at + 1]]
    // Two runs of asterisks that touch are read as one.
    if (
      !span.struck &&
      !span.highlighted &&
      !isMarked(before) &&
      readsDelimiters(before?.text ?? '', span.text, after?.text ?? '')
    ) {
      const asterisks = '*'.repeat(2 * Number(span.bold) + Number(span.italic))
      return asterisks + text + asterisks
    }
    // Underscores on both sides of a tag would pair, and take the tag for their text.
    return inTags(span, text.replace(/(?<!\\)_/g, '\\_'))
  })
  // These would begin a table's row or another program's block, or pass for the classic format's prefix.
  return pieces.join('').replace(/^([|:]|\$\$)/, '\\$&')
}

export function spansToMarkdown(spans: readonly Span[]): string {
  return linesOfSpans(spans)
    .map((line, at) => lineMarkdown(line, at === 0 ? 'first' : 'later'))
    .join('\\\n')
}

/** Markdown has no sign for it, and reads none inside the tag. Each line has a tag of its own. */
export function alignedMarkdown(spans: readonly Span[], align: 'center' | 'right'): string {
  const words = (span: Span) => inTags(span, span.text.replace(/&(?=#?\w+;)/g, '&amp;').replace(/</g, '&lt;'))
  return linesOfSpans(spans)
    .map((line) => (line.length > 0 ? `<p style="text-align: ${align}">${line.map(words).join('')}</p>` : '<p></p>'))
    .join('\n\n')
}

export function headingMarkdown(level: number, plain: string): string {
  return `${'#'.repeat(level)} ${escapeClosing(escaped(plain))}`
}
