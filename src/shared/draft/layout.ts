// How a text was typed: whether its lines were wrapped, what parts its paragraphs, and which lines are page numbers. Each
// is judged once, from all its lines.

import { fromRoman } from '../book/numbering/numerals'
import { groupBy, sum } from '../values'
import { endsSentence, isBlank, isProseLine, unmarked } from './lines'
import { headingForm, kindOfWord } from './titles'

export interface Layout {
  /** The length beyond which a line was broken. Undefined where each ends as its author ended it. */
  width?: number
  /** Lines as a scanned page has them may be a good deal shorter. */
  isRagged?: boolean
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
const MOSTLY_MARKED = 0.9
const SPEECH = /^\s*["“„«]/

function lengthOf(line: string): number {
  return line.trimEnd().length
}

/** Mail programs put ">" before each line of a text that is sent back or on. Their own line above it has none. */
export function withoutMailMarks(text: string): string {
  const filled = text.match(/^.*\S.*$/gm) ?? []
  const marked = filled.filter((line) => line.startsWith('>'))
  return marked.length > MOSTLY_MARKED * filled.length ? text.replace(/^(>[^\S\n]?)+/gm, '') : text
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

/** Lines of prose reach for one width, and the next word would not have fitted. Lines of verse do neither. */
function widthOf(lines: readonly string[]): Pick<Layout, 'width' | 'isRagged'> {
  const pairs = lines.flatMap((line, at) => {
    const next = lines[at + 1] ?? ''
    return isProseLine(line) && isProseLine(next) ? { length: lengthOf(line), line, next } : []
  })
  const broken = pairs.filter(({ line, next }) => runsOn(line, next))
  const quantile = (numbers: number[], part: number) =>
    numbers.sort((a, b) => a - b)[Math.floor(part * numbers.length)] ?? 0
  const lengths = broken.map(({ length }) => length)
  const longest = quantile(lengths, 0.9)
  const reaches = broken.map(({ line, next }) => reachOf(line, next))
  const reach = quantile(reaches, 0.1)
  if (longest < NARROWEST || longest > WIDEST || reach < RAGGED * longest) return {}
  // In verse, hardly a line of that length goes on in mid-sentence. It may stand in from the margin of the prose.
  const margin = mostCommon(broken.map(({ next }) => indentOf(next)))
  const isLong = ({ length, next }: (typeof pairs)[number]) => length >= RAGGED * longest && indentOf(next) === margin
  if (3 * broken.filter(isLong).length < pairs.filter(isLong).length) return {}
  return { width: Math.min(longest, reach - 1), isRagged: reach <= longest }
}

export function layoutOf(lines: readonly string[]): Layout {
  const { width, isRagged } = widthOf(lines)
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
  return { width, isRagged, gap: usual, indent: usual === 0 ? mostCommon(indents) : '' }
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

// Page numbers

const MAX_STRAY_CHARS = 60
/** Of a printed page. */
const PAGE_CHARS = { least: 1000, most: 3500 }
const CAPITALS = "[A-Z][A-Z .,'’?!:;-]{2,}"
const PAGE_NUMBER = new RegExp(
  String.raw`^(?:[-–—[(]+ *)?(\d{1,4})(?: *[-–—\])]+)?$|^(?:[Pp]age|PAGE|[Pp]\.) *(\d{1,4})$|^(\d{1,4}) ${CAPITALS}$|^${CAPITALS} (\d{1,4})$`,
)

function pageNumberOf(line: string): number | undefined {
  const text = unmarked(line)
  if (text.length > MAX_STRAY_CHARS || kindOfWord(headingForm(text)?.word)) return undefined
  if (/^([ivxlc]{2,8}|[IVXLC]{2,8})$/.test(text)) return fromRoman(text)
  const figures = PAGE_NUMBER.exec(text)?.slice(1).find(Boolean)
  return figures === undefined ? undefined : Number(figures)
}

/** Whether a sentence goes on from the one line to the other. */
export function isOneSentence(above = '', below = ''): boolean {
  return isProseLine(above) && isProseLine(below) && !endsSentence(above) && runsOn(above, below)
}

/**
 * The positions of the lines that are page numbers: they count on, and a fair share of them stands in mid-sentence or all
 * come a page apart. Else they number chapters, days or flights.
 */
export function pageNumbersIn(lines: readonly string[]): Set<number> {
  const filled = lines.flatMap((line, at) => (isBlank(line) ? [] : at))
  const numbers = filled.flatMap((at) => {
    const number = pageNumberOf(lines[at] ?? '')
    return number === undefined ? [] : { at, number }
  })
  const countsOn = (n: number, other: number) => {
    const step = ((numbers[other]?.number ?? Number.NaN) - (numbers[n]?.number ?? 0)) / (other - n)
    return step >= 1 && step <= 2
  }
  const series = numbers.filter(
    (_, n) => numbers.length === 1 || [n - 2, n - 1, n + 1, n + 2].some((other) => countsOn(n, other)),
  )
  const places = new Set(series.map(({ at }) => at))
  const isFairShare = 4 * inSentence(lines, filled, places) >= series.length
  const [first] = filled
  return new Set(isFairShare || comePageByPage(lines, series) ? [...places].filter((at) => at !== first) : [])
}

/** How many of these lines stand in mid-sentence. */
function inSentence(lines: readonly string[], filled: readonly number[], places: ReadonlySet<number>): number {
  // The same line comes beside each page's number when it is a running head.
  const beside = filled.flatMap((at, n) => (places.has(at) ? [filled[n - 1], filled[n + 1]] : []))
  const once = new Set<string>()
  const heads = new Set<string>()
  for (const at of beside) {
    const text = lines[at ?? -1]?.trim() ?? ''
    if (text.length <= MAX_STRAY_CHARS && !endsSentence(text)) (once.has(text) ? heads : once).add(text)
  }
  const isStory = (at: number) => !places.has(at) && !heads.has(lines[at]?.trim() ?? '')
  let above = ''
  let count = 0
  let isOver = false
  for (const at of filled) {
    if (places.has(at)) isOver = true
    if (!isStory(at)) continue
    const line = lines[at] ?? ''
    if (isOver && isOneSentence(above, line)) count++
    isOver = false
    above = line
  }
  return count
}

function comePageByPage(lines: readonly string[], series: { at: number; number: number }[]): boolean {
  if (series.length < 3) return false
  // A count that begins with the text may be that of short chapters.
  const [first] = series
  const beginsText = first?.number === 1 && sum(lines.slice(0, first.at).map(lengthOf)) < PAGE_CHARS.least
  const lengths = series.slice(1).map(({ at }, n) => sum(lines.slice(series[n]?.at, at).map(lengthOf)))
  const usual = sum(lengths) / lengths.length
  const uneven = sum(lengths.map((length) => Math.abs(length - usual))) / lengths.length
  return usual >= PAGE_CHARS.least && usual <= PAGE_CHARS.most && uneven < usual / (beginsText ? 20 : 5)
}
