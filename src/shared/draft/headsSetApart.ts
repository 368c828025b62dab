// The chapters' titles that are set apart: by a heading's style, a new page, their look or empty lines.

import {
  charsBetween,
  divide,
  isHeading,
  isNumber,
  isPart,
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

/** Without a textbook's "1.2 Uses" where there is a "1 Soil" or a "Chapter 1". */
export function withoutSections(heads: readonly Paragraph[]): Paragraph[] {
  const numbers = new Set(heads.map(({ label }) => /^(?:\p{L}+ )?(\d+)(?=[.:]?(?:\s|$))/u.exec(label)?.[1]))
  return heads.filter(({ label }) => !numbers.has(/^\d+(?=\.\d)/.exec(label)?.[0] ?? ''))
}

/** Whether a single title heads a text of its own, whose sections the others head: a chapter's file, say, or a recipe's. */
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
  const titled = withLower.flatMap((head, at) => {
    const next = withLower[at + 1]
    const isTitle = isHead.has(head) && !isOnceWord(head.label) && !FRONT_MATTER.test(head.label)
    return isTitle ? { head, chapter: next && !isHead.has(next) ? next : undefined } : []
  })
  const opening = titled.filter(
    ({ head, chapter }) => chapter && charsBetween(manuscript, head.body, chapter.line) <= MAX_EPIGRAPH_CHARS,
  )
  if (titled.some(({ head }) => isPart(head))) return opening.length > 0
  // A story may have numbered sections, and a textbook's chapter first says what its own are about.
  const areChapters =
    withLower.some((head) => !isHead.has(head) && head.form?.word === '') ||
    titled.every(({ head, chapter }) => isIntroduction(manuscript, head.body, chapter?.line ?? 0))
  return titled.length > 1 && titled.length <= MOST_PARTS && opening.length === titled.length && !areChapters
}

/** The titles that are set apart by a heading's style, a new page, their look or empty lines. */
export function bySetting(manuscript: Manuscript): Paragraph[] {
  const settings = settingsOfTitles(manuscript)
  const setApart = (least = 0) => {
    const found = manuscript.heads.filter(({ apart }) => apart >= least)
    // A few numbers among titles are those of a story's sections.
    const titles = found.filter((head) => !isNumber(head))
    return 2 * titles.length > found.length ? titles : found
  }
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
