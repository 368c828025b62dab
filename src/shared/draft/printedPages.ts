// Which lines are the numbers and running heads of printed pages. The text of a PDF has a form feed wherever a page ended,
// so there they are known by their place above or below the text.

import { loose } from '../book/text/renamedHeading'
import { groupBy, median } from '../values'
import { isOneSentence, type Layout } from './layout'
import { isBlank, isRowOfMarks } from './lines'
import { numberIn, pageNumbersIn } from './pageNumbers'
import { endsLikeProse, headingForm } from './titles'

/** How many lines above and below a page's text may be printed on it. */
const EDGE = 2
const MAX_EDGE_CHARS = 80
const MAX_TITLE_LINES = 3
/** So many numbers that rise with the pages are no coincidence. */
const LEAST_NUMBERS = 3
/** What is printed on pages stands on each or each second one, except where a chapter begins. */
const MOST_APART = 3
/** Over it, a sentence goes on once in so many times at least. */
const MOST_WITHOUT_SENTENCE = 20
/** The share of the usual number of lines that a full page has at least. */
export const FULL_PAGE = 0.85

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

export function printedLines(lines: readonly string[], layout: Layout): Set<number> {
  const pages = linesOfPages(lines)
  return pages.length > 1 ? linesAroundText(lines, pages, layout) : pageNumbersIn(lines, layout)
}

/** The positions of the lines with words on each page. */
function linesOfPages(lines: readonly string[]): number[][] {
  const pages: number[][] = [[]]
  for (const [at, line] of lines.entries()) {
    // A page may be empty.
    for (const _ of /^\f*/.exec(line)?.[0] ?? '') pages.push([])
    if (!isBlank(line)) pages.at(-1)?.push(at)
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
    const isStory = isRowOfMarks(text) || endsLikeProse(text) || (!found && /^\p{Ll}/u.test(text))
    if (!isEdge || isStory || text.length > MAX_EDGE_CHARS) return []
    const isFoot = 2 * n >= page.length
    const place = { at, isFoot, next: number + Number(isFoot), isAboveTitle: n === titled }
    const asWords = { ...place, key: nameOn(text), rises: false }
    return found ? [asWords, { ...place, key: `${found.words} ${found.number - number}`, rises: true }] : [asWords]
  })
}

/** Those at the edges of several pages, and hardly elsewhere. */
function repeated(places: readonly Place[], lines: readonly string[]): Place[][] {
  const everywhere = groupBy(lines, nameOn)
  return [...groupBy(places, ({ isFoot, key }) => `${isFoot} ${key}`).values()].filter((alike) => {
    const [first, last] = [alike[0], alike.at(-1)]
    if (!first || !last || first === last) return false
    return first.rises
      ? alike.length >= LEAST_NUMBERS && last.next - first.next <= MOST_APART * alike.length
      : 2 * alike.length > (everywhere.get(first.key)?.length ?? 0)
  })
}

/** Poems, days and chapters may have a page each, with a number, a title or a refrain that come as regularly. */
function linesAroundText(lines: readonly string[], pages: readonly number[][], layout: Layout): Set<number> {
  const heads = repeated(
    pages.flatMap((page, number) => placesOn(page, number, lines)),
    lines,
  )
  const isHead = new Set(heads.flat().map(({ at }) => at))
  const texts = pages.map((page) => page.filter((at) => !isHead.has(at)))
  const full = FULL_PAGE * median(texts.map(({ length }) => length))
  const goesOn = texts.map((page, number) => {
    const above = texts.slice(0, number).findLast(({ length }) => length > 0)
    return layout.width !== undefined && isOneSentence(lines[above?.at(-1) ?? -1], lines[page[0] ?? -1])
  })
  // In verse, the next line may begin with a capital all the same.
  const endsInComma = texts.map((page) => /[,;]\s*$/.test(lines[page.at(-1) ?? -1] ?? ''))

  const printed = heads.flatMap((alike) => {
    const inSentence = alike.filter(({ next }) => goesOn[next] || endsInComma[next - 1])
    // Nothing is headed by a number below it, or by what most pages begin with.
    const isNumberBelow = alike.every(({ isFoot, rises }) => isFoot && rises)
    const beginning = alike.filter(({ at, next, rises }) => !rises && pages[next]?.[0] === at)
    const isAside = isNumberBelow || 2 * beginning.length > pages.length
    if (!isAside && MOST_WITHOUT_SENTENCE * inSentence.length < alike.length) return []
    // The first on a chapter's pages may be its title. The names of the book and its author stand on pages throughout.
    const isOfBook = 3 * alike.length > pages.length
    return alike.filter(({ next, isFoot, rises, isAboveTitle }, n) => {
      const isFirst = next - (alike[n - 1]?.next ?? -Infinity) > MOST_APART
      const isInText = goesOn[next] || (isOfBook && (texts[next - 1]?.length ?? 0) > full)
      return !isFirst || rises || isFoot || isAboveTitle || isInText
    })
  })
  return new Set(printed.map(({ at }) => at))
}
