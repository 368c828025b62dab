// Turns the tracked changes and comments of a Word file into a review. What no page can show becomes a sentence.

import { isNumberOnlyName } from '../book/numbering/typedNumbers'
import { halfMoves, tiedTo } from '../reviews/bookMoves'
import {
  LONGEST_QUOTE,
  newObjectSentence,
  objectSaid,
  placeAfter,
  placeWithin,
  plainLine,
  saidWhole,
  saidWithin,
  withinLimit,
} from '../reviews/byHand'
import { COMMON_LENGTH, findPlaces, type TextBlock } from '../reviews/locate'
import { merged } from '../reviews/merge'
import { isTelling, wordsIn } from '../reviews/moves'
import { blocksOf, editsOfParagraphs, isWordless } from '../reviews/pageEdits'
import { changesNothing, rebased } from '../reviews/rebase'
import { reasonsOf, remarkFind } from '../reviews/remarks'
import { type DraftEdit, REVIEW_FORMAT, type Review } from '../reviews/review'
import type { Change } from '../reviews/suggestionEdits'
import { clipText, countText, groupBy, uniqueBy } from '../values'
import { asRead, changeOnPage, type ExportedPage, oneLine, type Piece, pageTexts, pageWords } from './asRead'

export interface TrackedParagraph {
  /** Before the changes, trimmed. A run of white space is "\n" with a line break, "\t" between cells, else a space. */
  was: string
  /** After them, likewise. */
  now: string
  /** Its end mark was inserted: before, it ran on into the next paragraph. */
  added: boolean
  /** Its end mark was deleted: now it runs on into the next paragraph. */
  joined: boolean
}

export interface WordComment {
  author: string
  text: string
  /** The words that it covers, before the changes. */
  anchor: string
  /** The index of the paragraph in which it starts, or -1. */
  paragraph: number
}

/** One that the editor inserted. */
export interface NewPicture {
  /** Often that of its file. Empty, like the description, where the Word file has none. */
  name: string
  description: string
  /** The words before it in its paragraph, after the changes. */
  before: string
  /** That paragraph's index, or -1. */
  paragraph: number
}

export interface WordReview {
  paragraphs: TrackedParagraph[]
  comments: WordComment[]
  pictures: NewPicture[]
  /** The most active first. */
  authors: string[]
  /** How many tracked changes are of formatting. */
  formatting: number
  /** The changed paragraphs of headers and footers, which are on no page. */
  margins: TrackedParagraph[]
  /** How many of these the editor deleted or inserted. */
  objects: { picturesDeleted: number; pageBreaksInserted: number; pageBreaksDeleted: number }
}

export interface WordReviewMeta {
  title: string
  fileName: string
  version: number
  now?: number
}

interface BookPage {
  name: string
  /** Its text blocks that have words. */
  blocks: TextBlock[]
  /** By a block's index, the words that the editor left of it. */
  wanted: Map<number, string>
  /** Changes of a part of a block, which the author has added to since. */
  partEdits: DraftEdit[]
}

interface BookParagraph {
  page: BookPage
  /** For each of its `pageTexts`, the index of the page's block, if it has words. */
  blocks: (number | undefined)[]
  pieces: Piece[]
  read: string
  /** Its place among the book's paragraphs that show any words. */
  index: number
}

const QUOTE_LENGTH = 70

export function hasChanges({ paragraphs, comments, pictures, margins, objects }: WordReview): boolean {
  if (comments.length + pictures.length + margins.length > 0 || Object.values(objects).some(Boolean)) return true
  return paragraphs.some(({ was, now, added, joined }) => was !== now || added !== joined)
}

function bookParagraphs(pages: readonly ExportedPage[]): BookParagraph[] {
  return pages
    .flatMap(({ name, paragraphs }) => {
      const texts: string[] = []
      const indexes = paragraphs.map((pieces) =>
        pageTexts(pieces).map((text) => (text ? texts.push(text) - 1 : undefined)),
      )
      const page: BookPage = { name, blocks: blocksOf(texts), wanted: new Map(), partEdits: [] }
      return paragraphs.map((pieces, at) => ({ page, blocks: indexes[at] ?? [], pieces, read: asRead(pieces) }))
    })
    .filter(({ read }) => read)
    .map((paragraph, index) => ({ ...paragraph, index }))
}

/** The export types a list's markers, and the page has none. */
function withoutMarker(text: string): string {
  return text.replace(/^(?:•|\d+[.)])\s/, '')
}

/** The words by which a paragraph is known. */
const keyOf = (text: string) => withoutMarker(oneLine(text))

/** Without it, where it is the same in both. A cut has it on one side only. */
function withoutSameMarker(was: string, now: string): [string, string] {
  const bare = [withoutMarker(was), withoutMarker(now)] as [string, string]
  const isSame = was.slice(0, -bare[0].length) === now.slice(0, -bare[1].length)
  return isSame || !now ? bare : [was, now]
}

function quote(text: string, most = QUOTE_LENGTH): string {
  return `“${clipText(oneLine(text), most)}”`
}

function ending(text: string): string {
  return `“…${oneLine(text).slice(-60)}”`
}

/**
 * Starts near the first difference, or the clipped quotes of a long paragraph would read alike. The new words may be
 * nowhere else, so they are not clipped, and the old ones get the room that is left: what goes may be far into them.
 */
function changeSaid(did: string, was: string, now: string, end: string): string[] {
  let same = 0
  while (same < was.length && was[same] === now[same]) same++
  const start = same < QUOTE_LENGTH - 20 ? 0 : was.lastIndexOf(' ', same - 20) + 1
  const [before, after] = [was, now].map((text) => (start ? `…${text.slice(start)}` : text)) as [string, string]
  const old = quote(before, Math.max(QUOTE_LENGTH, LONGEST_QUOTE - after.length))
  return saidWithin(`${did} ${old} to `, oneLine(after), end)
}

/** The book's paragraphs by their words, and the indexes of the Word file's by those before and after the changes. */
function paragraphsByWords(paragraphs: readonly TrackedParagraph[], book: BookParagraph[]) {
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

/** For each Word paragraph, the book's `twin` of the landmark before it in `list`, and its own `expected` index. */
function landmarksBefore(
  list: readonly TrackedParagraph[],
  step: number,
  { inBook, inWord }: ReturnType<typeof paragraphsByWords>,
) {
  let last: { twin: BookParagraph; expected: number } | undefined
  return list.map(({ was, now }) => {
    if (last && was) last = { ...last, expected: last.expected + step }
    const nearest = last
    // A change that was accepted when the file was opened before.
    const isMade = was && !inWord.has(keyOf(now)) && inBook.has(keyOf(now))
    const key = keyOf(isMade ? now : was)
    const [twin, second] = inBook.get(key) ?? []
    const isUnique = twin && !second && (isMade || inWord.get(key)?.length === 1)
    // “Chapter 3” may head another chapter by now.
    if (isUnique && !isNumberOnlyName(key)) last = { twin, expected: twin.index }
    return nearest
  })
}

/** For each Word paragraph, the nearest ones above and below that occur exactly once in both the book and the file. */
function landmarksOf(paragraphs: readonly TrackedParagraph[], byWords: ReturnType<typeof paragraphsByWords>) {
  const above = landmarksBefore(paragraphs, 1, byWords)
  const below = landmarksBefore(paragraphs.toReversed(), -1, byWords).reverse()
  /** From where they expect the Word paragraph `at`. */
  const distance = (at: number, { index }: BookParagraph) =>
    Math.min(...[above[at], below[at]].map((one) => (one ? Math.abs(index - one.expected) : Number.MAX_SAFE_INTEGER)))
  return { above, below, distance }
}

/**
 * Returns a function that finds the book's paragraph for some words of the Word paragraph `at`. A paragraph that equals
 * the words is preferred to one that contains them. Ties are broken by the landmarks.
 */
function paragraphFinder(
  book: BookParagraph[],
  { inBook, inWord, edited }: ReturnType<typeof paragraphsByWords>,
  { above, below, distance }: ReturnType<typeof landmarksOf>,
) {
  /** `becomes` is the changed text. When a likelier paragraph has it already, the change is made and nothing is found. */
  return (words: string, at: number, becomes = ''): BookParagraph | undefined => {
    const key = keyOf(words)
    if (key.length < 2) return undefined
    const [top, bottom] = [above[at]?.twin, below[at]?.twin]
    const isBetween = (one: BookParagraph) => mayBeBetween(one, top, bottom)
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
      nearest(book.filter((one) => one.read.includes(key) && isInside(one) && !isAnother(keyOf(one.read))))
    const made = nearest((inBook.get(keyOf(becomes)) ?? []).filter(isInside))
    return found && made && distance(at, made) < distance(at, found) ? undefined : found
  }
}

/** Whether it may stand between two landmarks, although the author may have moved their chapters since. */
function mayBeBetween({ page, index }: BookParagraph, top?: BookParagraph, bottom?: BookParagraph): boolean {
  const [start, end] = [top?.index ?? -1, bottom?.index ?? Number.POSITIVE_INFINITY]
  if (page === top?.page && page === bottom?.page) return start > end || (start < index && index < end)
  if (page === top?.page) return start < index
  if (page === bottom?.page) return index < end
  return start < index && index < end
}

/** For each Word paragraph, the page on which it stands. One that is not where the landmarks expect it has none. */
function pagesOf(
  paragraphs: readonly TrackedParagraph[],
  book: BookParagraph[],
  { above, below }: ReturnType<typeof landmarksOf>,
): (BookPage | undefined)[] {
  return paragraphs.map(({ was }, at) => {
    const places = [above[at], below[at]].flatMap((landmark) => book[landmark?.expected ?? -1] ?? [])
    return places.find(({ read }) => !was || keyOf(read) === keyOf(was))?.page
  })
}

/** The paragraphs after `at` that formed one paragraph with it before the changes, or do after them. */
function continuation(paragraphs: readonly TrackedParagraph[], at: number, mark: 'added' | 'joined') {
  let last = at
  while (paragraphs[last]?.[mark]) last++
  return paragraphs.slice(at + 1, last + 1)
}

/** Those into which the editor has split one. */
function piecesOf(paragraphs: readonly TrackedParagraph[], at: number): TrackedParagraph[] {
  return [...paragraphs.slice(at, at + 1), ...continuation(paragraphs, at, 'added').filter(({ was }) => was)]
}

const wholeOf = (pieces: TrackedParagraph[], side: 'was' | 'now') =>
  pieces.flatMap((piece) => piece[side] || []).join(' ')

/** A paragraph that the editor cut in one place and added in another, where he may have corrected or split it. */
interface Move {
  /** The index of the paragraph that he cut. */
  from: number
  /** Its words where he added it. */
  now: string
}

/** With fewer telling words in common, such as those of “she said quietly”, two paragraphs may be alike by chance. */
const LEAST_SHARED = 3

function isLike(text: string, other: string): boolean {
  const words = new Set(wordsIn(other))
  return wordsIn(text).filter((word) => isTelling(word) && words.has(word)).length >= LEAST_SHARED
}

/** Whether the change brings no new words, but for those such as "the". */
function onlyCuts({ find, replace }: Change): boolean {
  const words = new Set(wordsIn(find))
  return wordsIn(replace).every((word) => words.has(word) || !isTelling(word))
}

/** By the paragraphs that were cut, and by those that were added. `pages` has the page of each paragraph. */
function movesIn(
  paragraphs: readonly TrackedParagraph[],
  pages: (BookPage | undefined)[],
): Map<TrackedParagraph | undefined, Move> {
  const moves = new Map<TrackedParagraph | undefined, Move>()
  const indexes = new Map(paragraphs.map((paragraph, index) => [paragraph, index]))
  const indexOf = (paragraph?: TrackedParagraph) => (paragraph && indexes.get(paragraph)) ?? 0
  function add(cut: TrackedParagraph, added: TrackedParagraph[]): void {
    const move = { from: indexOf(cut), now: added.map(({ now }) => now).join(' ') }
    for (const paragraph of [cut, ...added]) moves.set(paragraph, move)
  }
  function distance(cut: TrackedParagraph, [first]: TrackedParagraph[]): number {
    const [from, to] = [indexOf(cut), indexOf(first)]
    return Math.abs(from - to) + (pages[from] === pages[to] ? 0 : paragraphs.length)
  }
  /** Other chapters may have the line as well, and have lost it or changed it otherwise. */
  function addNearest(pairs: [TrackedParagraph, TrackedParagraph[]][]): void {
    for (const [cut, added] of pairs.sort((a, b) => distance(...a) - distance(...b)))
      if (![cut, ...added].some((paragraph) => moves.has(paragraph))) add(cut, added)
  }

  // He may have written another one in the place of a cut one.
  const cut = paragraphs.filter(
    ({ was, now }) => was && (!now || (keyOf(was).length >= COMMON_LENGTH && !isLike(was, now))),
  )
  const added = paragraphs.filter(({ was, now }) => now && !was)
  const addedAs = groupBy(added, ({ now }) => keyOf(now))

  for (const [key, equals] of groupBy(cut, ({ was }) => keyOf(was)))
    addNearest(equals.flatMap((one) => (addedAs.get(key) ?? []).map((other) => [one, [other]])))

  // A corrected one is found as on a page in which the author has written since.
  function addCorrected(): void {
    const changed = uniqueBy(
      added.filter((paragraph) => !moves.has(paragraph)),
      ({ now }) => keyOf(now),
    )
    const blocks = blocksOf(changed.map(({ now }) => keyOf(now)))
    addNearest(
      cut.flatMap((paragraph): [TrackedParagraph, TrackedParagraph[]][] => {
        const key = keyOf(paragraph.was)
        const found = moves.has(paragraph) ? undefined : rebased(blocks, { find: key, replace: key })
        if (!found || found === 'changed' || !isLike(key, found.at.original)) return []
        const { from, to } = found.at
        const others = blocks.flatMap(({ pos }, k) => (from <= pos && pos < to ? (changed[k] ?? []) : []))
        const [only, more] = others
        return only && !more
          ? (addedAs.get(keyOf(only.now)) ?? []).map((one) => [paragraph, [one]])
          : [[paragraph, others]]
      }),
    )
  }
  // Of two that were alike, the second is found once the first is.
  let found: number
  do {
    found = moves.size
    addCorrected()
  } while (moves.size > found)
  return moves
}

class ReviewBuilder {
  private readonly remarks: DraftEdit[] = []
  private readonly changedPages = new Set<BookPage>()
  readonly byHand: string[] = []
  /** What only the author can change. */
  private readonly left: Change[] = []
  /** The cuts of words that the book has no more. */
  private readonly gone: Change[] = []
  readonly who: string
  private readonly distance
  private readonly find
  /** Pieces of a split paragraph that are dealt with, and the book's paragraph that they came from. */
  private readonly splitFrom = new Map<TrackedParagraph | undefined, BookParagraph>()
  private previous = ''
  private readonly moves
  /** The last paragraph that was cut and added again in its place. */
  private lastReplaced = -1
  /** The paragraphs that were cut, be it to stand elsewhere, by their texts. */
  private readonly cut
  private readonly book
  private readonly byWords
  private readonly pages
  private readonly texts

  constructor(
    private readonly word: WordReview,
    pages: readonly ExportedPage[],
  ) {
    this.who = word.authors[0] ?? 'Your editor'
    this.book = bookParagraphs(pages)
    this.pages = [...new Set(this.book.map(({ page }) => page))]
    this.texts = new Map(this.pages.map(({ name, blocks }) => [name, blocks.map(({ text }) => text).join('\n')]))
    this.byWords = paragraphsByWords(word.paragraphs, this.book)
    const landmarks = landmarksOf(word.paragraphs, this.byWords)
    this.distance = landmarks.distance
    this.find = paragraphFinder(this.book, this.byWords, landmarks)
    const cut = word.paragraphs.filter(({ now }) => !now)
    this.cut = new Map(cut.map((paragraph) => [keyOf(paragraph.was), paragraph]))
    this.moves = movesIn(word.paragraphs, pagesOf(word.paragraphs, this.book, landmarks))
  }

  /** Made for a whole page at once, since the find of a repeated line such as "Yes." must include its neighbours. */
  edits(): DraftEdit[] {
    const { who, byHand, left, gone } = this
    const changes = [...this.changedPages].flatMap(({ name, blocks, wanted, partEdits }) => [
      ...editsOfParagraphs(name, blocks, wanted).edits.map((edit) => ({ ...edit, reason: '' })),
      ...partEdits,
    ])
    const halves = [...halfMoves(changes, [...left, ...gone], this.texts)]
    const returning = new Set(tiedTo(halves, gone, this.texts))
    for (const edit of halves) {
      const why = returning.has(edit)
        ? 'which brings back words that you have cut. Make it yourself if you agree.'
        : 'which moves words to or from another change in this list. Make both yourself, or neither.'
      const did = `On “${edit.page}”, ${who} changed`
      byHand.push(...changeSaid(did, plainLine(edit.find), plainLine(edit.replace), `, ${why}`))
    }
    return [...changes.filter((edit) => !halves.includes(edit)), ...this.remarks]
  }

  addParagraph(paragraph: TrackedParagraph, at: number): void {
    const { who, byHand, previous } = this
    const { was, now, added, joined } = paragraph
    this.previous = now || previous
    const move = this.moves.get(paragraph)
    const where = previous ? `After ${quote(previous)}` : 'At the start'
    if (move && !was) {
      if (!this.isInPlace(move, at))
        byHand.push(`${where}, ${who} put a paragraph from elsewhere: ${quote(now)}. Move it yourself if you agree.`)
      return
    }
    // To accept its cut would lose it, since the other half of the move is left to the author.
    if (move) this.change(was, move.now, at)
    if (move || !was) {
      if (now && !this.isMade(was, now, at)) {
        byHand.push(...saidWhole(`${where}, ${who} added a paragraph`, oneLine(now)))
        this.left.push({ find: '', replace: now })
      }
      return
    }
    const pieces = piecesOf(this.word.paragraphs, at)
    if (!joined && pieces.length > 1) byHand.push(`${who} split a paragraph after ${ending(now || was)}.`)
    if (!added && now && continuation(this.word.paragraphs, at, 'joined').some(({ now }) => now))
      byHand.push(`${who} joined the paragraph ending ${ending(was)} to the one after it.`)

    if (this.splitFrom.has(paragraph)) return
    if (pieces.length > 1 && this.addSplit(pieces, at)) return
    this.change(was, now, at)
  }

  /** Whether the editor has only written it anew, and moved it past nothing. */
  private isInPlace({ from }: Move, at: number): boolean {
    const between = this.word.paragraphs.slice(Math.min(from, at) + 1, Math.max(from, at))
    if (from <= this.lastReplaced || between.some((other) => other.was && !this.moves.has(other))) return false
    this.lastReplaced = from
    return true
  }

  private change(was: string, now: string, at: number): void {
    const { who, byHand } = this
    if (was === now) return
    // Words like the old ones may stand elsewhere, such as in a copy of the author's.
    if (this.isMade(was, now, at)) {
      const made = { find: was, replace: now }
      if (onlyCuts(made)) this.gone.push(made)
      return
    }
    const found = this.find(was, at, now)
    if (!now && found && this.headsMoved(found)) {
      byHand.push(`${who} cut ${quote(was)}, and put what followed it elsewhere. Cut it once you have moved that.`)
      return
    }
    if (this.addChange(found, was, now) || this.addAmongOwnWords(was, now)) return
    byHand.push(...changeSaid(`${who} changed`, was, now, ', and Folvane could not find those words on any page.'))
    this.left.push({ find: was, replace: now })
  }

  /** Whether the author has made it when the file was opened before. A short text may stand elsewhere by chance. */
  private isMade(was: string, now: string, at: number): boolean {
    const { inBook, inWord, edited } = this.byWords
    if (!now) {
      const stands = this.book.some((one) => one.read.includes(keyOf(was)) && !this.isBrought(one, at))
      const isLeftOn = ({ blocks }: BookPage) => {
        const own = rebased(blocks, { find: withoutMarker(was), replace: now })
        return own === 'changed' || (own && !edited.has(keyOf(own.at.original)))
      }
      return !stands && !this.pages.some(isLeftOn)
    }
    const key = keyOf(now)
    // What stood there before the changes is no sign of one.
    const isNew = (one: BookParagraph) => (inWord.get(key) ?? []).every((other) => this.isBrought(one, other))
    const [made, second] = (inBook.get(key) ?? []).filter(isNew)
    if (!made || second || edited.get(key)?.length !== 1) return false
    return key.length >= COMMON_LENGTH || this.distance(at, made) === 0
  }

  /** Whether the book's paragraph has its words from another change than that of the Word paragraph `at`. */
  private isBrought(one: BookParagraph, at: number): boolean {
    const { inBook, inWord, edited } = this.byWords
    const key = keyOf(one.read)
    return (edited.get(key) ?? []).some((other) => {
      const was = keyOf(this.word.paragraphs[other]?.was ?? '')
      const isMade = other !== at && was && !inBook.has(was)
      return isMade && (!inWord.has(key) || this.distance(other, one) <= this.distance(at, one))
    })
  }

  /** Whether it begins a page that the editor has emptied. What he moved from there stays, and would have no title. */
  private headsMoved({ page, blocks }: BookParagraph): boolean {
    const others = blocks.includes(0) ? this.book.filter((one) => one.page === page && !one.blocks.includes(0)) : []
    const cut = others.map(({ read }) => this.cut.get(withoutMarker(read)))
    return cut.some((paragraph) => this.moves.has(paragraph)) && cut.every(Boolean)
  }

  /** The pieces make one edit, since a piece alone may be short enough to stand in many places. */
  private addSplit(pieces: TrackedParagraph[], at: number): boolean {
    const [was, now] = [wholeOf(pieces, 'was'), wholeOf(pieces, 'now')]
    const [made] = this.isMade(was, now, at) ? (this.byWords.inBook.get(keyOf(now)) ?? []) : []
    const found = made ?? this.find(was, at, now)
    if (!found || !(made || this.addChange(found, was, now))) return false
    for (const piece of pieces) this.splitFrom.set(piece, found)
    return true
  }

  private addChange(found: BookParagraph | undefined, typedWas: string, typedNow: string): boolean {
    if (!found) return false
    const isListItem = !found.read.includes(oneLine(typedWas))
    const typed = (text: string) => (isListItem ? withoutMarker(text) : text)
    const texts = besideAccepted(found.read, typed(typedWas), typed(typedNow))
    if (!texts) return false
    const [was, now] = texts
    const change = changeOnPage(found.pieces, found.read.indexOf(oneLine(was)), was, now)
    if (!change) return false
    const { name: page, blocks, wanted, partEdits } = found.page
    const edits = change.edits.map((edit) => ({ ...edit, index: found.blocks[edit.block] ?? -1 }))
    // Another paragraph of the Word file has taken it.
    if (edits.some(({ index }) => wanted.has(index))) return false
    if (edits.some((edit) => mayTakeTwin(found.page, edit))) return false
    for (const { index, find, replace } of edits) {
      const text = blocks[index]?.text ?? ''
      const whole = text.replace(find, () => replace)
      if (text === find || findPlaces(blocks, find).length > 1) wanted.set(index, whole)
      else partEdits.push({ page, find, replace, reason: '' })
    }
    this.changedPages.add(found.page)
    if (change.lostBreak) this.byHand.push(newObjectSentence(page, `in ${quote(now)}`))
    return true
  }

  /**
   * For a paragraph in which the author has written since, maybe after she has accepted the change. It is put into her
   * words on its page: as the file has it, it is known when the file is opened again.
   */
  private addAmongOwnWords(was: string, now: string): boolean {
    const [find, replace] = withoutSameMarker(oneLine(was), oneLine(now))
    const edit = { find, replace }
    if (this.pages.some(({ blocks }) => findPlaces(blocks, find).length > 0)) return false
    const found = this.pages.flatMap((page) => {
      const own = rebased(page.blocks, edit)
      return own && own !== 'changed' ? { page, ...own } : []
    })
    const [first, second] = found
    if (!first || second) return false
    if (changesNothing(first)) return true
    const { page, at } = first
    // It belongs to another paragraph of the Word file, whose own change is made.
    if (this.byWords.edited.has(keyOf(at.original))) return false
    const isTaken = ({ pos, text }: TextBlock, index: number) =>
      page.wanted.has(index) && pos <= at.to && at.from <= pos + text.length
    if (page.blocks.some(isTaken)) return false
    // Within her words, the new ones would show it as made.
    const isWithin = replace && findPlaces(page.blocks, replace).length > 0
    const own = isWithin ? { find: at.original, replace: first.replace } : edit
    page.partEdits.push({ page: page.name, ...own, reason: '' })
    this.changedPages.add(page)
    return true
  }

  addComment({ author, text, anchor, paragraph: at }: WordComment): void {
    const paragraph = this.word.paragraphs[at]
    const around = oneLine(paragraph?.was ?? anchor)
    const words = anchor.length >= 3 && around.includes(anchor) ? anchor : around
    const reason = author && author !== this.who ? `${author}: ${text}` : text
    const found = this.splitFrom.get(paragraph) ?? this.find(around, at) ?? this.find(words, at)
    const find = found && wordsOfRemark(found, withoutMarker(words))
    if (found && find)
      for (const piece of reasonsOf(reason))
        this.remarks.push({ page: found.page.name, find, replace: find, reason: piece, comment: true })
    else
      for (const piece of reasonsOf(reason, LONGEST_QUOTE))
        this.byHand.push(words ? `A comment on ${quote(words)}: ${piece}` : `A comment: ${piece}`)
  }

  addPicture({ name, description, before, paragraph: at }: NewPicture): void {
    const { paragraphs } = this.word
    const own = paragraphs[at]?.now
    const where = own
      ? placeWithin(withoutMarker(own), withoutMarker(before))
      : placeAfter(paragraphs.findLast(({ now }, index) => index < at && now)?.now)
    const known = paragraphs.findLastIndex(({ was }, index) => index <= at && was)
    const { was = '', now = '' } = paragraphs[known] ?? {}
    const page = (this.find(was, known) ?? this.find(now, known))?.page
    const on = page ? `On “${page.name}”` : 'In the Word file'
    this.byHand.push(...objectSaid(`${on}, ${where}, ${this.who} added`, 'a picture', name, description))
  }
}

/**
 * For a paragraph that holds more than the editor's words. What she has accepted of an earlier change of his may stand
 * beside them, and would come twice. Undefined where that cannot be told.
 */
function besideAccepted(read: string, was: string, now: string): [string, string] | undefined {
  const [old, wished] = [oneLine(was), oneLine(now)]
  if (read === old) return [was, now]
  const both = merged([old], [wished], [read])?.join(' ')
  if (both === undefined) return undefined
  return both === oneLine(read.replace(old, () => wished)).trim() ? [was, now] : [read, both]
}

/** On a title page, lines that hold only a field are all alike, and a cut or a second change could take the wrong one. */
function mayTakeTwin(
  { blocks, wanted }: BookPage,
  { index, find, replace }: { index: number; find: string; replace: string },
): boolean {
  if (!isWordless(find)) return false
  const twins = [...blocks.keys()].filter((at) => at !== index && blocks[at]?.text === find)
  return twins.length > 0 && (!replace || twins.some((at) => wanted.has(at)))
}

/** The words if they are unique on their page, else their whole paragraph: an ambiguous remark would get no Note. */
function wordsOfRemark({ page, blocks, pieces, read }: BookParagraph, words: string): string | undefined {
  const own = pageWords(pieces, read.indexOf(words), words.length)
  if (own && findPlaces(page.blocks, own).length === 1) return own
  const block = blocks.find((index) => index !== undefined)
  return block === undefined ? undefined : remarkFind(page.blocks, block)
}

function notOnPages({ margins, objects }: WordReview, who: string): string[] {
  const counted = (did: string, count: number, what: string) =>
    count > 0 ? `${who} ${did} ${countText(count, what)} in the Word file. Do the same yourself if you agree.` : []
  return [
    ...new Set(margins.flatMap(({ was, now }) => changeSaid(`In a header or footer, ${who} changed`, was, now, '.'))),
    counted('deleted', objects.picturesDeleted, 'picture'),
    counted('inserted', objects.pageBreaksInserted, 'page break'),
    counted('deleted', objects.pageBreaksDeleted, 'page break'),
  ].flat()
}

/** It has yet to pass `cleanReview`, which gives the edits their ids. */
export function wordReviewOf(
  word: WordReview,
  pages: readonly ExportedPage[],
  { title, fileName, version, now = Date.now() }: WordReviewMeta,
): Omit<Review, 'edits'> & { edits: DraftEdit[] } {
  const builder = new ReviewBuilder(word, pages)
  for (const [at, paragraph] of word.paragraphs.entries()) builder.addParagraph(paragraph, at)
  for (const picture of word.pictures) builder.addPicture(picture)
  for (const comment of word.comments) builder.addComment(comment)

  const { who } = builder
  const edits = builder.edits()
  const byHand = [...notOnPages(word, who), ...builder.byHand]
  if (word.formatting > 0) {
    const [changes, are] = word.formatting === 1 ? ['change', 'is'] : ['changes', 'are']
    byHand.push(
      `${word.formatting} formatting ${changes} (bold, italics, styles) ${are} in the Word file. Folvane takes the words; set the formatting yourself if you want it.`,
    )
  }
  return {
    format: REVIEW_FORMAT,
    handoffId: '',
    bookVersion: Math.max(1, version),
    title,
    editor: `${who} (Word)`,
    letter: `${who}’s tracked changes and comments, from the Word file “${fileName}”.`,
    returnedAt: now,
    edits,
    notPlaceable: withinLimit(
      byHand,
      (more) => `${more} more changes and comments could not be placed or listed. They are in the Word file.`,
    ),
  }
}
