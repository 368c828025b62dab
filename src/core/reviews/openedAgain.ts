// A review that is opened once more keeps what the author has decided.

import { isChange, type SuggestedEdit } from '../../shared/reviews/review'
import { compact } from '../../shared/values'

/** Its edits as they were stored. Those that are left to decide get new ids, and what moves with them is found anew. */
export function openedAgain(stored: SuggestedEdit[]): SuggestedEdit[] {
  return stored.map((edit) => {
    // The words of a change that is gone may be back.
    const isLeft = !edit.outcome || (isChange(edit) && edit.outcome === 'gone')
    const { id, outcome } = isLeft ? { id: crypto.randomUUID() } : edit
    return compact({ ...edit, id, outcome, movesTo: undefined, standsOn: undefined })
  })
}
