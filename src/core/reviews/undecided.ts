// What the author has still to decide of the reviews in her book.

import type { ProjectRecord } from '../../shared/book/project'
import { isAuthorsHouseCopy } from '../../shared/house/houseHandoff'
import { type CurrentReview, editsOf, twinKeys } from '../../shared/reviews/conversation'
import { looseText } from '../../shared/reviews/locate'
import { isChange, type SuggestedEdit } from '../../shared/reviews/review'
import { linesOf, suggestionEdits, type TextEdit } from '../../shared/reviews/suggestionEdits'
import { changeConversation, listEditorReviews, type ReviewConversation, recordEditOutcomes } from './conversations'

const isUndecided = (edit: SuggestedEdit) => isChange(edit) && !edit.outcome
const isNotMade = (edit: SuggestedEdit) => isChange(edit) && edit.outcome !== 'accepted'

export async function undecidedChanges(root: string): Promise<SuggestedEdit[]> {
  return (await listEditorReviews(root)).flatMap((review) => editsOf(review).filter(isUndecided))
}

/**
 * A newer text or newer changes have these, or all of the book's, whatever the author has decided. An AI app's are only
 * over: accepted, their words would count as its own in the book.
 */
export async function endChanges(root: string, changes?: SuggestedEdit[]): Promise<void> {
  const ids = changes && new Set(changes.map(({ id }) => id))
  for (const review of await listEditorReviews(root)) {
    const [ends, outcome] = review.fromEditor.sent ? [isNotMade, 'accepted'] : [isUndecided, 'gone']
    const ended = editsOf(review).filter((edit) => ends(edit) && (ids?.has(edit.id) ?? true))
    const outcomes = Object.fromEntries(ended.map(({ id }) => [id, outcome]))
    if (ended.length > 0) await recordEditOutcomes(root, review.id, outcomes)
  }
}

/**
 * After a page was split into `pieces`, moves each of its undecided edits to the one piece that has its words. Returns
 * the new files by edit id.
 */
export async function followSplit(root: string, file: string, pieces: { file: string; text: string }[]) {
  const waits = (edit: SuggestedEdit) => edit.file === file && !edit.outcome
  const reviews = (await listEditorReviews(root)).filter((review) => editsOf(review).some(waits))
  // Normalising a whole novel would hold up saves, so only when it has edits to move.
  if (reviews.length === 0) return {}
  const texts = pieces.map((piece) => ({ ...piece, text: looseText(piece.text) }))
  const moved: Record<string, string> = {}
  for (const review of reviews) {
    await changeConversation(root, review.id, (conversation) => {
      for (const edit of editsOf(conversation).filter(waits)) {
        const find = looseText(edit.find)
        const [piece, second] = texts.filter(({ text }) => text.includes(find))
        if (!piece || second || piece.file === file) continue
        edit.file = piece.file
        moved[edit.id] = piece.file
      }
      return conversation
    })
  }
  return moved
}

export async function currentEditorReview(project: ProjectRecord): Promise<CurrentReview | null> {
  const reviews = await listEditorReviews(project.folder)
  const [newest] = reviews
  if (!newest) return null
  const earlier = leftOpen(reviews, isAuthorsHouseCopy(project))
  const returnedVersion = Math.max(
    0,
    ...reviews.flatMap(({ fromEditor }) => (fromEditor.sent ? fromEditor.version : [])),
  )
  return { ...newest.fromEditor, conversationId: newest.id, edits: editsOf(newest), returnedVersion, earlier }
}

/**
 * The ids of the changes that a review has instead of earlier ones: all of the `earlierReturns` of its copy, and of earlier
 * versions the corrections whose words its editor corrects otherwise now.
 */
export async function overtakenBy(project: ProjectRecord, id: string, earlierReturns: string[]): Promise<string[]> {
  const reviews = await listEditorReviews(project.folder)
  const review = reviews.find((review) => review.id === id)
  const { name, sent, version } = review?.fromEditor ?? {}
  const corrections = review && name && sent && !isAuthorsHouseCopy(project) ? correctionsOf(review) : []
  const isCorrected = (edit: SuggestedEdit) => corrections.some((other) => changeSameWords(edit, other))
  const isEarlier = ({ fromEditor }: ReviewConversation) =>
    fromEditor.sent && fromEditor.name === name && fromEditor.version < (version ?? 0)
  const overtaken = reviews.flatMap((earlier) => {
    if (earlierReturns.includes(earlier.id)) return editsOf(earlier)
    return isEarlier(earlier) ? correctionsOf(earlier).filter(isCorrected) : []
  })
  return overtaken.map(({ id }) => id)
}

/** The changes within a paragraph that take no words elsewhere. */
function correctionsOf(review: ReviewConversation): SuggestedEdit[] {
  const edits = editsOf(review)
  const moving = new Set(
    edits.flatMap(({ id, movesTo = [], standsOn }) => (movesTo[0] || standsOn ? [id, ...movesTo] : [])),
  )
  const isInLine = ({ find, replace }: SuggestedEdit) => linesOf(find).length === 1 && linesOf(replace).length === 1
  return edits.filter((edit) => isChange(edit) && isInLine(edit) && !moving.has(edit.id))
}

function changeSameWords(one: SuggestedEdit, other: SuggestedEdit): boolean {
  if (one.file !== other.file || one.find !== other.find) return false
  const [some, others] = [one, other].map(({ find, replace }) => suggestionEdits(find, replace)) as [
    TextEdit[],
    TextEdit[],
  ]
  return some.some(({ from, to }) => others.some((edit) => edit.from < to && from < edit.to))
}

/**
 * The undecided changes and the highlights of all but the newest review: a second editor or an AI app must not end the
 * work on the first one's. With them come the changes that bring their words to other pages, which must stand there
 * before they are cut. A house sends only what it has changed since the last time, and its author may want a page back as
 * it came: so the changes that the author has rejected or written over are returned too.
 */
function leftOpen(reviews: ReviewConversation[], fromHouse: boolean): CurrentReview['earlier'] {
  const known = new Set<string | undefined>()
  const open = new Map<ReviewConversation, SuggestedEdit[]>()
  // Of a review that was opened twice, the later opening has the decisions.
  for (const review of reviews.toSorted((a, b) => b.createdAt - a.createdAt)) {
    const changes = editsOf(review).filter(({ comment }) => !comment)
    const keys = twinKeys(changes)
    const isLeft = (edit: SuggestedEdit) => !edit.outcome || (fromHouse && isNotMade(edit))
    const left = new Set(changes.filter((edit, index) => isLeft(edit) && edit.file && !known.has(keys[index])))
    const leftIds = new Set([...left].map(({ id }) => id))
    const awaited = new Set([...left].flatMap(({ movesTo = [] }) => movesTo))
    // What ended leaves its paragraphs on their page, and so is needed by the change that would bring them.
    const isTied = ({ id, movesTo = [] }: SuggestedEdit) =>
      awaited.has(id) || movesTo.some((other) => leftIds.has(other))
    if (review !== reviews[0] && left.size > 0)
      open.set(
        review,
        changes.filter((edit) => left.has(edit) || isTied(edit)),
      )
    for (const key of keys) known.add(key)
  }
  return [...open].reverse().map(([{ id }, edits]) => ({ conversationId: id, edits }))
}
