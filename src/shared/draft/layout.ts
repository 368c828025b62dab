// How a text was typed: whether its lines were wrapped, and what parts its paragraphs. Each is judged once, from all its
// lines.

import { groupBy } from '../values'
import { endsSentence, isBlank, isProseLine } from './lines'

export interface Layout {
  /** The length beyond which a line was broken. Undefined where each ends as its author ended it. */
  width?: number
  /** Lines as a scanned page has them may be a good deal shorter. */
  isRagged?: boolean
  /** No words were divided at a line's end: a hyphen there belongs to one such as "red-nosed". */
  hasWholeWords?: boolean
  /** How many empty lines part most paragraphs. */
  gap: number
  /** Where none does, what each paragraph begins with. */
  indent: string
}

const NARROWEST = 45
const WIDEST = 130
/** What scanned lines may be shorter than the longest. */
const RAGGED = 0.8
/** Shorter lines that follow each other may be verse. */
const MIN_PARAGRAPH = 40
/** Where words are divided, at least one line in so many ends in a hyphen. */
const LINES_TO_HYPHEN = 50
/** Enough lines to tell which words are common, how many of those to look for, and how many must be expected at line ends. */
const SAMPLE_LINES = 1000
const COMMON_WORDS = 20
const LEAST_COMMON = 5
const FEW_AT_END = 0.4
const SPEECH = /^\s*["“„«]/

export function lengthOf(line: string): number {
  return line.trimEnd().length
}

export function indentOf(line: string): string {
  return /^[ \t]*/.exec(line)?.[0] ?? ''
}

/** How long the line would have become with the next word. */
function reachOf(line: string, next: string): number {
  return lengthOf(line) + 1 + (/\S+/.exec(next)?.[0].length ?? 0)
}

/** In mid-sentence. Lines of verse mostly begin with a capital. */
function runsOn(line: string, next: string): boolean {
  return /^\P{L}*\p{Ll}/u.test(next) || (/^\P{L}*\p{Lo}/u.test(next) && !endsSentence(line))
}

function mostCommon(texts: readonly string[]): string {
  const [text = ''] = [...groupBy(texts, (each) => each)].sort(([, a], [, b]) => b.length - a.length)[0] ?? []
  return text
}

/**
 * Whether hardly a line ends in one of the text's commonest words, such as "the" and "of" in English. Where only the
 * width ends the lines, such words stand there as often as anywhere. No poet ends many lines so. Undefined where the lines
 * are too few to tell.
 */
function endAtPauses(lines: readonly string[]): boolean | undefined {
  const words = lines.slice(0, SAMPLE_LINES).map((line) => line.toLowerCase().match(/[\p{L}\p{M}\p{N}'’]+/gu) ?? [])
  const common = [...groupBy(words.flat(), (word) => word)].sort(([, a], [, b]) => b.length - a.length)
  const isCommon = new Set(common.slice(0, COMMON_WORDS).map(([word]) => word))
  const share = (some: readonly string[]) => some.filter((word) => isCommon.has(word)).length / some.length
  const expected = share(words.flat())
  const ends = words.flatMap((line) => line.at(-1) ?? [])
  return ends.length * expected < LEAST_COMMON ? undefined : share(ends) < FEW_AT_END * expected
}

/** Lines of prose reach for one width, and the next word would not have fitted. Lines of verse do neither. */
function widthOf(lines: readonly string[]): Pick<Layout, 'width' | 'isRagged' | 'hasWholeWords'> {
  const pairs = lines.flatMap((line, at) => {
    const next = lines[at + 1] ?? ''
    return isProseLine(line) && isProseLine(next) ? { length: lengthOf(line), line, next } : []
  })
  const broken = pairs.filter(({ line, next }) => runsOn(line, next))
  const quantile = (numbers: number[], part: number) =>
    numbers.sort((a, b) => a - b)[Math.floor(part * numbers.length)] ?? 0
  const lengths = broken.map(({ length }) => length)
  const longest = quantile(lengths, 0.9)
  const reaches = broken.map(({ line, next }) => reachOf(line, next)).filter((reach) => reach >= RAGGED * longest)
  if (longest < NARROWEST || longest > WIDEST || 4 * reaches.length < 3 * broken.length) return {}
  const reach = quantile(reaches, 0.1)
  // Verse may stand in from the margin of the prose. Hardly a line of that length goes on in mid-sentence there.
  const margin = mostCommon(broken.map(({ next }) => indentOf(next)))
  const isLong = ({ length, next }: (typeof pairs)[number]) => length >= RAGGED * longest && indentOf(next) === margin
  const long = pairs.filter(isLong)
  if (endAtPauses(long.map(({ line }) => line)) ?? 3 * broken.filter(isLong).length < long.length) return {}
  const hyphens = broken.filter(({ line }) => /\p{L}-$/u.test(line.trimEnd().slice(-3))).length
  return {
    width: Math.min(longest, reach - 1),
    isRagged: reach <= longest,
    hasWholeWords: hyphens * LINES_TO_HYPHEN < broken.length,
  }
}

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

/** Whether the text goes on in the next line only because this one was full. */
export function isBroken(line: string, next: string, { width = Infinity, isRagged }: Layout): boolean {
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
