// Words that two reviews take from one page, each to a place of its own. They can go to one only.

import type { Range } from '../editor/review/ranges'
import type { ProposedChange } from './change'

/**
 * Of changes that bring words from other pages, those that bring some which one before them brings, too. Only once that is
 * decided can it be told what is left for these.
 */
export function broughtTwice(changes: readonly ProposedChange[]): ProposedChange[] {
  const taken: (Range & { page: unknown; review: string })[] = []
  return changes.filter(({ edit: { takenFrom = [] }, record: { conversationId: review } }) => {
    const own = takenFrom.flatMap(({ doc, cuts }) => cuts.map(({ from, to }) => ({ from, to, page: doc, review })))
    const isSecond = own.some((one) =>
      taken.some(
        (other) => other.page === one.page && other.review !== review && one.from < other.to && other.from < one.to,
      ),
    )
    if (!isSecond) taken.push(...own)
    return isSecond
  })
}
