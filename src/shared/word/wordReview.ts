// Turns the tracked changes and comments of a Word file into a review. What no page can show becomes a sentence.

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
import { reasonsOf, remarkFind } from '../reviews/fromCopy/remarks'
import { halfMoves, tiedTo } from '../reviews/moves/bookMoves'
import { type DraftEdit, FROM_WORD, REVIEW_FORMAT, type Review, type SuggestedEdit } from '../reviews/review'
import type { Change } from '../reviews/text/lines'
import { findPlaces } from '../reviews/text/locate'
import { isTelling, wordsIn } from '../reviews/text/phrases'
import { clipText, countText } from '../values'
import { type ExportedPage, keyOf, oneLine, pageWords, withoutMarker } from './asRead'
import { type BookParagraph, bookParagraphs } from './bookParagraphs'
import { asDecided } from './decidedChanges'
import { PageChanges } from './pageChanges'
import { ParagraphFinder } from './paragraphFinder'
import {
  continuation,
  type NewPicture,
  piecesOf,
  type TrackedChanges,
  type TrackedParagraph,
  type WordComment,
  wholeOf,
} from './trackedChanges'
import { type Move, movesIn } from './wordMoves'

export interface WordReviewMeta {
  title: string
  fileName: string
  version: number
  /** The reviews that the author has opened before, the oldest first. */
  opened?: { editor: string; edits: SuggestedEdit[] }[]
  now?: number
}

const QUOTE_LENGTH = 70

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

/** Whether the change brings no new words, but for those such as "the". */
function onlyCuts({ find, replace }: Change): boolean {
  const words = new Set(wordsIn(find))
  return wordsIn(replace).every((word) => words.has(word) || !isTelling(word))
}

class ReviewBuilder {
  readonly byHand: string[] = []
  private readonly remarks: DraftEdit[] = []
  /** What only the author can change. */
  private readonly left: Change[] = []
  /** The cuts of words that the book has no more. */
  private readonly gone: Change[] = []
  /** What she has rejected when the file was opened before. */
  private readonly rejected: Change[] = []
  private readonly book
  private readonly pages
  private readonly finder
  private readonly changes
  private readonly moves
  /** Pieces of a split paragraph that are dealt with, and the book's paragraph that they came from, if that is there. */
  private readonly splitFrom = new Map<TrackedParagraph | undefined, BookParagraph | undefined>()
  private previous = ''
  /** The last paragraph that was cut and added again in its place. */
  private lastReplaced = -1

  constructor(
    private readonly word: TrackedChanges,
    pages: readonly ExportedPage[],
    private readonly who: string,
  ) {
    this.book = bookParagraphs(pages)
    this.pages = [...new Set(this.book.map(({ page }) => page))]
    this.finder = new ParagraphFinder(word.paragraphs, this.book, this.pages)
    this.changes = new PageChanges(this.pages)
    this.moves = movesIn(word.paragraphs, this.finder.pagesOfWord)
  }

  edits(): DraftEdit[] {
    const { who, byHand, left, gone, rejected } = this
    const changes = this.changes.edits()
    const texts = new Map(this.pages.map(({ name, blocks }) => [name, blocks.map(({ text }) => text).join('\n')]))
    const halves = [...halfMoves(changes, [...left, ...gone, ...rejected], texts)]
    const [returning, halfRejected] = [gone, rejected].map((others) => tiedTo(halves, others, texts))
    for (const edit of halves) {
      const why = returning?.includes(edit)
        ? 'which brings back words that you have cut. Make it yourself if you agree.'
        : halfRejected?.includes(edit)
          ? 'which moves words to or from a change that you have rejected. Make both yourself, or neither.'
          : 'which moves words to or from another change in this list. Make both yourself, or neither.'
      const did = `On “${edit.page}”, ${who} changed`
      byHand.push(...changeSaid(did, plainLine(edit.find), plainLine(edit.replace), `, ${why}`))
    }
    return [...changes.filter((edit) => !halves.includes(edit)), ...this.remarks]
  }

  addParagraph(paragraph: TrackedParagraph, at: number): void {
    const { who, byHand, previous } = this
    const { was, now, added, joined, rejected } = paragraph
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
      if (now && !this.finder.isMade(was, now, at)) {
        byHand.push(...saidWhole(`${where}, ${who} added a paragraph`, oneLine(now)))
        this.left.push({ find: '', replace: now })
      }
      return
    }
    const pieces = piecesOf(this.word.paragraphs, at)
    if (!joined && pieces.length > 1) byHand.push(`${who} split a paragraph after ${ending(now || was)}.`)
    if (!added && now && continuation(this.word.paragraphs, at, 'joined').some(({ now }) => now))
      byHand.push(`${who} joined the paragraph ending ${ending(was)} to the one after it.`)

    if (rejected !== undefined) this.rejected.push({ find: was, replace: rejected })
    if (rejected === now || this.splitFrom.has(paragraph)) return
    if (pieces.length > 1 && this.addSplit(pieces, at)) return
    // Where the author has split it too, each is a paragraph. Else the words of one may well stand elsewhere.
    if (pieces.length === 1 || pieces.every((piece) => this.finder.equalTo(piece.was))) this.change(was, now, at)
    else {
      for (const piece of pieces) this.splitFrom.set(piece, undefined)
      this.change(wholeOf(pieces, 'was'), wholeOf(pieces, 'now'), at)
    }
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
    if (this.finder.isMade(was, now, at)) {
      const made = { find: was, replace: now }
      if (onlyCuts(made)) this.gone.push(made)
      return
    }
    const found = this.finder.find(was, at, now)
    if (!now && found && this.headsMoved(found)) {
      byHand.push(`${who} cut ${quote(was)}, and put what followed it elsewhere. Cut it once you have moved that.`)
      return
    }
    if (this.addChange(found, was, now)) return
    if (this.changes.addAmongOwnWords(was, now, (words) => this.finder.isInEdited(words))) return
    byHand.push(...changeSaid(`${who} changed`, was, now, ', and Folvane could not find those words on any page.'))
    this.left.push({ find: was, replace: now })
  }

  /** Whether it begins a page that the editor has emptied. What he moved from there stays, and would have no title. */
  private headsMoved({ page, blocks }: BookParagraph): boolean {
    if (!blocks.includes(0)) return false
    const cut = this.word.paragraphs.filter(({ now }) => !now)
    const byWords = new Map(cut.map((paragraph) => [keyOf(paragraph.was), paragraph]))
    const others = this.book.filter((one) => one.page === page && !one.blocks.includes(0))
    const gone = others.map(({ read }) => byWords.get(keyOf(read)))
    return gone.some((paragraph) => this.moves.has(paragraph)) && gone.every(Boolean)
  }

  /** The pieces make one edit, since a piece alone may be short enough to stand in many places. */
  private addSplit(pieces: TrackedParagraph[], at: number): boolean {
    const [was, now] = [wholeOf(pieces, 'was'), wholeOf(pieces, 'now')]
    const made = this.finder.isMade(was, now, at) ? this.finder.equalTo(now) : undefined
    const found = made ?? this.finder.find(was, at, now)
    if (!found || !(made || this.addChange(found, was, now))) return false
    for (const piece of pieces) this.splitFrom.set(piece, found)
    return true
  }

  private addChange(found: BookParagraph | undefined, was: string, now: string): boolean {
    const added = found && this.changes.add(found, was, now)
    if (added?.lostBreak) this.byHand.push(newObjectSentence(found?.page.name ?? '', `in ${quote(added.now)}`))
    return !!added
  }

  addComment({ author, text, anchor, paragraph: at }: WordComment): void {
    const paragraph = this.word.paragraphs[at]
    const around = oneLine(paragraph?.was || anchor)
    const words = anchor.length >= 3 && around.includes(anchor) ? anchor : around
    const reason = author && author !== this.who ? `${author}: ${text}` : text
    const found = this.splitFrom.get(paragraph) ?? this.finder.find(around, at) ?? this.finder.find(words, at)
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
    const page = (this.finder.find(was, known) ?? this.finder.find(now, known))?.page
    const on = page ? `On “${page.name}”` : 'In the Word file'
    this.byHand.push(...objectSaid(`${on}, ${where}, ${this.who} added`, 'a picture', name, description))
  }
}

/** The words if they are unique on their page, else their whole paragraph: an ambiguous remark would get no Note. */
function wordsOfRemark({ page, blocks, pieces, read }: BookParagraph, words: string): string | undefined {
  const own = pageWords(pieces, read.indexOf(words), words.length)
  if (own && findPlaces(page.blocks, own).length === 1) return own
  const block = blocks.find((index) => index !== undefined)
  return block === undefined ? undefined : remarkFind(page.blocks, block)
}

function notOnPages({ margins, objects }: TrackedChanges, who: string): string[] {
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
  received: TrackedChanges,
  pages: readonly ExportedPage[],
  { title, fileName, version, opened = [], now = Date.now() }: WordReviewMeta,
): Omit<Review, 'edits'> & { edits: DraftEdit[] } {
  const who = received.authors[0] ?? 'Your editor'
  const editor = who + FROM_WORD
  const earlier = opened.flatMap((review) => (review.editor === editor ? [review.edits] : []))
  const word = { ...received, paragraphs: asDecided(received.paragraphs, earlier) }
  const builder = new ReviewBuilder(word, pages, who)
  for (const [at, paragraph] of word.paragraphs.entries()) builder.addParagraph(paragraph, at)
  for (const picture of word.pictures) builder.addPicture(picture)
  for (const comment of word.comments) builder.addComment(comment)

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
    editor,
    letter: `${who}’s tracked changes and comments, from the Word file “${fileName}”.`,
    returnedAt: now,
    edits,
    notPlaceable: withinLimit(
      byHand,
      (more) => `${more} more changes and comments could not be placed or listed. They are in the Word file.`,
    ),
  }
}
