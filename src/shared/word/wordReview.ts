// Turns the tracked changes and comments of a Word file into a review. What no page can show becomes a sentence.

import { findPlaces, OBJECT, type TextBlock } from '../reviews/locate'
import { blocksOf, newObjectSentence } from '../reviews/pageEdits'
import { clipText, MAX_BY_HAND, REVIEW_FORMAT, type Review, type SuggestedEdit } from '../reviews/review'
import { groupBy } from '../values'
import { asRead, changeOnPage, type ExportedPage, oneLine, type Piece, pageWords } from './asRead'

export interface TrackedParagraph {
  /** Before the changes, trimmed. A run of white space is "\n" with a line break, "\t" between cells, else a space. */
  was: string
  /** After them, likewise. An inserted picture is `OBJECT`. */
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

export interface WordReview {
  paragraphs: TrackedParagraph[]
  comments: WordComment[]
  /** The most active first. */
  authors: string[]
  /** How many tracked changes are of formatting. */
  formatting: number
}

export interface WordReviewMeta {
  title: string
  fileName: string
  version: number
  now?: number
}

type DraftEdit = Omit<SuggestedEdit, 'id'>

interface BookParagraph {
  page: ExportedPage
  pieces: Piece[]
  read: string
  /** Its place among the book's paragraphs that show any words. */
  index: number
}

const QUOTE_LENGTH = 70
/** Words this short may well stand in another chapter by chance. */
const COMMON_LENGTH = 40

export function hasChanges({ paragraphs, comments }: WordReview): boolean {
  return comments.length > 0 || paragraphs.some(({ was, now, added, joined }) => was !== now || added !== joined)
}

/** The export types a list's markers, and the page has none. */
function withoutMarker(text: string): string {
  return text.replace(/^(?:•|\d+\.)\s/, '')
}

function quote(text: string, most = QUOTE_LENGTH): string {
  return `“${clipText(oneLine(text).replaceAll(OBJECT, '[Picture]'), most)}”`
}

function ending(text: string): string {
  return `“…${oneLine(text).slice(-60)}”`
}

/** Quoted from their start, two long paragraphs would read alike. */
function quoteChange(was: string, now: string): string {
  let same = 0
  while (same < was.length && was[same] === now[same]) same++
  const start = same < QUOTE_LENGTH - 20 ? 0 : was.lastIndexOf(' ', same - 20) + 1
  return [was, now].map((text) => quote(start ? `…${text.slice(start)}` : text)).join(' to ')
}

/**
 * Finds the book's paragraph for some words of a Word paragraph. One that is all of these words comes before one that
 * holds them. Between equals, the landmarks round the Word paragraph decide: paragraphs that stand once on both sides.
 */
function paragraphFinder(paragraphs: readonly TrackedParagraph[], pages: readonly ExportedPage[]) {
  const book: BookParagraph[] = pages
    .flatMap((page) => page.paragraphs.map((pieces) => ({ page, pieces, read: asRead(pieces) })))
    .filter(({ read }) => read)
    .map((paragraph, index) => ({ ...paragraph, index }))
  const keyOf = (text: string) => withoutMarker(oneLine(text))
  const inBook = groupBy(book, ({ read }) => keyOf(read))
  const inWord = groupBy(paragraphs, ({ was }) => keyOf(was))

  /** For each Word paragraph, the nearest landmark on one side, and how many paragraphs away it is. */
  function landmarks(list: readonly TrackedParagraph[], step: number) {
    let last: { page: ExportedPage; expected: number } | undefined
    return list.map(({ was }) => {
      if (last && was) last = { ...last, expected: last.expected + step }
      const nearest = last
      const [twin, second] = inBook.get(keyOf(was)) ?? []
      if (twin && !second && inWord.get(keyOf(was))?.length === 1) last = { page: twin.page, expected: twin.index }
      return nearest
    })
  }
  const [above, below] = [landmarks(paragraphs, 1), landmarks(paragraphs.toReversed(), -1).reverse()]

  return (words: string, at: number): BookParagraph | undefined => {
    const key = keyOf(words)
    if (key.length < 2) return undefined
    const around = [above[at], below[at]].flatMap((landmark) => landmark ?? [])
    const onlyPage = key.length < COMMON_LENGTH && above[at]?.page === below[at]?.page && above[at]?.page
    const distance = ({ index }: BookParagraph) =>
      Math.min(book.length, ...around.map(({ expected }) => Math.abs(index - expected)))
    const nearest = (candidates: BookParagraph[]) =>
      candidates.filter(({ page }) => !onlyPage || page === onlyPage).sort((a, b) => distance(a) - distance(b))[0]
    return nearest(inBook.get(key) ?? []) ?? nearest(book.filter(({ read }) => read.includes(key)))
  }
}

/** The paragraphs after `at` that formed one paragraph with it before the changes, or do after them. */
function continuation(paragraphs: readonly TrackedParagraph[], at: number, mark: 'added' | 'joined') {
  let last = at
  while (paragraphs[last]?.[mark]) last++
  return paragraphs.slice(at + 1, last + 1)
}

class ReviewBuilder {
  readonly edits: DraftEdit[] = []
  readonly byHand: string[] = []
  readonly who: string
  private readonly find
  /** Pieces of a split paragraph that are dealt with, and the book's paragraph that they came from. */
  private readonly splitFrom = new Map<TrackedParagraph | undefined, BookParagraph>()
  private readonly pageBlocks = new Map<ExportedPage, TextBlock[]>()
  private previous = ''

  constructor(
    private readonly word: WordReview,
    pages: readonly ExportedPage[],
  ) {
    this.who = word.authors[0] ?? 'Your editor'
    this.find = paragraphFinder(word.paragraphs, pages)
  }

  addParagraph(paragraph: TrackedParagraph, at: number): void {
    const { who, byHand, previous } = this
    const { was, now, added, joined } = paragraph
    this.previous = now || previous
    if (!was) {
      const where = previous ? `After ${quote(previous)}` : 'At the start'
      if (now) byHand.push(`${where}, ${who} added a paragraph: ${quote(now, 300)}`)
      return
    }
    const splitOff = continuation(this.word.paragraphs, at, 'added').filter(({ was }) => was)
    if (!joined && splitOff.length > 0) byHand.push(`${who} split a paragraph after ${ending(now || was)}.`)
    if (!added && now && continuation(this.word.paragraphs, at, 'joined').some(({ now }) => now))
      byHand.push(`${who} joined the paragraph ending ${ending(was)} to the one after it.`)

    if (this.splitFrom.has(paragraph)) return
    if (splitOff.length > 0 && this.addSplit([paragraph, ...splitOff], at)) return
    if (was === now || this.addChange(this.find(was, at), was, now)) return
    byHand.push(`${who} changed ${quoteChange(was, now)}, and Folvane could not find those words on any page.`)
  }

  /** The pieces make one edit, since a piece alone may be short enough to stand in many places. */
  private addSplit(pieces: TrackedParagraph[], at: number): boolean {
    const whole = (side: 'was' | 'now') => pieces.flatMap((piece) => piece[side] || []).join(' ')
    const found = this.find(whole('was'), at)
    if (!found || !this.addChange(found, whole('was'), whole('now'))) return false
    for (const piece of pieces) this.splitFrom.set(piece, found)
    return true
  }

  private addChange(found: BookParagraph | undefined, typedWas: string, typedNow: string): boolean {
    if (!found) return false
    const isListItem = !found.read.includes(oneLine(typedWas))
    const [was, now] = isListItem ? [withoutMarker(typedWas), withoutMarker(typedNow)] : [typedWas, typedNow]
    const change = changeOnPage(found.pieces, found.read.indexOf(oneLine(was)), was, now)
    if (!change) return false
    const page = found.page.name
    for (const edit of change.edits) this.edits.push({ page, ...edit, reason: '' })
    if (change.lostObject) this.byHand.push(newObjectSentence(page, oneLine(now)))
    return true
  }

  addComment({ author, text, anchor, paragraph: at }: WordComment): void {
    const paragraph = this.word.paragraphs[at]
    const around = oneLine(paragraph?.was ?? anchor)
    const words = anchor.length >= 3 && around.includes(anchor) ? anchor : around
    const reason = author && author !== this.who ? `${author}: ${text}` : text
    const found = this.splitFrom.get(paragraph) ?? this.find(around, at) ?? this.find(words, at)
    const find = found && this.wordsOfRemark(found, withoutMarker(words))
    if (found && find) this.edits.push({ page: found.page.name, find, replace: find, reason, comment: true })
    else this.byHand.push(words ? `A comment on ${quote(words)}: ${reason}` : `A comment: ${reason}`)
  }

  /** A remark on words that stand twice on their page would get no Note, so it is about their paragraph then. */
  private wordsOfRemark({ page, pieces, read }: BookParagraph, words: string): string | undefined {
    const textOf = (paragraph: Piece[]) => paragraph.map((piece) => (typeof piece === 'string' ? piece : piece.page))
    const blocks = this.pageBlocks.get(page) ?? blocksOf(page.paragraphs.map((one) => textOf(one).join('')))
    this.pageBlocks.set(page, blocks)
    const own = pageWords(pieces, read.indexOf(words), words.length)
    return own && findPlaces(blocks, own).length === 1 ? own : pageWords(pieces, 0, read.length)
  }
}

/** It has yet to pass `cleanReview`, which gives the edits their ids. */
export function wordReviewOf(
  word: WordReview,
  pages: readonly ExportedPage[],
  { title, fileName, version, now = Date.now() }: WordReviewMeta,
): Omit<Review, 'edits'> & { edits: DraftEdit[] } {
  const builder = new ReviewBuilder(word, pages)
  for (const [at, paragraph] of word.paragraphs.entries()) builder.addParagraph(paragraph, at)
  for (const comment of word.comments) builder.addComment(comment)

  const { who, edits, byHand } = builder
  // Room for the two sentences below: `cleanReview` would drop the rest without a word.
  const more = byHand.length >= MAX_BY_HAND && byHand.splice(MAX_BY_HAND - 2).length
  if (more) byHand.push(`${more} more changes and comments could not be placed or listed. They are in the Word file.`)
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
    notPlaceable: byHand,
  }
}
