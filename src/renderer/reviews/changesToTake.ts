// The edits of a review as changes of the open book.

import { twinKeys } from '../../shared/reviews/conversation'
import { awaitedEdits } from '../../shared/reviews/moves/bookMoves'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { groupBy, groupsOf } from '../../shared/values'
import { type Changes, idsOf, isOpen, type ProposedChange } from './change'

/** By the time that it shows, they do. */
const standsThere = (page: string) => `It stands on “${page}” now.`

function undecidedByTwin(changes: Changes): Map<string | undefined, ProposedChange[]> {
  const keys = new Map<ProposedChange, string | undefined>()
  for (const ofReview of groupsOf([...changes.values()], ({ record }) => record.conversationId)) {
    if (!ofReview.some(isOpen)) continue
    const twins = twinKeys(ofReview.map(({ edit, file }) => ({ ...edit, file })))
    for (const [index, change] of ofReview.entries()) if (isOpen(change)) keys.set(change, twins[index])
  }
  return groupBy([...keys.keys()], (change) => keys.get(change))
}

/**
 * In their order. A review that is opened again has new ids for what is undecided: those edits take over their twins
 * among `known`, which may be on a page. The others may be there under the id of an earlier twin.
 */
export function changesToTake(
  edits: SuggestedEdit[],
  { conversationId, bold }: { conversationId: string; bold: boolean },
  known: Changes,
): ProposedChange[] {
  const undecided = undecidedByTwin(known)
  const twinOf = (key?: string) => undecided.get(key)?.shift()
  const byRecord = new Map([...known.values()].map((change) => [change.record.id, change]))
  const keys = twinKeys(edits)
  const taken = new Map(
    edits.map((edit, index): [string, ProposedChange] => {
      const { id, file, outcome, takenBack } = edit
      const twin = outcome ? byRecord.get(id) : twinOf(keys[index])
      const status = outcome ?? (file ? 'waiting' : 'not_found')
      const record = { conversationId, id }
      const change = twin ?? { edit, file, bold: bold && !takenBack, status }
      // Before it is on a page, the author may have moved its words.
      const now = change.status === 'waiting' ? file : change.file
      return [id, { ...change, file: now, record, waitsFor: [] }]
    }),
  )
  const takenWith = (ids: readonly string[] = []) => ids.flatMap((id) => taken.get(id) ?? [])
  const awaited = awaitedEdits(edits)
  return edits.flatMap(({ id, movesTo, standsOn, reason }) =>
    takenWith([id]).map((change) => {
      const [bringers, first] = [takenWith(movesTo), takenWith(awaited.get(id))]
      const pages = first.flatMap((other) => (bringers.includes(other) ? other.edit.page : []))
      const said = [...pages, ...(standsOn ? [standsOn] : [])].map(standsThere)
      const tied = { movesTo: idsOf(bringers), standsOn, reason: [reason, ...said].join(' ').trim() }
      return { ...change, edit: { ...change.edit, ...tied }, waitsFor: idsOf(first) }
    }),
  )
}
