// A review that comes again: opened once more, or returned by an editor who went on in the same copy. It brings every change
// anew, of which the author has decided some.

import type { ProjectRecord } from '../../shared/book/project'
import { commentSaid, YOUR_EDITOR } from '../../shared/reviews/byHand'
import { editsOf, twinKeys } from '../../shared/reviews/conversation'
import { tellsLetter } from '../../shared/reviews/letter'
import { isUndecided, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { capitalized, compact, groupBy } from '../../shared/values'
import type { WordCopy } from '../../shared/word/wordReview'
import { textsAsSent } from '../exchange/sendings'
import { isOfReview, type KeyedReview, listEditorReviews, type ReviewConversation } from './conversations'
import type { CopyPage, HouseCopy, SentReview } from './editorsCopy'
import { returnedCopy } from './returnedAgain'

export interface ArrivedReview extends KeyedReview, SentReview {
  openedBefore: boolean
  /** The file of its letter, if it was opened before. */
  knownLetter?: string
  /** The conversations of the returns of the same copy that were opened before, be they of this review. */
  earlierReturns: string[]
  /** The pages of the copy. What the author has decided of an earlier return stays so. */
  copy: CopyPage[]
  /** As they were sent, if the copy was returned since. */
  sent: string[][]
  /** What she has still to decide of that. */
  open: SuggestedEdit[]
  /** A later return has all that the editor still wants. */
  isOver: boolean
}

/** An AI app may have something new to say of words that it has highlighted before. */
const keyOf = ({ page, find, replace, mark, reason }: SuggestedEdit) =>
  JSON.stringify([page, find, replace, mark && reason])

// Only the author takes a highlight off.
const isSettled = ({ outcome, mark }: SuggestedEdit) => !!outcome && (outcome !== 'gone' || !!mark)

/** As it was stored. What had no place may have one now. */
const openedAgain = (review: ReviewConversation): SuggestedEdit[] =>
  editsOf(review).map((edit) =>
    isSettled(edit) ? edit : compact({ ...edit, id: crypto.randomUUID(), outcome: undefined }),
  )

/** What comes again as it was decided stays so, and keeps the id by which it was counted. */
function withDecisions(edits: SuggestedEdit[], earlier: readonly SuggestedEdit[]): SuggestedEdit[] {
  const known = groupBy(earlier.filter(isSettled), keyOf)
  return edits.map((edit) => {
    const { id, outcome } = known.get(keyOf(edit))?.shift() ?? edit
    return compact({ ...edit, id, outcome })
  })
}

/** A review tells only what differs from the copy as sent. A page that has its first name back is renamed too. */
function withNamesBack<R extends Review>(review: R, last?: ReviewConversation): R {
  const renamed = [...(review.renamed ?? [])]
  for (const { file, from, to } of last?.messages.flatMap(({ renamed = [] }) => renamed) ?? [])
    if (!renamed.some((rename) => rename.file === file)) renamed.push({ file, from: to, to: from })
  return { ...review, renamed: renamed.length > 0 ? renamed : undefined }
}

/** What is left to decide of a return. A later review may have the same, which was decided in its place. */
function leftOf(last: ReviewConversation, reviews: readonly ReviewConversation[]): SuggestedEdit[] {
  const later = reviews.filter(({ createdAt }) => createdAt > last.createdAt).map(editsOf)
  const decided = new Set(later.flatMap((edits) => twinKeys(edits).filter((_, index) => edits[index]?.outcome)))
  const keys = twinKeys(editsOf(last))
  return editsOf(last).filter((edit, index) => isUndecided(edit) && !decided.has(keys[index] ?? ''))
}

const removedSaid = (sender: string, { name }: CopyPage) =>
  `${capitalized(sender)} removed the page “${name}”, which came with an earlier review. Take it off from its … menu if you do not want it.`

export async function sinceEarlierReturns(
  project: ProjectRecord,
  arrived: KeyedReview,
  { fromWord, fromHouse, untimed }: { fromWord?: WordCopy; fromHouse?: HouseCopy; untimed?: boolean },
): Promise<ArrivedReview> {
  const reviews = await listEditorReviews(project.folder).catch(() => [])
  const { handoffId, editor, bookVersion, returnedAt } = arrived
  const openings = reviews.filter((opened) => isOfReview(opened, arrived))
  const ofEditor = reviews.filter(({ fromEditor: { name, version } }) => name === editor && version === bookVersion)
  // Nobody can tell which of two editors without a name a copy is from.
  const returns = fromWord || (handoffId && editor) ? ofEditor.filter(({ fromEditor }) => fromEditor.sent) : openings
  // A house tells each time only what it has changed since the last.
  const repeated = fromHouse?.now ? [] : returns
  const [last] = repeated
  const ofLetter = ofEditor.filter(({ messages }) => tellsLetter(messages[0]?.text ?? '', arrived.letter))
  const marks = [...openings, ...(untimed ? ofLetter : [])].flatMap(editsOf).filter(({ mark }) => mark)
  const asSent = fromHouse?.was ?? (await textsAsSent(project.folder, handoffId).catch(() => new Map<string, string>()))
  const [opened] = asSent.size === 0 ? openings : []
  const edits = opened ? openedAgain(opened) : withDecisions(arrived.edits, marks)
  const sender = (fromHouse && editor) || YOUR_EDITOR
  const received = { ...arrived, edits, sender, asSent }
  const { goesOn, ...copy } = await returnedCopy(
    project,
    withNamesBack(received, last),
    { asReturned: fromHouse?.now, fromWord },
    last,
  )
  const isOver = goesOn && !!last && last.fromEditor.returnedAt > returnedAt
  const earlier = goesOn ? returns : openings
  const review: ArrivedReview = {
    ...(goesOn ? withNamesBack(received, last) : received),
    openedBefore: openings.length > 0,
    knownLetter: openings.find(({ fromEditor }) => fromEditor.letterFile)?.fromEditor.letterFile,
    earlierReturns: isOver ? [] : earlier.map(({ id }) => id),
    copy: copy.pages,
    sent: copy.sent,
    open: fromHouse?.open ?? (goesOn && last ? leftOf(last, reviews) : []),
    isOver,
  }
  const removed = copy.pages.filter((page) => page.isNew && page.isRemoved && page.file)
  // The letters of earlier returns have the rest. Of a comment that had a Note, the author may have changed the words since.
  const before = repeated.filter(({ fromEditor }) => fromEditor.returnedAt < returnedAt)
  const told = groupBy(
    before.flatMap((opened) => [
      ...(opened.fromEditor.byHand ?? []),
      ...editsOf(opened).flatMap(({ comment, find, reason }) => (comment ? commentSaid(find, reason) : [])),
    ]),
    (sentence) => sentence,
  )
  review.notPlaceable = [...review.notPlaceable, ...removed.map((page) => removedSaid(sender, page))].filter(
    (sentence) => !told.get(sentence)?.shift(),
  )
  if (copy.renamed.length > 0) review.renamed = [...(review.renamed ?? []), ...copy.renamed]
  // His new pages came with that, too.
  if (isOver) {
    const edits = review.edits.map((edit) => (isUndecided(edit) ? { ...edit, outcome: 'gone' as const } : edit))
    return { ...review, pages: undefined, edits, copy: [], open: [] }
  }
  return review
}
