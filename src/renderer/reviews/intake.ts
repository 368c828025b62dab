// How a review comes into the open book. Whatever its source, it goes through `takeIn`.

import { inBookOrder, type ProjectRecord } from '../../shared/book/project'
import type { BookApi } from '../../shared/channels/mainWindow'
import { isReadOnly } from '../../shared/house/houseCopy'
import { awaitedEdits } from '../../shared/reviews/bookMoves'
import type { CurrentReview, OpenedReview } from '../../shared/reviews/conversation'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { groupsOf } from '../../shared/values'
import { readLocal, writeLocal } from '../design/localStorage'
import { insertNoteBlocks, placeRemarksOnOpenPage } from '../editor/review/placing'
import { setSectionsOpen } from '../root/sidebarFolds'
import { latest, type Root, sameBookOpen } from '../root/store'
import { arrivalSays, directReviewSays } from './arrivalTexts'
import { isUndecided } from './change'
import { asReviewChange, changedSinceSentOf } from './changedSinceSent'
import { changeClosedPage } from './closedPage'
import { decideChanges } from './decideAll'
import { prepareMoves } from './movedParagraphs'
import { placeWaiting } from './openPage'
import { pageMarksOf } from './pageMarks'
import { adoptBook, fileOfEdit, fileOfPageName, followPages } from './reviewedPages'
import { changesOfReview, owedRemarks, pagesToReview, reviewsOf } from './state'

/** Takes up the review that the book had when it was last open. */
export async function resumeReview(root: Root, review: CurrentReview): Promise<void> {
  // A bold change goes in at once, and by then it must be known whether its page has changes of the author's.
  if (sameBookOpen(root)) await changedSinceSentOf(latest(root)).reload()
  if (!sameBookOpen(root)) return
  reviewsOf(latest(root)).take(review, !!root.settings.outsideBold)
  await prepareMoves(root)
  if (!sameBookOpen(root)) return
  const now = latest(root)
  // A review that a later version's has replaced is not taken up again.
  pageMarksOf(now).keepOnly(new Set([...pagesToReview(reviewsOf(now)), ...pagesByHand(review, now.project)]))
  await placeWaiting(now)
}

export function openReviewFile(root: Root): Promise<void> {
  return openReview(root, (api) => api.openReview())
}

export function openWordReview(root: Root): Promise<void> {
  return openReview(root, async () => (await import('../word/wordFiles')).openWordReview(root))
}

export async function openReview(root: Root, request: (api: BookApi) => Promise<OpenedReview | null>): Promise<void> {
  const review = await root.bookSession.whileRenaming(async (api) => {
    const review = await request(api)
    if (review) adoptBook(root, review)
    return review
  })
  if (review) await takeIn(latest(root), review, false)
}

/** The entry for a review that the main process has opened in the open book. Save the open page before that. */
export async function applyArrivedReview(root: Root, review: OpenedReview): Promise<void> {
  adoptBook(root, review)
  await takeIn(latest(root), review, false)
}

/** For a review whose book is adopted. `quietly` leaves the author where they are, and shows no notice. */
export async function takeIn(root: Root, opened: OpenedReview, quietly: boolean): Promise<void> {
  const { project, conversationId, editor: name, version, letterFile, byHand, sent, summary, direct } = opened
  if (project.folder !== root.project?.folder) return
  const bold = !direct && !!root.settings.outsideBold
  const inFront = !quietly && !direct
  if (!quietly) {
    root.closeDialog()
    root.leaveArea()
  }

  // Until the edits are queued they must follow their pages here: an edited heading renames its page when that is left.
  const edits = opened.edits.map((edit) => ({ ...edit, file: fileOfEdit(edit, project) }))
  const stopFollowing = followPages(root, edits)
  // Owed until they are placed: the book may be left first, or be a house copy without its Text.
  reviewsOf(root).oweNotes(conversationId)
  await Promise.all([reviewsOf(root).loading, changedSinceSentOf(root).reload()])
  // Before any change is accepted, which may take away the words that a remark is about.
  const readOnly = isReadOnly(project, 'text')
  const notes = readOnly ? 0 : await placeRemarksAsNotes(root, edits, name)
  if (inFront) await openFirstPage(root, edits)
  stopFollowing()
  if (!sameBookOpen(root)) return
  if (!readOnly && reviewsOf(root).notesOwedBy === conversationId) reviewsOf(root).oweNotes('')

  const { newPages } = summary
  const review = { conversationId, name, version, returnedAt: Date.now(), letterFile, newPages, byHand, sent, edits }
  const byHandPages = pagesByHand(opened, project)
  const replaces = [...reviewsOf(latest(root)).changes.values()].some(
    (change) => isUndecided(change) && opened.overtaken.includes(change.record.id),
  )
  // Before the changes are placed, which may have something to warn of.
  if (inFront && isNewsIn(project.folder, conversationId))
    root.showGoodNews(arrivalSays(opened, { bold, notes, byHandPages: byHandPages.size, replaces }))
  reviewsOf(latest(root)).take(review, bold)
  reviewsOf(latest(root)).drop(opened.overtaken)
  await prepareMoves(root, { quietly: !inFront })
  await placeWaiting(latest(root), { quietly: !inFront })
  // The notice points to the review card, which stands in Behind the Book.
  if (inFront) setSectionsOpen(['working'], true)
  for (const file of byHandPages) pageMarksOf(root).mark(file)
  void changedSinceSentOf(root).reload()

  if (direct) {
    const taken = () => changesOfReview(reviewsOf(latest(root)))
    await decideChanges(latest(root), taken(), 'accepted')
    const missed = taken().filter(({ status }) => status !== 'accepted').length
    if (sameBookOpen(root)) root.showGoodNews(directReviewSays(opened, missed))
  }
}

async function openFirstPage(root: Root, edits: SuggestedEdit[]): Promise<void> {
  const { project } = latest(root)
  const waiting = awaitedEdits(edits)
  const ordered = project ? inBookOrder(project, edits) : []
  const file = ordered.find(({ id, file, comment }) => file && !comment && !waiting.has(id))?.file
  // A page that cannot be saved stays open and says so itself. The review must come in all the same.
  if (file && sameBookOpen(root)) await root.selectPage(file).catch(() => {})
  await root.pageSession.shown
}

function pageNamedIn(sentence: string): string {
  return (/^On “(.+?)”[,:]/.exec(sentence) ?? /the page “(.+?)”/.exec(sentence))?.[1] ?? ''
}

function pagesByHand({ byHand = [] }: { byHand?: string[] }, project: ProjectRecord | null): Set<string> {
  return new Set(byHand.flatMap((sentence) => (project && fileOfPageName(pageNamedIn(sentence), project)) ?? []))
}

function isNewsIn(folder: string, conversationId: string): boolean {
  const key = `review.noticed:${folder}`
  const isNews = readLocal(key) !== conversationId
  writeLocal(key, conversationId)
  return isNews
}

export async function placeOwedNotes(root: Root): Promise<void> {
  // The checkout may have brought a newer text. The flush queues behind a check that is already under way.
  await root.pageSession.checkDisk()
  await root.pageSession.flush()
  const { project } = latest(root)
  const reviews = reviewsOf(latest(root))
  const remarks = owedRemarks(reviews)
  if (!project || !sameBookOpen(root) || remarks.length === 0) return
  reviews.oweNotes('')
  const onPages = remarks.map((edit) => ({ ...edit, file: fileOfEdit(edit, project) }))
  await placeRemarksAsNotes(root, onPages, reviews.review?.name ?? '')
}

/** Returns how many Notes were made. A page that cannot be changed is skipped: the letter lists its remarks too. */
async function placeRemarksAsNotes(root: Root, edits: SuggestedEdit[], name: string): Promise<number> {
  const { pageSession } = root
  const api = root.api.forBook(root.project?.folder ?? '')

  async function placeOnPage(remarks: SuggestedEdit[]): Promise<number> {
    await pageSession.released()
    const file = remarks[0]?.file
    if (!file || !sameBookOpen(root)) return 0
    if (file === pageSession.openFile)
      return asReviewChange(() => placeRemarksOnOpenPage(latest(root).editor, remarks, name))
    const { placed } = await changeClosedPage(root, api, file, (doc) => insertNoteBlocks(doc, remarks, name))
    if (placed > 0) await pageSession.rewritten(file)
    return placed
  }

  const remarks = edits.filter(({ comment }) => comment)
  let notes = 0
  for (const ofPage of groupsOf(remarks, ({ file }) => file)) notes += await placeOnPage(ofPage).catch(() => 0)
  return notes
}
