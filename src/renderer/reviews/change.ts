// A change that a review proposes, and what its status says.

import type { EditOutcome } from '../../shared/reviews/review'
import type { PlaceableEdit } from '../editor/review/placing'

/** `placed` is on the open page, though without a mark while another change overlaps it; `waiting` is on any other. */
export type EditStatus = EditOutcome | 'placed' | 'waiting' | 'ambiguous' | 'not_found'

export interface ProposedChange {
  /** Its id is the one that the editor knows. */
  edit: PlaceableEdit
  /** Where its outcome is recorded. The id differs from the edit's when the same review was opened again. */
  record: { conversationId: string; id: string }
  file?: string
  status: EditStatus
  /** If it only adds words, it is accepted as soon as it is placed. */
  bold: boolean
  /** Those that must be made first, so that what goes to other pages stands there before it is taken away. */
  waitsFor: readonly string[]
}

/** By edit id. */
export type Changes = ReadonlyMap<string, ProposedChange>

export const isOpen = ({ status }: ProposedChange) => status === 'placed' || status === 'waiting'
export const isUndecided = (change: ProposedChange) => isOpen(change) && !change.edit.mark
/** One that the author has not taken off. */
export const isHighlight = (change: ProposedChange) => isOpen(change) && change.edit.mark === true

/** Whether all that it waits for is made. */
export function isReady({ changes }: { changes: Changes }, { waitsFor }: ProposedChange): boolean {
  return waitsFor.every((id) => changes.get(id)?.status === 'accepted')
}

/** Those that the author can decide now. */
export function dueChanges(reviews: { changes: Changes }): ProposedChange[] {
  return [...reviews.changes.values()].filter((change) => isUndecided(change) && isReady(reviews, change))
}

/** If none of these can be decided now: the page of the first that can, and for which they wait. */
export function awaitedBy(reviews: { changes: Changes }, waiting: readonly ProposedChange[]): string | undefined {
  if (waiting.some((change) => isReady(reviews, change))) return
  const awaited = new Set(waiting)
  // What is added comes in its turn.
  for (const change of awaited) {
    if (isReady(reviews, change)) return change.file
    for (const first of changesById(reviews.changes, change.waitsFor)) if (isUndecided(first)) awaited.add(first)
  }
}

/** As they stand now. */
export function changesById(changes: Changes, ids: Iterable<string> = []): ProposedChange[] {
  return [...ids].flatMap((id) => changes.get(id) ?? [])
}

/** Whether the words that it takes out stand on another page before it is made. */
export const isLeaving = ({ waitsFor, edit }: ProposedChange) => waitsFor.length > 0 || edit.standsOn !== undefined

/** Whether another page has got words that it takes out. */
export function isBrought(changes: Changes, { waitsFor, edit }: ProposedChange): boolean {
  return edit.standsOn !== undefined || waitsFor.some((id) => changes.get(id)?.status === 'accepted')
}

/** The ids of the changes that bring words which others have cut. Undone, they leave these on no page. */
export function broughtFromCut(changes: Changes): ReadonlySet<string> {
  return new Set([...changes.values()].flatMap(({ status, edit }) => (status === 'accepted' && edit.movesTo) || []))
}

export const editsOf = (changes: readonly ProposedChange[]) => changes.map(({ edit }) => edit)
export const idsOf = (changes: readonly ProposedChange[]) => changes.map(({ edit }) => edit.id)

export function withStatus(changes: ProposedChange[], status: EditStatus): Record<string, EditStatus> {
  return Object.fromEntries(changes.map(({ edit }) => [edit.id, status]))
}

/** Words that are not on their own page are gone for good, which is recorded. */
export function recordable(statuses: Record<string, EditStatus>): Record<string, EditStatus> {
  const entries = Object.entries(statuses)
  return Object.fromEntries(entries.map(([id, status]) => [id, status === 'not_found' ? 'gone' : status]))
}
