// How a text was typed: whether its lines were wrapped, and what parts its paragraphs. Each is judged once, from all its
// lines.

import { median } from '../values'
import { endsSentence, indentOf, isBlank, isProseLine, lengthOf } from './lines'
import { type LineWidth, mostCommon, RAGGED, reachOf, runsOn, widthOf } from './lineWidth'

export interface Layout extends LineWidth {
  /** How many empty lines part most paragraphs. */
  gap: number
  /** Where none does, what each paragraph begins with, if anything. */
  indent: string
  /** On many pages of a PDF, it is a space wider or narrower. */
  hasUnevenIndents?: boolean
}

/** Shorter lines that follow each other may be verse. */
const MIN_PARAGRAPH = 40
/** One indent in so many may be that of verse. */
const MOST_EVEN = 5
const SPEECH = /^\s*["“„«]/

export function layoutOf(lines: readonly string[]): Layout {
  const lineWidth = widthOf(lines)
  const { width } = lineWidth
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
        ? indent === ''
          ? endsSentence(above) && !isBroken(above, line, lineWidth)
          : indent !== indentOf(above)
        : endsSentence(above) && (SPEECH.test(line) || (above.length > MIN_PARAGRAPH && line.length > MIN_PARAGRAPH))
      if (gap > 0 || isParagraph) gaps.push(gap)
      if (gap === 0 && isParagraph) indents.push(indent)
    }
    above = line
    gap = 0
  }
  const usual = median(gaps, 1)
  const indent = usual === 0 ? mostCommon(indents) : ''
  const others = indents.filter((each) => each !== indent && isNear(each, indent))
  const hasUnevenIndents = indent !== '' && others.length > Math.max(2, indents.length / MOST_EVEN)
  return { ...lineWidth, gap: usual, indent, ...(hasUnevenIndents && { hasUnevenIndents }) }
}

/** Each line is a paragraph, with no empty line between. */
export function isTight({ width, gap }: Layout): boolean {
  return width === undefined && gap === 0
}

/** Nothing but a last line that is not full parts the paragraphs, as in the text of a PDF. */
export function endsInShortLines({ width, gap, indent }: Layout): boolean {
  return width !== undefined && gap === 0 && indent === ''
}

function isNear(one: string, other: string): boolean {
  return one !== '' && Math.abs(one.length - other.length) < 2
}

/** As each paragraph is. */
export function isIndented(line: string, { indent, hasUnevenIndents }: Layout): boolean {
  const own = indentOf(line)
  return indent !== '' && (own === indent || (hasUnevenIndents === true && isNear(own, indent)))
}

/** Whether a paragraph begins with the line, though no empty line may stand above. "\f" begins a page. */
export function beginsParagraph(above: string, line: string, layout: Layout): boolean {
  if (line.startsWith('\f')) return true
  if (!endsInShortLines(layout)) return isIndented(line, layout)
  // In most fonts, letters are of many widths.
  const isAlmostFull = lengthOf(above) >= RAGGED * (layout.width ?? 0)
  return !isBroken(above, line, layout) && (endsSentence(above) || !isAlmostFull)
}

/**
 * Whether the text goes on in the next line only because this one was full. One that is much longer is a paragraph, though
 * two lines may have been joined where a page ended.
 */
export function isBroken(line: string, next: string, { width = Infinity, isRagged }: LineWidth): boolean {
  if (lengthOf(line) > 3 * width) return false
  return (
    reachOf(line, next) > width || (isRagged === true && lengthOf(line) >= RAGGED * width && isOneSentence(line, next))
  )
}

/** Whether a sentence goes on from the one line to the other. */
export function isOneSentence(above = '', below = ''): boolean {
  return isProseLine(above) && isProseLine(below) && !endsSentence(above) && runsOn(above, below)
}

/** The same for two lines with a page's end between them. A last line that is full hardly ever ends a paragraph. */
export function goesOnOverPage(above: string, below: string, layout: Layout): boolean {
  if (isOneSentence(above, below)) return true
  const isParagraph = layout.indent ? isIndented(below, layout) : endsSentence(above) && SPEECH.test(below)
  return isProseLine(above) && isProseLine(below) && isBroken(above, below, layout) && !isParagraph
}

/** Makes one line of them, and mends the words that were split at a line's end. */
export function joinLines(lines: readonly string[], { hasWholeWords }: Layout): string {
  const pieces = lines.map((line, at) => {
    const text = at === 0 ? line : line.trimStart()
    const next = lines[at + 1]
    if (next === undefined) return text
    const head = text.trimEnd()
    const isDivided = /[a-z]-$/i.test(head.slice(-2)) && /^\s*[a-z]/.test(next)
    return isDivided ? head.slice(0, hasWholeWords ? undefined : -1) : `${head} `
  })
  return pieces.join('')
}

/**
 * The positions of rows such as "XXX", and of lone dashes, that part scenes. They come again and again, below sentences.
 * Below a name crosses are kisses, and after "XXIX" a number.
 */
export function repeatedBreaks(lines: readonly string[]): Set<number> {
  const rows: number[] = []
  let belowSentence = 0
  let above = ''
  for (const [at, line] of lines.entries()) {
    if (isBlank(line)) continue
    if (line.trim() === 'XXIX') return new Set()
    const isBelowSentence = endsSentence(above)
    // Below a title, two hyphens are its underline.
    if (/^\s*x( *x){2,}\s*$/i.test(line) || (isBelowSentence && /^\s*[-–—]{1,2}\s*$/.test(line))) {
      rows.push(at)
      if (isBelowSentence) belowSentence++
    }
    above = line
  }
  return new Set(rows.length > 1 && 2 * belowSentence > rows.length ? rows : [])
}
