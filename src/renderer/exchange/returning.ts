// Return to Author: turns the editor's copy into a review, and hands that to its dialog.
import { copyClosedSays } from '../../shared/exchange/reviewCopy'
import { isAuthorsHouseCopy } from '../../shared/house/houseHandoff'
import { cleanNumbering } from '../../shared/reviews/review'
import { lazy } from '../design/lazy'
import { reviewsOf } from '../reviews/state'
import { copyClosed } from '../root/houseAccess'
import { latest, type Root, sameBookOpen } from '../root/store'
import { readPagesNow } from './reviewCopy'

const ReturnToAuthorDialog = lazy(() => import('./ReturnToAuthorDialog'))

/**
 * Checks that the book is a copy and that it is not closed, then makes the draft from the files
 * and hands it to the dialog. A refusal leaves the open page as it is.
 */
export async function startReturnToAuthor(root: Root): Promise<void> {
  const handoff = root.project?.handoff
  if (!handoff)
    return root.showRefusal(
      'This book was not sent to you by an author, so there is nothing to return. (Open one with Editing > Open a Book from an Author.)',
    )
  if (copyClosed(root)) return root.showRefusal(copyClosedSays(handoff))

  const { api } = root.bookSession
  // Without input, or words typed while the draft is made would be missing from it.
  const draft = await root.leavePage(async () => {
    const [{ reviewFromEditedCopy }, { pagesToReturn }] = await Promise.all([
      import('../editor/review/fromCopy/editedCopy'),
      import('./houseChanges'),
    ])
    const project = await api.refreshProject()
    if (!project) return null
    // The fourth promise gives no value that is used: it holds the draft back until the reviews
    // have loaded, as `pagesToReturn` gets the latest root. A failure of `handoffArrived` only
    // leaves `structure` out, while a failure of `handoffBase` or of reading the pages ends the
    // whole return.
    const [base, now, arrived] = await Promise.all([
      api.handoffBase(),
      readPagesNow(api, project),
      api.handoffArrived().catch(() => null),
      reviewsOf(root).loading,
    ])
    const structure = arrived ? { arrived, numbering: cleanNumbering(project.style) } : undefined
    const { format, chapters, notes } = project
    return reviewFromEditedCopy({
      format,
      chapters,
      notes,
      base,
      now: pagesToReturn(latest(root), base, now, arrived?.pages),
      structure,
      sender: isAuthorsHouseCopy(project) ? 'the author' : undefined,
    })
  })
  // Another book may have been opened while the draft was made. The draft belongs to the first
  // one, so it is dropped.
  if (!draft || !sameBookOpen(root)) return
  root.closeDialog()
  await root.ask(ReturnToAuthorDialog, { handoff, draft })
}
