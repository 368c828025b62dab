// Ties the reviews to the open book and its editor. The engine is loaded only once a book has a review.
import { isReadOnly } from '../../shared/house/houseCopy'
import type { OpenedReview } from '../../shared/reviews/conversation'
import { pauseWriting } from '../editor/review/liveSuggestions'
import { perArrival } from '../root/areaState'
import { follow, followEditor } from '../root/follow'
import type { Root, RootStore } from '../root/store'
import { isOpen } from './change'
import { startChangedSinceSent } from './changedSinceSent'
import { placeSoon, takeDecisions } from './decisions'
import { pageMarksOf } from './pageMarks'
import { rebasedNotes } from './rebasedNotes'
import { adoptBook, followPages } from './reviewedPages'
import { LEFT_TO_DECIDE, marksNotDue, pagesToReview, reviewsOf } from './state'

/** How other areas open a review, without loading the engine at the start. */
export const loadIntake = () => import('./intake')

export function startReviews(store: RootStore) {
  const root = store.getState
  const reviews = () => reviewsOf(root())
  const changes = () => [...reviews().changes.values()]

  function loadCurrent(): void {
    const { project, bookSession } = root()
    if (!project || project.journalOnly) return
    const opened = root()
    const loading = bookSession.api
      .reviewCurrent()
      .then(async (review) => review && (await loadIntake()).resumeReview(opened, review))
    reviews().setLoading(loading.catch(() => {}))
  }

  /** The author may be typing on, and her pages are renamed after their headings. */
  async function takeArrived(review: OpenedReview): Promise<void> {
    // At once: the record that came with the review is soon out of date.
    adoptBook(root(), review)
    const stopFollowing = followPages(root(), review.edits)
    await root().pageSession.flush()
    const { takeIn } = await loadIntake()
    stopFollowing()
    const { project } = root()
    if (project?.folder === review.project.folder) await takeIn(root(), { ...review, project }, true)
  }

  let placedIn = 0
  function onPage({ loadedToken, takesInput, saveState, pageSession }: Root): void {
    // A text that was read anew has no suggestions. One from the cache has, and placing leaves those as they are.
    if (loadedToken !== placedIn) reviews().pageLoaded()
    else if (saveState === 'saved') {
      pauseWriting(root().editor)
      reviews().pageSaved()
      if (changes().some((change) => isOpen(change) && change.file === pageSession.openFile))
        rebasedNotes(root(), pageSession.openFile).set(root().editor.state)
    }
    placedIn = loadedToken
    const waits = changes().some(({ file, status }) => status === 'waiting' && file === pageSession.openFile)
    if (takesInput && (waits || marksNotDue(root()).length > 0)) placeSoon(root)
  }

  return [
    ...startChangedSinceSent(store),
    follow(store, perArrival, loadCurrent),
    followEditor(store, (editor) => {
      takeDecisions(editor, root)
      editor.on('editWanted', async (id, words) => (await import('./editRequest')).copyEditRequest(root(), id, words))
    }),
    follow(
      store,
      ({ loadedToken, takesInput, saveState }) => [loadedToken, takesInput, saveState === 'saved'],
      () => onPage(root()),
    ),
    follow(
      store,
      ({ current }) => current,
      () => {
        // What had no place on a page is told only there.
        const { refusalAbout = '', dropNotice } = root()
        const { edit } = reviews().changes.get(refusalAbout) ?? {}
        if (edit && !edit.decision && edit.standsOn === undefined) dropNotice(refusalAbout)
      },
    ),
    follow(
      store,
      (root) => [reviewsOf(root).changes],
      () => {
        const pages = pagesToReview(reviews())
        pageMarksOf(root()).markOnly(pages)
        if (pages.size === 0) root().dropNotice(LEFT_TO_DECIDE)
      },
    ),
    follow(
      store,
      ({ project }) => [project],
      () => reviews().noteMissingPages(),
    ),
    follow(
      store,
      ({ project }) => project?.chapters.length,
      // What is to be cut on the open page may have stood on one that is in the Trash now.
      () => reviews().changes.size > 0 && placeSoon(root),
    ),
    follow(
      store,
      (root) =>
        !!root.project &&
        !isReadOnly(root.project, 'text') &&
        root.takesInput &&
        reviewsOf(root).remarksWaiting.length > 0,
      (due) => due && loadIntake().then(({ placeWaitingNotes }) => placeWaitingNotes(root())),
    ),
    root().onPagesMoved((moves) => {
      pageMarksOf(root()).followMoves(moves)
      reviews().followMoves(moves)
    }),
    root().api.onReviewArrived(takeArrived),
  ]
}
