// Changes that move words between them, on whatever pages. They are made together or not at all.

import { tiedTogether } from '../../shared/reviews/moves/moves'
import { broughtNow, canComeAs } from '../../shared/reviews/moves/pageMoves'
import type { Change } from '../../shared/reviews/text/lines'
import { groupBy } from '../../shared/values'
import type { PlaceableEdit } from '../editor/review/placing'
import { type Changes, editsOf, idsOf, isOpen, type ProposedChange } from './change'

/** In groups, each in the order of the review, and without those that were accepted. */
export function tiedChanges(changes: Changes): (readonly ProposedChange[])[] {
  const open = [...changes.values()].filter(({ status }) => status !== 'accepted')
  const pairs = open.flatMap((change) =>
    [change.edit.id, ...(change.edit.movesTo ?? [])].flatMap((id) => {
      const other = changes.get(id)
      return other && other.status !== 'accepted' ? [[change, other] as const] : []
    }),
  )
  const turns = new Map(open.map((change, turn) => [change, turn]))
  const turnOf = (change: ProposedChange) => turns.get(change) ?? 0
  return [...new Set(tiedTogether(pairs).values())].map((tied) => tied.toSorted((a, b) => turnOf(a) - turnOf(b)))
}

/** The edits that take words to one other page and do nothing else, by the id of the change that brings them. */
function cutsByBringer(tied: readonly ProposedChange[]): Map<string | undefined, PlaceableEdit[]> {
  const bringers = new Set(tied.flatMap(({ edit }) => edit.movesTo ?? []))
  const cuts = tied.filter(
    ({ edit: { id, movesTo }, waitsFor }) =>
      movesTo?.length === 1 && waitsFor.length === 1 && waitsFor[0] === movesTo[0] && !bringers.has(id),
  )
  return groupBy(editsOf(cuts), ({ movesTo }) => movesTo?.[0])
}

/** Of cuts in the words that the author has there now, by id, those that can come to their new page in these. */
export function comingAsCorrected(changes: Changes, corrected: ReadonlyMap<string, Change>): Map<string, Change> {
  const coming = new Map<string, Change>()
  for (const tied of tiedChanges(changes)) {
    const cuts = cutsByBringer(tied)
    for (const { edit } of tied)
      for (const cut of cuts.get(edit.id) ?? []) {
        const rebased = corrected.get(cut.id)
        if (rebased && canComeAs(rebased.find, cut, edit, cuts.get(edit.id) ?? [])) coming.set(cut.id, rebased)
      }
  }
  return coming
}

/** Whether the editor moves words between it and another page, be it on one with that in the author's book. */
function isBetweenPages({ edit, file }: ProposedChange, tied: readonly ProposedChange[]): boolean {
  return tied.some(
    (other) =>
      (other.file !== file || other.edit.page !== edit.page) &&
      (edit.movesTo?.includes(other.edit.id) || other.edit.movesTo?.includes(edit.id)),
  )
}

/**
 * Which of these tied changes, if any, has ended and ends the rest. Those in `dropped` ended only with another. Where words
 * move within their page, that tells what is left to move once one change is gone. Where it can be told which paragraph
 * stays on its old page, the rest goes without it: `rebrought` are the changes that now bring more or less than before.
 */
export function settled(
  tied: readonly ProposedChange[],
  dropped: ReadonlySet<string>,
): { endedBy?: ProposedChange; rebrought: ProposedChange[] } {
  const ended = tied.filter((change) => !dropped.has(change.edit.id) && !isOpen(change))
  const gone = new Set(idsOf(ended.filter(({ status }) => status === 'gone' || status === 'not_found')))
  const cuts = cutsByBringer(tied)
  const staying = new Set<string>()
  const rebrought: ProposedChange[] = []
  for (const change of tied) {
    const { edit } = change
    const own = cuts.get(edit.id) ?? []
    const left = own.filter(({ id }) => gone.has(id))
    const brings = broughtNow(left, { ...edit, ...edit.rebased }, own)
    if (brings !== undefined) for (const { id } of left) staying.add(id)
    if (brings !== edit.brings) rebrought.push({ ...change, edit: { ...edit, brings } })
  }
  const endsRest = (change: ProposedChange) =>
    !staying.has(change.edit.id) && (change.status !== 'gone' || isBetweenPages(change, tied))
  return { endedBy: ended.find(endsRest), rebrought }
}
