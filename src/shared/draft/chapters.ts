// Where the chapters of a manuscript begin, under which titles, and what stands before them.

import { loose } from '../book/text/renamedHeading'
import { groupBy, sum } from '../values'
import { chapterHeads, isRepeated, MAX_EPIGRAPH_CHARS, MIN_BOOK_CHARS } from './chapterHeads'
import { type Contents, contentsList, headsByKey, keysOf, withLabels } from './knownHeadings'
import { isRowOfMarks } from './lines'
import {
  charsBetween,
  isBare,
  isEmpty,
  isHeading,
  isPart,
  isSigned,
  isTitle,
  LOWEST_HEADING,
  type Manuscript,
  type ManuscriptLine,
  type Paragraph,
  readManuscript,
} from './manuscript'
import { DEDICATION, headingForm, isOnceWord, joinedTitle, labelOf } from './titles'

export interface ChapterStart {
  /** The position of the heading's first line, and of the first line after it. */
  line: number
  body: number
  /** Empty for a page that begins with the story. */
  title: string
  /** "front" is a title page, a contents list or the like, which the book makes by itself. */
  kind: 'chapter' | 'part' | 'front'
}

/** How many times shorter than the others what stands above them may be. */
const MOST_SLIGHT = 20
/** Longer than this, the text above the first chapter is more than a title page. */
const MAX_FRONT_CHARS = 400
const FRONT_MATTER = /^(title page|copyright|dedication|epigraph|(table of )?contents|©|isbn)\b/i
/** Above the name. */
const TO_WHOM = /^(to|for)$/i

/** "3 May 1911" and "12 June 1911" are the same, as headings go. */
function kindOfTitle({ label, name }: Paragraph): string {
  const plain = `${label} ${name}`.trim()
  return /\d/.test(plain) ? plain.replace(/\p{L}+/gu, 'a').replace(/\d+/g, '0') : plain
}

/** Whether they head what the chapters are made of, such as days, and come again within them. */
function areSections(heads: readonly Paragraph[], names: readonly Paragraph[], starts: readonly Paragraph[]): boolean {
  const kinds = new Set(names.map(kindOfTitle))
  const taken = new Set([...names, ...starts])
  const inside = heads.filter((head) => !taken.has(head) && kinds.has(kindOfTitle(head)))
  return 2 * inside.length >= names.length || (names.length > 2 && new Set(names.map(({ label }) => label)).size === 1)
}

/** Joins "Chapter One" with the "The Dock" under it. */
function withNames({ heads, lines, charsAbove }: Manuscript, starts: readonly Paragraph[]): Paragraph[] {
  const byLine = new Map(heads.map((head) => [head.line, head]))
  const nextOf = new Map(starts.map((head, at) => [head, starts[at + 1]]))
  const below = new Map<Paragraph, Paragraph>()
  for (const head of starts.filter(isBare)) {
    let at = head.body
    while (isEmpty(lines[at])) at++
    const name = byLine.get(at)
    if (!name || labelOf(name.label) || name.form?.word === '') continue
    // Under "Part One", a title with a text of its own is the first chapter's.
    const isChapterTitle =
      nextOf.has(name) && charsAbove[nextOf.get(name)?.line ?? lines.length] !== charsAbove[name.body]
    if (!isPart(head) || !isChapterTitle) below.set(head, name)
  }
  if (below.size > 0 && areSections(heads, [...below.values()], starts)) below.clear()
  // "Scene 1" is none.
  const words = groupBy([...below.values()], ({ form }) => form?.word)
  for (const [head, { form }] of below) if (form && (words.get(form.word)?.length ?? 0) > 1) below.delete(head)
  // Under a label that looks like the text, so may the name.
  const isPlain = ({ line }: Paragraph) => lines[line]?.display === false
  const hasSureName = (head: Paragraph) => {
    const name = below.get(head)
    return name !== undefined && isTitle(name) && (!isPlain(name) || isPlain(head))
  }
  // Where most chapters have one, or most parts, it may also be a question, or somebody's words. Where few do, it is the
  // story.
  const bare = groupBy(starts.filter(isBare), ({ form }) => form?.word)
  const haveNames = [...bare].flatMap(([word, alike]) => {
    return 2 * alike.filter(hasSureName).length >= alike.length ? [word] : []
  })
  const isMarked = (head: Paragraph, { line }: Paragraph) => line === head.body && (lines[line]?.level ?? 0) > 0
  const names = new Map(
    [...below].filter(([head, name]) => haveNames.includes(head.form?.word) || isMarked(head, name)),
  )
  const taken = new Set<Paragraph>()
  return starts.flatMap((head) => {
    if (taken.has(head)) return []
    const name = names.get(head)
    if (!name) return head
    taken.add(name)
    return { ...head, body: name.body, name: `${name.label} ${name.name}`.trim() }
  })
}

/** How far these are set apart, when scenes are less. One or two may have been typed carelessly. */
function settingOf({ paragraphs, usualGap }: Manuscript, chapters: readonly Paragraph[]): number {
  const least = chapters.map(({ apart }) => apart).sort((a, b) => a - b)[Math.floor(chapters.length / 10)] ?? 0
  const from = chapters[0]?.line ?? 0
  const scenes = paragraphs.filter(({ line, apart, canHead }) => !canHead && line > from && apart >= least)
  return least > usualGap && 4 * scenes.length < chapters.length ? least : Infinity
}

/** The chapters with what is headed like them, such as parts, an introduction or a closing note. */
function withOthers({ heads }: Manuscript, chapters: readonly Paragraph[], setting: number, listed: Paragraph[]) {
  const isSection = ({ apart }: Paragraph) => setting >= LOWEST_HEADING && setting < Infinity && apart < setting
  const taken = new Set(chapters.flatMap(({ line, body }) => Array.from({ length: body - line }, (_, at) => line + at)))
  const free = heads.filter(({ line }) => !taken.has(line))
  const alike = free.filter((head) => head.apart >= setting && isHeading(head))
  const isInside = ({ line }: Paragraph) => line > (chapters[0]?.line ?? 0)
  // On a title page, "Book One" is this book's place in a series.
  const isVolume = ({ form, name, apart, line }: Paragraph) =>
    line < (chapters[0]?.line ?? 0) &&
    heads.every((other) => other.line === line || other.form?.word !== form?.word) &&
    (/^of /i.test(form?.name || name) || (apart < setting && setting < Infinity))
  // Where most chapters have such headings, they are those of scenes.
  const above = (head: Paragraph) => chapters.findLast(({ line }) => line < head.line)
  const areScenes = 2 * new Set(alike.filter(isInside).map(above)).size > chapters.length
  const isFrame = (head: Paragraph) =>
    ((isPart(head) && !isVolume(head)) || (labelOf(head.label) === 'chapter' && !isRepeated(heads, head))) &&
    !isSection(head)
  const others = new Set([
    ...alike.filter((head) => !(areScenes && isInside(head))),
    ...free.filter((head) => isFrame(head) || listed.includes(head)),
  ])
  return [...chapters, ...others].sort((a, b) => a.line - b.line)
}

/**
 * The pieces above the first chapter. A title page and the like are no pages of the book, since it has its own. What is
 * longer is one, and may have no heading.
 */
function opening(manuscript: Manuscript, starts: readonly Paragraph[], first: number, setting: number, list: Contents) {
  const above = manuscript.paragraphs.filter(({ line }) => line < first)
  const headed = new Map(starts.map((head) => [head.line, head]))
  // Once there is a prologue, say, what is set apart belongs to it.
  const begun = starts.find(({ label, form }) => isOnceWord(label) || form)?.line ?? first
  const isCut = ({ line, apart }: Paragraph, at: number) =>
    at === 0 ||
    (apart >= setting && line < begun) ||
    headed.has(line) ||
    line === list.from ||
    (line >= list.to && (above[at - 1]?.line ?? 0) < list.to)
  const cuts = above.filter(isCut)
  return cuts.map((cut, at): ChapterStart => {
    const { line } = cut
    const end = cuts[at + 1]?.line ?? first
    const signed = isSigned(manuscript, line)
    const inside = above.filter((paragraph) => paragraph.line > line && paragraph.line < end)
    const below = inside.filter((paragraph) => !DEDICATION.test(manuscript.lines[paragraph.line]?.plain ?? ''))
    const linesBelow = sum(below.map((paragraph) => paragraph.body - paragraph.line))
    const head = headed.get(line) ?? (at === 0 && cut.canHead && isHeading(cut) ? cut : undefined)
    const isHeaded = head && !signed && !TO_WHOM.test(head.label)
    const isPage =
      charsBetween(manuscript, line, end) > MAX_FRONT_CHARS ||
      (isHeaded && linesBelow > (isOnceWord(head.label) || head.form ? 0 : 2))
    if (head && isPart(head)) return { line, body: head.body, title: joinedTitle(head.label, head.name), kind: 'part' }
    if (!isPage || FRONT_MATTER.test(cut.label) || (line >= list.from && line < list.to))
      return { line, body: line, title: '', kind: 'front' }
    if (isHeaded) return { line, body: head.body, title: joinedTitle(head.label, head.name), kind: 'chapter' }
    const story = (at === 0 && [cut, ...inside].find(({ canHead }) => !canHead)?.line) || line
    return { line: story, body: story, title: '', kind: 'chapter' }
  })
}

/** A title in capitals, or set apart more than the one below. */
function standsOut({ label, apart }: Paragraph, below: Paragraph | undefined): boolean {
  const isInCapitals = (text: string) => /\p{Lu}/u.test(text) && !/\p{Ll}/u.test(text)
  return below !== undefined && (apart > below.apart || (isInCapitals(label) && !isInCapitals(below.label)))
}

/** The titles that have no more than an epigraph under them. A book with such parts begins with one. */
function partsWithEpigraph(starts: readonly Paragraph[], lengths: readonly number[]): Set<Paragraph> {
  const usual = lengths.toSorted((a, b) => a - b)[lengths.length >> 1] ?? 0
  const isShort = (at: number) => (lengths[at] ?? 0) <= Math.min(MAX_EPIGRAPH_CHARS, usual / 10)
  const titled = starts.flatMap((head, at) => (isOnceWord(head.label) ? [] : at))
  const parts = titled.filter(
    (at) => isShort(at) && !isShort(at + 1) && standsOut(starts[at] as Paragraph, starts[at + 1]),
  )
  const isFirst = titled.slice(0, titled.indexOf(parts[0] ?? -1)).every(isShort)
  return new Set(parts.length > 1 && isFirst ? parts.flatMap((at) => starts[at] ?? []) : [])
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

/** With `tight`, each line is a paragraph. Without a chapter there is no start. */
export function startsIn(lines: readonly ManuscriptLine[], tight: boolean): ChapterStart[] {
  const whole = readManuscript(lines, tight)
  const list = contentsList(whole)
  const manuscript = { ...whole, heads: whole.heads.filter(({ line }) => line < list.from || line >= list.to) }
  const chapters = withNames(manuscript, chapterHeads(manuscript, withLabels(manuscript, list.listed)))
  if (chapters.length < 2) return []
  const setting = settingOf(manuscript, chapters)
  const starts = withNames(manuscript, withOthers(manuscript, chapters, setting, list.listed))
  const pages = pagesAt(manuscript, starts, chapters.every(isPart))

  const lengths = pages.map(({ body }, at) => charsBetween(manuscript, body, pages[at + 1]?.line))
  const usual = lengths.toSorted((a, b) => a - b)[lengths.length >> 1] ?? 0
  const own = new Set(chapters.map(({ line }) => line))
  const first = pages.findIndex(({ line, title, kind }, at) => {
    const isLong = (lengths[at] ?? 0) * MOST_SLIGHT >= usual || headingForm(title) || isOnceWord(title)
    const isFront = FRONT_MATTER.test(title) || isSigned(manuscript, line)
    return kind === 'chapter' && own.has(line) && isLong && !isFront
  })
  // On a title page, "A Novel" has no text of its own either.
  const above = pages[first - 1]
  const isPartOfBook =
    labelOf(above?.title ?? '') === 'part' || pages.some(({ kind }, at) => kind === 'part' && at > first)
  const inBook = pages.slice(above?.kind === 'part' && isPartOfBook ? first - 1 : Math.max(0, first))
  return [...opening(manuscript, starts, inBook[0]?.line ?? 0, setting, list), ...inBook]
}

/** The position of the row of marks right above a heading. It parts two chapters, and no scenes. */
export function ruleAbove(lines: readonly ManuscriptLine[], heading = 0): number | undefined {
  let at = heading - 1
  while (isEmpty(lines[at])) at--
  const { plain = '' } = lines[at] ?? {}
  // In a workbook, underscores are a line to write on.
  return isRowOfMarks(plain) && !/^_+$/.test(plain) ? at : undefined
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
  const found = new Set(headings.flatMap(keysOf).flatMap((key) => index.get(key) ?? []))
  const heads = withLabels(
    manuscript,
    [...found].filter(({ line }) => line >= to),
  )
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
    keysOf(heading).some((key) =>
      index.get(key)?.some(({ line, body }) => line >= to && charsBetween(manuscript, body) > 0),
    )
  return headings.filter((heading) => loose(heading) && !isFound(heading))
}
