// What heads the chapters of a manuscript: a label or a number that comes again and again, or titles that are set apart.

import { loose } from '../book/text/renamedHeading'
import { groupBy, median, sum } from '../values'
import { endsSentence } from './lines'
import {
  charsBetween,
  isBare,
  isHeading,
  isPart,
  isSigned,
  isTitle,
  LEVELS,
  LOOKS,
  LOWEST_HEADING,
  type Manuscript,
  ON_NEW_PAGE,
  type Paragraph,
} from './manuscript'
import { type HeadingForm, isOnceWord, kindOfWord, labelOf } from './titles'

/** How many times longer than the others the first or the last piece of a book may be. */
const MOST_UNEVEN = 8
/** What a part may have above its first chapter. */
export const MAX_EPIGRAPH_CHARS = 400
/** Hardly a chapter is as long. */
export const MIN_BOOK_CHARS = 90_000
/** Two or three lines that look like titles may be signs or headlines in the story. */
const LEAST_BY_LOOK = 4
/** Of so many lines without a stop, one is seldom no title. */
const FEW_MORE = 6
const MAX_SECTION_CHARS = 6000
/** Up to this, a manuscript may be headings that are still to be filled. */
const MAX_OUTLINE_CHARS = 3000

/** Whether these divide the whole book, and not one chapter of it, or a list. */
function divide(manuscript: Manuscript, heads: readonly Paragraph[]): boolean {
  const lengths = heads.map(({ body }, at) => charsBetween(manuscript, body, heads[at + 1]?.line))
  const usual = sum(lengths.slice(0, -1)) / (heads.length - 1)
  const around = Math.max(charsBetween(manuscript, 0, heads[0]?.line), lengths.at(-1) ?? 0)
  return heads.length > 1 && around <= MOST_UNEVEN * usual
}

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
  manuscript: Manuscript,
  counts: (form: HeadingForm) => boolean,
  opensPart: (head: Paragraph) => boolean,
): Paragraph[] {
  const isNumbered = (head: Paragraph | undefined) => head?.form?.value !== undefined && counts(head.form)
  // A list or a countdown heads nothing.
  const counted = new Set(
    manuscript.paragraphs.filter((head, at) => isNumbered(head) && !isNumbered(manuscript.paragraphs[at + 1])),
  )
  const isCounted = (head: Paragraph) => counted.has(head)
  const settings = [...new Set([...counted].map(({ apart }) => apart))]
  return settings
    .sort((a, b) => b - a)
    .map((least) => manuscript.heads.filter(({ apart }) => apart >= least))
    .map((heads) => countingUp(heads, isCounted, opensPart))
    .filter((found) => divide(manuscript, found))
    .reduce((longest, found) => (found.length > longest.length ? found : longest), [])
}

function byChapterWord({ heads }: Manuscript): Paragraph[] {
  return heads.filter(({ form }) => kindOfWord(form?.word) === 'chapter')
}

/**
 * Notes or answers at a book's end may be sorted by chapter. These are their headings, which say "Chapter 1" again, or
 * "Unit 1".
 */
export function headsOfNotes(manuscript: Manuscript): Paragraph[] {
  const labelled = manuscript.heads.filter((head) => head.form?.word && !isPart(head))
  const byWord = groupBy(labelled, ({ form }) => kindOfWord(form?.word) ?? form?.word)
  return [...byWord.values()].flatMap((alike) => secondCount(manuscript, alike))
}

function secondCount(manuscript: Manuscript, labelled: readonly Paragraph[]): readonly Paragraph[] {
  const from = labelled.findLastIndex(({ form }) => form?.value === 1)
  const [chapters, notes] = [labelled.slice(0, Math.max(0, from)), labelled.slice(from)]
  const [first] = notes
  const isInPart = manuscript.heads.some((head) => isPart(head) && head.line > (chapters.at(-1)?.line ?? 0))
  if (!first || notes.length < 2 || isInPart) return []
  // The chapters themselves may have only names.
  if (chapters.length < 2) {
    const isNote = new Set(notes)
    const others = chapterHeads({ ...manuscript, heads: manuscript.heads.filter((head) => !isNote.has(head)) }, [])
    const isAtEnd = charsBetween(manuscript, 0, first.line) > 2 * charsBetween(manuscript, first.line)
    return isAtEnd && others.some(({ apart, label }) => apart > first.apart && !isOnceWord(label)) ? notes : []
  }
  const usual = (heads: readonly Paragraph[]) =>
    charsBetween(manuscript, heads[0]?.line ?? 0, heads.at(-1)?.line) / (heads.length - 1)
  const isLower = Math.max(...notes.map(({ apart }) => apart)) < Math.min(...chapters.map(({ apart }) => apart))
  return usual(chapters) > (isLower ? 2 : MOST_UNEVEN) * usual(notes) ? notes : []
}

/**
 * Whether these stand in the text of chapters, as captions and numbered steps do: between them are headings, and they are
 * none themselves, or are set apart by nothing.
 */
function standInChapters({ heads, usualGap }: Manuscript, found: readonly Paragraph[]): boolean {
  const usual = median(found.map(({ apart }) => apart))
  const least = usual > usualGap ? LOWEST_HEADING : usual + 1
  const [first = 0, last = 0] = [found[0]?.line, found.at(-1)?.line]
  const isFound = new Set(found)
  const ofChapters = heads.filter(
    (head) =>
      !isFound.has(head) &&
      head.apart >= least &&
      head.line > first &&
      head.line < last &&
      isHeading(head) &&
      labelOf(head.label) === undefined,
  )
  const areMarked = ofChapters.some(({ apart }) => apart >= LOWEST_HEADING)
  return usual < LOWEST_HEADING && ofChapters.length >= (areMarked ? 2 : LEAST_BY_LOOK)
}

/** A word that comes again and again with a rising number is this book's label, whatever the word. */
function byOwnLabel(manuscript: Manuscript): Paragraph[] {
  const labelled = manuscript.heads.filter(({ form }) => form?.word && !kindOfWord(form.word))
  const series = [...groupBy(labelled, ({ form }) => form?.word)].flatMap(([own, { length }]) => {
    const found =
      length > 1
        ? longestCount(
            manuscript,
            ({ word }) => word === own,
            () => true,
          )
        : []
    return found.length > 0 && !standInChapters(manuscript, found) ? [found] : []
  })
  // The scenes of a play begin again in each act.
  const begins = (found: Paragraph[]) => found.filter(({ form }) => form?.value === 1).length
  return series.sort((a, b) => begins(a) - begins(b) || b.length - a.length)[0] ?? []
}

/** "1", "II" or "Three. The Sea". Where they begin again without a part, they number the sections of chapters. */
function byNumber(manuscript: Manuscript): Paragraph[] {
  const forms: ((form: HeadingForm) => boolean)[] = [
    ({ roman }) => roman,
    ({ spelled }) => spelled,
    ({ roman, spelled }) => !roman && !spelled,
    () => true,
  ]
  const found = forms
    .map((isOfForm) => longestCount(manuscript, (form) => form.word === '' && isOfForm(form), isPart))
    .reduce((longest, found) => (found.length > longest.length ? found : longest), [])
  return openParts(manuscript, found) ? [] : found
}

/** "I. Summer" may be a part, with the titles of its stories set apart as much. */
function openParts({ paragraphs, usualGap }: Manuscript, found: readonly Paragraph[]): boolean {
  const gap = Math.min(...found.map(({ apart }) => apart))
  const parts = new Set(found.filter((head) => !isBare(head)))
  const titles = paragraphs.filter(({ apart }, at) => apart >= gap && parts.has(paragraphs[at - 1] as Paragraph))
  return gap > usualGap && titles.length === found.length
}

/** How strongly titles are set apart, from the strongest: by headings, new pages, looks, and so many empty lines. */
function settingsOfTitles({ heads, paragraphs, usualGap }: Manuscript): number[] {
  const areMost = (least: number, isLike: (paragraph: Paragraph) => boolean) => {
    const apart = paragraphs.filter((paragraph) => paragraph.apart >= least)
    return 3 * apart.filter(isLike).length >= 2 * apart.length
  }
  const gaps = new Set(paragraphs.map(({ apart }) => apart).filter((apart) => apart > usualGap && apart < ON_NEW_PAGE))
  // Between scenes there may be as many, and a scene may begin with somebody's words.
  const gap = [...gaps].sort((a, b) => a - b).find((least) => areMost(least, isHeading))
  return [
    ...LEVELS.filter((level) => heads.some(({ apart }) => apart === level)),
    ...[ON_NEW_PAGE, ...LOOKS].filter((least) => areMost(least, ({ canHead }) => canHead)),
    ...(gap === undefined ? [] : [gap]),
  ]
}

/** "1", "1.2 Method", or short texts under the same titles in each chapter, such as "Exercises". */
function areSections(manuscript: Manuscript, heads: readonly Paragraph[]): boolean {
  const [first] = heads
  if (!first) return false
  const usual = charsBetween(manuscript, first.line, heads.at(-1)?.line) / heads.length
  const kinds = new Set(heads.map(({ label }) => loose(label)))
  return (
    heads.some(({ label, form }) => form?.word === '' || /^\d+\.\d/.test(label)) ||
    (usual <= MAX_SECTION_CHARS && 2 * kinds.size <= heads.length)
  )
}

/** Without "1.2 Uses" where there is a "1 Soil". */
export function withoutSections(heads: readonly Paragraph[]): Paragraph[] {
  const numbers = new Set(heads.map(({ label }) => /^\d+(?=\.?\s)/.exec(label)?.[0]))
  return heads.filter(({ label }) => !numbers.has(/^\d+(?=\.\d)/.exec(label)?.[0] ?? ''))
}

/** Whether a single title heads a text of its own, whose sections the others head. On a title page are no more than names. */
function areOneText(manuscript: Manuscript, heads: readonly Paragraph[], setting: number): boolean {
  const [title, another] = heads.filter(({ apart }) => apart > setting)
  const next = title && heads[heads.indexOf(title) + 1]
  if (!next || another || setting < LOWEST_HEADING || charsBetween(manuscript, 0) >= MIN_BOOK_CHARS) return false
  return manuscript.paragraphs.some(({ line, canHead }) => !canHead && line > title.line && line < next.line)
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
  const titled = heads.filter(({ label }) => !isOnceWord(label))
  if (titled.some(isPart)) return titled.some((head) => opening.has(head))
  const lower = withLower.filter((head) => !isHead.has(head))
  return titled.length > 1 && titled.every((head) => opening.has(head)) && !areSections(manuscript, lower)
}

/** The titles that are set apart by a heading's style, a new page, their look or empty lines. */
function bySetting(manuscript: Manuscript): Paragraph[] {
  const settings = settingsOfTitles(manuscript)
  const setApart = (least = 0) => manuscript.heads.filter(({ apart }) => apart >= least)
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

/** Unlike any line of the story: a short one in capitals, or such as "The Long Way Back". */
function isLikeTitle(head: Paragraph): boolean {
  const hasNoSmallLetters = /^\P{L}*(\d{2}|\p{Lu}{2})/u.test(head.label) && !/[\p{Ll}\p{Lo}]/u.test(head.label)
  return isHeading(head) && (hasNoSmallLetters || (isOneLine(head) && isTitle(head)))
}

function isOneLine({ line, body }: Paragraph): boolean {
  return body === line + 1
}

/** A long paragraph has no words here, and is no title either. */
function endsInSentence({ lines }: Manuscript, { body }: Paragraph): boolean {
  const last = lines[body - 1]?.plain
  return !last || endsSentence(last)
}

/**
 * Titles such as "Die lange Nacht", as most languages write them: alone between sentences, lines without a stop may be
 * some, too. In verse, many more lines have none.
 */
function titlesBetweenSentences(manuscript: Manuscript): Paragraph[] {
  const { paragraphs, charsAbove } = manuscript
  const isProse = (paragraph?: Paragraph) => paragraph !== undefined && endsInSentence(manuscript, paragraph)
  const titles = titlesAmong(manuscript, (head, above, below) => {
    const isLike = /^\p{Lu}.*\p{Ll}/u.test(head.label) && !endsSentence(head.label) && isHeading(head)
    // The first may stand below the title page.
    const isFirst = (charsAbove[head.line] ?? 0) <= MAX_EPIGRAPH_CHARS
    return isLike && isOneLine(head) && (isFirst || isProse(above)) && isProse(below)
  })
  const open = paragraphs.filter((paragraph) => !isProse(paragraph))
  return 2 * titles.length > open.length ? fromTheTop(manuscript, titles) : []
}

function titlesAmong(
  { paragraphs, heads, lines }: Manuscript,
  isLike: (head: Paragraph, above?: Paragraph, below?: Paragraph) => boolean,
): Paragraph[] {
  const isHead = new Set(heads)
  const places = paragraphs.flatMap((head, at) => {
    const above = paragraphs[at - 1]
    // A name below "Yours," signs a letter.
    const isSignature = above !== undefined && isOneLine(above) && /,$/.test(lines[above.line]?.plain ?? '')
    const isTitle = !(isOneLine(head) && isSignature) && isLike(head, above, paragraphs[at + 1])
    return isHead.has(head) && isTitle && !isRepeated(heads, head) ? at : []
  })
  const titles = places.flatMap((at) => paragraphs[at] ?? [])
  // In a play, each speech may stand below its speaker.
  const isPlace = new Set(places)
  const speeches = places.filter((at) => isPlace.has(at + 2))
  const speakers = new Set(titles.map(({ label }) => label))
  return 2 * speakers.size < titles.length && 2 * speeches.length > titles.length ? [] : titles
}

/** Those that begin the text below its title page, as no signs in a story do. */
function fromTheTop(manuscript: Manuscript, titles: readonly Paragraph[]): Paragraph[] {
  const found = titles.slice(titles.findIndex(({ line }) => !isSigned(manuscript, line)))
  const opensText = charsBetween(manuscript, 0, found[0]?.line) <= MAX_EPIGRAPH_CHARS
  return found.length >= LEAST_BY_LOOK && opensText && divide(manuscript, found) ? found : []
}

/** Where nothing sets titles apart, the lines that look like some: all in capitals, or none. */
function byLook(manuscript: Manuscript): Paragraph[] {
  const titles = titlesAmong(manuscript, isLikeTitle)
  // Below a marked heading or "Chapter One", they belong to its text.
  const isHeaded = ({ apart, form }: Paragraph) => apart >= LOWEST_HEADING || kindOfWord(form?.word) === 'chapter'
  if (titles.some(isHeaded)) return []
  const inCapitals = titles.filter(({ label }) => isOnceWord(label) || !/\p{Ll}/u.test(label))
  const others = titles.filter(({ label }) => /\p{Ll}/u.test(label) || !/\p{Lu}{2}/u.test(label))
  const found = [inCapitals, others].map((alike) => fromTheTop(manuscript, alike))
  const first = ([head]: Paragraph[]) => head?.line ?? Infinity
  const surest = found.reduce((best, alike) => (first(alike) < first(best) ? alike : best))

  const alone = titlesBetweenSentences(manuscript)
  // A few more are signs and the like.
  return FEW_MORE * (alone.length - surest.length) >= alone.length ? alone : surest
}

/** A book has one prologue: twice, the word is a running head, or a heading inside chapters. */
export function isRepeated(heads: readonly Paragraph[], { label, line }: Paragraph): boolean {
  return isOnceWord(label) && heads.some((other) => other.line !== line && loose(other.label) === loose(label))
}

/** A book with parts and no chapters is divided at its parts, or else where it says "Prologue" and "Epilogue". */
function byFrame({ heads }: Manuscript): Paragraph[] {
  const parts = heads.filter(isPart)
  return parts.length > 1
    ? parts
    : heads.filter((head) => labelOf(head.label) === 'chapter' && !isRepeated(heads, head))
}

/** Empty unless there are several. `listed` are those of a contents list. */
export function chapterHeads(manuscript: Manuscript, listed: Paragraph[]): Paragraph[] {
  for (const find of [byChapterWord, () => listed, byOwnLabel, byNumber, bySetting, byLook, byFrame]) {
    const found = find(manuscript)
    if (found.length > 1) return found
  }
  return []
}
