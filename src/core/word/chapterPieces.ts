// Finds the chapters of a Word document.

import { maybeSections, ruleAbove, startsIn, titleAtTop } from '../../shared/draft/chapters'
import { layoutOf } from '../../shared/draft/layout'
import { isRowOfMarks } from '../../shared/draft/lines'
import { type ChapterStart, isEmpty, LOOKS, type ManuscriptLine } from '../../shared/draft/manuscript'
import { FRONT_MATTER } from '../../shared/draft/openingPages'
import { printedLines } from '../../shared/draft/printedPages'
import { DEDICATION, headingForm, undecorated } from '../../shared/draft/titles'
import { groupBy, sum } from '../../shared/values'
import { hasText, linesIn, numbered, plainOf, type WordParagraph } from './paragraphs'

export const MAX_TITLE_CHARS = 80

/** More than the empty lines above a title. */
const LINES_OF_PAGE = 99

export function beginsPage(paragraphs: readonly WordParagraph[], at: number): boolean {
  return paragraphs[at]?.breakBefore === true || paragraphs[at - 1]?.breakAfter === true
}

/** Where a paragraph with text stands. The look is empty unless only titles have it. */
interface Place {
  look: string
  line: number
}

/**
 * Where the title page ends, whose lines are set in looks of their own: at the first title that comes again above text, or
 * at its part's or its chapter's, which comes again above such a title or is set apart more.
 */
function endOfTitlePage(places: readonly Place[]): number {
  const pairs = places.map(({ look }, at) => `${look}\n${places[at + 1]?.look}`)
  const last = new Map(pairs.map((pair, at) => [pair, at]))
  const comesAgain = (at: number) => places[at]?.look !== '' && last.get(pairs[at] ?? '') !== at
  const gapAbove = (at: number) => (places[at]?.line ?? 0) - (places[at - 1]?.line ?? -Infinity)
  const isAbove = (at: number) => comesAgain(at) || (places[at]?.look !== '' && gapAbove(at) > gapAbove(at + 1))
  let end = places.findIndex((_, at) => places[at + 1]?.look === '' && comesAgain(at))
  while (end > 0 && isAbove(end - 1)) end--
  return Math.max(0, end)
}

/**
 * The looks that only titles have, not most of the text, nor a letter in it, say. The first is the highest, since a
 * chapter's title stands above those of its sections.
 */
function looksOfTitles(paragraphs: readonly WordParagraph[]): Map<string, number> {
  const looks = [...groupBy(paragraphs.filter(hasText), lookOf)].map(([look, alike]) => {
    const chars = sum(alike.map((paragraph) => plainOf(paragraph).length))
    return { look, chars, isShort: chars <= MAX_TITLE_CHARS * alike.length }
  })
  const most = Math.max(...looks.map(({ chars }) => chars))
  const ofTitles = new Set(looks.flatMap(({ look, chars, isShort }) => (isShort && chars < most ? look : [])))
  let line = 0
  const places = paragraphs.flatMap((paragraph, at): Place | [] => {
    line += beginsPage(paragraphs, at) ? LINES_OF_PAGE : 1
    const plain = plainOf(paragraph)
    if (!hasText(paragraph) || isRowOfMarks(plain)) return []
    const look = lookOf(paragraph)
    // Below the title page may stand a dedication and the copyright page, which are no chapter's title or text.
    return { look: FRONT_MATTER.test(plain) || DEDICATION.test(plain) ? plain : ofTitles.has(look) ? look : '', line }
  })
  const inOrder = [...places.slice(endOfTitlePage(places)).map(({ look }) => look), ...ofTitles]
  const found = new Set(inOrder.filter((look) => ofTitles.has(look)))
  return new Map([...found].map((look, at) => [look, Math.max(1, LOOKS.length - at)]))
}

function lookOf({ spans, align, look = {} }: WordParagraph): string {
  const own = Object.entries(look).flatMap((entry) => (entry[1] ? entry.join() : []))
  return [spans.every(({ text, bold }) => bold || !text.trim()), align === 'center', ...own.sort()].join()
}

/** The paragraphs as the finding of chapters takes them. */
function linesOf(paragraphs: readonly WordParagraph[]): ManuscriptLine[] {
  const ofTitles = looksOfTitles(paragraphs)
  // The one title is the book's. Several are those of its chapters.
  const hasTitles = paragraphs.filter((paragraph) => paragraph.title && hasText(paragraph)).length > 1
  const texts = paragraphs.map(plainOf)
  const printed = printedLines(texts, layoutOf(texts))
  let newPage = false
  return paragraphs.map((paragraph, at) => {
    const { heading, title, contents, cell, pictures } = paragraph
    newPage ||= beginsPage(paragraphs, at)
    const length = plainOf(paragraph).length + pictures.length
    const line = {
      plain: (cell && heading !== 1) || printed.has(at) ? '' : linesIn(paragraph).map(undecorated).join('\n'),
      length,
      comment: contents,
      level: heading || Number(title && hasTitles),
      newPage,
      picture: pictures.length > 0,
      look: ofTitles.get(lookOf(paragraph)) ?? 0,
    }
    if (length > 0) newPage = false
    return line
  })
}

/** A single heading may begin the one chapter below a title page. Without any, the new pages tell the chapters. */
function pagesOf(
  paragraphs: readonly WordParagraph[],
  lines: readonly ManuscriptLine[],
  isAlone: boolean,
): ChapterStart[] {
  const starts = startsIn(lines, true)
  if (starts.length > 0 && (isAlone || !maybeSections(lines, starts))) return starts
  const hasHeading = lines.some(({ level }) => level === 1)
  const begun = lines.flatMap(({ level, newPage, length }, line) =>
    length > 0 && (hasHeading ? level === 1 : newPage) ? line : [],
  )
  const pages = begun.filter((line, at) => paragraphs.slice(line, begun[at + 1]).some(hasText))
  const hasPages = pages.some((line) => paragraphs.slice(0, line).some(hasText))
  return hasPages && starts.length === 0
    ? pages.map((line) => ({ line, body: line, title: '', kind: 'chapter' }))
    : titleAtTop(lines, true)
}

/**
 * The starts with the pictures that stand right above their headings. One that does not begin a page may end the chapter
 * above, unless an earlier chapter surely opens with one.
 */
function withPicturesAbove(
  paragraphs: readonly WordParagraph[],
  lines: readonly ManuscriptLine[],
  starts: readonly ChapterStart[],
): ChapterStart[] {
  const hasOnlyPictures = (at: number) => lines[at]?.picture === true && !hasText(paragraphs[at] as WordParagraph)
  let isHabit = false
  const found = starts.map((start): ChapterStart => {
    let line = start.line
    for (let at = line; at > 0 && !lines[at]?.newPage && (isEmpty(lines[at - 1]) || hasOnlyPictures(at - 1)); at--)
      if (hasOnlyPictures(at - 1)) line = at - 1
    if (!start.title || line === start.line) return start
    isHabit ||= lines[line]?.newPage === true || lines.slice(0, line).every(isEmpty)
    return isHabit ? { ...start, line } : start
  })
  return found.filter(({ line }, at) => line < (found[at + 1]?.line ?? Infinity))
}

interface Piece {
  paragraphs: WordParagraph[]
  kind: ChapterStart['kind']
}

/** What Word writes before the titles that are a list. "A." and "B." number no chapter, so "C." is no Roman numeral. */
function listNumbersOf(titles: readonly (WordParagraph | undefined)[]): string[] {
  const numbers = titles.map((title) => undecorated((title?.list && title.number) || ''))
  return titles.length > 1 && numbers.every((number) => !number || headingForm(number)) ? numbers : []
}

/** The chapters, each with its whole heading as one paragraph. */
export function piecesOf(paragraphs: readonly WordParagraph[], isAlone: boolean): Piece[] {
  const lines = linesOf(paragraphs)
  const starts = withPicturesAbove(paragraphs, lines, pagesOf(paragraphs, lines, isAlone))
  const numbers = listNumbersOf(starts.map(({ line, body }) => paragraphs.slice(line, body).find(hasText)))
  const pieces = starts.map(({ line, body, title, kind }, at): Piece => {
    const heading = paragraphs.slice(line, body)
    const pictures = heading.flatMap((paragraph) => paragraph.pictures)
    const [first] = heading.filter(hasText)
    const number = numbers[at]
    const spans = [{ text: number ? numbered(number, title) + title : title, bold: false, italic: false }]
    const next = starts[at + 1]?.line
    const rule = ruleAbove(lines, next)
    const below = paragraphs.slice(body, next).filter((_, n) => body + n !== rule)
    return {
      paragraphs: first ? [{ ...first, heading: 1, spans, pictures }, ...below] : below,
      kind,
    }
  })
  const above = paragraphs.slice(0, starts[0]?.line)
  if (!pieces[0] || above.some(hasText)) return [{ paragraphs: above, kind: 'chapter' }, ...pieces]
  pieces[0].paragraphs.unshift(...above)
  return pieces
}
