// The chapters' titles that are set apart: by a heading's style, a new page, their look or empty lines.

import { loose } from '../book/text/renamedHeading'
import { groupBy } from '../values'
import {
  charsBetween,
  divide,
  isHeading,
  isPart,
  isSigned,
  LEVELS,
  LOOKS,
  LOWEST_HEADING,
  MAX_EPIGRAPH_CHARS,
  type Manuscript,
  MIN_BOOK_CHARS,
  MOST_PARTS,
  ON_NEW_PAGE,
  type Paragraph,
} from './manuscript'
import { FRONT_MATTER, isFrontMatter } from './openingPages'
import { beginsInSpeech, isOnceWord } from './titles'

/** Up to this, a manuscript may be headings that are still to be filled. */
const MAX_OUTLINE_CHARS = 3000
/** The same for a single piece. */
const MAX_PLANNED_CHARS = 100
/** A shorter piece is more likely a section of one. */
const MIN_CHAPTER_CHARS = 900
/** A part of a book of poems has as many. */
const MIN_POEMS = 5

/** Where nothing but its page sets a line apart, a chapter may well begin with somebody's words. */
function mayHead({ canHead, apart, label }: Paragraph): boolean {
  return canHead && !(apart === ON_NEW_PAGE && beginsInSpeech(label))
}

/** How strongly titles are set apart, from the strongest: by headings, new pages, looks, and so many empty lines. */
function settingsOfTitles({ heads, paragraphs, usualGap }: Manuscript): number[] {
  const areMost = (least: number, isLike: (paragraph: Paragraph) => boolean) => {
    const apart = paragraphs.filter((paragraph) => paragraph.apart >= least)
    return 3 * apart.filter(isLike).length >= 2 * apart.length
  }
  // Below each title, the story may have a smaller gap above it.
  const areTitles = (gap: number) => {
    const alike = paragraphs.filter(({ apart }) => apart === gap)
    return 2 * alike.filter(isHeading).length >= alike.length
  }
  const gaps = new Set(paragraphs.map(({ apart }) => apart).filter((apart) => apart > usualGap && apart < ON_NEW_PAGE))
  // Between scenes there may be as many, and a scene may begin with somebody's words.
  const gap = [...gaps].sort((a, b) => a - b).find((least) => areTitles(least) && areMost(least, isHeading))
  return [
    ...LEVELS.filter((level) => heads.some(({ apart }) => apart === level)),
    ...[ON_NEW_PAGE, ...LOOKS].filter((least) => areMost(least, mayHead)),
    ...(gap === undefined ? [] : [gap]),
  ]
}

/**
 * Such as "1" and "1.2 Method", or a few short pieces below each title. A part has whole chapters, or many poems, and may
 * still be to be written.
 */
function areSections(manuscript: Manuscript, titles: readonly Paragraph[], heads: readonly Paragraph[]): boolean {
  const usual = charsBetween(manuscript, titles[0]?.line ?? 0) / heads.length
  const areShort = usual > MAX_PLANNED_CHARS && usual < MIN_CHAPTER_CHARS
  return (
    (areShort && heads.length < MIN_POEMS * titles.length) ||
    heads.some(({ label, form }) => form?.word === '' || /^\d+\.\d/.test(label))
  )
}

/** Without "1.2 Uses" where there is a "1 Soil". */
export function withoutSections(heads: readonly Paragraph[]): Paragraph[] {
  const numbers = new Set(heads.map(({ label }) => /^\d+(?=\.?\s)/.exec(label)?.[0]))
  return heads.filter(({ label }) => !numbers.has(/^\d+(?=\.\d)/.exec(label)?.[0] ?? ''))
}

/**
 * Without what comes again below each title, such as "Ingredients" and "Method". A narrator may come again, too, but also
 * stands above any title.
 */
function withoutRecurring(heads: readonly Paragraph[], bookTitle?: Paragraph): Paragraph[] {
  const byLabel = [...groupBy(heads, ({ label }) => loose(label)).values()]
  const isOwnTitle = (head: Paragraph) => head !== bookTitle && !isOnceWord(head.label)
  const titles = new Set(byLabel.flatMap((alike) => (alike.length === 1 ? alike.filter(isOwnTitle) : [])))
  let count = 0
  const titlesAbove = new Map(heads.map((head) => [head, titles.has(head) ? ++count : count]))
  const recurring = byLabel.filter((alike) => {
    const below = new Set(alike.map((head) => titlesAbove.get(head)))
    return alike.length > 1 && 2 * alike.length > titles.size && below.size === alike.length && !below.has(0)
  })
  const isRecurring = new Set(recurring.length > 1 ? recurring.flat() : [])
  return heads.filter((head) => !isRecurring.has(head))
}

/** Whether a single title heads a text of its own, whose sections the others head. */
function areOneText(manuscript: Manuscript, heads: readonly Paragraph[], setting: number): boolean {
  const [title, another] = heads.filter(({ apart }) => apart > setting)
  const next = title && heads[heads.indexOf(title) + 1]
  if (!next || another || setting < LOWEST_HEADING || charsBetween(manuscript, 0) >= MIN_BOOK_CHARS) return false
  return !isFrontMatter(manuscript, title.line, next.line)
}

/** Whether only whole sentences stand there, as where a chapter tells of its sections. An epigraph is quoted. */
function isIntroduction({ paragraphs, lines }: Manuscript, from: number, to: number): boolean {
  const inside = paragraphs.filter(({ line }) => line >= from && line < to)
  return inside.length > 0 && inside.every(({ line, canHead }) => !canHead && !beginsInSpeech(lines[line]?.plain ?? ''))
}

/** Whether the titles among these have no more than an epigraph above the chapters, which are set apart less. */
function areParts(manuscript: Manuscript, heads: readonly Paragraph[], withLower: readonly Paragraph[]): boolean {
  const isHead = new Set(heads)
  const opening = new Set(
    withLower.filter(({ body }, at) => {
      const next = withLower[at + 1]
      return next && !isHead.has(next) && charsBetween(manuscript, body, next.line) <= MAX_EPIGRAPH_CHARS
    }),
  )
  const [title, next] = heads
  const isOfBook = title && next && !opening.has(title) && isFrontMatter(manuscript, title.line, next.line)
  const titled = heads.slice(Number(isOfBook)).filter(({ label }) => !isOnceWord(label) && !FRONT_MATTER.test(label))
  if (titled.some(isPart)) return titled.some((head) => opening.has(head))
  const lower = withLower.filter((head) => !isHead.has(head))
  const mayBeParts = titled.length > 1 && titled.length <= MOST_PARTS && titled.every((head) => opening.has(head))
  const isIntroduced = (head: Paragraph) =>
    isIntroduction(manuscript, head.body, lower.find(({ line }) => line > head.line)?.line ?? 0)
  return mayBeParts && !titled.every(isIntroduced) && !areSections(manuscript, titled, lower)
}

/** The titles that are set apart by a heading's style, a new page, their look or empty lines. */
export function bySetting(manuscript: Manuscript): Paragraph[] {
  const settings = settingsOfTitles(manuscript)
  const [top] = manuscript.heads
  const bookTitle = top && isSigned(manuscript, top.line) ? top : undefined
  const setApart = (least = 0) =>
    withoutRecurring(
      manuscript.heads.filter(({ apart }) => apart >= least),
      bookTitle,
    )
  const isOutline = charsBetween(manuscript, 0) < MAX_OUTLINE_CHARS
  for (const [at, setting] of settings.entries()) {
    const found = setApart(setting)
    if (areOneText(manuscript, found, setting)) return []
    const isPlanned = isOutline && found.filter(({ apart }) => apart === setting && apart >= LOWEST_HEADING).length > 1
    if (!isPlanned && !divide(manuscript, found)) continue
    const withLower = setApart(settings[at + 1] ?? setting)
    return areParts(manuscript, found, withLower) ? withLower : found
  }
  return []
}
