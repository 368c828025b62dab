// A review once it is in the author's book: its record there, and what the window is told of it.

import type { PageMove } from '../book/pages/pages'
import type { ProjectRecord } from '../book/project'
import type { Numbering, ReviewPage, SuggestedEdit } from './review'

export interface FromEditor {
  /** Empty when the review names nobody. */
  name: string
  version: number
  returnedAt: number
  /** The production note that holds the letter; empty when it could not be written. */
  letterFile: string
  newPages: number
  byHand?: string[]
  /** The words are a person's, so accepting them adds nothing to the AI-words ledger. */
  sent?: boolean
}

export interface ConversationMessage {
  role: string
  text: string
  at: number
  edits?: SuggestedEdit[]
  pages?: ReviewPage[]
}

/** Named after the built-in assistant of earlier versions, whose chats lie in the same folder. */
export interface AssistantConversation {
  id: string
  title: string
  createdAt: number
  updatedAt: number
  messages: ConversationMessage[]
  fromEditor?: FromEditor
}

/** A book's newest review. Its edits carry the outcomes recorded so far. */
export interface CurrentReview extends FromEditor {
  conversationId: string
  edits: SuggestedEdit[]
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

export interface OpenedReview {
  conversationId: string
  edits: SuggestedEdit[]
  summary: { changes: number; remarks: number; pages: number; newPages: number }
  editor: string
  version: number
  letterFile: string
  byHand: string[]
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

export function editsOf({ messages }: AssistantConversation): SuggestedEdit[] {
  return messages.flatMap(({ edits }) => edits ?? [])
}
