// A review that comes again: opened once more, or returned by an editor who went on in the same copy. A copy is compared
// with the version that was sent each time, and so brings every change anew.

import { allPages, type ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { PARAGRAPH_BREAK } from '../../shared/reviews/align'
import { editsOf } from '../../shared/reviews/conversation'
import { merged } from '../../shared/reviews/merge'
import { pageEditsFromCopy } from '../../shared/reviews/pageEdits'
import { isChange, type Review, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { withParagraphs } from '../../shared/reviews/rounds'
import { linesOf } from '../../shared/reviews/suggestionEdits'
import { groupBy, uniqueBy } from '../../shared/values'
import { isOfReview, listEditorReviews, type ReviewConversation } from './conversations'
import { samePageName } from './reviewedFiles'

/** Newest first. Nobody can tell which of two editors without a name a copy is from. */
function returnsOfCopy(reviews: ReviewConversation[], { handoffId, editor, bookVersion }: Review) {
  return reviews.filter(({ fromEditor: { sent, name, version } }) =>
    Boolean(handoffId && editor && sent && name === editor && version === bookVersion),
  )
}

const keyOf = ({ page, find, replace, reason }: SuggestedEdit) => JSON.stringify([page, find, replace, reason])

/** What the author decided or took off keeps its id, by which it was counted. */
function asDecided(edit: SuggestedEdit, { id, outcome }: SuggestedEdit): SuggestedEdit {
  // The words of a change that is gone may be back. A highlight goes only by her hand.
  return outcome && (outcome !== 'gone' || edit.mark) ? { ...edit, id, outcome } : edit
}

/** An edit of the text that was sent, for a page on which an earlier one was made or refused. */
function onTopOf({ page, find, replace, outcome }: SuggestedEdit, edit: SuggestedEdit): SuggestedEdit {
  const since = edit.page === page && withParagraphs(edit.find, find, replace)
  // Where she has cut all of it, nothing would tell the place.
  if (!since) return edit
  if (outcome === 'accepted') return { ...edit, find: since }
  const left = merged(linesOf(since), linesOf(edit.replace), linesOf(edit.find))
  return left ? { ...edit, replace: left.join(PARAGRAPH_BREAK) } : edit
}

/** The review's edits with her decisions. Of what the editor has changed once more, only that is left to decide. */
export async function withEarlierDecisions(root: string, review: Review): Promise<SuggestedEdit[]> {
  const reviews = await listEditorReviews(root)
  const last = reviews.find((opened) => isOfReview(opened, review))
  if (last) {
    const stored = editsOf(last)
    return review.edits.map((edit, index) => {
      const before = stored[index] ?? edit
      return asDecided({ ...edit, find: before.find, replace: before.replace }, before)
    })
  }

  const returns = returnsOfCopy(reviews, review)
  const known = new Map<string, SuggestedEdit[]>()
  for (const returned of returns)
    for (const [key, edits] of groupBy(editsOf(returned), keyOf)) if (!known.has(key)) known.set(key, [...edits])
  // Those that come again are as she has decided them, whatever else has changed.
  const asBefore = new Set(review.edits.map(keyOf))
  const decided = uniqueBy(returns.toReversed().flatMap(editsOf), ({ id }) => id).filter(
    (edit) => isChange(edit) && edit.outcome && edit.outcome !== 'gone' && !asBefore.has(keyOf(edit)),
  )
  return review.edits.map((sent) => {
    let edit = sent
    for (const earlier of [undefined, ...(isChange(sent) ? decided : [])]) {
      if (earlier) edit = onTopOf(earlier, edit)
      const before = known.get(keyOf(edit))?.shift()
      if (before) return asDecided(edit, before)
      if (earlier && edit.find === edit.replace) return { ...sent, outcome: earlier.outcome }
    }
    return edit
  })
}

const paragraphsOf = ({ text }: ReviewPage, { format }: ProjectRecord) => pageBlocks(text, format)

/** Has the changes of a page in its place, where an earlier return of the copy has brought it into the book. */
export async function withChangesOfAddedPages(project: ProjectRecord, review: Review): Promise<Review> {
  if (!review.pages) return review
  const earlier = returnsOfCopy(await listEditorReviews(project.folder), review).filter(
    ({ fromEditor }) => fromEditor.returnedAt < review.returnedAt,
  )
  const inBook = allPages(project)
  const added = earlier
    .flatMap(({ messages }) => messages.flatMap(({ pages = [] }) => pages))
    .flatMap((page) => inBook.flatMap(({ file, name }) => (file === page.added ? { page, name } : [])))
  const known = new Map(
    review.pages.flatMap((page) => {
      const before = added.findLast(
        ({ page: { section, name } }) => section === page.section && samePageName(name, page.name),
      )
      return before ? [[page, before]] : []
    }),
  )
  const changes = [...known].map(([page, before]) =>
    pageEditsFromCopy(before.name, paragraphsOf(before.page, project), paragraphsOf(page, project)),
  )
  const edits = changes.flatMap((page) => page.edits.map((edit) => ({ ...edit, id: crypto.randomUUID() })))
  return {
    ...review,
    edits: [...review.edits, ...edits],
    notPlaceable: [...review.notPlaceable, ...changes.flatMap(({ notPlaceable }) => notPlaceable)],
    pages: review.pages.filter((page) => !known.has(page)),
  }
}
