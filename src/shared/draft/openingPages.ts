// What stands above a manuscript's first chapter.

import { sum } from '../values'
import { authorOn, frontInfo, isContact, isFullName } from './details'
import type { Contents } from './knownHeadings'
import { type ChapterStart, charsBetween, isPart, isSigned, type Manuscript, type Paragraph } from './manuscript'
import { beginsInSpeech, DEDICATION, HEAD_OF_NOTE, isOnceWord, joinedTitle, labelOf, signedBy } from './titles'

/** Longer than this, the text above the first chapter is more than a title page. */
const MAX_FRONT_CHARS = 400
export const FRONT_MATTER = /^(©|(title page|copyright|dedication|epigraph|(table of )?contents|isbn)\b)/i
/** On a copyright page, the publisher's name may come first. */
const LEGAL = /^(©|(copyright|isbn)\b)/i
const MAX_LEGAL_CHARS = 3000
/** Above the name. */
const TO_WHOM = /^(to|for)$/i

function isLegal({ lines }: Manuscript, from: number, to?: number): boolean {
  return lines.slice(from, to).some(({ plain }) => LEGAL.test(plain))
}

export function isCopyrightPage(manuscript: Manuscript, from: number, to?: number): boolean {
  return charsBetween(manuscript, from, to) <= MAX_LEGAL_CHARS && isLegal(manuscript, from, to)
}

function plainIn({ lines }: Manuscript, from: number, to?: number): string[] {
  return lines.slice(from, to).flatMap(({ plain }) => plain.split('\n').filter(Boolean))
}

/** The author whom a title page names there. */
function authorIn(manuscript: Manuscript, from: number, to: number): string | undefined {
  return charsBetween(manuscript, from, to) <= MAX_FRONT_CHARS ? authorOn(plainIn(manuscript, from, to)) : undefined
}

/** Whether no text stands there but what may follow a book's title: a dedication, a quotation or the copyright page. */
export function isFrontMatter(manuscript: Manuscript, title: number, end: number): boolean {
  const isSigned = plainIn(manuscript, title + 1, end).some((line) => isFullName(signedBy(line) ?? line))
  const isOfPage = (plain = '') => {
    const { dedication, epigraph } = frontInfo(plain)
    return isSigned && (dedication ?? epigraph) !== undefined
  }
  const text = manuscript.paragraphs.filter(({ line, canHead }) => !canHead && line > title && line < end)
  return isCopyrightPage(manuscript, title, end) || text.every(({ line }) => isOfPage(manuscript.lines[line]?.plain))
}

/** Whether the page there names the author, as a title page does. At the top, nothing need say "by". */
export function isSignedPage(manuscript: Manuscript, from: number, to = 0): boolean {
  const isTop = manuscript.paragraphs[0]?.line === from
  return isSigned(manuscript, from) || (isTop && authorIn(manuscript, from, to) !== undefined)
}

/** Whether an address or the book's length stands there, and hardly more. A chapter may begin with as much. */
export function isContactPage(manuscript: Manuscript, from: number, to?: number): boolean {
  const plain = plainIn(manuscript, from, to)
  const isShort = charsBetween(manuscript, from, to) <= MAX_FRONT_CHARS
  return isShort && labelOf(plain[0] ?? '') === undefined && plain.some(isContact)
}

/** Whether a title belongs to the author's address above it. */
function isTitlePage(manuscript: Manuscript, address: Paragraph, title: Paragraph, end: number): boolean {
  const sender = authorIn(manuscript, address.line, title.line)
  const isAbove = sender !== undefined && manuscript.lines[address.line]?.plain.startsWith(sender) === true
  return isAbove && labelOf(title.label) === undefined && authorIn(manuscript, address.line, end) !== undefined
}

/** Where the pages above the first chapter begin. */
function topsAbove(
  manuscript: Manuscript,
  starts: readonly Paragraph[],
  first: number,
  setting: number,
  list: Contents,
): Paragraph[] {
  const above = manuscript.paragraphs.filter(({ line }) => line < first)
  const belowList = above.find(({ line }) => line >= list.to)
  const headed = new Set(starts.map(({ line }) => line))
  // Once there is a prologue, say, what is set apart belongs to it.
  const begun = starts.find(({ label, form }) => isOnceWord(label) || form)?.line ?? first
  // A title page, a copyright page and an epigraph stand alone, but two long pages may both belong to a preface.
  const pages = above.filter(({ line }, at) => at === 0 || manuscript.lines[line]?.newPage)
  const standAlone = pages.map(({ line }, at) => {
    const end = pages[at + 1]?.line ?? first
    return charsBetween(manuscript, line, end) <= MAX_FRONT_CHARS || isLegal(manuscript, line, end)
  })
  const ownPages = new Set(pages.filter((_, at) => standAlone[at] || standAlone[at - 1]))
  return above.filter(
    (top, at) =>
      at === 0 ||
      ((top.apart >= setting || ownPages.has(top)) && top.line < begun) ||
      headed.has(top.line) ||
      top.line === list.from ||
      top === belowList,
  )
}

/**
 * The pieces above the first chapter. A title page and the like are no pages of the book, since it has its own. What is
 * longer is one, and may have no heading.
 */
export function openingPages(
  manuscript: Manuscript,
  starts: readonly Paragraph[],
  first: number,
  setting: number,
  list: Contents,
): ChapterStart[] {
  const pieces = topsAbove(manuscript, starts, first, setting, list)
  const [address, title, third] = pieces
  const areOne = address && title && isTitlePage(manuscript, address, title, third?.line ?? first)
  const tops = areOne ? pieces.toSpliced(1, 1) : pieces
  const headed = new Map(starts.map((head) => [head.line, head]))
  return tops.map((top, at): ChapterStart => {
    const { line } = top
    const end = tops[at + 1]?.line ?? first
    const isTitle = at === 0 && top.canHead && !beginsInSpeech(top.label)
    const head = headed.get(line) ?? (isTitle ? top : undefined)
    const headedPage = (kind: 'chapter' | 'part', { body, label, name }: Paragraph): ChapterStart => ({
      line,
      body,
      title: joinedTitle(label, name),
      kind,
    })
    const lines = manuscript.lines.slice(line, end)
    const chars = charsBetween(manuscript, line, end)
    const signed = isSignedPage(manuscript, line, end)
    // "Book Two" above the author's name is this book's place in a series.
    if (head && isPart(head) && !signed) return headedPage('part', head)
    const isHeaded = head && !signed && !TO_WHOM.test(head.label) && !isContactPage(manuscript, line, end)
    const inside = manuscript.paragraphs.filter((paragraph) => paragraph.line > line && paragraph.line < end)
    const plainOf = (paragraph: Paragraph) => manuscript.lines[paragraph.line]?.plain ?? ''
    const isNamed = (paragraph: Paragraph) => plainOf(paragraph).split('\n').some(isFullName)
    // Further down, a quotation may be all that a prologue has.
    const { epigraph = '' } = at === 0 ? frontInfo(plainIn(manuscript, line, end).join('\n')) : {}
    const mayDedicate = !HEAD_OF_NOTE.test(top.label)
    const isOfBookItself = (plain: string) =>
      (mayDedicate && DEDICATION.test(plain)) || (plain !== '' && epigraph.includes(plain))
    const credits = inside.filter((paragraph) => !isOfBookItself(plainOf(paragraph)))
    // In Word, the first poem may be one paragraph, and so may an author's address.
    const mayBePoem = at === 0 && !credits.some(isNamed)
    const linesIn = (paragraph: Paragraph) =>
      Math.max(paragraph.body - paragraph.line, mayBePoem ? plainOf(paragraph).split('\n').length : 1)
    const linesBelow = sum(credits.map(linesIn))
    // The book makes no page for a map, and a note to the reader may be short.
    const isMap = at > 0 && !signed && lines.some(({ picture }) => picture)
    const isProse = (paragraph: Paragraph) => !paragraph.canHead && !beginsInSpeech(plainOf(paragraph))
    const hasProse = at > 0 && !DEDICATION.test(top.label) && credits.some(isProse)
    const isPage =
      chars > MAX_FRONT_CHARS || isMap || (isHeaded && (linesBelow > (labelOf(head.label) ? 0 : 2) || hasProse))
    const isOfBook =
      isCopyrightPage(manuscript, line, end) || FRONT_MATTER.test(top.label) || (line >= list.from && line < list.to)
    if (!isPage || isOfBook) return { line, body: line, title: '', kind: 'front' }
    if (isHeaded) return headedPage('chapter', head)
    const story = (at === 0 && [top, ...inside].find(({ canHead }) => !canHead)?.line) || line
    return { line: story, body: story, title: '', kind: 'chapter' }
  })
}
