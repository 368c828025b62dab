// A change that a review proposes, where it is now, and what has become of it.

import type { EditOutcome } from '../../shared/reviews/review'
import type { PlaceableEdit } from '../editor/review/placing'

/**
 * `placed` is on the open page, though without a mark while another change overlaps it; `waiting` is on any other. The words of an
 * `ambiguous` one stand twice. `not_found` is one whose page is in the Trash, or a highlight without its words: they may come back.
 */
export type EditStatus = EditOutcome | 'placed' | 'waiting' | 'ambiguous' | 'not_found'

export interface ProposedChange {
  /** Its id is the one that the editor knows. */
  edit: Omit<PlaceableEdit, 'file' | 'outcome'>
  /** Where its outcome is recorded. The id differs from the edit's when the same review was opened again. */
  record: { conversationId: string; id: string }
  /** The page on which it is now. */
  file?: string
  status: EditStatus
  /** If it only adds words, it is accepted as soon as it is placed. */
  bold: boolean
}

/** By edit id. */
export type Changes = ReadonlyMap<string, ProposedChange>

export const isOpen = ({ status }: ProposedChange) => status === 'placed' || status === 'waiting'
export const isUndecided = (change: ProposedChange) => isOpen(change) && !change.edit.mark
/** One that the author has not taken off. */
export const isHighlight = (change: ProposedChange) => isOpen(change) && change.edit.mark === true

/** Its words stand on a page that came with the review, and there is only to decide whether they leave their old one. */
export const standsOnNewPage = ({ edit }: ProposedChange) => edit.standsOn !== undefined && !edit.movesTo?.length

/** On this page. */
export const undecidedOn = (changes: Changes, file?: string) =>
  [...changes.values()].filter((change) => change.file === file && isUndecided(change))

/** As they stand now. */
export function changesById(changes: Changes, ids: Iterable<string> = []): ProposedChange[] {
  return [...ids].flatMap((id) => changes.get(id) ?? [])
}

/** Those that are decided with one of these: words move between them, from page to page. */
export function withTied(changes: Changes, some: readonly ProposedChange[]): ProposedChange[] {
  const decisions = new Set(some.flatMap(({ edit }) => edit.decision ?? []))
  if (decisions.size === 0) return [...some]
  const tied = [...changes.values()].filter(({ edit }) => edit.decision && decisions.has(edit.decision))
  return [...new Set([...some, ...tied])]
}

export const editsOf = (changes: readonly ProposedChange[]) => changes.map(({ edit }) => edit)
export const idsOf = (changes: readonly ProposedChange[]) => changes.map(({ edit }) => edit.id)

export function withStatus(changes: ProposedChange[], status: EditStatus): Record<string, EditStatus> {
  return Object.fromEntries(changes.map(({ edit }) => [edit.id, status]))
}

/** What placing has found, as statuses. Words that are not on their own page are gone for good, which is recorded. */
export function recordable(statuses: Record<string, EditStatus>): Record<string, EditStatus> {
  const entries = Object.entries(statuses)
  return Object.fromEntries(entries.map(([id, status]) => [id, status === 'not_found' ? 'gone' : status]))
}
