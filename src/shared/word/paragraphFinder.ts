// Finds the book's paragraphs for those of a Word file, and tells which of its changes the book has already.

import { rebased } from '../reviews/merge/rebase'
import { COMMON_LENGTH } from '../reviews/text/locate'
import { keyOf, withoutMarker } from './asRead'
import type { BookPage, BookParagraph } from './bookParagraphs'
import { landmarksOf, mayBeBetween, pagesOf, paragraphsByWords } from './landmarks'
import type { TrackedParagraph } from './trackedChanges'

/** Its `at` is the index of a Word paragraph, by whose neighbours it tells like ones of the book apart. */
export class ParagraphFinder {
  /** For each Word paragraph, the page on which it stands, if that is plain. */
  readonly pagesOfWord: (BookPage | undefined)[]
  private readonly byWords
  private readonly landmarks

  constructor(
    private readonly paragraphs: readonly TrackedParagraph[],
    private readonly book: BookParagraph[],
    private readonly pages: BookPage[],
  ) {
    this.byWords = paragraphsByWords(paragraphs, book)
    this.landmarks = landmarksOf(paragraphs, this.byWords)
    this.pagesOfWord = pagesOf(paragraphs, book, this.landmarks)
  }

  /**
   * A paragraph that equals the words is preferred to one that contains them. `becomes` is the changed text: when a
   * likelier paragraph has it already, the change is made and nothing is found.
   */
  find(words: string, at: number, becomes = ''): BookParagraph | undefined {
    const { inBook, inWord, edited } = this.byWords
    const { above, below, distance } = this.landmarks
    const key = keyOf(words)
    if (key.length < 2) return undefined
    const [top, bottom] = [above[at]?.twin, below[at]?.twin]
    const [only, another] = inBook.get(key) ?? []
    const isOnlyOne = !another && inWord.get(key)?.length === 1
    // The author may have moved a landmark on its page.
    const isBetween = (one: BookParagraph) =>
      mayBeBetween(one, top, bottom) || (isOnlyOne && one === only && [top?.page, bottom?.page].includes(one.page))
    // Short words, and a line that several chapters have, are looked for only between their landmarks, and others first there.
    const isRepeated = key.length < COMMON_LENGTH || (inWord.get(key) ?? []).length > 1
    const isNear = isRepeated || inBook.get(key)?.some(isBetween)
    const isInside = (one: BookParagraph) => !isNear || isBetween(one)
    const nearest = (candidates: BookParagraph[]) => candidates.sort((a, b) => distance(at, a) - distance(at, b))[0]
    const equals = (inBook.get(key) ?? []).filter(isInside)
    // The book has fewer of these equal lines than the file, so this one's change may have been accepted already.
    const rivals = (inWord.get(key) ?? []).filter((other) => !isNear || above[other]?.twin === top).length
    if (equals.length > 0 && equals.length < rivals) return undefined
    // A paragraph that contains the words is no match when the Word file has it in its own right.
    const isAnother = (text: string) => inWord.has(text) || (edited.has(text) && text !== keyOf(becomes))
    const found =
      nearest(equals) ??
      nearest(this.book.filter((one) => one.read.includes(key) && isInside(one) && !isAnother(keyOf(one.read))))
    const made = nearest((inBook.get(keyOf(becomes)) ?? []).filter(isInside))
    return found && made && distance(at, made) < distance(at, found) ? undefined : found
  }

  /** The book's first paragraph with just these words. */
  equalTo(words: string): BookParagraph | undefined {
    return this.byWords.inBook.get(keyOf(words))?.[0]
  }

  /** Whether the Word file has such a paragraph after its changes. */
  isInEdited(words: string): boolean {
    return this.byWords.edited.has(keyOf(words))
  }

  /** Whether the author has made the change when the file was opened before. A short text may stand elsewhere by chance. */
  isMade(was: string, now: string, at: number): boolean {
    const { inBook, inWord, edited } = this.byWords
    if (!now) {
      const stands = this.book.some((one) => one.read.includes(keyOf(was)) && !this.isBrought(one, at))
      const isLeftOn = ({ blocks }: BookPage) => {
        const own = rebased(blocks, { find: withoutMarker(was), replace: now })
        return own === 'changed' || (own && !this.isInEdited(own.at.original))
      }
      return !stands && !this.pages.some(isLeftOn)
    }
    const key = keyOf(now)
    // What stood there before the changes is no sign of one.
    const isNew = (one: BookParagraph) => (inWord.get(key) ?? []).every((other) => this.isBrought(one, other))
    const [made, second] = (inBook.get(key) ?? []).filter(isNew)
    if (!made || second || edited.get(key)?.length !== 1) return false
    return key.length >= COMMON_LENGTH || this.landmarks.distance(at, made) === 0
  }

  /** Whether the book's paragraph has its words from another change than that of the Word paragraph `at`. */
  private isBrought(one: BookParagraph, at: number): boolean {
    const { inBook, inWord, edited } = this.byWords
    const { distance } = this.landmarks
    const key = keyOf(one.read)
    return (edited.get(key) ?? []).some((other) => {
      const was = keyOf(this.paragraphs[other]?.was ?? '')
      const isMade = other !== at && was && !inBook.has(was)
      return isMade && (!inWord.has(key) || distance(other, one) <= distance(at, one))
    })
  }
}
