// Pages that a book lacks, or has without its author's knowing, as sentences for the proofs and for Publish.

import { listText } from '../values'

const quoted = (names: readonly string[]) => listText(names.map((name) => `“${name}”`))

export function missingPagesMessage(names: readonly string[]): string | undefined {
  if (names.length === 0) return undefined
  const [is, its, file, it] = names.length > 1 ? ['are', 'their', 'files', 'them'] : ['is', 'its', 'file', 'it']
  return `PAGES MISSING: ${quoted(names)} ${is} in the list of pages, but ${its} ${file} could not be read. Look for ${it} in the book’s folder: a file that is there may need a plainer name. A page that is not needed can be left out of the book.`
}

export function unplacedPagesMessage(names: readonly string[]): string | undefined {
  if (names.length === 0) return undefined
  const [it, itIs, place, copy] =
    names.length > 1
      ? ['them', 'they are', 'their places', 'second copies of pages']
      : ['it', 'it is', 'its place', 'a second copy of a page']
  return `NEW FROM OUTSIDE: another program put ${quoted(names)} into the book’s folder, and the book has ${it} after its other pages. Drag ${it} to ${place} in the list of pages. If ${itIs} ${copy}, take over the words that you need, and move ${it} to the Trash.`
}
