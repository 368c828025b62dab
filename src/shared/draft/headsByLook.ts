// The chapters' titles that nothing sets apart, as far as they look like some.

import {
  charsBetween,
  divide,
  isHeading,
  isNumber,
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

/** Unlike any line of the story: a short one in capitals, or such as "The Long Way Back". A number heads a section. */
function isLikeTitle(head: Paragraph): boolean {
  const hasNoSmallLetters = /^\P{L}*(\d{2}|\p{Lu}{2})/u.test(head.label) && !/[\p{Ll}\p{Lo}]/u.test(head.label)
  return isHeading(head) && !isNumber(head) && (hasNoSmallLetters || (head.body === head.line + 1 && isTitle(head)))
}

/** Those that begin the text below its title page, as no signs in a story do. */
function fromTheTop(manuscript: Manuscript, titles: readonly Paragraph[]): Paragraph[] {
  const found = titles.slice(titles.findIndex(({ line }) => !isSigned(manuscript, line)))
  const opensText = charsBetween(manuscript, 0, found[0]?.line) <= MAX_EPIGRAPH_CHARS
  return found.length >= LEAST_BY_LOOK && opensText && divide(manuscript, found) ? found : []
}

/** Where nothing sets titles apart, as with many poems, the lines that look like some: all in capitals, or none. */
export function byLook(manuscript: Manuscript): Paragraph[] {
  const { heads } = manuscript
  const titles = heads.filter((head) => isLikeTitle(head) && !isRepeated(heads, head))
  // Below a marked heading or "Chapter One", they belong to its text.
  if (titles.some(({ apart, form }) => apart >= LOWEST_HEADING || kindOfWord(form?.word) === 'chapter')) return []
  const inCapitals = titles.filter(({ label }) => isOnceWord(label) || !/\p{Ll}/u.test(label))
  const others = titles.filter(({ label }) => /\p{Ll}/u.test(label) || !/\p{Lu}{2}/u.test(label))
  const found = [inCapitals, others].map((alike) => fromTheTop(manuscript, alike))
  const first = ([head]: Paragraph[]) => head?.line ?? Infinity
  return found.reduce((best, alike) => (first(alike) < first(best) ? alike : best))
}
