// A review that is opened once more keeps what the author has decided.

import type { ProjectRecord } from '../../../shared/book/project'
import { pageBlocks } from '../../../shared/pageHtml/pageBlocks'
import { editsOf, twinKeys } from '../../../shared/reviews/conversation'
import { halfSentences } from '../../../shared/reviews/moves/bookMoves'
import { tiedTogether } from '../../../shared/reviews/moves/moves'
import { placeEdits } from '../../../shared/reviews/placing/placeEdits'
import { isChange, type SuggestedEdit } from '../../../shared/reviews/review'
import { compact, groupBy } from '../../../shared/values'
import { readPageText } from '../../book/pages/pageStore'
import type { ReviewConversation } from '../conversations'

/** The edits of a review, each with its decision. Where a later review has the same, that was decided in its place. */
function withDecisionsOnTwins(review: ReviewConversation, reviews: ReviewConversation[]): SuggestedEdit[] {
  const outcomes = new Map<string, SuggestedEdit['outcome']>()
  for (const later of reviews.filter(({ createdAt }) => createdAt > review.createdAt)) {
    const edits = editsOf(later)
    for (const [index, key] of twinKeys(edits).entries()) outcomes.set(key, edits[index]?.outcome ?? outcomes.get(key))
  }
  const edits = editsOf(review)
  const keys = twinKeys(edits)
  return edits.map((edit, index) => ({ ...edit, outcome: edit.outcome ?? outcomes.get(keys[index] ?? '') }))
}

/** The ids of the changes that were gone and whose words are back. Of a move, both ends must be. */
async function backAgain({ folder, format }: ProjectRecord, edits: SuggestedEdit[]): Promise<Set<string>> {
  const gone = edits.filter((edit) => isChange(edit) && edit.outcome === 'gone')
  const back = new Set<string>()
  for (const [file = '', ofPage] of groupBy(gone, ({ file }) => file)) {
    const text = await readPageText(folder, file).catch(() => '')
    const placements = placeEdits(pageBlocks(text, format), ofPage)
    for (const [index, { id }] of ofPage.entries()) if (placements[index]?.status === 'placed') back.add(id)
  }
  const moves = tiedTogether(edits.flatMap(({ id, movesTo = [] }) => movesTo.map((other) => [id, other] as const)))
  for (const { id } of halfSentences(gone, ({ id }) => !back.has(id))) back.delete(id)
  return new Set([...back].filter((id) => moves.get(id)?.every((end) => back.has(end)) ?? true))
}

/** Its edits as they were stored. Those that are left to decide get new ids, and what moves with them is found anew. */
export async function openedAgain(
  project: ProjectRecord,
  review: ReviewConversation,
  reviews: ReviewConversation[],
): Promise<SuggestedEdit[]> {
  const stored = withDecisionsOnTwins(review, reviews)
  const back = await backAgain(project, stored)
  return stored.map((edit) => {
    const isLeft = !edit.outcome || back.has(edit.id)
    const { id, outcome } = isLeft ? { id: crypto.randomUUID() } : edit
    return compact({ ...edit, id, outcome, movesTo: undefined, standsOn: undefined })
  })
}
