// The edits of a review as changes of the open book.

import { pageNameOf } from '../../shared/book/names'
import { twinKeys } from '../../shared/reviews/conversation'
import { movedTogether } from '../../shared/reviews/merge/movedTogether'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { groupBy, groupsOf, tiedTogether } from '../../shared/values'
import { type Changes, editsOf, idsOf, isOpen, type ProposedChange } from './change'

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
      const { id, file, outcome, takenBack, movesTo, standsOn, reason } = edit
      const twin = outcome ? byRecord.get(id) : twinOf(keys[index])
      const status = outcome ?? (file ? 'waiting' : 'not_found')
      const record = { conversationId, id }
      const change = twin ?? { edit, file, bold: bold && !takenBack, status }
      // Before it is on a page, the author may have moved its words.
      const now = change.status === 'waiting' ? file : change.file
      const tied = { ...change.edit, movesTo, standsOn, reason, decision: undefined }
      return [id, { ...change, edit: tied, file: now, record }]
    }),
  )
  const bringersOf = ({ edit }: ProposedChange) => (edit.movesTo ?? []).flatMap((id) => taken.get(id) ?? [])
  return withDecisions([...taken.values()].map((change) => withPlaces(change, bringersOf(change))))
}

const pageOf = ({ file, edit }: ProposedChange) => (file ? pageNameOf(file) : edit.page)

/**
 * The change with the ids by which the window knows those that bring its words elsewhere. Where these are made, as earlier versions
 * did page by page, only the cut is left.
 */
function withPlaces(change: ProposedChange, bringers: readonly ProposedChange[]): ProposedChange {
  const left = bringers.filter(({ status }) => status !== 'accepted')
  const [made] = isOpen(change) && left.length === 0 ? bringers : []
  const standsOn = made ? pageOf(made) : change.edit.standsOn
  return { ...change, edit: { ...change.edit, movesTo: made ? [] : idsOf(bringers), standsOn } }
}

/** What moves words from page to page is one decision. What has ended of it, ends it all. */
function withDecisions(changes: readonly ProposedChange[]): ProposedChange[] {
  const byId = new Map(changes.map((change) => [change.edit.id, change]))
  const moves = changes.flatMap((from) =>
    (from.edit.movesTo ?? []).flatMap((id) => {
      const to = byId.get(id)
      return to && [from, to].every(({ status }) => status !== 'accepted') ? [[from, to] as const] : []
    }),
  )
  // A part of a paragraph that goes may stay, and be brought by another change of its page.
  const onPages = groupsOf(changes.filter(isOpen), pageOf).flatMap((ofPage) =>
    [...movedTogether(editsOf(ofPage)).values()].map((tied) => tied.flatMap(({ id }) => byId.get(id) ?? [])),
  )
  const groups = tiedTogether([...moves, ...onPages])
  return changes.map((change) => {
    const group = groups.get(change) ?? []
    if (new Set(group.map(pageOf)).size < 2) return change
    const ended = group.find((one) => !isOpen(one))
    const status = ended && isOpen(change) ? ended.status : change.status
    return { ...change, edit: { ...change.edit, decision: group[0]?.edit.id }, status, bold: false }
  })
}
