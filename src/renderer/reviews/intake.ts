// How a review comes into the open book. Whatever its source, it goes through `takeIn`.

import { inBookOrder, type ProjectRecord } from '../../shared/book/project'
import type { BookApi } from '../../shared/channels/mainWindow'
import { refuse } from '../../shared/errors'
import { isReadOnly } from '../../shared/house/houseCopy'
import { makeQueue } from '../../shared/queue'
import { PAGE_TOLD } from '../../shared/reviews/byHand'
import type { CurrentReview, OpenedReview } from '../../shared/reviews/conversation'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { groupsOf } from '../../shared/values'
import { readLocal, writeLocal } from '../design/localStorage'
import { insertNoteBlocks, placeRemarksOnOpenPage } from '../editor/review/placing'
import { setSectionsOpen } from '../root/sidebarFolds'
import { latest, type Root, sameBookOpen } from '../root/store'
import { arrivalSays, directReviewSays } from './arrivalTexts'
import { isUndecided } from './change'
import { changedSinceSentOf } from './changedSinceSent'
import { changeClosedPage } from './closedPage'
import { decideChanges } from './decideAll'
import { placeWaiting } from './openPage'
import { pageMarksOf } from './pageMarks'
import { adoptBook, fileOfEdit, fileOfPageName, followPages } from './reviewedPages'
import { changesOfReview, pagesToReview, reviewsOf } from './state'

/** Takes up the review that the book had when it was last open. */
export async function resumeReview(root: Root, review: CurrentReview): Promise<void> {
  // A bold change goes in at once, and by then it must be known whether its page has changes of the author's.
  if (sameBookOpen(root)) await changedSinceSentOf(latest(root)).reload()
  await placeDueNotes(root)
  if (!sameBookOpen(root)) return
  reviewsOf(latest(root)).take(review, !!root.settings.outsideBold)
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
  await Promise.all([reviewsOf(root).loading, changedSinceSentOf(root).reload()])
  // Before any change is accepted, which may take away the words that a remark is about.
  const notes = await placeDueNotes(root)
  if (inFront) await openFirstPage(root, edits)
  stopFollowing()
  if (!sameBookOpen(root)) return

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
  reviewsOf(latest(root)).followSplit(opened.movedEdits)
  await placeWaiting(latest(root), { quietly: !inFront, told: opened.lost })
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
  const ordered = project ? inBookOrder(project, edits) : []
  const isToDecide = ({ comment, outcome }: SuggestedEdit) => !comment && !outcome
  const file = ordered.find((edit) => edit.file && isToDecide(edit))?.file
  // A page that cannot be saved stays open and says so itself. The review must come in all the same.
  if (file && sameBookOpen(root)) await root.selectPage(file).catch(() => {})
  await root.pageSession.shown
}

/** Of what is to be done by hand, a review holds only a sentence. */
function pagesByHand({ byHand = [] }: { byHand?: string[] }, project: ProjectRecord | null): Set<string> {
  const names = byHand.flatMap((sentence) => PAGE_TOLD.exec(sentence) ?? [])
  return new Set(names.flatMap((name) => (project && fileOfPageName(name, project)) ?? []))
}

function isNewsIn(folder: string, conversationId: string): boolean {
  const key = `review.noticed:${folder}`
  const isNews = readLocal(key) !== conversationId
  writeLocal(key, conversationId)
  return isNews
}

export async function placeWaitingNotes(root: Root): Promise<void> {
  // The checkout may have brought a newer text. The flush queues behind a check that is already under way.
  await root.pageSession.checkDisk()
  await root.pageSession.flush()
  await placeDueNotes(root)
}

/** Two at once would both make the same Notes. */
const oneByOne = makeQueue()

/**
 * Makes Notes of all remarks in the book's reviews that are none yet, and returns how many. What has no place on its page
 * is in the letter. A page that is missing or cannot be saved gets its Notes when the book is next opened.
 */
function placeDueNotes(root: Root): Promise<number> {
  const { pageSession } = root
  const api = root.api.forBook(root.project?.folder ?? '')

  async function placeOnPage(remarks: SuggestedEdit[], name: string): Promise<number> {
    await pageSession.released()
    const file = remarks[0]?.file
    if (!file || !sameBookOpen(root)) refuse('The page is not in this book now.')
    if (file === pageSession.openFile) {
      const placed = placeRemarksOnOpenPage(latest(root).editor, remarks, name)
      const saved = await pageSession.flush()
      return saved.ok ? placed : refuse(saved.error)
    }
    const { placed } = await changeClosedPage(root, api, file, (doc) => insertNoteBlocks(doc, remarks, name))
    if (placed > 0) await pageSession.rewritten(file)
    return placed
  }

  async function placeAll(): Promise<number> {
    const due = await api.reviewRemarksDue()
    const { project } = latest(root)
    if (!project || !sameBookOpen(root)) return 0
    const readOnly = isReadOnly(project, 'text')
    reviewsOf(latest(root)).setRemarksWaiting(readOnly ? due : [])
    if (readOnly) return 0

    let notes = 0
    for (const { conversationId, name, edits } of due) {
      const remarks = edits.map((edit) => ({ ...edit, file: fileOfEdit(edit, project) }))
      const stopFollowing = followPages(root, remarks)
      const done: string[] = []
      for (const ofPage of groupsOf(remarks, ({ file }) => file)) {
        const placed = await placeOnPage(ofPage, name).catch(() => undefined)
        notes += placed ?? 0
        if (placed !== undefined) done.push(...ofPage.map(({ id }) => id))
      }
      stopFollowing()
      // Where this is lost, the Notes are found on their pages, and not made twice.
      if (done.length > 0) api.reviewNotesMade(conversationId, done).catch(() => {})
    }
    return notes
  }

  return oneByOne(placeAll).catch(() => 0)
}
