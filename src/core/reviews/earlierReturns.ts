// A review that comes again: opened once more, or returned by an editor who went on in the same copy. It brings every change
// anew, of which the author has decided some.

import type { ProjectRecord } from '../../shared/book/project'
import { editsOf } from '../../shared/reviews/conversation'
import { tellsLetter } from '../../shared/reviews/letter'
import { isUndecided, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { compact } from '../../shared/values'
import { isOfReview, keyOfReview, listEditorReviews, type ReviewConversation } from './conversations'
import { type CopyPage, editorsCopy } from './editorsCopy'

export interface ArrivedReview extends Review {
  /** Tells it from others of the same moment, whatever is left of it to decide. */
  key: string
  openedBefore: boolean
  /** The conversations of the returns of the same copy that were opened before, be they of this review. */
  earlierReturns: string[]
  /** The pages of the copy. What the author has decided of an earlier return stays so. */
  copy: CopyPage[]
  /** What she has still to decide of that. */
  open: SuggestedEdit[]
  /** A later return has all that the editor still wants. */
  isOver: boolean
}

/** An AI app may have something new to say of words that it has highlighted before. */
const keyOf = ({ page, find, replace, mark, reason }: SuggestedEdit) =>
  JSON.stringify([page, find, replace, mark && reason])

/** What comes again as it was decided stays so, and keeps the id by which it was counted. What had no place may have one now. */
function withDecisions(edits: SuggestedEdit[], earlier: readonly SuggestedEdit[]): SuggestedEdit[] {
  // Only the author takes a highlight off.
  const isSettled = ({ outcome, mark }: SuggestedEdit) => outcome && (outcome !== 'gone' || mark)
  const known = new Map(earlier.filter(isSettled).map((edit) => [keyOf(edit), edit]))
  return edits.map((edit) => {
    const { id, outcome } = known.get(keyOf(edit)) ?? edit
    return compact({ ...edit, id, outcome })
  })
}

/** A review tells only what differs from the copy as sent. A page that has its first name back is renamed too. */
function withNamesBack(review: Review, last?: ReviewConversation): Review {
  const renamed = [...(review.renamed ?? [])]
  for (const { file, from, to } of last?.messages.flatMap(({ renamed = [] }) => renamed) ?? [])
    if (!renamed.some((rename) => rename.file === file)) renamed.push({ file, from: to, to: from })
  return { ...review, renamed: renamed.length > 0 ? renamed : undefined }
}

const removedSaid = ({ name }: CopyPage) =>
  `Your editor removed the page “${name}”, which came with an earlier review. Take it off from its … menu if you do not want it.`

export async function sinceEarlierReturns(
  project: ProjectRecord,
  arrived: Review,
  { fromWord, untimed }: { fromWord?: boolean; untimed?: boolean },
): Promise<ArrivedReview> {
  const reviews = await listEditorReviews(project.folder).catch(() => [])
  const { handoffId, editor, bookVersion, returnedAt } = arrived
  const key = keyOfReview(arrived)
  const openings = reviews.filter((opened) => isOfReview(opened, { ...arrived, key }))
  const ofEditor = reviews.filter(({ fromEditor: { name, version } }) => name === editor && version === bookVersion)
  // Nobody can tell which of two editors without a name a copy is from.
  const returns = handoffId && editor ? ofEditor.filter(({ fromEditor }) => fromEditor.sent) : openings
  const [last] = returns
  const ofLetter = ofEditor.filter(({ messages }) => tellsLetter(messages[0]?.text ?? '', arrived.letter))
  const marks = untimed ? ofLetter.flatMap(editsOf).filter(({ mark }) => mark) : []
  const decided = [...(fromWord ? ofEditor : []), ...openings].flatMap(editsOf)
  const received = { ...arrived, edits: withDecisions(arrived.edits, [...marks, ...decided]) }
  const { goesOn, ...copy } = await editorsCopy(project, withNamesBack(received, last), last)
  const isOver = goesOn && !!last && last.fromEditor.returnedAt > returnedAt
  const earlier = goesOn ? returns : openings
  const review: ArrivedReview = {
    ...(goesOn ? withNamesBack(received, last) : received),
    key,
    openedBefore: openings.length > 0,
    earlierReturns: isOver ? [] : earlier.map(({ id }) => id),
    copy: copy.pages,
    open: goesOn && last ? editsOf(last).filter(isUndecided) : [],
    isOver,
  }
  const removed = copy.pages.filter((page) => page.isNew && page.isRemoved && page.file)
  review.notPlaceable = [...review.notPlaceable, ...removed.map(removedSaid)]
  if (copy.renamed.length > 0) review.renamed = [...(review.renamed ?? []), ...copy.renamed]
  // His new pages came with that, too.
  if (isOver) {
    const edits = review.edits.map((edit) => (isUndecided(edit) ? { ...edit, outcome: 'gone' as const } : edit))
    return { ...review, pages: undefined, edits, copy: [], open: [] }
  }
  return review
}
