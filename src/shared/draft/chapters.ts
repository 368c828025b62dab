// Finds what heads the chapters of a manuscript. That is one judgement about all its lines: a label or a number that comes
// again and again, or titles that are set apart. The readers of text and of Word bring only the lines, with what they know
// of each.

import { loose } from '../book/text/renamedHeading'
import { groupBy, sum } from '../values'
import {
  couldBeTitle,
  type HeadingForm,
  headingForm,
  isOnceWord,
  kindOfWord,
  labelOf,
  readsLikeHeading,
  readsLikeSubtitle,
} from './titles'

export interface ManuscriptLine {
  /** Its words, without marks. Empty where it can be no heading. "\n" parts the lines of a heading. */
  plain: string
  /** How many characters it has. 0 for an empty line. */
  length: number
  /** It holds no words of the book, such as a comment, and counts as an empty line. */
  comment?: boolean
  /** 1 to 6 for a heading, 0 for any other line. */
  level: number
  /** A page was begun for it. */
  newPage?: boolean
  /** It is set in another look than the text. Undefined where the text has no look. */
  display?: boolean
}

export interface ChapterStart {
  /** The position of the heading's first line, and of the first line after it. */
  line: number
  body: number
  /** Empty for a page that begins with the story. */
  title: string
  /** "front" is a title page, a contents list or the like, which the book makes by itself. */
  kind: 'chapter' | 'part' | 'front'
}

interface Paragraph {
  line: number
  /** The position of the first line after it. */
  body: number
  /** How strongly it is set apart from what stands above it. */
  apart: number
  /** It is short enough to head a chapter. In a book with much dialogue, most of these do not. */
  canHead: boolean
  /** Its first line, and what stands under it. Empty where it can be no heading. */
  label: string
  name: string
  form?: HeadingForm
}

interface Source {
  lines: readonly ManuscriptLine[]
  paragraphs: Paragraph[]
  /** Those that can head a chapter. */
  heads: Paragraph[]
  /** How strongly most paragraphs are set apart. */
  usualGap: number
  /** The characters above each line. */
  charsAbove: number[]
}

const MAX_HEADING_LINES = 3
/** How many times longer than the others the first or the last piece of a book may be. */
const MOST_UNEVEN = 8
/** How many times shorter than the others what stands above them may be. */
const MOST_SLIGHT = 20
/** Longer than this, the text above the first chapter is more than a title page. */
const MAX_FRONT_CHARS = 400
/** What a part may have above its first chapter. */
const MAX_EPIGRAPH_CHARS = 400
/** Hardly a chapter is as long. */
const MIN_BOOK_CHARS = 90_000
/** Up to this, a manuscript may be headings that are still to be filled. */
const MAX_OUTLINE_CHARS = 3000

export const CONTENTS_HEAD = /^(table of )?contents\.?$/i
const FRONT_MATTER = /^(title page|copyright|dedication|epigraph|(table of )?contents|©|isbn)\b/i
const BY_LINE = /^by\b/i
const DEDICATION = /^(to|for)$/i
const PAGE_NUMBER = /(?<![\s.·…])[\s.·…]+\d+$/
const LEADER = /[.·…]\s*\d+$/

const AS_HEADING = 1000
const LEVELS = [1, 2, 3, 4, 5, 6].map((level) => AS_HEADING - level)
const LOWEST_HEADING = AS_HEADING - 6
const ON_NEW_PAGE = 500
const MOST_EMPTY_LINES = 99

export function joinedTitle(label: string, title: string): string {
  return title ? `${label}${/[.:!?—–-]$/.test(label) ? '' : ':'} ${title}` : label
}

// The manuscript as paragraphs

function apartness({ level, newPage, display }: ManuscriptLine, gap: number): number {
  if (level > 0) return AS_HEADING - level
  return (newPage ? ON_NEW_PAGE : Math.min(gap, MOST_EMPTY_LINES)) + (display ? 0.5 : 0)
}

function isEmpty(line: ManuscriptLine | undefined): boolean {
  return line !== undefined && (line.length === 0 || line.comment === true)
}

function paragraphAt(lines: readonly ManuscriptLine[], line: number, body: number, apart: number): Paragraph {
  const prose = { line, body, apart, canHead: false, label: '', name: '' }
  if (body - line > MAX_HEADING_LINES) return prose
  const plain = lines.slice(line, body).flatMap((each) => each.plain.split('\n'))
  const [label = '', ...others] = plain
  if (plain.length > MAX_HEADING_LINES || !plain.every(Boolean) || others.some(labelOf)) return prose
  const form = headingForm(label)
  const name = others.join(' ')
  const canHead = form !== undefined || apart >= LOWEST_HEADING || couldBeTitle(`${label} ${name}`.trim())
  return canHead ? { line, body, apart, canHead, label, name, form } : prose
}

/** With `tight`, each line is a paragraph. */
function readSource(lines: readonly ManuscriptLine[], tight: boolean): Source {
  const charsAbove = [0]
  for (const { length } of lines) charsAbove.push((charsAbove.at(-1) ?? 0) + length)
  const paragraphs: Paragraph[] = []
  let gap = MOST_EMPTY_LINES
  for (let at = 0, line = lines[0]; line; line = lines[at]) {
    let end = at + 1
    if (isEmpty(line)) gap++
    else {
      // What stands right under a marked heading is no part of it.
      while (!tight && line.level === 0 && lines[end]?.level === 0 && !isEmpty(lines[end])) end++
      paragraphs.push(paragraphAt(lines, at, end, apartness(line, gap)))
      gap = 0
    }
    at = end
  }
  const [heads, prose] = [true, false].map((canHead) => paragraphs.filter((paragraph) => paragraph.canHead === canHead))
  const gaps = (prose?.length ? prose : paragraphs).map(({ apart }) => apart).sort((a, b) => a - b)
  return { lines, paragraphs, heads: heads ?? [], usualGap: gaps[gaps.length >> 1] ?? 0, charsAbove }
}

function charsBetween({ charsAbove }: Source, from: number, to = charsAbove.length - 1): number {
  return (charsAbove[to] ?? 0) - (charsAbove[from] ?? 0)
}

/** Whether these divide the whole book, and not one chapter of it, or a list. */
function divide(source: Source, heads: readonly Paragraph[]): boolean {
  const lengths = heads.map(({ body }, at) => charsBetween(source, body, heads[at + 1]?.line))
  const usual = sum(lengths.slice(0, -1)) / (heads.length - 1)
  const around = Math.max(charsBetween(source, 0, heads[0]?.line), lengths.at(-1) ?? 0)
  return heads.length > 1 && around <= MOST_UNEVEN * usual
}

// What heads the chapters

const isPart = ({ form }: Paragraph) => kindOfWord(form?.word) === 'part'
const isBare = ({ form, name }: Paragraph) => form?.name === '' && name === ''
/** Surely no line of the story. */
const isTitle = ({ label, name, form }: Paragraph) =>
  form !== undefined || isOnceWord(label) || readsLikeSubtitle(`${label} ${name}`.trim())

/** The same where the paragraph is set apart. */
const isHeading = ({ label, name, form }: Paragraph) =>
  form !== undefined || readsLikeHeading(`${label} ${name}`.trim())

/** Those that count up by one. They may begin again after a head that `opensPart`. */
function countingUp(
  heads: readonly Paragraph[],
  counts: (head: Paragraph) => boolean,
  opensPart: (head: Paragraph) => boolean,
): Paragraph[] {
  const found: Paragraph[] = []
  const counted = heads.filter(counts)
  const hasFirst = counted.some(({ form }) => form?.value === 1)
  let inNewPart = true
  for (const head of heads) {
    const last = found.at(-1)?.form?.value
    const value = head.form?.value
    if (!counts(head)) inNewPart ||= opensPart(head)
    else if (last === undefined ? !hasFirst || value === 1 : value === last + 1 || (inNewPart && value === 1)) {
      found.push(head)
      inNewPart = false
    }
  }
  // The others begin again in each chapter, and so are the numbers of sections.
  return found.length >= (hasFirst ? 2 : 3) && 2 * found.length > counted.length ? found : []
}

/** The longest count that divides the book. Its numbers may stand elsewhere too, but are less set apart there. */
function longestCount(
  source: Source,
  counts: (form: HeadingForm) => boolean,
  opensPart: (head: Paragraph) => boolean,
): Paragraph[] {
  const isNumbered = (head: Paragraph | undefined) => head?.form?.value !== undefined && counts(head.form)
  // A list or a countdown heads nothing.
  const counted = new Set(
    source.paragraphs.filter((head, at) => isNumbered(head) && !isNumbered(source.paragraphs[at + 1])),
  )
  const isCounted = (head: Paragraph) => counted.has(head)
  const settings = [...new Set([...counted].map(({ apart }) => apart))]
  return settings
    .sort((a, b) => b - a)
    .map((least) => source.heads.filter(({ apart }) => apart >= least))
    .map((heads) => countingUp(heads, isCounted, opensPart))
    .filter((found) => divide(source, found))
    .reduce((longest, found) => (found.length > longest.length ? found : longest), [])
}

function byChapterWord({ heads }: Source): Paragraph[] {
  return heads.filter(({ form }) => kindOfWord(form?.word) === 'chapter')
}

/** A word that comes again and again with a rising number is this book's label, whatever the word. */
function byOwnLabel(source: Source): Paragraph[] {
  const labelled = source.heads.filter(({ form }) => form?.word && !kindOfWord(form.word))
  const series = [...groupBy(labelled, ({ form }) => form?.word)].flatMap(([own, { length }]) => {
    const found =
      length > 1
        ? longestCount(
            source,
            ({ word }) => word === own,
            () => true,
          )
        : []
    return found.length > 0 ? [found] : []
  })
  // The scenes of a play begin again in each act.
  const begins = (found: Paragraph[]) => found.filter(({ form }) => form?.value === 1).length
  return series.sort((a, b) => begins(a) - begins(b) || b.length - a.length)[0] ?? []
}

/** "1", "II" or "Three. The Sea". Where they begin again without a part, they number the sections of chapters. */
function byNumber(source: Source): Paragraph[] {
  const forms: ((form: HeadingForm) => boolean)[] = [
    ({ roman }) => roman,
    ({ spelled }) => spelled,
    ({ roman, spelled }) => !roman && !spelled,
    () => true,
  ]
  return forms
    .map((isOfForm) => longestCount(source, (form) => form.word === '' && isOfForm(form), isPart))
    .reduce((longest, found) => (found.length > longest.length ? found : longest), [])
}

/** How many empty lines set titles apart, but neither paragraphs nor scenes. */
function gapOfTitles({ paragraphs, usualGap }: Source): number {
  const apart = paragraphs.filter((paragraph) => paragraph.apart > usualGap && paragraph.apart < ON_NEW_PAGE)
  const isOfTitles = (gap: number) => {
    const widely = apart.filter((paragraph) => paragraph.apart >= gap)
    const titles = widely.filter(isHeading)
    return titles.length > 1 && 3 * titles.length >= 2 * widely.length
  }
  const gaps = new Set(apart.map((paragraph) => paragraph.apart).sort((a, b) => a - b))
  return [...gaps].find(isOfTitles) ?? Infinity
}

/** The titles that are set apart by a heading's style, a new page or empty lines. */
function bySetting(source: Source): Paragraph[] {
  const length = charsBetween(source, 0)
  const tiers = [...LEVELS, ON_NEW_PAGE, gapOfTitles(source)]
  const downTo = (tier = 0) => source.heads.filter(({ apart }) => apart >= tier)
  for (const [at, tier] of tiers.entries()) {
    const found = downTo(tier)
    const higher = found.filter(({ apart }) => apart > tier)
    const isHeading = tier >= LOWEST_HEADING
    // Under a single title, lower headings are its sections.
    if (isHeading && higher.length === 1 && found.length > 1 && length < MIN_BOOK_CHARS) return []
    const isOutline = isHeading && found.length > higher.length + 1 && length < MAX_OUTLINE_CHARS
    if (!isOutline && !divide(source, found)) continue
    const lower = downTo(tiers[at + 1] ?? tier)
    const nextOf = new Map(lower.map((head, at) => [head, lower[at + 1]]))
    const opensPart = (head: Paragraph) => {
      const next = nextOf.get(head)
      return next !== undefined && next.apart < tier && charsBetween(source, head.body, next.line) <= MAX_EPIGRAPH_CHARS
    }
    const titled = found.filter(({ label }) => !isOnceWord(label))
    const areSections = lower.some(({ apart, form }) => apart < tier && form?.word === '')
    const areParts = titled.some(isPart)
      ? titled.some(opensPart)
      : titled.length > 1 && titled.every(opensPart) && !areSections
    return areParts ? lower : found
  }
  return []
}

/** A book has one prologue: twice, the word is a running head, or a heading inside chapters. */
function isRepeated(heads: readonly Paragraph[], { label, line }: Paragraph): boolean {
  return isOnceWord(label) && heads.some((other) => other.line !== line && loose(other.label) === loose(label))
}

/** A book with parts and no chapters is divided at its parts, or else where it says "Prologue" and "Epilogue". */
function byFrame({ heads }: Source): Paragraph[] {
  const parts = heads.filter(isPart)
  return parts.length > 1
    ? parts
    : heads.filter((head) => labelOf(head.label) === 'chapter' && !isRepeated(heads, head))
}

function chapterHeads(source: Source, listed: Paragraph[]): Paragraph[] {
  for (const find of [byChapterWord, () => listed, byOwnLabel, byNumber, bySetting, byFrame]) {
    const found = find(source)
    if (found.length > 1) return found
  }
  return []
}

// Headings that are known: pasted by the author, or listed under "Contents"

/** An entry and its heading share a key, whatever their punctuation, page number and label. */
function keysOf(plain: string): string[] {
  const name = loose(headingForm(plain)?.name ?? '')
  return [loose(plain), name.length > 3 ? name : ''].filter(Boolean)
}

function keysOfEntry(entry: string): string[] {
  const bare = entry.replace(PAGE_NUMBER, '')
  return bare === entry ? keysOf(entry) : [...keysOf(bare), ...keysOf(entry)]
}

/** The heads that have each key, in order. Any other short line counts as one too. */
function headsByKey({ lines, heads }: Source): Map<string, Paragraph[]> {
  const index = new Map<string, Paragraph[]>()
  const add = (plain: string, head: Paragraph) => {
    for (const key of keysOf(plain)) if (!index.get(key)?.push(head)) index.set(key, [head])
  }
  const byLine = new Map(
    heads.flatMap((head) => lines.slice(head.line, head.body).map((_, at) => [head.line + at, head])),
  )
  for (const [line, { plain }] of lines.entries()) {
    const head = byLine.get(line)
    if (plain) add(plain, head ?? { line, body: line + 1, apart: 0, canHead: true, label: plain, name: '' })
    if (head?.line === line && head.name) add(`${head.label} ${head.name}`, head)
  }
  return index
}

interface Contents {
  /** The positions of its first line, and of the line after it. */
  from: number
  to: number
  listed: Paragraph[]
}

function contentsList(source: Source): Contents {
  const { lines } = source
  const from = lines.findIndex(({ plain }) => CONTENTS_HEAD.test(plain))
  if (from < 0) return { from, to: from, listed: [] }
  const index = headsByKey(source)
  const entries: string[] = []
  let to = from + 1
  for (let at = to; at < lines.length; at++) {
    const { plain = '', length = 0 } = lines[at] ?? {}
    if (length === 0) continue
    const isListed = LEADER.test(plain) || keysOfEntry(plain).some((key) => (index.get(key)?.at(-1)?.line ?? 0) > at)
    // "Chapter 1" shares its key with every later chapter, so the book's first heading would pass for an entry.
    const isFirstAgain = keysOfEntry(entries[0] ?? '').includes(loose(plain))
    if (isFirstAgain || !isListed) break
    entries.push(plain)
    to = at + 1
  }
  return { from, to, listed: listedHeads(entries, to, index) }
}

/** One for each entry. A title may also be said aloud in the story, but is not set apart there. */
function listedHeads(entries: readonly string[], to: number, index: Map<string, Paragraph[]>): Paragraph[] {
  const found: Paragraph[] = []
  for (const entry of entries) {
    const from = found.at(-1)?.body ?? to
    const matches = keysOfEntry(entry).map((key) => (index.get(key) ?? []).filter(({ line }) => line >= from))
    const [first, ...others] = matches.find(({ length }) => length > 0) ?? []
    if (first) found.push(others.reduce((best, head) => (head.apart > best.apart ? head : best), first))
  }
  return 2 * found.length > entries.length ? found : []
}

/** With the "Chapter One" right above each. */
function withLabels({ paragraphs }: Source, named: readonly Paragraph[]): Paragraph[] {
  const known = new Set(named)
  const labels = paragraphs.filter((label, at) => {
    const below = paragraphs[at + 1]
    return isBare(label) && !known.has(label) && below !== undefined && known.has(below) && !below.form
  })
  return [...named, ...labels].sort((a, b) => a.line - b.line)
}

// The pages of the book

/** Joins "Chapter One" with the "The Dock" under it. */
function withNames({ heads, lines, charsAbove }: Source, starts: readonly Paragraph[]): Paragraph[] {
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
  // "Scene 1" is none.
  const words = groupBy([...below.values()], ({ form }) => form?.word)
  for (const [head, { form }] of below) if (form && (words.get(form.word)?.length ?? 0) > 1) below.delete(head)
  const isSure = (name: Paragraph) => isTitle(name) && lines[name.line]?.display !== false
  // Where most chapters have one, it may also be a question, or somebody's words. Where few do, it is the story.
  const haveNames = 2 * [...below.values()].filter(isSure).length >= starts.filter(isBare).length
  const isHeading = ([head, { line }]: [Paragraph, Paragraph]) => line === head.body && (lines[line]?.level ?? 0) > 0
  const names = new Map(haveNames ? below : [...below].filter(isHeading))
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
function settingOf({ paragraphs, usualGap }: Source, chapters: readonly Paragraph[]): number {
  const least = chapters.map(({ apart }) => apart).sort((a, b) => a - b)[Math.floor(chapters.length / 10)] ?? 0
  const from = chapters[0]?.line ?? 0
  const scenes = paragraphs.filter(({ line, apart, canHead }) => !canHead && line > from && apart >= least)
  return least > usualGap && 4 * scenes.length < chapters.length ? least : Infinity
}

/** The chapters with what is headed like them, such as parts, an introduction or a closing note. */
function withOthers({ heads }: Source, chapters: readonly Paragraph[], setting: number, listed: Paragraph[]) {
  const isSection = ({ apart }: Paragraph) => setting >= LOWEST_HEADING && setting < Infinity && apart < setting
  const taken = new Set(chapters.flatMap(({ line, body }) => Array.from({ length: body - line }, (_, at) => line + at)))
  const others = heads.filter((head) => {
    const isHeadedAlike = head.apart >= setting && isHeading(head)
    const isFrame = (isPart(head) || (isOnceWord(head.label) && !isRepeated(heads, head))) && !isSection(head)
    return !taken.has(head.line) && (isHeadedAlike || isFrame || listed.includes(head))
  })
  return [...chapters, ...others].sort((a, b) => a.line - b.line)
}

/** As a title page is. */
function isSigned({ paragraphs }: Source, from: number, to: number): boolean {
  return paragraphs.some(
    ({ line, label, name }) => line >= from && line < to && (BY_LINE.test(label) || BY_LINE.test(name)),
  )
}

/**
 * The pieces above the first chapter. A title page and the like are no pages of the book, since it has its own. What is
 * longer is one, and may have no heading.
 */
function opening(source: Source, starts: readonly Paragraph[], first: number, setting: number, list: Contents) {
  const above = source.paragraphs.filter(({ line }) => line < first)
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
    const signed = isSigned(source, line, end)
    const inside = above.filter((paragraph) => paragraph.line > line && paragraph.line < end)
    const linesBelow = sum(inside.map((paragraph) => paragraph.body - paragraph.line))
    const head = headed.get(line) ?? (at === 0 && cut.canHead && isHeading(cut) ? cut : undefined)
    const isHeaded = head && !signed && !DEDICATION.test(head.label)
    const isPage =
      charsBetween(source, line, end) > MAX_FRONT_CHARS ||
      (isHeaded && linesBelow > (isOnceWord(head.label) || head.form ? 0 : 2))
    if (head && isPart(head)) return { line, body: head.body, title: joinedTitle(head.label, head.name), kind: 'part' }
    if (!isPage || FRONT_MATTER.test(cut.label) || (line >= list.from && line < list.to))
      return { line, body: line, title: '', kind: 'front' }
    if (isHeaded) return { line, body: head.body, title: joinedTitle(head.label, head.name), kind: 'chapter' }
    const story = (at === 0 && inside.find(({ canHead }) => !canHead)?.line) || line
    return { line: story, body: story, title: '', kind: 'chapter' }
  })
}

/** A part has no text of its own, or is called one. So may a chapter that is still to be written. */
function pagesAt(source: Source, starts: readonly Paragraph[], areParts: boolean): ChapterStart[] {
  const hasText = starts.map(({ body }, at) => charsBetween(source, body, starts[at + 1]?.line) > 0)
  return starts.flatMap((head, at): ChapterStart | [] => {
    const opensPart = hasText[at + 1] && (!hasText[at] || (isPart(head) && !areParts))
    const { line, body, label, name } = head
    const isPlanned = head.apart >= LOWEST_HEADING || at === starts.length - 1
    if (!hasText[at] && !opensPart && !isPlanned) return []
    return { line, body, title: joinedTitle(label, name), kind: opensPart ? 'part' : 'chapter' }
  })
}

/** With `tight`, each line is a paragraph. Without a chapter there is no start. */
export function startsIn(lines: readonly ManuscriptLine[], tight: boolean): ChapterStart[] {
  const whole = readSource(lines, tight)
  const list = contentsList(whole)
  const source = { ...whole, heads: whole.heads.filter(({ line }) => line < list.from || line >= list.to) }
  const chapters = withNames(source, chapterHeads(source, withLabels(source, list.listed)))
  if (chapters.length < 2) return []
  const setting = settingOf(source, chapters)
  const starts = withNames(source, withOthers(source, chapters, setting, list.listed))
  const pages = pagesAt(source, starts, chapters.every(isPart))

  const lengths = pages.map(({ body }, at) => charsBetween(source, body, pages[at + 1]?.line))
  const usual = lengths.toSorted((a, b) => a - b)[lengths.length >> 1] ?? 0
  const own = new Set(chapters.map(({ line }) => line))
  const first = pages.findIndex(({ line, title, kind }, at) => {
    const length = lengths[at] ?? 0
    const isLong = length * MOST_SLIGHT >= usual || headingForm(title) || isOnceWord(title)
    const isTitlePage = length <= MAX_FRONT_CHARS && isSigned(source, line, pages[at + 1]?.line ?? 0)
    return kind === 'chapter' && own.has(line) && isLong && !isTitlePage && !FRONT_MATTER.test(title)
  })
  // On a title page, "A Novel" has no text of its own either.
  const above = pages[first - 1]
  const isPartOfBook =
    labelOf(above?.title ?? '') === 'part' || pages.some(({ kind }, at) => kind === 'part' && at > first)
  const inBook = pages.slice(above?.kind === 'part' && isPartOfBook ? first - 1 : Math.max(0, first))
  return [...opening(source, starts, inBook[0]?.line ?? 0, setting, list), ...inBook]
}

/** A chapter's own file may begin with "Chapter One" and have its name below. */
export function titleAtTop(lines: readonly ManuscriptLine[], tight: boolean): ChapterStart[] {
  const source = readSource(lines, tight)
  const [first] = source.paragraphs
  return first && isBare(first) ? pagesAt(source, withNames(source, [first]), true) : []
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
  const source = readSource(lines, tight)
  const { to } = contentsList(source)
  const index = headsByKey(source)
  const found = new Set(headings.flatMap(keysOf).flatMap((key) => index.get(key) ?? []))
  const heads = withLabels(
    source,
    [...found].filter(({ line }) => line >= to),
  )
  return pagesAt(source, withNames(source, heads), heads.every(isPart))
}

/** Those of the headings that start nothing in the text. */
export function missingHeadings(
  lines: readonly ManuscriptLine[],
  tight: boolean,
  headings: readonly string[],
): string[] {
  const source = readSource(lines, tight)
  const { to } = contentsList(source)
  const index = headsByKey(source)
  const isFound = (heading: string) =>
    keysOf(heading).some((key) =>
      index.get(key)?.some(({ line, body }) => line >= to && charsBetween(source, body) > 0),
    )
  return headings.filter((heading) => loose(heading) && !isFound(heading))
}
