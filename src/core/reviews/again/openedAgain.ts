// A review that is opened once more keeps what the author has decided.

import type { ProjectRecord } from '../../../shared/book/project'
import { pageBlocks } from '../../../shared/pageHtml/pageBlocks'
import { editsOf, twinKeys } from '../../../shared/reviews/conversation'
import { halfSentences } from '../../../shared/reviews/moves/bookMoves'
import { tiedTogether } from '../../../shared/reviews/moves/moves'
import { placeEdits } from '../../../shared/reviews/placing/placeEdits'
import { isChange, type SuggestedEdit } from '../../../shared/reviews/review'
import { type Change, linesBrought, linesOf } from '../../../shared/reviews/text/lines'
import { findPlaces } from '../../../shared/reviews/text/locate'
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

const timesAmong = (lines: readonly string[], line: string) => lines.filter((other) => other === line).length

/** By the id of each end of a move, those of all. */
type Moves = ReadonlyMap<string, readonly string[]>

/** Without the ends of moves whose other ends are not back. */
function withoutHalves(gone: SuggestedEdit[], back: ReadonlySet<string>, moves: Moves): ReadonlySet<string> {
  const whole = new Set([...back].filter((id) => moves.get(id)?.every((end) => back.has(end)) ?? true))
  for (const { id } of halfSentences(gone, ({ id }) => !whole.has(id))) whole.delete(id)
  return whole.size < back.size ? withoutHalves(gone, whole, moves) : whole
}

/** The ids of the changes that were gone and whose words are back. */
async function backAgain({ folder, format }: ProjectRecord, edits: SuggestedEdit[]): Promise<ReadonlySet<string>> {
  const gone = edits.filter((edit) => isChange(edit) && edit.outcome === 'gone')
  const back = new Set<string>()
  for (const [file = '', ofPage] of groupBy(gone, ({ file }) => file)) {
    const blocks = pageBlocks(await readPageText(folder, file).catch(() => ''), format)
    const placements = placeEdits(blocks, ofPage)
    const made = edits.filter((edit) => edit.outcome === 'accepted' && edit.file === file)
    const [standing, brought] = [blocks.map(({ text }) => text.trim()), made.flatMap(linesBrought)]
    // A “Yes.” that another change has put there is not the one that the author has deleted.
    const isAnothers = (line: string) =>
      brought.includes(line) && timesAmong(standing, line) <= timesAmong(brought, line)
    // What she has written since may only be like them.
    const stands = ({ find }: Change) => findPlaces(blocks, find).length > 0
    for (const [index, edit] of ofPage.entries()) {
      const isBack = placements[index]?.status === 'placed' && [edit, edit.rebased ?? edit].some(stands)
      if (isBack && !linesOf(edit.find).some(isAnothers)) back.add(edit.id)
    }
  }
  const moves = tiedTogether(edits.flatMap(({ id, movesTo = [] }) => movesTo.map((other) => [id, other] as const)))
  return withoutHalves(gone, back, moves)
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
    const { id, earlierId, outcome } = isLeft ? { id: crypto.randomUUID(), earlierId: edit.id } : edit
    return compact({ ...edit, id, earlierId, outcome, movesTo: undefined, standsOn: undefined })
  })
}
