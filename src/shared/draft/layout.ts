// How a text was typed: whether its lines were wrapped, and what parts its paragraphs. Each is judged once, from all its
// lines.

import { endsSentence, indentOf, isBlank, isProseLine, lengthOf } from './lines'
import { type LineWidth, mostCommon, RAGGED, reachOf, runsOn, widthOf } from './lineWidth'

export interface Layout extends LineWidth {
  /** How many empty lines part most paragraphs. */
  gap: number
  /** Where none does, what each paragraph begins with. */
  indent: string
}

/** Shorter lines that follow each other may be verse. */
const MIN_PARAGRAPH = 40
const SPEECH = /^\s*["“„«]/

export function layoutOf(lines: readonly string[]): Layout {
  const { width, ...others } = widthOf(lines)
  const gaps: number[] = []
  const indents: string[] = []
  let above = ''
  let gap = 0
  for (const line of lines) {
    if (isBlank(line)) {
      gap++
      continue
    }
    if (isProseLine(above) && isProseLine(line)) {
      const indent = indentOf(line)
      const isParagraph = width
        ? indent !== '' && indent !== indentOf(above)
        : endsSentence(above) && (SPEECH.test(line) || (above.length > MIN_PARAGRAPH && line.length > MIN_PARAGRAPH))
      if (gap > 0 || isParagraph) gaps.push(gap)
      if (gap === 0 && isParagraph) indents.push(indent)
    }
    above = line
    gap = 0
  }
  const usual = gaps.sort((a, b) => a - b)[gaps.length >> 1] ?? 1
  return { width, ...others, gap: usual, indent: usual === 0 ? mostCommon(indents) : '' }
}

/** Each line is a paragraph, with no empty line between. */
export function isTight({ width, gap }: Layout): boolean {
  return width === undefined && gap === 0
}

/**
 * Whether the text goes on in the next line only because this one was full. One that is much longer is a paragraph, though
 * two lines may have been joined where a page ended.
 */
export function isBroken(line: string, next: string, { width = Infinity, isRagged }: Layout): boolean {
  if (lengthOf(line) > 3 * width) return false
  return (
    reachOf(line, next) > width || (isRagged === true && lengthOf(line) >= RAGGED * width && isOneSentence(line, next))
  )
}

/** Whether a sentence goes on from the one line to the other. */
export function isOneSentence(above = '', below = ''): boolean {
  return isProseLine(above) && isProseLine(below) && !endsSentence(above) && runsOn(above, below)
}

/**
 * The positions of rows such as "XXX" that part scenes. They come again and again, below sentences. Below a name they are
 * kisses, and after "XXIX" a number.
 */
export function crossedBreaks(lines: readonly string[]): Set<number> {
  const rows: number[] = []
  let belowSentence = 0
  let above = ''
  for (const [at, line] of lines.entries()) {
    if (isBlank(line)) continue
    if (line.trim() === 'XXIX') return new Set()
    if (/^\s*x( *x){2,}\s*$/i.test(line)) {
      rows.push(at)
      if (endsSentence(above)) belowSentence++
    }
    above = line
  }
  return new Set(rows.length > 1 && 2 * belowSentence > rows.length ? rows : [])
}
