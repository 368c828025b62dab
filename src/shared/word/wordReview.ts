// Turns the tracked changes and comments of a Word file into a review. What no page can show becomes a sentence.

import {
  commentSaid,
  LONGEST_QUOTE,
  newObjectSentence,
  objectSaid,
  placeAfter,
  placeWithin,
  saidWhole,
  saidWithin,
  withinLimit,
} from '../reviews/byHand'
import type { ReturnedPage } from '../reviews/conversation'
import { reasonsOf, remarkFind } from '../reviews/fromCopy/remarks'
import { type DraftEdit, FROM_WORD, REVIEW_FORMAT, type Review } from '../reviews/review'
import { findPlaces } from '../reviews/text/locate'
import { clipText, countText } from '../values'
import { type ExportedPage, oneLine, pageWords, withoutMarker } from './asRead'
import { type BookPage, bookParagraphs } from './bookParagraphs'
import { continuation, type NewPicture, type TrackedChanges } from './trackedChanges'
import {
  editedManuscript,
  inBook,
  type NewParagraph,
  onPage,
  type PlacedParagraph,
  returnedParagraphs,
  sinceReturned,
} from './wordCopy'

export interface WordReviewMeta {
  title: string
  fileName: string
  version: number
  /** What the author has opened of this version before, the newest first. */
  opened?: { editor: string; copy: ReturnedPage[] }[]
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

/** The structure of the manuscript, which is the author's to change. */
function paragraphsSaid({ paragraphs }: TrackedChanges, added: readonly NewParagraph[], who: string): string[] {
  const isNew = new Map(added.map((paragraph) => [paragraph.at, paragraph]))
  return paragraphs.flatMap(({ was, now, joined, ...paragraph }, at) => {
    const own = isNew.get(at)
    const previous = paragraphs.findLast(({ now }, index) => index < at && now)?.now
    const where = previous ? `After ${quote(previous)}` : 'At the start'
    if (own?.isMoved)
      return `${where}, ${who} put a paragraph from elsewhere: ${quote(now)}. Move it yourself if you agree.`
    if (own) return saidWhole(`${where}, ${who} added a paragraph`, oneLine(now))
    if (!was) return []
    const isSplit = paragraph.added && !joined && continuation(paragraphs, at, 'added').some(({ was }) => was)
    if (isSplit) return `${who} split a paragraph after ${ending(now || was)}.`
    const isJoined = joined && now && continuation(paragraphs, at, 'joined').some(({ now }) => now)
    return isJoined ? `${who} joined the paragraph ending ${ending(was)} to the one after it.` : []
  })
}

/** The words if they are unique on their page, else their whole paragraph: an ambiguous remark would get no Note. */
function wordsOfRemark({ page, own }: PlacedParagraph, words: string): string | undefined {
  const found = own ? pageWords(own.pieces, own.read.indexOf(words), words.length) : words
  if (found && findPlaces(page.blocks, found).length === 1) return found
  const block = own?.blocks.find((index) => index !== undefined)
  return block === undefined ? undefined : remarkFind(page.blocks, block)
}

function remarksOf({ comments, paragraphs }: TrackedChanges, placed: readonly PlacedParagraph[], who: string) {
  const [edits, byHand]: [DraftEdit[], string[]] = [[], []]
  for (const { author, text, anchor, paragraph: at } of comments) {
    const around = oneLine(paragraphs[at]?.was || anchor)
    const words = anchor.length >= 3 && around.includes(anchor) ? anchor : around
    const reason = author && author !== who ? `${author}: ${text}` : text
    const found = around ? placed.findLast((one) => one.at <= at) : undefined
    const find = found && wordsOfRemark(found, withoutMarker(words))
    if (found && find)
      for (const piece of reasonsOf(reason))
        edits.push({ page: found.page.name, find, replace: find, reason: piece, comment: true })
    else for (const piece of reasonsOf(reason, LONGEST_QUOTE)) byHand.push(commentSaid(words, piece))
  }
  return { edits, byHand }
}

function pictureSaid(
  { paragraphs }: TrackedChanges,
  { name, description, before, paragraph: at }: NewPicture,
  placed: readonly PlacedParagraph[],
  who: string,
): string[] {
  const own = paragraphs[at]?.now
  const where = own
    ? placeWithin(withoutMarker(own), withoutMarker(before))
    : placeAfter(paragraphs.findLast(({ now }, index) => index < at && now)?.now)
  const page = placed.findLast((one) => one.at <= at)?.page
  return objectSaid(
    `${page ? `On “${page.name}”` : 'In the Word file'}, ${where}, ${who} added`,
    'a picture',
    name,
    description,
  )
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

/** As paragraphs. */
interface PageInWord {
  name: string
  /** As it was sent, if he has returned the file before. What it `was` is how he returned it then. */
  sent?: string[]
  was: string[]
  now: string[]
}

/** The manuscript as a copy of the book's pages, in their words. */
export interface WordCopy {
  pages: PageInWord[]
  /** By which the next return is known. */
  returned: ReturnedPage[]
}

/** The review has the remarks, and what no page can show. It has yet to pass `cleanReview`, which gives the edits their ids. */
export function wordReviewOf(
  word: TrackedChanges,
  pages: readonly ExportedPage[],
  { title, fileName, version, opened = [], now = Date.now() }: WordReviewMeta,
): { review: Omit<Review, 'edits'> & { edits: DraftEdit[] }; copy: WordCopy } {
  const who = word.authors[0] ?? 'Your editor'
  const editor = who + FROM_WORD
  const { sent, added } = editedManuscript(word.paragraphs)
  const since = sinceReturned(sent, opened.find((review) => review.editor === editor)?.copy ?? [])
  const book = bookParagraphs(pages)
  const placed = inBook(since ?? sent, book)
  const remarks = remarksOf(word, placed, who)
  const byHand = [...notOnPages(word, who), ...paragraphsSaid(word, added, who)]
  const copy = new Map(
    book.map(({ page }): [BookPage, PageInWord] => [page, { name: page.name, sent: since && [], was: [], now: [] }]),
  )
  for (const paragraph of placed) {
    const { lostBreak, cannotChange, ...texts } = onPage(paragraph)
    const page = copy.get(paragraph.page)
    for (const time of ['sent', 'was', 'now'] as const) page?.[time]?.push(...texts[time].filter(Boolean))
    if (lostBreak) byHand.push(newObjectSentence(paragraph.page.name, `in ${quote(paragraph.now)}`))
    if (cannotChange)
      byHand.push(
        ...changeSaid(
          `${who} changed`,
          paragraph.was,
          paragraph.now,
          ', and Folvane could not find those words on any page.',
        ),
      )
  }
  byHand.push(...word.pictures.flatMap((picture) => pictureSaid(word, picture, placed, who)), ...remarks.byHand)
  if (word.formatting > 0) {
    const [changes, are] = word.formatting === 1 ? ['change', 'is'] : ['changes', 'are']
    byHand.push(
      `${word.formatting} formatting ${changes} (bold, italics, styles) ${are} in the Word file. Folvane takes the words; set the formatting yourself if you want it.`,
    )
  }
  const review = {
    format: REVIEW_FORMAT,
    handoffId: '',
    bookVersion: Math.max(1, version),
    title,
    editor,
    letter: `${who}’s tracked changes and comments, from the Word file “${fileName}”.`,
    returnedAt: now,
    edits: remarks.edits,
    notPlaceable: withinLimit(
      byHand,
      (more) => `${more} more changes and comments could not be placed or listed. They are in the Word file.`,
    ),
  } as const
  return {
    review,
    copy: { pages: [...copy.values()], returned: returnedParagraphs(sent) },
  }
}
