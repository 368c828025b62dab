// Every review that was opened in a book is stored as a conversation, with the author's decision on each edit.

import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { isAuthorsHouseCopy } from '../../shared/house/houseHandoff'
import { asId } from '../../shared/ids'
import { makeQueues } from '../../shared/queue'
import {
  type AssistantConversation,
  CONVERSATIONS_DIR,
  type CurrentReview,
  cleanConversation,
  editsOf,
  type FromEditor,
  twinKeys,
} from '../../shared/reviews/conversation'
import { looseText } from '../../shared/reviews/locate'
import {
  AI_EDIT_OUTCOMES,
  type EditOutcome,
  isChange,
  type Review,
  type SuggestedEdit,
} from '../../shared/reviews/review'
import { compact, isRecord, oneOf } from '../../shared/values'
import { ownDir, ownDirIfThere, peekRecord } from '../book/recordsFolder'
import { namesIn } from '../files/freeName'
import { amendRecord, recordText } from '../files/recordStore'
import { createAtomic } from '../files/writeAtomic'
import { recordAccepted } from './aiLedger'

const INVALID = 'Invalid conversation'

/** By edit id, for all books. The window reports a decision once, so one whose write failed goes with the next. */
const decisions = new Map<string, EditOutcome | undefined>()

/** The stored conversation with the decisions in memory applied. Undefined when it is not the one of this id. */
function decided(stored: unknown, id: string): AssistantConversation | undefined {
  const conversation = cleanConversation(stored)
  if (conversation?.id !== id) return undefined
  const withDecision = (edit: SuggestedEdit) =>
    decisions.has(edit.id) ? compact({ ...edit, outcome: decisions.get(edit.id) }) : edit
  const messages = conversation.messages.map((message) =>
    compact({ ...message, edits: message.edits?.map(withDecision) }),
  )
  return { ...conversation, messages }
}

/** Saves a new conversation. Use `changeConversation` from then on. */
export async function saveConversation(root: string, conversation: AssistantConversation): Promise<void> {
  const name = `${asId(conversation.id) ?? refuse(INVALID)}.json`
  await createAtomic(join(await ownDir(root, CONVERSATIONS_DIR), name), recordText(conversation))
}

export async function loadConversation(root: string, id: string): Promise<AssistantConversation | undefined> {
  return asId(id) ? decided(await peekRecord(root, CONVERSATIONS_DIR, `${id}.json`), id) : undefined
}

/** Read, change, write, queued. Returns what was written; undefined when the book has no such conversation. */
export async function changeConversation(
  root: string,
  id: string,
  change: (conversation: AssistantConversation) => AssistantConversation,
): Promise<AssistantConversation | undefined> {
  const folder = asId(id) && (await ownDirIfThere(root, CONVERSATIONS_DIR))
  if (!folder) return undefined
  let changed: AssistantConversation | undefined
  await amendRecord(join(folder, `${id}.json`), (stored) => {
    const conversation = decided(stored, id)
    changed = conversation && change(conversation)
    return changed
  })
  return changed
}

/** From one write of a conversation to the next. */
const REST_MS = 1000

const inTurn = makeQueues()

/** By conversation, the write that has not begun. It will hold every decision that is made until it does. */
const nextWrites = new Map<string, Promise<void>>()

/**
 * Anything but an outcome takes the decision on that edit back. Accept All in Book calls this for each page, and to
 * write a long review takes longer than the page: so the calls of a second share one write.
 */
export async function recordEditOutcomes(root: string, id: string, outcomes: unknown): Promise<void> {
  if (!asId(id) || !isRecord(outcomes)) refuse(INVALID)
  for (const [editId, outcome] of Object.entries(outcomes))
    if (asId(editId)) decisions.set(editId, oneOf(AI_EDIT_OUTCOMES, outcome))
  const key = join(root, id)
  const waiting = nextWrites.get(key)
  if (waiting) return waiting
  const written = inTurn(key, () => {
    nextWrites.delete(key)
    return writeDecisions(root, id)
  })
  nextWrites.set(key, written)
  void inTurn(key, () => pause(REST_MS))
  return written
}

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

async function writeDecisions(root: string, id: string): Promise<void> {
  const conversation = await changeConversation(root, id, (withDecisions) => withDecisions)
  if (!conversation || conversation.fromEditor?.sent) return
  const accepted = editsOf(conversation).filter((edit) => edit.outcome === 'accepted' && isChange(edit) && !edit.style)
  await recordAccepted(root, accepted)
}

export type ReviewConversation = AssistantConversation & { fromEditor: FromEditor }

/** Newest return first; of a review that was opened twice, the later opening. */
export async function listEditorReviews(root: string): Promise<ReviewConversation[]> {
  const folder = await ownDirIfThere(root, CONVERSATIONS_DIR)
  const reviews: ReviewConversation[] = []
  for (const name of folder ? await namesIn(folder) : []) {
    const conversation = name.endsWith('.json') ? await loadConversation(root, name.slice(0, -5)) : undefined
    if (conversation?.fromEditor) reviews.push({ ...conversation, fromEditor: conversation.fromEditor })
  }
  const returned = ({ fromEditor, createdAt }: ReviewConversation) => fromEditor.returnedAt || createdAt
  return reviews.sort((a, b) => returned(b) - returned(a) || b.createdAt - a.createdAt)
}

/** `key` tells it from others of the same moment, whatever is left of it to decide. */
type KeyedReview = Review & { key: string }

const wordsOf = (edits: SuggestedEdit[]) =>
  JSON.stringify(edits.map(({ page, find, replace, reason }) => [page, find, replace, reason]))

export function keyOfReview({ edits, letter }: Review): string {
  return createHash('sha256')
    .update(letter.trim() + wordsOf(edits))
    .digest('hex')
}

/** Whether it is this review, opened before. Earlier versions of the application stored no key. */
export function isOfReview(
  { messages, fromEditor }: ReviewConversation,
  { key, letter, edits, returnedAt }: KeyedReview,
): boolean {
  if (fromEditor.returnedAt !== returnedAt) return false
  if (fromEditor.key) return fromEditor.key === key
  return messages[0]?.text.startsWith(letter.trim()) === true && wordsOf(editsOf({ messages })) === wordsOf(edits)
}

/** An AI app may return several reviews in one second, which is all that a letter tells of its time. */
export async function isLetterOfAnother(root: string, file: string, review: KeyedReview): Promise<boolean> {
  const reviews = (await listEditorReviews(root)).filter(({ fromEditor }) => fromEditor.letterFile === file)
  return reviews.length > 0 && !reviews.some((stored) => isOfReview(stored, review))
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
  return { ...newest.fromEditor, conversationId: newest.id, edits: editsOf(newest), earlier }
}

/**
 * The undecided changes and the highlights of all but the newest review: a second editor or an AI app must not end the
 * work on the first one's. With them come the changes that bring their words to other pages, which must stand there
 * before they are cut. An editor's review is over once a later version has come back, which is compared anew. A house
 * sends only what it has changed since the last time, and its author may want a page back as it came: so the changes that
 * she has rejected or written over are returned too.
 */
function leftOpen(reviews: ReviewConversation[], fromHouse: boolean): CurrentReview['earlier'] {
  const lastVersion = Math.max(...reviews.map(({ fromEditor }) => fromEditor.version))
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
    const { sent, version } = review.fromEditor
    if (review !== reviews[0] && left.size > 0 && (fromHouse || !sent || version === lastVersion))
      open.set(
        review,
        changes.filter((edit) => left.has(edit) || isTied(edit)),
      )
    for (const key of keys) known.add(key)
  }
  return [...open].reverse().map(([{ id }, edits]) => ({ conversationId: id, edits }))
}
