// A review once it is in the author's book: its record there, and what the window is told of it.

import type { PageMove } from '../book/pages/pages'
import type { ProjectRecord } from '../book/project'
import type { Numbering } from '../bookStyle/chapterNumbers'
import {
  asFlag,
  asRecord,
  asText,
  asTextList,
  asTime,
  compact,
  countText,
  isRecord,
  isWhole,
  oneOf,
  onlyTrue,
} from '../values'
import { AI_EDIT_OUTCOMES, cleanEditorColor, type RenamedPage, type ReviewPage, type SuggestedEdit } from './review'
import type { Change } from './text/lines'

/** In the records folder. */
export const CONVERSATIONS_DIR = 'assistant'

export interface FromEditor {
  /** Empty when the review names nobody. */
  name: string
  version: number
  returnedAt: number
  /** Of the review as it arrived. */
  key?: string
  /** The production note that holds the letter; empty when it could not be written. */
  letterFile: string
  newPages: number
  byHand?: string[]
  /** The words are a person's, so accepting them adds nothing to the AI-words ledger. */
  sent?: boolean
}

interface ConversationMessage {
  role: string
  text: string
  at: number
  edits?: SuggestedEdit[]
  pages?: ReviewPage[]
  /** As the review came with them. */
  renamed?: RenamedPage[]
}

/** A page of an editor's copy as he returned it. */
export interface ReturnedPage {
  /** What it was called when it was sent, or when he returned it if he has added it. */
  name: string
  lines: string[]
  /** He has added it. */
  isNew?: true
  /** The file that it became in the author's book. Empty once that is gone. */
  added?: string
}

/** Named after the built-in assistant of earlier versions, whose chats lie in the same folder. */
export interface AssistantConversation {
  id: string
  title: string
  createdAt: number
  updatedAt: number
  messages: ConversationMessage[]
  fromEditor?: FromEditor
  /** The pages of the copy that were not as they had been sent. What he returns next is compared with these. */
  copy?: ReturnedPage[]
}

/** A book's newest review. Its edits carry the outcomes recorded so far. */
export interface CurrentReview extends FromEditor {
  conversationId: string
  edits: SuggestedEdit[]
  /** The latest version that an editor has returned, be it with an earlier review. */
  returnedVersion?: number
  /**
   * What is still to decide of the reviews before it, the oldest first, with the changes that move words to or from it.
   * Of a house's, all that was not accepted.
   */
  earlier?: { conversationId: string; edits: SuggestedEdit[] }[]
}

/** A review's remarks that are not on their pages as Notes yet. */
export interface DueRemarks {
  conversationId: string
  /** Who signs them. */
  name: string
  edits: SuggestedEdit[]
}

/** Of the edits that take paragraphs to other places or bring them there. */
export function idsOfMoving(edits: readonly SuggestedEdit[]): ReadonlySet<string> {
  return new Set(
    edits.flatMap(({ id, movesTo = [], standsOn }) => (movesTo.length > 0 || standsOn ? [id, ...movesTo] : [])),
  )
}

/**
 * For each edit of a review, the same as for its twin: in that of another editor who suggests the same, or in his own when he
 * returns it once more. Two who moved a paragraph may have cut it alike, and put it in different places. Of highlights on the
 * same words, each has its remark.
 */
export function twinKeys(edits: readonly SuggestedEdit[]): string[] {
  const moving = idsOfMoving(edits)
  return edits.map(({ id, file, find, replace, style, by, mark, reason }) =>
    JSON.stringify([file, find, replace, style, moving.has(id) && by, mark && reason.trim()]),
  )
}

/** Where the editor's arrangement of the chapters differs from the book. */
export interface StructureProposal {
  /** One line for each difference. */
  said: string[]
  /** Every page file of the book. */
  order?: string[]
  numbered?: { file: string; numbered: boolean }[]
  numbering?: Numbering
}

interface ReviewSummary {
  changes: number
  remarks: number
  highlights: number
  /** How many pages those are on. */
  pages: number
  newPages: number
}

/** "2 changes", "1 remark", "3 highlights". The changes are counted even if there are none. */
export function countsSaid(
  { changes, remarks, highlights }: Pick<ReviewSummary, 'changes' | 'remarks' | 'highlights'>,
  said = countText,
): string[] {
  const others = [remarks > 0 && said(remarks, 'remark'), highlights > 0 && said(highlights, 'highlight')]
  return [said(changes, 'change'), ...others.filter((other) => other !== false)]
}

export interface OpenedReview {
  conversationId: string
  /** The ids of its editor's earlier changes that it has instead. */
  overtaken: string[]
  edits: SuggestedEdit[]
  /** By their ids, the new files of changes, be they of earlier reviews. */
  movedEdits: Record<string, string>
  /** The ids of the changes whose pages have no place for them, as far as that is known before those are shown. */
  lost: string[]
  summary: ReviewSummary
  editor: string
  version: number
  letterFile: string
  byHand: string[]
  /** Some of those did not come with the review, but tell how it meets the book as it is now. */
  tellsOfBook: boolean
  /** As in `FromEditor`. */
  sent?: boolean
  /** The book with the letter, the renames and the new pages. */
  project: ProjectRecord
  /** How many pages were created. */
  added: number
  renamed?: PageMove[]
  /** Still open: the author declined it, or was not asked. */
  structure?: StructureProposal
  /** The lines of a proposal that the author accepted. */
  structureTaken?: string[]
  /** The window accepts every change at once: an AI app's review of a house's book. */
  direct?: boolean
}

export function cleanChange(change: unknown): Change | undefined {
  return isRecord(change) ? { find: asText(change.find), replace: asText(change.replace) } : undefined
}

function cleanEdit(edit: Record<string, unknown>): SuggestedEdit {
  const optional = (value: unknown) => (typeof value === 'string' ? value : undefined)
  return compact({
    ...edit,
    id: asText(edit.id),
    page: asText(edit.page),
    find: asText(edit.find),
    replace: asText(edit.replace),
    reason: asText(edit.reason),
    file: optional(edit.file),
    by: optional(edit.by),
    isWhole: onlyTrue(edit.isWhole),
    standsOn: optional(edit.standsOn),
    rebased: cleanChange(edit.rebased),
    movesTo: Array.isArray(edit.movesTo) ? asTextList(edit.movesTo) : undefined,
    color: cleanEditorColor(edit.color),
    outcome: oneOf(AI_EDIT_OUTCOMES, edit.outcome),
    takenBack: onlyTrue(edit.takenBack),
    byHand: onlyTrue(edit.byHand),
    noteDue: onlyTrue(edit.noteDue),
  })
}

const cleanReturned = ({ name, lines, isNew, added }: Record<string, unknown>): ReturnedPage =>
  compact({
    name: asText(name),
    lines: asTextList(lines),
    isNew: onlyTrue(isNew),
    added: typeof added === 'string' ? added : undefined,
  })

function cleanMessage(message: Record<string, unknown>): ConversationMessage {
  const records = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : undefined)
  return compact({
    ...message,
    role: asText(message.role),
    text: asText(message.text),
    at: asTime(message.at),
    edits: records(message.edits)?.map(cleanEdit),
    // `createPage` checks a page before it is written.
    pages: records(message.pages) as ReviewPage[] | undefined,
    renamed: records(message.renamed) as RenamedPage[] | undefined,
  })
}

function cleanFromEditor(from: Record<string, unknown>): FromEditor {
  const byHand = asTextList(from.byHand)
  return compact({
    name: asText(from.name),
    version: isWhole(from.version, 1) ? from.version : 1,
    returnedAt: asTime(from.returnedAt),
    key: asText(from.key) || undefined,
    letterFile: asText(from.letterFile),
    newPages: isWhole(from.newPages, 0) ? from.newPages : 0,
    byHand: byHand.length > 0 ? byHand : undefined,
    sent: asFlag(from.sent),
  })
}

/** Fields that it does not know are kept, since the result is written back. */
export function cleanConversation(value: unknown): AssistantConversation | undefined {
  const stored = asRecord(value)
  if (!Array.isArray(stored.messages)) return undefined
  return compact({
    ...stored,
    id: asText(stored.id),
    title: asText(stored.title),
    createdAt: asTime(stored.createdAt),
    updatedAt: asTime(stored.updatedAt),
    messages: stored.messages.filter(isRecord).map(cleanMessage),
    fromEditor: isRecord(stored.fromEditor) ? cleanFromEditor(stored.fromEditor) : undefined,
    copy: Array.isArray(stored.copy) ? stored.copy.filter(isRecord).map(cleanReturned) : undefined,
  })
}

/** Undefined when the conversation names none of the pages that moved. A move to '' is of a page that is gone. */
export function withPagesMoved(stored: unknown, moves: PageMove[]): AssistantConversation | undefined {
  const conversation = cleanConversation(stored)
  if (!conversation?.fromEditor) return undefined
  const targets = new Map<unknown, string>(moves.map(({ from, to }) => [from, to]))
  let moved = false
  function follow<Key extends string>(record: { [key in Key]?: string }, key: Key): void {
    const to = targets.get(record[key])
    if (to === undefined) return
    record[key] = to
    moved = true
  }
  follow(conversation.fromEditor, 'letterFile')
  for (const edit of editsOf(conversation)) follow(edit, 'file')
  for (const page of conversation.copy ?? []) follow(page, 'added')
  for (const page of conversation.messages.flatMap(({ pages }) => pages ?? [])) {
    follow(page, 'added')
    follow(page, 'afterFile')
  }
  return moved ? conversation : undefined
}

export function editsOf({ messages }: Pick<AssistantConversation, 'messages'>): SuggestedEdit[] {
  return messages.flatMap(({ edits }) => edits ?? [])
}

/** By the name that `letterPageName` gives it, with the number that a second letter of the day gets. */
export function isReviewLetterPage(name: string): boolean {
  return /^\d{4}-\d\d-\d\d Review from .+ - v\d+( \d+)?$/.test(name)
}
