// A review that comes again: opened once more, or returned by an editor who went on in the same copy. A copy is compared
// with the version that was sent each time, and so brings every change anew.

import { allPages, type ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { editsOf } from '../../shared/reviews/conversation'
import { pageEditsFromCopy } from '../../shared/reviews/pageEdits'
import { isChange, type Review, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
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

/** The paragraphs that an edit is about, as they read since these changes were made. */
function findSince({ page, find }: SuggestedEdit, made: readonly SuggestedEdit[]): string {
  const now = made.reduce((words, change) => {
    const [before, after, more] = `\n${words}\n`.split(`\n${change.find}\n`)
    const isThere = change.page === page && after !== undefined && more === undefined
    return isThere ? `${before}\n${change.replace}\n${after}`.slice(1, -1) : words
  }, find)
  // Where she has cut them all, nothing would tell their place.
  return now.trim() ? now : find
}

/** The review's edits with her decisions. Of what the editor has changed once more, only that is left to decide. */
export async function withEarlierDecisions(root: string, review: Review): Promise<SuggestedEdit[]> {
  const reviews = await listEditorReviews(root)
  const last = reviews.find((opened) => isOfReview(opened, review))
  if (last) {
    const stored = editsOf(last)
    return review.edits.map((edit, index) => {
      const before = stored[index] ?? edit
      return asDecided({ ...edit, find: before.find }, before)
    })
  }

  const returns = returnsOfCopy(reviews, review)
  const known = new Map<string, SuggestedEdit[]>()
  for (const returned of returns)
    for (const [key, edits] of groupBy(editsOf(returned), keyOf)) if (!known.has(key)) known.set(key, [...edits])
  // Those that come again are still as she accepted them.
  const asBefore = new Set(review.edits.map(keyOf))
  const made = uniqueBy(returns.toReversed().flatMap(editsOf), ({ id }) => id).filter(
    (edit) => isChange(edit) && edit.outcome === 'accepted' && !asBefore.has(keyOf(edit)),
  )
  return review.edits.map((edit) => {
    const before = known.get(keyOf(edit))?.shift()
    if (before || !isChange(edit)) return before ? asDecided(edit, before) : edit
    const since = { ...edit, find: findSince(edit, made) }
    if (since.find === since.replace) return { ...edit, outcome: 'accepted' }
    return asDecided(since, known.get(keyOf(since))?.shift() ?? since)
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
