// Every review that was opened in a book is stored as a conversation, with the author's decision on each edit.

import { createHash } from 'node:crypto'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { refuse } from '../../shared/errors'
import { asId } from '../../shared/ids'
import { makeQueues } from '../../shared/queue'
import {
  type AssistantConversation,
  CONVERSATIONS_DIR,
  cleanChange,
  cleanConversation,
  editsOf,
  type FromEditor,
} from '../../shared/reviews/conversation'
import { AI_EDIT_OUTCOMES, isChange, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { asText, asTextList, compact, isRecord, oneOf } from '../../shared/values'
import { ownDir, ownDirIfThere, peekRecord } from '../book/recordsFolder'
import { namesIn } from '../files/freeName'
import { amendRecord, recordText } from '../files/recordStore'
import { createAtomic } from '../files/writeAtomic'
import { recordAccepted } from './aiLedger'

const INVALID = 'Invalid conversation'

type News = Pick<SuggestedEdit, 'outcome' | 'takenBack' | 'rebased' | 'noteDue'>

/**
 * By book and edit id, since a copy of a book has the same ids. The window reports each once, so one whose write failed goes
 * with the next.
 */
const reported = new Map<string, News>()

/** The stored conversation with what is in memory applied. Undefined when it is not the one of this id. */
function decided(root: string, stored: unknown, id: string): AssistantConversation | undefined {
  const conversation = cleanConversation(stored)
  if (conversation?.id !== id) return undefined
  const asReported = (edit: SuggestedEdit) => compact({ ...edit, ...reported.get(join(root, edit.id)) })
  const messages = conversation.messages.map((message) =>
    compact({ ...message, edits: message.edits?.map(asReported) }),
  )
  return { ...conversation, messages }
}

/** Saves a new conversation. Use `changeConversation` from then on. */
export async function saveConversation(root: string, conversation: AssistantConversation): Promise<void> {
  const name = `${asId(conversation.id) ?? refuse(INVALID)}.json`
  await createAtomic(join(await ownDir(root, CONVERSATIONS_DIR), name), recordText(conversation))
}

export async function loadConversation(root: string, id: string): Promise<AssistantConversation | undefined> {
  return asId(id) ? decided(root, await peekRecord(root, CONVERSATIONS_DIR, `${id}.json`), id) : undefined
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
    const conversation = decided(root, stored, id)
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

/** Anything but an outcome takes the decision on that edit back. */
export async function recordEditOutcomes(root: string, id: string, outcomes: unknown): Promise<void> {
  if (!asId(id) || !isRecord(outcomes)) refuse(INVALID)
  for (const [editId, decided] of Object.entries(outcomes)) {
    const outcome = oneOf(AI_EDIT_OUTCOMES, decided)
    report(root, editId, { outcome, takenBack: outcome ? undefined : true })
  }
  return writeSoon(root, id)
}

/** How edits read among the author's own words since she has written there. */
export async function recordRebased(root: string, id: string, edits: unknown): Promise<void> {
  if (!asId(id) || !isRecord(edits)) refuse(INVALID)
  for (const [editId, rebased] of Object.entries(edits)) report(root, editId, { rebased: cleanChange(rebased) })
  return writeSoon(root, id)
}

/** The pages to which edits went with their words. */
export async function recordFiles(root: string, id: string, files: unknown): Promise<void> {
  if (!isRecord(files)) refuse(INVALID)
  await changeConversation(root, id, (conversation) => {
    for (const edit of editsOf(conversation)) edit.file = asText(files[edit.id]) || edit.file
    return conversation
  })
}

export async function recordNotesMade(root: string, id: string, editIds: unknown): Promise<void> {
  if (!asId(id)) refuse(INVALID)
  for (const editId of asTextList(editIds)) report(root, editId, { noteDue: undefined })
  return writeSoon(root, id)
}

function report(root: string, editId: string, news: News): void {
  const key = join(root, editId)
  if (asId(editId)) reported.set(key, { ...reported.get(key), ...news })
}

/**
 * Accept All in Book asks for this at each page, and to write a long review takes longer than the page: so the calls of a
 * second share one write.
 */
function writeSoon(root: string, id: string): Promise<void> {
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
export type KeyedReview = Review & { key: string }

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
