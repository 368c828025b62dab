// A manuscript as paragraphs, each with how strongly it is set apart from what stands above it. Whatever reads a text or a
// Word file brings only its lines, with what it knows of each.

import { loose } from '../book/text/renamedHeading'
import { median, sum } from '../values'
import { isRowOfMarks } from './lines'
import {
  beginsInSpeech,
  couldBeTitle,
  type HeadingForm,
  headingForm,
  isOnceWord,
  kindOfWord,
  labelOf,
  readsLikeHeading,
  readsLikeSubtitle,
  signedBy,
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
  /** A paragraph begins with it, though no empty line may stand above. */
  indented?: boolean
  /** Where it ends as no title does: in a sentence's stop, or only because it was full. */
  end?: 'sentence' | 'full'
  /** A page was begun for it. */
  newPage?: boolean
  /** It shows one. */
  picture?: boolean
  /** Above 0 in a look that only titles have, and highest in that of the first. Undefined where the text has no look. */
  look?: number
}

export interface Paragraph {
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

export interface Manuscript {
  lines: readonly ManuscriptLine[]
  paragraphs: Paragraph[]
  /** Those that can head a chapter. */
  heads: Paragraph[]
  /** How strongly most paragraphs are set apart. */
  usualGap: number
  /** The characters above each line. */
  charsAbove: number[]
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

/** Hardly a chapter is as long. */
export const MIN_BOOK_CHARS = 90_000
/** What a part may have above its first chapter. */
export const MAX_EPIGRAPH_CHARS = 400
/** A book has seldom more that are not called "Part One". */
export const MOST_PARTS = 5
/** Two or three lines that look like titles may be signs or headlines in the story. */
export const LEAST_BY_LOOK = 4
/** How many times longer than the others the first or the last piece of a book may be. */
export const MOST_UNEVEN = 8

const MAX_HEADING_LINES = 3
/** A shorter line may be a poem's, or somebody's words. */
const MIN_STORY_CHARS = 50
const AS_HEADING = 1000
/** How strongly headings of each level are set apart. */
export const LEVELS = [1, 2, 3, 4, 5, 6].map((level) => AS_HEADING - level)
export const LOWEST_HEADING = AS_HEADING - 6
export const ON_NEW_PAGE = 500
const MOST_EMPTY_LINES = 99
/** Empty lines may also set scenes apart, another look seldom does. */
const IN_OTHER_LOOK = 100
export const LOOKS = [4, 3, 2, 1].map((look) => look * IN_OTHER_LOOK)
export const IN_OWN_LOOK_ON_NEW_PAGE = ON_NEW_PAGE + IN_OTHER_LOOK

function apartness({ level, newPage, look = 0 }: ManuscriptLine, gap: number): number {
  if (level > 0) return AS_HEADING - level
  return (newPage ? ON_NEW_PAGE : Math.min(gap, MOST_EMPTY_LINES)) + look * IN_OTHER_LOOK
}

export function isEmpty(line: ManuscriptLine | undefined): boolean {
  return line !== undefined && (line.length === 0 || line.comment === true)
}

function isNumberAlone(plain = ''): boolean {
  const form = headingForm(plain)
  return form?.word === '' && form.name === ''
}

/** Some type a chapter's name above its "Chapter One" or "1". */
function isTitleOfLabel({ plain }: ManuscriptLine, below: ManuscriptLine): boolean {
  const isLabel = isNumberAlone(below.plain) || kindOfWord(headingForm(below.plain)?.word) === 'chapter'
  return isLabel && headingForm(plain) === undefined && !kindOfWord(plain) && readsLikeHeading(plain)
}

/** The position after the number of a "CHAPTER" that stands above it, as in many printed books. */
function endOfLabel(lines: readonly ManuscriptLine[], label: number): number {
  if (!kindOfWord(lines[label]?.plain)) return label + 1
  let number = label + 1
  while (isEmpty(lines[number])) number++
  return isNumberAlone(lines[number]?.plain) ? number + 1 : label + 1
}

/** How many empty lines part most paragraphs. */
function usualEmptyLines(lines: readonly ManuscriptLine[]): number {
  const filled = lines.flatMap((line, at) => (isEmpty(line) ? [] : at))
  return median(filled.map((at, n) => at - (filled[n - 1] ?? -1) - 1).filter(Boolean))
}

/** The story may begin right under a title. A long title may itself run over several lines, and a list is neither. */
function endOfTitle(lines: readonly ManuscriptLine[], line: number, end: number, isName: boolean): number {
  const isLabel = (plain: string) => headingForm(plain) !== undefined || isOnceWord(plain)
  const { plain = '', end: lineEnd } = lines[line] ?? {}
  // A full line is the first of a paragraph, be it numbered.
  if (lineEnd === 'full') return end
  const isLong = end - line > MAX_HEADING_LINES
  const isSpeech = ({ plain, end }: ManuscriptLine) => end === 'sentence' && beginsInSpeech(plain)
  const isStory = lines[end - 1]?.end === 'sentence' || isLong || lines.slice(line + 1, end).some(isSpeech)
  if (!isStory || !(isLabel(plain) || isName)) return end
  const below = lines.slice(line + 1, Math.min(end, line + 1 + MAX_HEADING_LINES))
  // Several short lines are a poem, say, or a message.
  const isVerse = isLong && lines.slice(line, end).every(({ length }) => length <= MIN_STORY_CHARS)
  if (isVerse && isLabel(plain) && !below.every((each) => isLabel(each.plain))) return line + 1
  const story = below.findIndex((each) => each.end && !isLabel(each.plain))
  return story < 0 ? end : line + 1 + story
}

function paragraphAt(lines: readonly ManuscriptLine[], line: number, body: number, apart: number): Paragraph {
  const prose = { line, body, apart, canHead: false, label: '', name: '' }
  const filled = lines.slice(line, body).filter((each) => !isEmpty(each))
  if (filled.length > MAX_HEADING_LINES) return prose
  const plain = filled.flatMap((each) => each.plain.split('\n'))
  if (isNumberAlone(plain[1]) && kindOfWord(plain[0])) plain.splice(0, 2, plain.slice(0, 2).join(' '))
  const [label = '', ...others] = plain
  if (plain.length > MAX_HEADING_LINES || !plain.every(Boolean) || others.some(labelOf)) return prose
  const form = headingForm(label)
  const name = others.join(' ')
  const canHead = form !== undefined || apart >= LOWEST_HEADING || couldBeTitle(`${label} ${name}`.trim())
  return canHead ? { line, body, apart, canHead, label, name, form } : prose
}

interface Place {
  above?: Paragraph
  gap: number
  isSetApart: boolean
}

/** Whether a line right above the story names its chapter. */
function isNameAt([line, next]: readonly ManuscriptLine[], { above, gap, isSetApart }: Place): boolean {
  const plain = line?.plain ?? ''
  // Below "Chapter One", a poem, a speech or a message may begin.
  const isStory = (next?.length ?? 0) > MIN_STORY_CHARS || (next?.end === 'sentence' && beginsInSpeech(next.plain))
  if (above && isBare(above)) return isStory && readsLikeSubtitle(plain)
  const isBelowName = above?.canHead && !above.form && !above.name && above.apart > gap && readsLikeHeading(above.label)
  return isSetApart && !isBelowName && readsLikeHeading(plain)
}

/** With `tight`, each line is a paragraph. */
export function readManuscript(lines: readonly ManuscriptLine[], tight: boolean): Manuscript {
  const charsAbove = [0]
  for (const { length } of lines) charsAbove.push((charsAbove.at(-1) ?? 0) + length)
  const paragraphs: Paragraph[] = []
  const usualLines = usualEmptyLines(lines)
  let gap = MOST_EMPTY_LINES
  for (let at = 0, line = lines[0]; line; line = lines[at]) {
    let end = endOfLabel(lines, at)
    if (isEmpty(line)) gap++
    else {
      // What stands right under a marked heading is no part of it.
      const goesOn = (next = lines[end]) =>
        next?.level === 0 && !next.indented && !isEmpty(next) && !(end === at + 1 && isTitleOfLabel(line, next))
      while (!tight && line.level === 0 && goesOn()) end++
      const place = { above: paragraphs.at(-1), gap, isSetApart: gap > usualLines }
      end = endOfTitle(lines, at, end, isNameAt(lines.slice(at, at + 2), place))
      // A row of marks parts two scenes, and belongs to neither.
      if (!isRowOfMarks(line.plain)) paragraphs.push(paragraphAt(lines, at, end, apartness(line, gap)))
      gap = 0
    }
    at = end
  }
  const prose = paragraphs.filter(({ canHead }) => !canHead)
  const usualGap = median((prose.length > 0 ? prose : paragraphs).map(({ apart }) => apart))
  return { lines, paragraphs, heads: paragraphs.filter(({ canHead }) => canHead), usualGap, charsAbove }
}

export function charsBetween({ charsAbove }: Manuscript, from: number, to = charsAbove.length - 1): number {
  return (charsAbove[to] ?? 0) - (charsAbove[from] ?? 0)
}

/** Whether these divide the whole book, and not one chapter of it, or a list. */
export function divide(manuscript: Manuscript, heads: readonly Paragraph[]): boolean {
  const lengths = heads.map(({ body }, at) => charsBetween(manuscript, body, heads[at + 1]?.line))
  const usual = sum(lengths.slice(0, -1)) / (heads.length - 1)
  const around = Math.max(charsBetween(manuscript, 0, heads[0]?.line), lengths.at(-1) ?? 0)
  return heads.length > 1 && around <= MOST_UNEVEN * usual
}

export const isPart = ({ form }: Paragraph) => kindOfWord(form?.word) === 'part'
/** "3" or "II. The Sea", but not "Twelve" or "C", which may as well be titles. */
export const isNumber = ({ form }: Paragraph) => form?.word === '' && !form.spelled && (form.value ?? 0) < 50
export const isBare = ({ form, name }: Paragraph) => form?.name === '' && name === ''
/** Surely no line of the story. */
export const isTitle = ({ label, name, form }: Paragraph) =>
  form !== undefined || isOnceWord(label) || readsLikeSubtitle(`${label} ${name}`.trim())

/** The same where the paragraph is set apart. */
export const isHeading = ({ label, name, form }: Paragraph) =>
  form !== undefined || readsLikeHeading(`${label} ${name}`.trim())

/** As a title page is, right under the title or the subtitle. */
export function isSigned({ paragraphs }: Manuscript, title: number): boolean {
  const at = paragraphs.findIndex(({ line }) => line === title)
  return paragraphs
    .slice(at, at + 3)
    .some(({ label, name }) => signedBy(label) !== undefined || signedBy(name) !== undefined)
}

/** A book has one prologue: twice, the word is a running head, or a heading inside chapters. */
export function isRepeated(heads: readonly Paragraph[], { label, line }: Paragraph): boolean {
  return isOnceWord(label) && heads.some((other) => other.line !== line && loose(other.label) === loose(label))
}
