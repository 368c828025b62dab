// The chapters' titles that nothing sets apart, as far as they look like some.

import { endsSentence } from './lines'
import {
  charsBetween,
  divide,
  isHeading,
  isPart,
  isRepeated,
  isSigned,
  isTitle,
  LEAST_BY_LOOK,
  LOWEST_HEADING,
  MAX_EPIGRAPH_CHARS,
  type Manuscript,
  type Paragraph,
} from './manuscript'
import { isOnceWord, kindOfWord } from './titles'

/** Of so many lines without a stop, one is seldom no title. */
const FEW_MORE = 6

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
    // The first may stand below the title page, and another below the label of its part.
    const isBelowTitle = (charsAbove[head.line] ?? 0) <= MAX_EPIGRAPH_CHARS || (above !== undefined && isPart(above))
    return isLike && isOneLine(head) && (isBelowTitle || isProse(above)) && isProse(below)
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
  return places.flatMap((at) => paragraphs[at] ?? [])
}

/** Those that begin the text below its title page, as no signs in a story do. */
function fromTheTop(manuscript: Manuscript, titles: readonly Paragraph[]): Paragraph[] {
  const found = titles.slice(titles.findIndex(({ line }) => !isSigned(manuscript, line)))
  const opensText = charsBetween(manuscript, 0, found[0]?.line) <= MAX_EPIGRAPH_CHARS
  return found.length >= LEAST_BY_LOOK && opensText && divide(manuscript, found) ? found : []
}

/** Where nothing sets titles apart, the lines that look like some: all in capitals, or none. */
export function byLook(manuscript: Manuscript): Paragraph[] {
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
  const isAmong = new Set(alone)
  // A few more are signs and the like.
  const hasMany = FEW_MORE * (alone.length - surest.length) >= alone.length
  const among = surest.filter((head) => isAmong.has(head) || isPart(head))
  return hasMany && 2 * among.length >= surest.length && !alone.some(isHeaded) ? alone : surest
}
