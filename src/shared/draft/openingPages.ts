// What stands above a manuscript's first chapter.

import { loose } from '../book/text/renamedHeading'
import { sum } from '../values'
import type { Contents } from './knownHeadings'
import {
  type ChapterStart,
  charsBetween,
  isHeading,
  isPart,
  isSigned,
  type Manuscript,
  type Paragraph,
} from './manuscript'
import { DEDICATION, isOnceWord, joinedTitle, labelOf } from './titles'

/** Longer than this, the text above the first chapter is more than a title page. */
const MAX_FRONT_CHARS = 400
export const FRONT_MATTER = /^(©|(title page|copyright|dedication|epigraph|(table of )?contents|isbn)\b)/i
/** On a copyright page, the publisher's name may come first. */
const LEGAL = /^(©|(copyright|isbn)\b)/i
const MAX_LEGAL_CHARS = 3000
/** Above the name. */
const TO_WHOM = /^(to|for)$/i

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
  const above = manuscript.paragraphs.filter(({ line }) => line < first)
  const headed = new Map(starts.map((head) => [head.line, head]))
  // Once there is a prologue, say, what is set apart belongs to it.
  const begun = starts.find(({ label, form }) => isOnceWord(label) || form)?.line ?? first
  // A title page is short, and two long pages may both belong to a preface.
  const tops = above.flatMap(({ line }, at) => (at === 0 || manuscript.lines[line]?.newPage ? line : []))
  const areShort = tops.map((top, at) => charsBetween(manuscript, top, tops[at + 1] ?? first) <= MAX_FRONT_CHARS)
  const ownPages = new Set(tops.filter((_, at) => areShort[at] || areShort[at - 1]))
  const isCut = ({ line, apart }: Paragraph, at: number) =>
    at === 0 ||
    ((apart >= setting || ownPages.has(line)) && line < begun) ||
    headed.has(line) ||
    line === list.from ||
    (line >= list.to && (above[at - 1]?.line ?? 0) < list.to)
  // "Pier Nine" may be the book's title. "Letter One" is none where a second letter follows.
  const isLabelled = ({ line, label, form }: Paragraph) =>
    labelOf(label) !== undefined ||
    starts.some((other) => form && other.line !== line && other.form?.word === form.word)
  const cuts = above.filter(isCut)
  const [top] = cuts
  return cuts.map((cut, at): ChapterStart => {
    const { line } = cut
    const end = cuts[at + 1]?.line ?? first
    const signed = isSigned(manuscript, line)
    const inside = above.filter((paragraph) => paragraph.line > line && paragraph.line < end)
    const below = inside.filter((paragraph) => !DEDICATION.test(manuscript.lines[paragraph.line]?.plain ?? ''))
    const linesBelow = sum(below.map((paragraph) => paragraph.body - paragraph.line))
    const head = headed.get(line) ?? (at === 0 && cut.canHead && isHeading(cut) ? cut : undefined)
    const isHeaded = head && !signed && !TO_WHOM.test(head.label)
    const chars = charsBetween(manuscript, line, end)
    const lines = manuscript.lines.slice(line, end)
    // The book makes no page for a map. The title may stand on two pages, with the publisher's sign on the second.
    const isMap =
      at > 0 && !signed && lines.some(({ picture }) => picture) && loose(cut.label) !== loose(top?.label ?? '')
    // A note to the reader may be short.
    const hasProse = at > 0 && !DEDICATION.test(cut.label) && inside.some(({ canHead }) => !canHead)
    const isPage =
      chars > MAX_FRONT_CHARS || isMap || (isHeaded && (linesBelow > (isLabelled(head) ? 0 : 2) || hasProse))
    const isLegal = chars <= MAX_LEGAL_CHARS && lines.some(({ plain }) => LEGAL.test(plain))
    if (head && isPart(head)) return { line, body: head.body, title: joinedTitle(head.label, head.name), kind: 'part' }
    if (!isPage || isLegal || FRONT_MATTER.test(cut.label) || (line >= list.from && line < list.to))
      return { line, body: line, title: '', kind: 'front' }
    if (isHeaded) return { line, body: head.body, title: joinedTitle(head.label, head.name), kind: 'chapter' }
    const story = (at === 0 && [cut, ...inside].find(({ canHead }) => !canHead)?.line) || line
    return { line: story, body: story, title: '', kind: 'chapter' }
  })
}
