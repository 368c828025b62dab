// Pages that a book lacks, or has without its author's knowing, as sentences for the proofs and for Publish.

import { numberFromOrdinal, numberFromWords, SPELLED_ORDINAL } from '../book/numbering/numerals'
import { listText } from '../values'

const quoted = (names: readonly string[]) => listText(names.map((name) => `“${name}”`))

/**
 * An empty list gives undefined, not an empty sentence, so a caller can tell that there is nothing
 * to report.
 */
export function missingPagesMessage(names: readonly string[]): string | undefined {
  if (names.length === 0) return undefined
  const [is, its, file, it] = names.length > 1 ? ['are', 'their', 'files', 'them'] : ['is', 'its', 'file', 'it']
  return `PAGES MISSING: ${quoted(names)} ${is} in the list of pages, but ${its} ${file} could not be read. Look for ${it} in the book’s folder: a file that is there may need a plainer name. A page that is not needed can be left out of the book.`
}

export function unplacedPagesMessage(names: readonly string[]): string | undefined {
  if (names.length === 0) return undefined
  // These words fit the sentence below by position, so both lists must keep the same order.
  const [it, itIs, place, copy] =
    names.length > 1
      ? ['them', 'they are', 'their places', 'second copies of pages']
      : ['it', 'it is', 'its place', 'a second copy of a page']
  return `NEW FROM OUTSIDE: another program put ${quoted(names)} into the book’s folder, and the book has ${it} after its other pages. Drag ${it} to ${place} in the list of pages. If ${itIs} ${copy}, take over the words that you need, and move ${it} to the Trash.`
}

/**
 * `matchAll` throws on a pattern without the g flag. The outer group captures the ordinal alone,
 * without the word "edition".
 */
const NAMED_EDITION = new RegExp(String.raw`\b(${SPELLED_ORDINAL}|\d+(?:st|nd|rd|th)) edition\b`, 'gi')

/**
 * Digits win over words: "2nd" gives 2. Without digits `Number` gives NaN, which is falsy, as 0
 * is, so the spelled forms are tried next.
 */
function editionNumber(text: string): number | undefined {
  return Number(/\d+/.exec(text)?.[0]) || numberFromOrdinal(text) || numberFromWords(text)
}

/** `edition` is that of Book Details. The page may name earlier ones besides. */
export function otherEditionMessage(copyrightPage: string, edition: string): string | undefined {
  const number = editionNumber(edition.trim())
  const named = [...copyrightPage.matchAll(NAMED_EDITION)]
  // One matching edition is enough for silence. With 3 in Book Details, a page naming the 1st and
  // 2nd editions is reported, quoting "1st edition"; if it names the 3rd as well, it is not.
  if (!number || !named[0] || named.some(([, ordinal = '']) => editionNumber(ordinal) === number)) return undefined
  return `ANOTHER EDITION: the copyright page says “${named[0][0]}”, but the edition number in Book Details is ${number}. Change whichever is wrong.`
}
