// The bookstore's rules for the words by which a book is found.

import type { BookMeta } from './details'

/** The characters in one box, and how many boxes there are. */
export const KEYWORD_LIMITS = { keyword: 50, keywords: 7, categories: 3 } as const

const PROGRAMMES = /\b(kindle|amazon|kdp|audible)\b/i
/**
 * The word boundaries at both ends keep longer words out: “cheap” is caught but “cheaper” is not.
 * A space or hyphen inside a phrase is optional where the pattern says so, so “bestseller”, “best
 * seller” and “best-selling” all match.
 */
const CLAIMS =
  /\b(best[ -]?(sellers?|selling)|best (book|novel)s?|free (e?books?|download)|for free|cheap|on sale|new (release|book)s?|available now|award[ -]?winning)\b/i

/**
 * Splits on everything but letters, digits and the straight apostrophe, so a curly “Ann’s” becomes
 * “ann” and “s”. Text without any such sign gives an empty list.
 */
function words(text: string): string[] {
  return text.toLowerCase().match(/[\p{L}\p{N}']+/gu) ?? []
}

export function keywordProblem(
  typed: string,
  { title, subtitle, author }: Partial<Pick<BookMeta, 'title' | 'subtitle' | 'author'>>,
): string | undefined {
  const keyword = typed.trim()
  if (keyword.length > KEYWORD_LIMITS.keyword)
    return `Longer than ${KEYWORD_LIMITS.keyword} characters, which is all one box holds.`
  if (/["“”]/.test(keyword)) return 'Amazon asks for no quotation marks in keywords.'
  if (PROGRAMMES.test(keyword)) return 'Amazon does not allow its own names (Kindle, Amazon, Audible) as keywords.'
  if (CLAIMS.test(keyword))
    return 'Amazon does not allow claims or words that date (“bestselling”, “free book”, “new release”) as keywords.'
  // A missing field joins as an empty string, so it adds no words.
  const known = new Set(words([title, subtitle, author].join(' ')))
  const own = words(keyword)
  // The length check is needed because `every` is true for an empty list, which would report an
  // empty box. With the title “The Sea” by Ann Lee, “sea lee” is reported and “sea stories”
  // passes.
  if (own.length > 0 && own.every((word) => known.has(word)))
    return 'These words are already in the title or the author’s name, so they add nothing as a keyword.'
  return undefined
}
