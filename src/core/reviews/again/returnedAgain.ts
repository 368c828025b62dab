// A review that comes again: opened once more, or returned by an editor who went on in the same copy. That is compared with
// the version that was sent each time, and so brings every change anew. So it goes through the author's decisions on the
// earlier returns, one after the other.

import type { ProjectRecord } from '../../../shared/book/project'
import { editsOf } from '../../../shared/reviews/conversation'
import { tellsLetter } from '../../../shared/reviews/letter'
import { partPageMoves } from '../../../shared/reviews/moves/pageMoves'
import { isUndecided, type Review, type ReviewPage, type SuggestedEdit } from '../../../shared/reviews/review'
import { linesBrought, linesOf } from '../../../shared/reviews/text/lines'
import { hasMostOf } from '../../../shared/reviews/text/phrases'
import { groupsOf } from '../../../shared/values'
import { isOfReview, keyOfReview, listEditorReviews, type ReviewConversation } from '../conversations'
import { addedPages, type CopyPage, sentPages } from '../copyPages'
import { chapterTexts, samePageName } from '../reviewedFiles'
import { openedAgain } from './openedAgain'
import { type Decisions, sinceReturn, withDecided, withDecisions } from './sinceReturn'

export interface ArrivedReview extends Review {
  /** Tells it from others of the same moment, whatever is left of it to decide. */
  key: string
  openedBefore: boolean
  /** The conversations of the returns of the same copy that were opened before. */
  earlierReturns: string[]
  /** Without the pages that are new with this review. */
  copy: CopyPage[]
}

/** The words of a change that is gone may be back, unless it went with the refused end of its move. */
function settledEdits(review: ReviewConversation): SuggestedEdit[] {
  const edits = editsOf(review)
  const refused = new Set(edits.flatMap(({ id, outcome }) => (outcome === 'rejected' ? id : [])))
  // Only the author takes a highlight off.
  return edits.filter(
    ({ outcome, mark, movesTo }) => outcome && (outcome !== 'gone' || mark || movesTo?.some((id) => refused.has(id))),
  )
}

const pagesThatCame = (returns: ReviewConversation[]) =>
  returns.flatMap(({ messages }) => messages.flatMap(({ pages = [] }) => pages))

const renamesOf = (review?: ReviewConversation) => review?.messages.flatMap(({ renamed = [] }) => renamed) ?? []

/** A review tells only what differs from the copy as sent. A page that has its first name back is renamed too. */
function withNamesBack(review: Review, before?: ReviewConversation): Review {
  const renamed = [...(review.renamed ?? [])]
  for (const { file, from, to } of renamesOf(before))
    if (!renamed.some((rename) => rename.file === file)) renamed.push({ file, from: to, to: from })
  return { ...review, renamed }
}

/** Whether the editor went on in the copy of these returns. Who has begun anew in another has taken nothing back. */
function goesOn(returns: ReviewConversation[], { edits, pages = [] }: Review): boolean {
  const [earlier, wordsOf] = [returns.flatMap(editsOf), (edit: SuggestedEdit) => linesOf(edit.find)]
  const changed = new Set(earlier.flatMap(wordsOf))
  const isHisNow = hasMostOf([...edits.map(({ replace }) => replace), ...pages.map(({ text }) => text)].join('\n'))
  return (
    edits.flatMap(wordsOf).some((line) => changed.has(line)) ||
    // What the editor added may come beside another line now, or on another page.
    earlier.flatMap(linesBrought).some(isHisNow) ||
    pagesThatCame(returns).some(
      ({ name, text }) => isHisNow(text) || pages.some((page) => samePageName(page.name, name)),
    )
  )
}

const removedSaid = ({ name }: CopyPage) =>
  `Your editor removed the page “${name}”, which came with an earlier review. Take it off from its … menu if you do not want it.`

/** Two pages may have exchanged their names since. */
function onPagesNow(edits: SuggestedEdit[], returned: ReviewConversation, pages: CopyPage[]): SuggestedEdit[] {
  const renames = renamesOf(returned)
  return edits.map((edit) => {
    const name = renames.find(({ to }) => samePageName(to, edit.page))?.from ?? edit.page
    const page =
      pages.find(({ sentAs }) => samePageName(sentAs, name)) ??
      pages.find(({ file }) => file !== '' && file === edit.file)
    return { ...edit, page: page?.name ?? edit.page }
  })
}

/** An earlier return, as it was opened last, and the times before. */
type Opened = [ReviewConversation, ...ReviewConversation[]]

function decisionsOn(returns: Opened[], sent: CopyPage[], added: CopyPage[]): Decisions[] {
  const known = new Set<string>()
  return returns.map((openings, index) => {
    const [last] = openings
    const edits = onPagesNow(settledEdits(last), last, [...sent, ...added]).filter(({ id }) => !known.has(id))
    for (const { id } of edits) known.add(id)
    const [now, later] = [openings, returns.slice(index + 1).flat()].map((opened) => {
      const pages = new Set<ReviewPage | undefined>(pagesThatCame(opened))
      return added.filter(({ came }) => pages.has(came))
    }) as [CopyPage[], CopyPage[]]
    const asReturned = ({ came }: CopyPage) => (came ? { ...came, text: came.returned ?? came.text } : [])
    return { edits, came: now, comeLater: later.flatMap(asReturned) }
  })
}

/** The review with the author's decisions on it. Of what the editor has changed once more, only that is left to decide. */
export async function sinceEarlierReturns(
  project: ProjectRecord,
  arrived: Review,
  { fromWord, untimed }: { fromWord?: boolean; untimed?: boolean },
): Promise<ArrivedReview> {
  const reviews = await listEditorReviews(project.folder).catch(() => [])
  const { handoffId, editor, bookVersion, returnedAt } = arrived
  const ofEditor = reviews.filter(({ fromEditor: { name, version } }) => name === editor && version === bookVersion)
  // Nobody can tell which of two editors without a name a copy is from.
  const sent = handoffId && editor ? ofEditor.filter(({ fromEditor }) => fromEditor.sent).reverse() : []
  const returns = goesOn(sent, arrived) ? sent : []
  const earlier = returns.filter(({ fromEditor }) => fromEditor.returnedAt < returnedAt)
  const key = keyOfReview(arrived)
  const openings = reviews.filter((opened) => isOfReview(opened, { ...arrived, key }))
  const [last] = openings
  // Newest first, as the openings of each are.
  const opened = groupsOf([...openings, ...earlier.toReversed()], ({ fromEditor }) => fromEditor.returnedAt).reverse()
  const { added, review: received } = addedPages(
    project,
    withNamesBack(arrived, earlier.at(-1)),
    opened.flatMap(pagesThatCame),
  )
  const texts = await chapterTexts(project)
  const ofLetter = ofEditor.filter(({ messages }) => tellsLetter(messages[0]?.text ?? '', arrived.letter))
  const marksOff = untimed ? ofLetter.flatMap(settledEdits).filter(({ mark }) => mark) : []
  const copy = await sentPages(project, received)
  const decisions = decisionsOn(opened, copy, added)
  const review: ArrivedReview = {
    ...received,
    // An AI app quotes words from the middle of paragraphs, which are no paragraphs that move.
    edits: withDecisions(
      handoffId || fromWord ? partPageMoves(arrived.edits, texts, arrived.pages) : arrived.edits,
      marksOff,
    ),
    key,
    openedBefore: last !== undefined,
    earlierReturns: earlier.map(({ id }) => id),
    copy,
  }
  const isOver = returns.some(({ fromEditor }) => fromEditor.returnedAt > returnedAt)
  if (last || isOver) review.copy = decisions.reduce(withDecided, copy)
  if (last) review.edits = onPagesNow(await openedAgain(project, last, reviews), last, review.copy)
  // A later return has all that the editor still wants, and his new pages.
  if (isOver)
    return {
      ...review,
      pages: undefined,
      edits: review.edits.map((edit) => (isUndecided(edit) ? { ...edit, outcome: 'gone' } : edit)),
    }
  if (last) return review
  if (fromWord) return { ...review, edits: withDecisions(review.edits, ofEditor.flatMap(settledEdits)) }
  const removed = added.filter((page) => page.file && !page.now())
  const told = { ...review, notPlaceable: [...review.notPlaceable, ...removed.map(removedSaid)] }
  return decisions.reduce((left, decided) => sinceReturn(project, texts, left, decided), told)
}
