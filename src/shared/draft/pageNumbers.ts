// Which lines of a text that does not tell where its pages ended are their numbers, with the words that were printed beside
// them.

import { fromRoman } from '../book/numbering/numerals'
import { groupBy, median, sum } from '../values'
import { isBroken, isOneSentence, type Layout, layoutOf } from './layout'
import { endsSentence, isBlank, lengthOf, unmarked } from './lines'
import { headingForm, kindOfWord } from './titles'

interface Numbered {
  at: number
  number: number
  /** On the same line, or the marks around the number: "- 7 -" is not counted with chapters headed "7". */
  words: string
}

const MAX_STRAY_CHARS = 60
/** Of a printed page. */
const PAGE_CHARS = { shortest: 500, least: 1000, most: 3500 }
/** Verse, or prose without stops: more than one paragraph or typed line in so many ends in mid-sentence. */
const MOST_OPEN_ENDS = 3
const ROMAN = /^([ivxlc]{2,8}|[IVXLC]{2,8})$/
const BARE = /^(?:[-–—[(]+ *)?(?:(?:page|pg?\.?) *)?(\d{1,4})(?: *[-–—\])]+| of \d+)?$/i
const BESIDE_WORDS = /^(\d{1,4})\b(.*\p{L}{2}.*)$|^(.*\p{L}{2}.*?)\b(\d{1,4})$/u
const CAPITALS = /^\P{Ll}*\p{Lu}\P{Ll}{2,}$/u
/** How often words must come beside a number to be those of a running head. */
const LEAST_HEADS = 3

function hasLetters(text: string): boolean {
  return /\p{L}/u.test(text)
}

export function numberIn(line: string): Omit<Numbered, 'at'> | undefined {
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
  const isHead = (words: string) => (often.get(words)?.length ?? 0) > 1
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
 * The positions of the lines that are page numbers: they count on, a page apart, and a fair share of them stands in
 * mid-sentence, or a few do and their pages are all alike. Else they number chapters, verses, days or flights.
 */
export function pageNumbersIn(lines: readonly string[], layout = layoutOf(lines)): Set<number> {
  const filled = lines.flatMap((line, at) => (isBlank(line) ? [] : at))
  const all = seriesIn(lines, filled)
  if (all.every((series) => series.length === 0)) return new Set()
  const places = new Set(all.flat().map(({ at }) => at))
  const heads = runningHeads(lines, filled, places, 2)
  const inSentence = placesInSentence(lines, filled, new Set([...places, ...heads]), layout)
  const found = all.filter((series) => {
    // Below a title page, a 1 heads the first chapter. Letters without capitals would have a sentence go on there.
    const isFirst = ({ at, number }: Numbered) => number === 1 && charsIn(lines, 0, at) < PAGE_CHARS.least
    const others = series.filter((each) => !isFirst(each))
    const count = others.filter(({ at }) => inSentence.has(at)).length
    if (count === 0) return false
    const pages = pageLengths(lines, series)
    const share = others.length < series.length ? 2 : 4
    return (share * count >= series.length && mayBePages(lines, series, pages)) || areAlike(series, pages)
  })
  const numbers = new Set(found.flat().map(({ at }) => at))
  // The text may begin with a chapter's number, but not with a running head.
  if (all[0]?.some(({ at }) => at === filled[0])) numbers.delete(filled[0] ?? -1)
  return numbers.size === 0
    ? numbers
    : new Set([...numbers, ...runningHeads(lines, filled, numbers, Math.max(LEAST_HEADS, numbers.size / 4))])
}

/** The lines that come again and again beside the numbers, and hardly elsewhere. A page may have several such lines. */
function runningHeads(
  lines: readonly string[],
  filled: readonly number[],
  places: ReadonlySet<number>,
  least: number,
): number[] {
  const beside = new Set(
    filled.flatMap((at, n) => (places.has(at) ? [n - 2, n - 1, n + 1, n + 2].map((near) => filled[near] ?? -1) : [])),
  )
  const short = filled.filter((at) => {
    const text = lines[at]?.trim() ?? ''
    return !places.has(at) && text.length <= MAX_STRAY_CHARS && !endsSentence(text)
  })
  return [...groupBy(short, (at) => lines[at]?.trim())].flatMap(([, group]) => {
    const found = group.filter((at) => beside.has(at))
    return found.length >= least && 2 * found.length > group.length ? found : []
  })
}

/** Those of the places over which a sentence goes on. Where it seems to do so between other lines too, that says nothing. */
function placesInSentence(
  lines: readonly string[],
  filled: readonly number[],
  places: ReadonlySet<number>,
  layout: Layout,
): Set<number> {
  const found = new Set<number>()
  let above = -1
  let over: number[] = []
  let ends = 0
  let endsInSentence = 0
  for (const at of filled) {
    if (places.has(at)) over.push(at)
    else {
      const line = lines[above] ?? ''
      const next = lines[at] ?? ''
      const goesOn = isOneSentence(line, next)
      if (over.length === 0 && !isBroken(line, next, layout)) {
        ends++
        if (goesOn) endsInSentence++
      }
      if (goesOn) for (const place of over) found.add(place)
      above = at
      over = []
    }
  }
  return MOST_OPEN_ENDS * endsInSentence > ends ? new Set() : found
}

function charsIn(lines: readonly string[], from = 0, to?: number): number {
  return sum(lines.slice(from, to).map(lengthOf))
}

function pageLengths(lines: readonly string[], series: readonly Numbered[]): number[] {
  return series.slice(1).map(({ at, number }, n) => {
    const above = series[n]
    return charsIn(lines, above?.at, at) / Math.max(1, number - (above?.number ?? 0))
  })
}

/** Most are about as long as each other. Of bare numbers, a text that is shorter than a page itself cannot tell. */
function mayBePages(lines: readonly string[], [first]: readonly Numbered[], pages: readonly number[]): boolean {
  if (!hasLetters(first?.words ?? '') && charsIn(lines) < PAGE_CHARS.least) return true
  const usual = median(pages, Infinity)
  const alike = pages.filter((length) => Math.abs(length - usual) < usual / 3)
  return usual >= PAGE_CHARS.shortest && 2 * alike.length >= pages.length
}

/** So much that they are hardly chapters. */
function areAlike([first]: readonly Numbered[], pages: readonly number[]): boolean {
  if (!first || hasLetters(first.words) || pages.length < 2) return false
  const usual = sum(pages) / pages.length
  const uneven = sum(pages.map((length) => Math.abs(length - usual))) / pages.length
  return (
    usual >= PAGE_CHARS.least &&
    usual <= PAGE_CHARS.most &&
    // A count from 1 may be that of short chapters.
    uneven < usual / (first.number === 1 ? 20 : 5)
  )
}
