// The people whom only the author's private pages name, as far as capitals tell.

import { isNumberWord } from '../../shared/book/numbering/numerals'
import { kindOfWord } from '../../shared/draft/titles'
import { isTelling } from '../../shared/reviews/text/phrases'
import { groupBy } from '../../shared/values'

const CAPITALIZED = /\p{Lu}[\p{L}\p{M}]+/gu
const WITHIN_SENTENCE = /(?<=[\p{L}\p{M},;] [(*_]*)\p{Lu}[\p{L}\p{M}]+/gu
const SMALL = /(?<![\p{L}\p{M}])\p{Ll}[\p{L}\p{M}]+/gu
/** In so many characters, a word that begins many sentences is small somewhere, unless it is a name. */
const LONG = 4000
/** All their words may have a capital. */
const HEADINGS = /^#.*/gm

/** How often a text has each word, by how it is written. */
function spellings(text: string) {
  function counter(pattern: RegExp, among: string): (word: string) => number {
    const found = groupBy(among.match(pattern) ?? [], (word) => word.toLowerCase())
    return (word) => found.get(word)?.length ?? 0
  }
  return {
    small: counter(SMALL, text),
    capitalized: counter(CAPITALIZED, text),
    within: counter(WITHIN_SENTENCE, text.replace(HEADINGS, '')),
    inHeadings: counter(CAPITALIZED, text.match(HEADINGS)?.join('\n') ?? ''),
  }
}

/** The names that the private pages and the review have, and the pages that are sent have not. "Rose" is not "rose". */
export function privateNames(ownText: string, saidText: string, sentText: string): string[] {
  const [own, said, sent] = [spellings(ownText), spellings(saidText), spellings(sentText)]
  const leastStarts = sentText.length > LONG ? 1 : 2
  const isNeverSmall = (word: string) => [own, said, sent].every(({ small }) => small(word) === 0)
  const isWithin = (word: string) => own.within(word) + said.within(word) > 0
  // Any word has a capital at the start of a sentence, and some have one in a title.
  const isName = (word: string) =>
    isNeverSmall(word)
      ? isWithin(word) || (isTelling(word) && own.capitalized(word) >= leastStarts)
      : isWithin(word) && isTelling(word) && own.within(word) >= own.small(word)
  const isSent = (word: string) =>
    sent.within(word) + sent.inHeadings(word) > 0 || (sent.capitalized(word) > 1 && isNeverSmall(word))
  const isNumbering = (word: string) => kindOfWord(word) !== undefined || isNumberWord(word)
  const words = new Set(saidText.match(CAPITALIZED)?.map((word) => word.toLowerCase()))
  return [...words].filter((word) => own.capitalized(word) > 0 && isName(word) && !isSent(word) && !isNumbering(word))
}
