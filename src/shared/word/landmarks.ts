// Tells where in the book the paragraphs of a Word file should be, by their neighbours that stand in both.

import { isNumberOnlyName } from '../book/numbering/typedNumbers'
import { groupBy } from '../values'
import { keyOf } from './asRead'
import type { BookPage, BookParagraph } from './bookParagraphs'
import { piecesOf, type TrackedParagraph, wholeOf } from './trackedChanges'

/** The book's paragraphs by their words, and the indexes of the Word file's by those before and after the changes. */
export function paragraphsByWords(paragraphs: readonly TrackedParagraph[], book: BookParagraph[]) {
  const indexesBy = (textOf: (at: number) => string | undefined) =>
    groupBy([...paragraphs.keys()], (at) => keyOf(textOf(at) ?? ''))
  // A page has the pieces of a split paragraph as one, until the author splits it too.
  const unsplit = indexesBy((at) => wholeOf(piecesOf(paragraphs, at), 'now'))
  return {
    inBook: groupBy(book, ({ read }) => keyOf(read)),
    inWord: indexesBy((at) => paragraphs[at]?.was),
    edited: new Map([...unsplit, ...indexesBy((at) => paragraphs[at]?.now)]),
  }
}

type ParagraphsByWords = ReturnType<typeof paragraphsByWords>

/** In how many paragraphs the page must go on behind those that the author has moved away from there. */
const LONGEST_MOVED = 8

/** For each Word paragraph, the book's, if each is the only one with its words. */
function twinsOf(paragraphs: readonly TrackedParagraph[], { inBook, inWord }: ParagraphsByWords) {
  const twins = paragraphs.map(({ was, now }) => {
    // A change that was accepted when the file was opened before.
    const isMade = was && !inWord.has(keyOf(now)) && inBook.has(keyOf(now))
    const key = keyOf(isMade ? now : was)
    const [twin, second] = inBook.get(key) ?? []
    const isUnique = twin && !second && (isMade || inWord.get(key)?.length === 1)
    // “Chapter 3” may head another chapter by now.
    return isUnique && !isNumberOnlyName(key) ? twin : undefined
  })
  // One that the author has moved tells nothing of its old neighbours.
  let last: BookParagraph | undefined
  const isNext = (one?: BookParagraph) => !!one && one.page === last?.page && one.index > last.index
  return twins.map((twin, at) => {
    if (twin && !isNext(twin) && twins.slice(at + 1, at + 1 + LONGEST_MOVED).some(isNext)) return undefined
    last = twin ?? last
    return twin
  })
}

/** For each Word paragraph, the `twin` of the landmark before it in `list`, and its own `expected` index. */
function landmarksBefore(
  list: readonly { was: string; twin?: BookParagraph }[],
  step: number,
): ({ twin: BookParagraph; expected: number } | undefined)[] {
  let last: { twin: BookParagraph; expected: number } | undefined
  return list.map(({ was, twin }) => {
    if (last && was) last = { ...last, expected: last.expected + step }
    const nearest = last
    if (twin) last = { twin, expected: twin.index }
    return nearest
  })
}

/** For each Word paragraph, the nearest ones above and below that occur exactly once in both the book and the file. */
export function landmarksOf(paragraphs: readonly TrackedParagraph[], byWords: ParagraphsByWords) {
  const twins = twinsOf(paragraphs, byWords)
  const list = paragraphs.map(({ was }, at) => ({ was, twin: twins[at] }))
  const above = landmarksBefore(list, 1)
  const below = landmarksBefore(list.toReversed(), -1).reverse()
  /** From where they expect the Word paragraph `at`. */
  const distance = (at: number, { index }: BookParagraph) =>
    Math.min(...[above[at], below[at]].map((one) => (one ? Math.abs(index - one.expected) : Number.MAX_SAFE_INTEGER)))
  return { above, below, distance }
}

type Landmarks = ReturnType<typeof landmarksOf>

/** Whether it may stand between two landmarks, although the author may have moved their chapters since. */
export function mayBeBetween({ page, index }: BookParagraph, top?: BookParagraph, bottom?: BookParagraph): boolean {
  const [start, end] = [top?.index ?? -1, bottom?.index ?? Number.POSITIVE_INFINITY]
  if (page === top?.page && page === bottom?.page) return start > end || (start < index && index < end)
  if (page === top?.page) return start < index
  if (page === bottom?.page) return index < end
  return start < index && index < end
}

/** For each Word paragraph, the page on which it stands. One that is not where the landmarks expect it has none. */
export function pagesOf(
  paragraphs: readonly TrackedParagraph[],
  book: BookParagraph[],
  { above, below }: Landmarks,
): (BookPage | undefined)[] {
  return paragraphs.map(({ was }, at) => {
    const places = [above[at], below[at]].flatMap((landmark) => book[landmark?.expected ?? -1] ?? [])
    return places.find(({ read }) => !was || keyOf(read) === keyOf(was))?.page
  })
}
