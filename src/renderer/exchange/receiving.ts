// Opening what someone else has sent: an author's version, an editor's review, or a book that an editor gives away.
import { renewAssetUrls } from '../../shared/book/pictures/assetUrl'
import { allPages, type ProjectRecord, titleOf } from '../../shared/book/project'
import type { BookTaken, TakingAnswer } from '../../shared/exchange/copies'
import { countText } from '../../shared/values'
import { lazy } from '../design/lazy'
import { loadIntake } from '../reviews/start'
import { openBook } from '../root/shelf'
import { latest, type Root } from '../root/store'
import { inEditorView } from '../root/view'
import { reloadExchange } from './state'

const UnreturnedQuestion = lazy(() => import('./UnreturnedQuestion'))
const ReplacePagesQuestion = lazy(() => import('./ReplacePagesQuestion'))

/**
 * The copy's own title and version come from its handoff; a handoff without them falls back to the
 * project's title and to version 1. `returnWith` completes the last sentence of the notice, so it
 * is passed without a full stop.
 */
function welcomeToCopy(root: Root, { handoff, title }: ProjectRecord, returnWith: string): void {
  root.leaveArea()
  // Asks `latest(root)` because opening the book may have changed the view since `root` was read.
  // The switch is not awaited, so the notice does not wait for it.
  if (!inEditorView(latest(root))) void root.chooseView('editor', true)
  root.showGoodNews(
    `This is your copy of “${handoff?.title ?? title}”, version ${handoff?.version ?? 1}. Edit it as you see fit; add a Note where you want to remark on something. When you are done: ${returnWith}.`,
  )
}

export async function openAuthorBook(root: Root): Promise<void> {
  const copy = await root.bookSession.open(root.api.openBookFromAuthor)
  if (copy) welcomeToCopy(root, copy, 'Editing > Return to Author')
}

/** Opens a version on the server as this account's copy. It asks first when an older copy holds unreturned work. */
export async function openSentVersion(root: Root, handoffId: string, anyway = false): Promise<void> {
  // The second function picks the project to open out of the answer. For an answer with
  // `unreturned` it gives null, so no book is opened, yet the answer itself still comes back for
  // the question below.
  const answer = await root.bookSession.openWith(
    () => root.api.exchangeOpenVersion(handoffId, anyway),
    (answer) => (answer && 'unreturned' in answer ? null : answer),
  )
  if (!answer) return
  if ('unreturned' in answer) {
    // 'new' repeats the request with `anyway` set, and 'old' opens the folder of the older copy.
    // With another answer nothing is opened.
    const choice = await root.ask(UnreturnedQuestion, answer.unreturned)
    if (choice === 'new') await openSentVersion(root, handoffId, true)
    if (choice === 'old') await openBook(latest(root), answer.unreturned.folder)
  } else {
    welcomeToCopy(root, answer, 'Return to Author (at the top of the sidebar)')
    await reloadExchange(root)
  }
}

/** Opens the book that the review is of first, unless it is the open one. */
export async function openServerReview(root: Root, reviewId: string, title?: string): Promise<void> {
  // The order matters: the review's book has to be open and its page shown before `openReview`
  // gets the latest root, or the review would meet the book that was open before.
  const { openReview } = await loadIntake()
  await root.bookSession.open(() => root.api.exchangeReviewBook(reviewId, title))
  await root.pageSession.shown
  await openReview(latest(root), (api) => api.exchangeOpenReview(reviewId))
  await reloadExchange(root)
}

/**
 * `replace` is filled in by `adoptBookFromEditor`: false on the first request, true once the user
 * has agreed to have pages replaced.
 */
export function takeSentBook(root: Root, sentId: string): Promise<void> {
  return adoptBookFromEditor(root, (replace) => root.api.exchangeOpenSentBook(sentId, replace))
}

export function openGivenBookFile(root: Root): Promise<void> {
  return adoptBookFromEditor(root, root.api.openBookFromEditor)
}

type Take = (replace: boolean) => Promise<TakingAnswer | null>

/**
 * Runs `take` once, or twice when the answer is that the book is here already. The second run
 * comes only after a yes to the question. A null answer ends it without a notice.
 */
async function adoptBookFromEditor(root: Root, take: Take, replace = false): Promise<void> {
  const { pageSession } = root
  const answer = await root.leavePage(async () => {
    const answer = await root.bookSession.openWith(
      () => take(replace),
      (answer) => (answer && 'project' in answer ? answer.project : null),
      (answer) => (answer && 'project' in answer && answer.moved) || [],
    )
    // In a replaced book the files have changed under the same names. Picture addresses are
    // renewed first, then each page is announced as rewritten, one after another, once the open
    // page is shown.
    if (answer && 'project' in answer && answer.how === 'replaced') {
      renewAssetUrls()
      await pageSession.shown
      for (const { file } of allPages(answer.project)) await pageSession.rewritten(file)
    }
    return answer
  })
  if (!answer) return
  if ('have' in answer) {
    // This is asked outside `leavePage`, which has ended by now; the repeated call enters it
    // afresh.
    if (await root.ask(ReplacePagesQuestion, answer)) await adoptBookFromEditor(root, take, true)
  } else {
    root.leaveArea()
    root.showGoodNews(takenSays(answer))
    await reloadExchange(root)
  }
}

function takenSays({ project, how, pages }: BookTaken): string {
  const title = titleOf(project)
  return how === 'new'
    ? `“${title}” is yours: a book of your own, from your editor, on your shelf and open now. Your editor is on it already, so Send to Editor goes straight back to them.`
    : `“${title}” now reads as your editor left it: ${countText(pages, 'page')} changed, each earlier version kept in History (a page’s … menu). Your journal was not touched.`
}
