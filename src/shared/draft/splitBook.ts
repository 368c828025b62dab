// Cuts a text that holds a whole book into its chapters.

import { looksClassic } from '../book/text/looksClassic'
import { maybeSections, missingHeadings, ruleAbove, startsAt, startsIn } from './chapters'
import { beginsParagraph, isBroken, layoutOf } from './layout'
import {
  endedLines,
  endsSentence,
  headingFor,
  headingLevel,
  isBlank,
  maskText,
  plainTextOf,
  trimmedLines,
} from './lines'
import { type ChapterStart, isEmpty, type ManuscriptLine, MIN_BOOK_CHARS } from './manuscript'
import { endsLikeProse, headingForm, kindOfWord, readsLikeHeading, undecorated } from './titles'

export interface DraftSplit {
  /** The text above the first chapter that is no page of the book. */
  front: string
  pages: { title: string; kind: 'chapter' | 'part'; text: string }[]
  /** Every start is a heading below level 1, and none says that it begins a chapter. */
  subheadings: boolean
  /** In one of several files, these are no chapters. */
  maybeSections: boolean
}

const MAX_HEADING_CHARS = 200
/** Code, a quotation or a picture. A list or a table may be the book's contents. */
const NO_HEADING = /^\s*(?:<\0|>|!\[|<img\s)/
const BOLD = /^(\*\*|__)(?!\1).{1,200}\1$/
/** For words that open the book under no heading. */
const OPENING = 'Opening'
const FIRST_WORDS = 6

function linesOf(masked: readonly string[]): ManuscriptLine[] {
  const layout = layoutOf(masked)
  return masked.map((line, at) => {
    const { length } = line.trim()
    const comment = /^\s*<!/.test(line)
    const couldHead = length <= MAX_HEADING_CHARS && !comment && !NO_HEADING.test(line)
    const plain = couldHead ? undecorated(plainTextOf(line.replace(/\\$/, ''))) : ''
    const above = masked[at - 1] ?? ''
    const indented = beginsParagraph(above, line, layout)
    const isSentence =
      length > MAX_HEADING_CHARS || endsLikeProse(plain) || (endsSentence(plain) && !readsLikeHeading(plain))
    const end = isSentence ? 'sentence' : isBroken(line, masked[at + 1] ?? '', layout) ? 'full' : undefined
    const look = BOLD.test(line.trim()) ? 1 : undefined
    const newPage = line.startsWith('\f') || (above.startsWith('\f') && isBlank(above))
    return { plain, length, comment, level: headingLevel(line), indented, end, newPage, look }
  })
}

/** A chapter whose heading was forgotten may still begin a page. */
function pageStarts(lines: readonly ManuscriptLine[]): ChapterStart[] {
  const filled = lines.flatMap((line, at) => (isEmpty(line) ? [] : { ...line, at }))
  const begun = filled.filter(({ newPage }, n) => n === 0 || newPage)
  const starts = begun.map(({ at, level, plain }): ChapterStart => {
    return { line: at, body: level > 0 ? at + 1 : at, title: level > 0 ? plain : '', kind: 'chapter' }
  })
  return starts.length > 1 ? starts : []
}

function firstWords(lines: readonly string[]): string {
  const words = plainTextOf(lines.find((line) => !isBlank(line)) ?? '').split(' ')
  return words.slice(0, FIRST_WORDS).join(' ') + (words.length > FIRST_WORDS ? '…' : '')
}

/**
 * Takes a text whose lines end in "\n" alone. Without a start there is no front and no page. Where the author has asked for
 * chapters and no heading tells them, the pages do.
 */
export function splitBook(text: string, headings: readonly string[] = [], isAsked = false): DraftSplit {
  const { lines, unmask } = maskText(text)
  const source = linesOf(lines)
  const tight = looksClassic([text])
  const headed = headings.every(isBlank) ? startsIn(source, tight) : startsAt(source, tight, headings)
  const byPages = isAsked && headed.length === 0 && headings.every(isBlank)
  const starts = byPages ? pageStarts(source) : headed
  const front: string[] = starts[0] ? [...lines.slice(0, starts[0].line)] : []
  const pages: DraftSplit['pages'] = []
  for (const [at, { line, body, title, kind }] of starts.entries()) {
    const next = starts[at + 1]?.line
    const rule = ruleAbove(source, next)
    const below = lines.slice(body, next).filter((_, n) => body + n !== rule)
    if (kind === 'front') front.push(...below)
    else {
      const page = title ? [...headingFor(title, lines.slice(line, body)), ...below] : trimmedLines(below)
      pages.push({ title: title || (byPages ? firstWords(below) : OPENING), kind, text: unmask(endedLines(page)) })
    }
  }
  const heads = starts.filter(({ kind }) => kind !== 'front')
  const saysChapter = heads.some(({ title }) => kindOfWord(headingForm(title)?.word) === 'chapter')
  return {
    front: unmask(trimmedLines(front)),
    pages,
    subheadings:
      heads.length > 0 &&
      !saysChapter &&
      text.length < MIN_BOOK_CHARS &&
      heads.every(({ line }) => headingLevel(lines[line]) > 1),
    maybeSections: maybeSections(source, heads),
  }
}

export function headingsMissingIn(text: string, headings: readonly string[]): string[] {
  const { lines } = maskText(text)
  return missingHeadings(linesOf(lines), looksClassic([text]), headings)
}

/** The level-1 heading that a text opens with. */
export function frontOpening(front: string): string | undefined {
  const first = maskText(front).lines.find((line) => !isBlank(line)) ?? ''
  return headingLevel(first) === 1 ? plainTextOf(first) : undefined
}
