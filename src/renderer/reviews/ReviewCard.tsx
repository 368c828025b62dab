/*
 * Shows how far the newest review has been decided, as a sidebar card with buttons that lead into
 * the book. The card keeps no state of its own: each render counts afresh from the review state in
 * the store and from the open project, and tells the newest review's changes from those of earlier
 * ones. The click handlers ask for the root at the click, not during the render.
 */
import { hasPage } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { countsSaid } from '../../shared/reviews/conversation'
import { countText } from '../../shared/values'
import { Button } from '../design/Button'
import type { Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { type EditStatus, isHighlight, isUndecided, type ProposedChange } from './change'
import { letterPlace } from './reviewedPages'
import { changesOfReview, highlightsOfReview, ofReview, reviewsOf } from './state'

/**
 * The review keeps the path of its letter even when the page is gone from the project, so the page
 * is looked up before it is selected. A missing letter ends in a refusal that names its place.
 */
async function openReviewLetter({ project, selectPage, showRefusal }: Root, file: string): Promise<void> {
  if (!project) return
  if (hasPage(project, file)) await selectPage(file)
  else showRefusal(`The letter page is no longer in ${letterPlace(project, file)}.`)
}

/**
 * Leaves out 'gone'. The count of changes that no longer apply adds that status itself, while the
 * count of highlights goes without it.
 */
const isNotPlaced = (status: EditStatus) => status === 'not_found' || status === 'ambiguous'

/** Its words may have come back since. */
const isByHand = ({ edit, status }: ProposedChange) =>
  edit.byHand && !['placed', 'accepted', 'rejected'].includes(status)

/** In the sidebar: how far the author is with the book's newest review. */
export function ReviewCard() {
  const root = useGetRoot()
  const reviews = useRoot(reviewsOf)
  const project = useRoot(({ project }) => project)
  // Has to stay below the hook calls, as React needs the same hooks in the same order on each
  // render.
  if (!reviews.review || !project) return null
  const { noun, yours, feedback } = changesFrom(project)
  const { name, version, edits, newPages, byHand = [], letterFile } = reviews.review
  const own = changesOfReview(reviews)
  // An edit marked for doing by hand counts as a change here once its status is placed, accepted
  // or rejected.
  const changes = own.filter((change) => !isByHand(change))
  const remarks = edits.filter(({ comment, byHand }) => comment && !byHand).length
  const highlights = highlightsOfReview(reviews).length
  const unmarked = ofReview(reviews).filter(({ edit, status }) => edit.mark && isNotPlaced(status)).length
  const waiting = reviews.remarksWaiting.flatMap(({ edits }) => edits)
  const open = changes.filter(isUndecided).length
  const all = [...reviews.changes.values()]
  // Subtracts from `own` and not from `open`, which leaves out by-hand changes: an undecided one
  // of this review would otherwise pass for an earlier one. With 5 undecided in all and 2 of them
  // in this review, 3 are earlier.
  const earlier = all.filter(isUndecided).length - own.filter(isUndecided).length
  const unplaced = changes.filter(({ status }) => status === 'gone' || isNotPlaced(status))
  const gone = unplaced.length
  // One change without a file, or with a file the project lacks, is enough for the tooltip to
  // mention missing pages.
  const isPageGone = unplaced.some(({ file }) => !file || !hasPage(project, file))
  // Parts with a count of zero become false and are filtered out where the list is joined, so no
  // stray commas appear.
  const counts = [
    ...countsSaid({ changes: changes.length, remarks, highlights }),
    newPages > 0 && countText(newPages, 'new page'),
    byHand.length > 0 && `${byHand.length} to do by hand (in the letter)`,
  ]
  return (
    <div className="sb-card">
      <p>
        Review of <b>version {version}</b> from <b>{name || yours}</b>: {counts.filter(Boolean).join(', ')}
        {changes.length > 0 && (open > 0 ? ` · ${open.toLocaleString()} still to decide` : ' · all decided')}
        {gone > 0 && (
          <span
            title={`You have rewritten the words these changes were about since the version went, ${isPageGone ? 'or their page is no longer in the book, ' : ''}so they are not on the page to accept or reject. The ${noun}’s letter still lists them.`}
          >
            {` · ${gone.toLocaleString()} ${gone === 1 ? 'no longer applies' : 'no longer apply'}`}
          </span>
        )}
        {unmarked > 0 && (
          <span
            title={`The words they are about are not in the text of their page, or stand there more than once. The ${noun}’s letter still lists them.`}
          >
            {` · ${countText(unmarked, 'highlight')} could not be placed`}
          </span>
        )}
      </p>
      {earlier > 0 && <p className="note">{countText(earlier, 'change')} from earlier reviews still to decide.</p>}
      {waiting.length > 0 && <p className="note">Its remarks become Notes once the Text is checked out to you.</p>}
      {waiting.map(({ id, page, find, reason }) => (
        <p key={id} title={find && `About “${find}”`}>
          <b>{page}:</b> {reason}
        </p>
      ))}
      <div className="actions">
        {all.some(isUndecided) && (
          <Button
            look="primary"
            title="Go to the next change still to decide"
            onClick={async () => (await import('./openPage')).nextChange(root())}
          >
            Next Change
          </Button>
        )}
        {all.some(isHighlight) && (
          <Button
            title="Go to the next passage that is highlighted. Its ✕ takes the highlight off."
            onClick={async () => (await import('./openPage')).nextHighlight(root())}
          >
            Next Highlight
          </Button>
        )}
        {letterFile && (
          <Button
            title={`The ${noun}’s letter, with the list of everything they sent (changes, remarks, new pages), kept under ${letterPlace(project, letterFile)}`}
            onClick={() => openReviewLetter(root(), letterFile)}
          >
            {feedback}
          </Button>
        )}
      </div>
    </div>
  )
}
