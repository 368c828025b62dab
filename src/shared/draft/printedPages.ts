// The numbers and running heads of printed pages: which lines they are, and how the text goes on without them. In the text
// of a PDF, a form feed tells where each page ended. Any other text is cut into pages at the numbers that count on in it.

import { fromRoman } from '../book/numbering/numerals'
import { loose } from '../book/text/renamedHeading'
import { groupBy, median, quantile } from '../values'
import { goesOnOverPage, isBroken, isOneSentence, joinLines, type Layout } from './layout'
import { isBlank, unmarked } from './lines'
import { excerpt, MAX_SAMPLES, type Rule } from './ruleResult'
import { endsLikeProse, headingForm, kindOfWord, readsLikeSubtitle } from './titles'

/** How many lines above and below a page's text may be printed on it. */
const EDGE = 2
const MAX_PRINTED_CHARS = 80
const MAX_TITLE_LINES = 3
/** So many numbers that rise with the pages are no coincidence. */
const LEAST_NUMBERS = 3
/** What is printed on pages stands on each or each second one, except where a chapter begins. */
const MOST_APART = 4
/** Over it, a sentence goes on once in so many times at least. */
const MOST_WITHOUT_SENTENCE = 20
/** The same for numbers alone, which may as well be those of chapters. */
const MOST_NUMBERS_WITHOUT_SENTENCE = 4
/** Verse, or prose without stops: more than one line or paragraph in so many ends in mid-sentence. */
const MOST_OPEN_ENDS = 3
/** The share of the usual number of lines that a full page has at least. */
const FULL_PAGE = 0.85

const ROMAN = /^([ivxlc]{2,8}|[IVXLC]{2,8})$/
/** "7", "- 7 -", "p. 7", "Page 7 of 300" */
const BARE = /^(?:[-–—[(]+ *)?(?:(?:page|pg?\.?) *)?(\d{1,4})(?: *[-–—\])]+| of \d+)?$/i
const BESIDE_WORDS = /^(\d{1,4})\b(.*\p{L}{2}.*)$|^(.*\p{L}{2}.*?)\b(\d{1,4})$/u

interface Numbered {
  at: number
  number: number
  /** On the same line, or the marks around the number. */
  words: string
}

/** A line at the edge of a page. */
interface Place {
  at: number
  isFoot: boolean
  /** The page whose text begins below it. */
  next: number
  /** Its words, or with `rises` those beside a number that rises with the pages. */
  key: string
  rises: boolean
  /** The title that it repeats stands right below. */
  isAboveTitle: boolean
}

function numberIn(line: string): Omit<Numbered, 'at'> | undefined {
  const text = unmarked(line)
  if (text.length > MAX_PRINTED_CHARS || kindOfWord(headingForm(text)?.word)) return undefined
  const bare = ROMAN.test(text) ? fromRoman(text) : BARE.exec(text)?.[1]
  if (bare) return { number: Number(bare), words: text.replace(/[\p{L}\p{N}\s.]/gu, '') }
  const [, first, after = '', before = '', last = first] = BESIDE_WORDS.exec(text) ?? []
  return last === undefined ? undefined : { number: Number(last), words: (after || before).trim() }
}

interface Count extends Numbered {
  above?: Count
  length: number
}

/** The positions of the longest run of numbers that count on. Chapters may have numbers too, but fewer. */
function longestCount(lines: readonly string[]): Set<number> {
  const top = lines.findIndex((line) => !isBlank(line))
  const numbered = lines.flatMap((line, at) => {
    const found = numberIn(line)
    // The text may begin with a chapter's number, but not with a running head.
    return found && (at > top || found.words) ? { at, ...found } : []
  })
  const often = groupBy(numbered, ({ words }) => words)
  // "4 Small Things" is a title.
  const isPrinted = ({ words }: Numbered) => !/\p{Ll}/u.test(words) || (often.get(words)?.length ?? 0) > 1
  const endingIn = new Map<number, Count>()
  let longest: Count | undefined
  for (const each of numbered.filter(isPrinted)) {
    // Where a chapter begins, a page may have none.
    const before = [1, 2, 3].flatMap((step) => endingIn.get(each.number - step) ?? [])
    const [above] = before.sort((a, b) => b.length - a.length)
    const count = { ...each, above, length: 1 + (above?.length ?? 0) }
    endingIn.set(each.number, count)
    if (count.length >= (longest?.length ?? 0)) longest = count
  }
  const found: Numbered[] = []
  for (let count = longest; count; count = count.above) found.push(count)
  // The days of a diary count on by themselves, too.
  const alike = groupBy(found, ({ words }) => words)
  const isElsewhere = (words: string) => 2 * (alike.get(words)?.length ?? 0) <= (often.get(words)?.length ?? 0)
  return new Set(found.flatMap(({ at, words }) => (words && isElsewhere(words) ? [] : at)))
}

/** The positions of the lines with words on each page. */
function pagesOf(lines: readonly string[], numbers: ReadonlySet<number>): number[][] {
  const pages: number[][] = [[]]
  for (const [at, line] of lines.entries()) {
    // A page may be empty.
    for (const _ of /^\f*/.exec(line)?.[0] ?? '') pages.push([])
    if (numbers.has(at)) pages.push([])
    else if (!isBlank(line)) pages.at(-1)?.push(at)
  }
  return pages
}

/** A running head may have only the name of "Chapter 3: The Storm". */
function nameOn(line: string): string {
  const plain = line.trim()
  return loose(headingForm(plain)?.name || plain)
}

function placesOn(page: readonly number[], number: number, lines: readonly string[]): Place[] {
  const textOf = (at: number) => lines[at]?.trim() ?? ''
  const titled = page.slice(0, EDGE).findIndex((at, n) => {
    const below = page.slice(n + 1, n + 1 + MAX_TITLE_LINES).map(textOf)
    return `${loose(below.join(' '))} `.startsWith(`${loose(textOf(at))} `)
  })
  return page.flatMap((at, n): Place[] => {
    const text = textOf(at)
    const found = numberIn(text)
    const isEdge = Math.min(n, page.length - 1 - n) < EDGE && (titled < 0 || n !== titled + 1)
    if (!isEdge || endsLikeProse(text) || text.length > MAX_PRINTED_CHARS) return []
    const isFoot = 2 * n >= page.length
    const place = { at, isFoot, next: number + Number(isFoot), isAboveTitle: n === titled }
    const asWords = { ...place, key: nameOn(text), rises: false }
    return found ? [asWords, { ...place, key: `${found.words} ${found.number - number}`, rises: true }] : [asWords]
  })
}

/** Those at the edges of pages near each other, and hardly elsewhere. A letter may close like another, chapters later. */
function repeated(places: readonly Place[], lines: readonly string[]): Place[][] {
  const everywhere = groupBy(lines, nameOn)
  return [...groupBy(places, ({ isFoot, key }) => `${isFoot} ${key}`).values()].filter((alike) => {
    const [first] = alike
    const areNear = alike.some(({ next }, n) => next - (alike[n - 1]?.next ?? -Infinity) <= MOST_APART)
    if (!first || !areNear) return false
    return first.rises ? alike.length >= LEAST_NUMBERS : 2 * alike.length > (everywhere.get(first.key)?.length ?? 0)
  })
}

/**
 * Whether a sentence goes on from the page above to each of these. Where it seems to do so between most lines that were not
 * wrapped, as in verse without stops, that says nothing.
 */
function goOn(lines: readonly string[], texts: readonly number[][], layout: Layout): boolean[] {
  const isOpen = (above = -1, below = -1) => isOneSentence(lines[above], lines[below])
  const pairs = texts.flatMap((page) => page.slice(1).map((at, n) => [page[n] ?? at, at] as const))
  const open = pairs.filter(([at, next]) => isOpen(at, next) && !isBroken(lines[at] ?? '', lines[next] ?? '', layout))
  const isTold = MOST_OPEN_ENDS * open.length < pairs.length
  let last: number | undefined
  return texts.map((page) => {
    const above = last
    last = page.at(-1) ?? last
    return isTold && isOpen(above, page[0])
  })
}

/** The positions of the numbers and running heads. */
export function printedLines(lines: readonly string[], layout: Layout): Set<number> {
  const numbers = lines.some((line) => line.startsWith('\f')) ? new Set<number>() : longestCount(lines)
  const pages = pagesOf(lines, numbers)
  if (pages.length < 2) return numbers
  const places = pages.flatMap((page, number) => placesOn(page, number, lines))
  const heads = repeated(places, lines)
  const isHead = new Set(heads.flat().map(({ at }) => at))
  const texts = pages.map((page) => page.filter((at) => !isHead.has(at)))
  const goesOn = goOn(lines, texts, layout)
  // Else they number chapters, poems or days.
  const areOfPages = MOST_NUMBERS_WITHOUT_SENTENCE * goesOn.filter(Boolean).length > numbers.size
  if (numbers.size > 0 && !areOfPages) return new Set()

  const full = FULL_PAGE * median(texts.map(({ length }) => length))
  // In verse, the next line may begin with a capital all the same.
  const endsInComma = texts.map((page) => /[,;]\s*$/.test(lines[page.at(-1) ?? -1] ?? ''))

  // Poems, days and chapters may have a page each, with a number, a title or a refrain that come as regularly.
  const printed = heads.flatMap((alike) => {
    const inSentence = alike.filter(({ next }) => goesOn[next] || endsInComma[next - 1])
    // Nothing is headed by a number below it, or by what most pages begin with.
    const isNumberBelow = alike.every(({ isFoot, rises }) => isFoot && rises)
    const beginning = alike.filter(({ at, next, rises }) => !rises && pages[next]?.[0] === at)
    const isAside = isNumberBelow || 2 * beginning.length > pages.length
    if (!isAside && MOST_WITHOUT_SENTENCE * inSentence.length < alike.length) return []
    // The first on a chapter's pages may be its title, also where it comes again, as the names of narrators do. The names of
    // the book and its author stand on pages throughout, and those of most chapters begin in mid-sentence.
    const isFirst = alike.map(({ next }, n) => next - (alike[n - 1]?.next ?? -Infinity) > MOST_APART)
    const areTitles = !alike.some(({ next }, n) => n > 0 && isFirst[n] && goesOn[next])
    const isOfBook = 3 * alike.length > pages.length
    return alike.filter(({ next, isFoot, rises, isAboveTitle }, n) => {
      const isInText = goesOn[next] || (isOfBook && (texts[next - 1]?.length ?? 0) > full)
      return !isFirst[n] || rises || isFoot || isAboveTitle || isInText || (n > 0 && !areTitles)
    })
  })
  return new Set([...numbers, ...printed.map(({ at }) => at)])
}

interface PageEnd {
  /** The positions of the first line below the story, and of the line where it goes on. */
  from: number
  to: number
  number?: string
  /** The empty lines around the number. */
  gap: number
  /** How many lines stand on the page above, where a form feed tells. */
  length?: number
}

function pageEnds(lines: readonly string[], numbers: ReadonlySet<number>): PageEnd[] {
  const ends: PageEnd[] = []
  let from = 0
  let length = 0
  for (let to = 0; to <= lines.length; to++) {
    if (to < lines.length && (numbers.has(to) || isBlank(lines[to]))) continue
    const between = lines.slice(from, to)
    const isTop = lines.slice(from, to + 1).some((line) => line.startsWith('\f'))
    const number = between.findLast((_, at) => numbers.has(from + at))
    const gap = between.filter(isBlank).length
    if (isTop || number !== undefined) ends.push({ from, to, number, gap, length: isTop ? length : undefined })
    length = isTop ? 1 : length + 1
    from = to + 1
  }
  return ends
}

export const pageNumbers: Rule = (lines, { layout }) => {
  const numbers = printedLines(lines, layout)
  const ends = pageEnds(lines, numbers)
  const samples = ends.flatMap(({ from, to, number }) =>
    number === undefined ? [] : sampleOf(lines[from - 1] ?? '', number, lines[to] ?? ''),
  )
  const usualGap = quantile(
    ends.map(({ gap }) => gap),
    1 / 3,
  )
  const full = FULL_PAGE * median(ends.flatMap(({ length }) => length ?? []))
  // Else the author has begun each page.
  const areFilled = ends.some(({ from, to }) => isOneSentence(lines[from - 1], lines[to]))
  // A line is held as the pieces that it will be joined from, since a sentence may run over any number of pages.
  const kept: string[][] = []
  let done = 0
  for (const { from, to, gap, length } of ends) {
    for (const line of lines.slice(done, from)) kept.push([line])
    const above = kept.at(-1)
    const line = lines[to]?.replace(/^\f+/, '') ?? ''
    done = to + 1
    const isTitle = headingForm(line.trim()) !== undefined || readsLikeSubtitle(line.trim())
    const isHeaded = isTitle && !isOneSentence(line, lines[to + 1])
    if (above && areFilled && !isHeaded && goesOnOverPage(above.at(-1) ?? '', line, layout)) {
      // Wrapped lines are joined with all others.
      if (length === undefined || layout.width === undefined) above.push(line)
      else kept.push([line])
    } else {
      const isNew = length !== undefined && (!areFilled || length < full || isHeaded)
      const blanks = length === undefined ? Math.max(gap - usualGap, layout.gap) : isNew ? gap : layout.gap
      kept.push(...Array(blanks).fill(['']), [isNew ? `\f${line}` : line])
    }
  }
  for (const line of lines.slice(done)) kept.push([line])
  return {
    lines: kept.map((pieces) => joinLines(pieces, layout)),
    count: numbers.size,
    samples: samples.slice(0, MAX_SAMPLES),
  }
}

function sampleOf(before: string, number: string, after: string): string {
  const words = (line: string, from: number, to?: number) =>
    excerpt(line.trim().split(' ').slice(from, to).join(' '), 40)
  return `…${words(before, -4)} [${unmarked(number)}] ${words(after, 0, 4)}…`
}
