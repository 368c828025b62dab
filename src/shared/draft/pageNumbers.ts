// Which lines of a text are the numbers of printed pages, with the words that were printed beside them.

import { fromRoman } from '../book/numbering/numerals'
import { groupBy, sum } from '../values'
import { isOneSentence, type Layout, layoutOf, lengthOf } from './layout'
import { endsSentence, isBlank, isProseLine, unmarked } from './lines'
import { headingForm, kindOfWord } from './titles'

interface Numbered {
  at: number
  number: number
  /** On the same line, or the marks around the number: "- 7 -" is not counted with chapters headed "7". */
  words: string
}

const MAX_STRAY_CHARS = 60
const MAX_VERSE_CHARS = 60
/** Of a printed page. */
const PAGE_CHARS = { least: 1000, most: 3500 }
const ROMAN = /^([ivxlc]{2,8}|[IVXLC]{2,8})$/
const BARE = /^(?:[-–—[(]+ *)?(?:(?:page|pg?\.?) *)?(\d{1,4})(?: *[-–—\])]+| of \d+)?$/i
const BESIDE_WORDS = /^(\d{1,4})\b(.*\p{L}{2}.*)$|^(.*\p{L}{2}.*?)\b(\d{1,4})$/u
const CAPITALS = /^\P{Ll}*\p{Lu}\P{Ll}{2,}$/u
/** How often words must come beside a number to be those of a running head. */
const LEAST_HEADS = 3

function hasLetters(text: string): boolean {
  return /\p{L}/u.test(text)
}

function numberIn(line: string): Omit<Numbered, 'at'> | undefined {
  const text = unmarked(line)
  if (text.length > MAX_STRAY_CHARS || kindOfWord(headingForm(text)?.word)) return undefined
  const bare = ROMAN.test(text) ? fromRoman(text) : BARE.exec(text)?.[1]
  if (bare) return { number: Number(bare), words: text.replace(/[\p{L}\p{N}\s.]/gu, '') }
  const [, first, after = '', before = '', last = first] = BESIDE_WORDS.exec(text) ?? []
  return last === undefined ? undefined : { number: Number(last), words: (after || before).trim() }
}

/** In the order of the text. Those of the left and of the right pages may have other words. */
function seriesIn(lines: readonly string[], filled: readonly number[]): Numbered[][] {
  const numbered = filled.flatMap((at) => {
    const found = numberIn(lines[at] ?? '')
    return found ? { at, ...found } : []
  })
  const often = groupBy(numbered, ({ words }) => words)
  const isHead = (words: string) => (often.get(words)?.length ?? 0) >= LEAST_HEADS
  const heads = [...often].flatMap(([words, group]) => (words && isHead(words) ? [group] : []))
  // The title of a short chapter comes on a page or two.
  const isOther = (words: string) => !words || (!isHead(words) && (!hasLetters(words) || CAPITALS.test(words)))
  const others = numbered.filter(({ words }) => isOther(words))
  return [others, ...heads].map(thatCountOn)
}

function thatCountOn(numbers: Numbered[]): Numbered[] {
  const countsOn = (n: number, other: number) => {
    const step = ((numbers[other]?.number ?? Number.NaN) - (numbers[n]?.number ?? 0)) / (other - n)
    return step >= 1 && step <= 2
  }
  return numbers.length === 1
    ? numbers
    : numbers.filter((_, n) => [n - 2, n - 1, n + 1, n + 2].some((other) => countsOn(n, other)))
}

/**
 * The positions of the lines that are page numbers: they count on, and a fair share of them stands in mid-sentence, or a
 * few do and all come a page apart. Else they number chapters, sections, years or flights.
 */
export function pageNumbersIn(lines: readonly string[], layout?: Layout): Set<number> {
  const filled = lines.flatMap((line, at) => (isBlank(line) ? [] : at))
  const all = seriesIn(lines, filled)
  if (all.every((series) => series.length === 0)) return new Set()
  const places = new Set(all.flat().map(({ at }) => at))
  const heads = runningHeads(lines, filled, places, 2)
  const { width } = layout ?? layoutOf(lines)
  const inSentence = placesInSentence(lines, filled, new Set([...places, ...heads]), width === undefined)
  const found = all.filter((series) => {
    // Below a title page, a 1 heads the first chapter. Letters without capitals would have a sentence go on there.
    const isFirst = ({ at, number }: Numbered) => number === 1 && charsIn(lines, 0, at) < PAGE_CHARS.least
    const count = series.filter((each) => inSentence.has(each.at) && !isFirst(each)).length
    return 4 * count >= series.length || (count > 0 && comePageByPage(lines, series))
  })
  const numbers = new Set(found.flat().map(({ at }) => at))
  numbers.delete(filled[0] ?? -1)
  return numbers.size === 0
    ? numbers
    : new Set([...numbers, ...runningHeads(lines, filled, numbers, Math.max(LEAST_HEADS, numbers.size / 4))])
}

/** The lines that come again and again beside the numbers, which may have several such lines. */
function runningHeads(
  lines: readonly string[],
  filled: readonly number[],
  places: ReadonlySet<number>,
  least: number,
): number[] {
  const beside = new Set(
    filled.flatMap((at, n) => (places.has(at) ? [n - 2, n - 1, n + 1, n + 2].map((near) => filled[near] ?? -1) : [])),
  )
  const short = [...beside].filter((at) => {
    const text = lines[at]?.trim() ?? ''
    return !places.has(at) && text !== '' && text.length <= MAX_STRAY_CHARS && !endsSentence(text)
  })
  return [...groupBy(short, (at) => lines[at]?.trim())].flatMap(([, group]) => (group.length >= least ? group : []))
}

/** Those of the places over which a sentence goes on. */
function placesInSentence(
  lines: readonly string[],
  filled: readonly number[],
  places: ReadonlySet<number>,
  mayBeVerse: boolean,
): Set<number> {
  const isVerse = (at: number) =>
    mayBeVerse &&
    isProseLine(lines[at - 1]) &&
    [at - 1, at].every((line) => lengthOf(lines[line] ?? '') <= MAX_VERSE_CHARS)
  const found = new Set<number>()
  let above = -1
  let over: number[] = []
  for (const at of filled) {
    if (places.has(at)) over.push(at)
    else {
      if (over.length > 0 && isOneSentence(lines[above], lines[at]) && !isVerse(above))
        for (const place of over) found.add(place)
      above = at
      over = []
    }
  }
  return found
}

function charsIn(lines: readonly string[], from = 0, to?: number): number {
  return sum(lines.slice(from, to).map(lengthOf))
}

function comePageByPage(lines: readonly string[], series: readonly Numbered[]): boolean {
  const [first] = series
  if (!first || hasLetters(first.words) || series.length < 3) return false
  const lengths = series.slice(1).map(({ at }, n) => charsIn(lines, series[n]?.at, at))
  const usual = sum(lengths) / lengths.length
  const uneven = sum(lengths.map((length) => Math.abs(length - usual))) / lengths.length
  return (
    usual >= PAGE_CHARS.least &&
    usual <= PAGE_CHARS.most &&
    // A count from 1 may be that of short chapters.
    uneven < usual / (first.number === 1 ? 20 : 5)
  )
}
