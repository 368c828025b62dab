// Where the chapters of a manuscript begin.

import { loose } from '../book/text/renamedHeading'
import { median, quantile, sum } from '../values'
import { chapterHeads } from './chapterHeads'
import { withNames } from './chapterNames'
import { headsOfNotes } from './headsOfNotes'
import { withoutSections } from './headsSetApart'
import { contentsList, headsByKey, headsNamed, withLabels } from './knownHeadings'
import { isRowOfMarks, isWriteIn } from './lines'
import {
  type ChapterStart,
  charsBetween,
  IN_OWN_LOOK_ON_NEW_PAGE,
  isBare,
  isEmpty,
  isHeading,
  isNumber,
  isPart,
  isRepeated,
  LOWEST_HEADING,
  MAX_EPIGRAPH_CHARS,
  type Manuscript,
  type ManuscriptLine,
  MIN_BOOK_CHARS,
  type Paragraph,
  readManuscript,
} from './manuscript'
import { isContactPage, isCopyrightPage, isSignedPage, openingPages } from './openingPages'
import { headingForm, isOnceWord, joinedTitle, labelOf, signedBy } from './titles'

/** How many times shorter than the others what stands above them may be. */
const MOST_SLIGHT = 20

/** How far these are set apart, when scenes are less. One or two may have been typed carelessly. */
function settingOf({ paragraphs, usualGap }: Manuscript, chapters: readonly Paragraph[]): number {
  const least = quantile(
    chapters.map(({ apart }) => apart),
    0.1,
  )
  const from = chapters[0]?.line ?? 0
  const scenes = paragraphs.filter(({ line, apart, canHead }) => !canHead && line > from && apart >= least)
  return least > usualGap && 4 * scenes.length < chapters.length ? least : Infinity
}

/** The chapters with what is headed like them or listed in the contents, such as parts, an introduction or a closing note. */
function withOthers({ heads }: Manuscript, chapters: readonly Paragraph[], setting: number, listed: Paragraph[]) {
  const taken = new Set(chapters.flatMap(({ line, body }) => Array.from({ length: body - line }, (_, at) => line + at)))
  const free = heads.filter(({ line }) => !taken.has(line))
  const from = chapters[0]?.line ?? 0
  const areMarked = setting >= LOWEST_HEADING && setting < Infinity

  // On a title page, "Book One" is this book's place in a series.
  const isVolume = ({ form, name, line, apart }: Paragraph) =>
    line < from && (/^of /i.test(form?.name || name) || (apart < setting && setting < Infinity))
  const isFrame = (head: Paragraph) =>
    (listed.includes(head) ||
      (isPart(head) && !isVolume(head)) ||
      (labelOf(head.label) === 'chapter' && !isRepeated(heads, head))) &&
    !(areMarked && head.apart < setting)

  // In Word, the title of an afterword on a new page may well look different.
  const hasOwnPage = ({ apart }: Paragraph) => apart >= IN_OWN_LOOK_ON_NEW_PAGE && apart < LOWEST_HEADING
  // Among titles or "Chapter 3" and "Chapter 4", a number heads a scene or a paragraph.
  const areNumbered = chapters.some(isNumber)
  const alike = free.filter(
    (head) => (head.apart >= setting || hasOwnPage(head)) && isHeading(head) && (areNumbered || !isNumber(head)),
  )
  // Where most chapters have such headings, they are those of scenes.
  const inside = alike.filter((head) => head.line > from && !isFrame(head))
  const withScenes = new Set(inside.map((head) => chapters.findLast(({ line }) => line < head.line)))
  const scenes = new Set(2 * withScenes.size > chapters.length ? inside : [])
  const others = new Set([...alike.filter((head) => !scenes.has(head)), ...free.filter(isFrame)])
  return [...chapters, ...others].sort((a, b) => a.line - b.line)
}

/** A title in capitals, or set apart more than the one below. */
function standsOut({ label, apart }: Paragraph, below: Paragraph | undefined): boolean {
  const isInCapitals = (text: string) => /\p{Lu}/u.test(text) && !/\p{Ll}/u.test(text)
  return below !== undefined && (apart > below.apart || (isInCapitals(label) && !isInCapitals(below.label)))
}

/** Parts without a label, of which some have an epigraph. */
function partsWithEpigraph(starts: readonly Paragraph[], lengths: readonly number[]): Set<Paragraph> {
  const usual = median(lengths)
  const isShort = (at: number) => (lengths[at] ?? 0) <= Math.min(MAX_EPIGRAPH_CHARS, usual / 10)
  const titled = starts.flatMap((head, at) => (isOnceWord(head.label) ? [] : at))
  const parts = titled.filter(
    (at) => isShort(at) && !isShort(at + 1) && standsOut(starts[at] as Paragraph, starts[at + 1]),
  )
  return new Set(parts.length > 1 ? parts.flatMap((at) => starts[at] ?? []) : [])
}

/** A part has no text of its own, or is called one. So may a chapter that is still to be written. */
function pagesAt(manuscript: Manuscript, starts: readonly Paragraph[], areParts: boolean): ChapterStart[] {
  const lengths = starts.map(({ body }, at) => charsBetween(manuscript, body, starts[at + 1]?.line))
  const hasText = lengths.map((length) => length > 0)
  const withEpigraph = partsWithEpigraph(starts, lengths)
  return starts.flatMap((head, at): ChapterStart | [] => {
    const opensPart = hasText[at + 1] && (!hasText[at] || (isPart(head) && !areParts) || withEpigraph.has(head))
    const { line, body, label, name } = head
    // The last words may also be "The End".
    const isLastChapter = at === starts.length - 1 && (head.form !== undefined || isOnceWord(label))
    const isPlanned = head.apart >= LOWEST_HEADING || isLastChapter
    if (!hasText[at] && !opensPart && !isPlanned) return []
    return { line, body, title: joinedTitle(label, name), kind: opensPart ? 'part' : 'chapter' }
  })
}

/** Without what stands above the first chapter, except the part that it opens. */
function fromFirstChapter(
  manuscript: Manuscript,
  pages: readonly ChapterStart[],
  chapters: readonly Paragraph[],
): readonly ChapterStart[] {
  const lengths = pages.map(({ body }, at) => charsBetween(manuscript, body, pages[at + 1]?.line))
  const usual = median(lengths)
  const own = new Set(chapters.map(({ line }) => line))
  const first = pages.findIndex(({ line, title, kind }, at) => {
    const isLong = (lengths[at] ?? 0) * MOST_SLIGHT >= usual
    // So may a telephone number be, on the title page.
    const isLabelled = headingForm(title) !== undefined || isOnceWord(title)
    const next = pages[at + 1]?.line
    const isChapter = isLong || (isLabelled && !isContactPage(manuscript, line, next))
    const isFront = isSignedPage(manuscript, line, next) || isCopyrightPage(manuscript, line, next)
    return kind === 'chapter' && own.has(line) && isChapter && !isFront
  })
  const above = pages[first - 1]
  // On a title page, "A Novel" has no text of its own either.
  const areInParts = pages.some(({ kind }, at) => kind === 'part' && at > first)
  return pages.slice(above?.kind === 'part' && areInParts ? first - 1 : Math.max(0, first))
}

/** With `tight`, each line is a paragraph. Without a chapter there is no start. */
export function startsIn(lines: readonly ManuscriptLine[], tight: boolean): ChapterStart[] {
  const whole = readManuscript(lines, tight)
  const list = contentsList(whole)
  const ofNotes = new Set(headsOfNotes(whole))
  // Further down, "By Land and Sea" is a chapter.
  const story = whole.paragraphs.find(({ canHead }) => !canHead)?.line ?? 0
  const isByLine = ({ line, label }: Paragraph) => line < story && signedBy(label)?.includes(' ')
  const heads = withoutSections(
    whole.heads.filter(
      (head) => (head.line < list.from || head.line >= list.to) && !ofNotes.has(head) && !isByLine(head),
    ),
  )
  const manuscript = { ...whole, heads }
  const chapters = withNames(manuscript, chapterHeads(manuscript, withLabels(manuscript, list.listed)))
  if (chapters.length < 2) return []
  const setting = settingOf(manuscript, chapters)
  const starts = withNames(manuscript, withOthers(manuscript, chapters, setting, list.listed))
  const pages = pagesAt(manuscript, starts, chapters.every(isPart))
  // A "Chapter 2" without a text is no part, but still to be written.
  const inBook = fromFirstChapter(manuscript, pages, chapters).map((page) =>
    labelOf(page.title) === 'chapter' ? { ...page, kind: 'chapter' as const } : page,
  )
  const endsInList = list.from > (inBook.at(-1)?.line ?? 0) && charsBetween(manuscript, list.to) === 0
  return [
    ...openingPages(manuscript, starts, inBook[0]?.line ?? 0, setting, list),
    ...inBook,
    ...(endsInList ? [{ line: list.from, body: list.from, title: '', kind: 'front' as const }] : []),
  ]
}

/** The position of the row of marks right above a heading. It parts two chapters, and no scenes. */
export function ruleAbove(lines: readonly ManuscriptLine[], heading = 0): number | undefined {
  let at = heading - 1
  while (isEmpty(lines[at])) at--
  const { plain = '' } = lines[at] ?? {}
  return isRowOfMarks(plain) && !isWriteIn(plain) ? at : undefined
}

/** A chapter's own file may begin with "Chapter One" and have its name below. */
export function titleAtTop(lines: readonly ManuscriptLine[], tight: boolean): ChapterStart[] {
  const manuscript = readManuscript(lines, tight)
  const [first] = manuscript.paragraphs
  return first && isBare(first) ? pagesAt(manuscript, withNames(manuscript, [first]), true) : []
}

/**
 * Whether these may only be the sections of one chapter: they have neither a label nor a page of their own, and are no
 * headings of the first level. In one of several files, they then are.
 */
export function maybeSections(lines: readonly ManuscriptLine[], starts: readonly ChapterStart[]): boolean {
  const isMarked = ({ line, title }: ChapterStart) =>
    Boolean(headingForm(title)?.word) || lines[line]?.level === 1 || lines[line]?.newPage === true
  return starts.filter(isMarked).length < 2 && sum(lines.map(({ length }) => length)) < MIN_BOOK_CHARS
}

/** Where these headings stand, which the author pasted. */
export function startsAt(
  lines: readonly ManuscriptLine[],
  tight: boolean,
  headings: readonly string[],
): ChapterStart[] {
  const manuscript = readManuscript(lines, tight)
  const { to } = contentsList(manuscript)
  const index = headsByKey(manuscript)
  const found = new Set(headings.flatMap((heading) => headsNamed(heading, to, index)))
  const heads = withLabels(manuscript, [...found])
  return pagesAt(manuscript, withNames(manuscript, heads), heads.every(isPart))
}

/** Those of the headings that start nothing in the text. */
export function missingHeadings(
  lines: readonly ManuscriptLine[],
  tight: boolean,
  headings: readonly string[],
): string[] {
  const manuscript = readManuscript(lines, tight)
  const { to } = contentsList(manuscript)
  const index = headsByKey(manuscript)
  const isFound = (heading: string) =>
    headsNamed(heading, to, index).some(({ body }) => charsBetween(manuscript, body) > 0)
  return headings.filter((heading) => loose(heading) && !isFound(heading))
}
