// Accept All in Book and Reject All in Book.

import { pageNameOf } from '../../shared/book/names'
import { hasPage } from '../../shared/book/project'
import type { BookApi } from '../../shared/channels/mainWindow'
import { errorText } from '../../shared/errors'
import { makeQueue } from '../../shared/queue'
import { countText, groupsOf, listText } from '../../shared/values'
import { forPlatform } from '../design/platform'
import { acceptInDoc, acceptOnOpenPage } from '../editor/review/placing'
import { rejectSuggestions, withdrawSuggestions } from '../editor/review/suggestions'
import { latest, type Root, sameBookOpen } from '../root/store'
import { broughtTwice } from './broughtTwice'
import {
  broughtFromCut,
  editsOf,
  idsOf,
  isReady,
  isUndecided,
  type ProposedChange,
  recordable,
  withStatus,
} from './change'
import { changedSinceSentOf } from './changedSinceSent'
import { changeClosedPage, pageReader } from './closedPage'
import { followMoved, returnCuts } from './movedCorrections'
import { correctionsOfMoved, endHalfMoves, MOVED_TWICE, prepareMoves, stagesOf } from './movedParagraphs'
import { placeChanges, placeWaiting } from './openPage'
import { findMisplaced, keepDeletedMoves } from './standingWords'
import { changesNow, type Decision, LEFT_TO_DECIDE, marksNotDue, misplacedSays, reviewsOf } from './state'
import { tiedChanges } from './tiedChanges'

interface Decided {
  done: number
  pages: number
  /** The page that was decided in the editor, where it can be undone. */
  inEditor?: string
  /** What the author should know of the others. With `about`, it may be over before she has closed the warning. */
  toTell: { says: string; about?: string }[]
}

/** Rejected, they would leave words on no page, or on two. */
const LEFT_TO_BRING =
  'What brings words from a page that does not have them any more is left for you to decide on its own page.'

/** Returns the ids of those that could be made only in part. */
function decideOnOpenPage(root: Root, changes: ProposedChange[], decision: Decision): string[] {
  if (decision === 'rejected') {
    rejectSuggestions(root.editor, idsOf(changes))
    reviewsOf(root).setStatuses(withStatus(changes, 'rejected'))
    return []
  }
  withdrawSuggestions(root.editor, marksNotDue(root))
  placeChanges(root, changes)
  const inPart = acceptOnOpenPage(root.editor, editsOf(changesNow(root, changes).filter(isUndecided)))
  // The first editor's words may stand where the second's were to come.
  placeChanges(root, changesNow(root, changes).filter(isUndecided))
  return inPart
}

/** As `decideOnOpenPage`. */
async function decideOnClosedPage(
  root: Root,
  api: BookApi,
  file: string,
  changes: ProposedChange[],
  decision: Decision,
): Promise<string[]> {
  const { setStatuses } = reviewsOf(root)
  let inPart: string[] = []
  if (decision === 'rejected') setStatuses(withStatus(changes, 'rejected'))
  else if (!root.project || !hasPage(root.project, file)) setStatuses(withStatus(changes, 'not_found'))
  else {
    const { statuses, findInPart } = await changeClosedPage(root, api, file, (doc) =>
      acceptInDoc(doc, editsOf(changes)),
    )
    inPart = findInPart()
    // Where words stand several times, the page shows which of them each change is for.
    const unclear = changes.filter(({ edit }) => statuses[edit.id] === 'ambiguous')
    setStatuses({ ...recordable(statuses), ...withStatus(unclear, 'waiting') })
  }
  // Also after rejecting: the cached editor state of the page still has the suggestions.
  await root.pageSession.rewritten(file)
  return inPart
}

/** Two at once would each look for words that the other has just changed. */
const oneByOne = makeQueue()

/** Decides those of `changes` that are still open, page after page. The open page takes input meanwhile. */
export function decideChanges(root: Root, changes: ProposedChange[], decision: Decision): Promise<Decided> {
  return oneByOne(() => decidePageByPage(root, changes, decision))
}

function without(changes: readonly ProposedChange[], others: readonly ProposedChange[]): ProposedChange[] {
  const ids = new Set(idsOf(others))
  return changes.filter(({ edit }) => !ids.has(edit.id))
}

/** Those that move words which another review moves elsewhere, with all that is tied to them. */
function movedSecond(root: Root, changes: readonly ProposedChange[]): ProposedChange[] {
  const now = changesNow(root, changes).filter(isUndecided)
  const second = new Set(broughtTwice(now))
  const tied = tiedChanges(reviewsOf(latest(root)).changes).filter((tied) => tied.some((one) => second.has(one)))
  const later = new Set(tied.flat())
  // Those of two reviews may be tied to each other.
  return now.every((change) => later.has(change)) ? [] : now.filter((change) => later.has(change))
}

async function decidePageByPage(root: Root, changes: ProposedChange[], decision: Decision): Promise<Decided> {
  const { api } = root.bookSession
  const changedSinceSent = changedSinceSentOf(root)
  if (decision === 'accepted') await returnCuts(root)
  const open = changesNow(root, changes).filter(isUndecided)
  const notDone: string[] = []
  const inPart: string[] = []
  let inEditor: string | undefined
  let unclear = 0
  const onNoPage = broughtFromCut(reviewsOf(root).changes)
  // Those that are tied to one would end it with them.
  const needed = new Set(
    tiedChanges(reviewsOf(root).changes).flatMap((tied) => {
      const ids = idsOf(tied)
      return ids.some((id) => onNoPage.has(id)) ? ids : []
    }),
  )

  async function decide(changes: ProposedChange[]): Promise<void> {
    await root.pageSession.released()
    const now = latest(root)
    const isDue = (change: ProposedChange) => {
      const [waits, ready] = [change.waitsFor.length > 0, isReady(reviewsOf(now), change)]
      // Rejecting the rest of a move would leave its words on both pages, or on neither.
      const isHalfMade = (waits && ready) || needed.has(change.edit.id)
      return isUndecided(change) && (decision === 'rejected' ? !isHalfMade : ready)
    }
    const ofPage = changesNow(now, changes).filter(isDue)
    const file = ofPage[0]?.file
    if (!file) return
    try {
      if (file !== now.pageSession.openFile) {
        inPart.push(...(await decideOnClosedPage(now, api, file, ofPage, decision)))
        unclear += changesNow(now, ofPage).filter(isUndecided).length
      } else {
        inPart.push(...decideOnOpenPage(now, ofPage, decision))
        inEditor = file
      }
    } catch (failure) {
      notDone.push(`“${pageNameOf(file)}”: ${errorText(failure).replace(/\.$/, '')}`)
    }
  }

  /** Returns those to be looked at once the others are made: only then can it be told what is left for them. */
  async function prepare(changes: readonly ProposedChange[]): Promise<ProposedChange[]> {
    await prepareMoves(root, { quietly: true })
    await keepDeletedMoves(root)
    await followMoved(root, pageReader(root), changesNow(root, changes))
    const corrections = groupsOf(correctionsOfMoved(changesNow(root, changes)), ({ file }) => file)
    for (const ofPage of corrections) await decide(ofPage)
    if (corrections.length > 0) await prepareMoves(root, { quietly: true })
    const later = movedSecond(root, changes)
    await endHalfMoves(root, without(changes, later))
    return later
  }

  await changedSinceSent.reload()
  const second: ProposedChange[] = []
  for (let left = open; left.length > 0; ) {
    const later = decision === 'accepted' ? await prepare(left) : []
    const stages = stagesOf(reviewsOf(latest(root)), changesNow(root, without(left, later)))
    for (const ofPage of stages.flatMap((changes) => groupsOf(changes, ({ file }) => file))) await decide(ofPage)
    left = later
    second.push(...later)
  }
  if (decision === 'accepted') await Promise.allSettled([changedSinceSent.reload(), root.bookSession.refresh()])

  const after = changesNow(root, open)
  const done = after.filter(({ status }) => status === decision)
  const notMade = after.filter((change) => change.status !== decision && !isUndecided(change))
  const notPlaced = unclear + without(notMade, second).length
  // Some may have ended before the rest, as when their page was opened.
  const reviews = new Set(open.map(({ record }) => record.conversationId))
  const ofReviews = [...reviewsOf(latest(root)).changes.values()].filter(({ record }) =>
    reviews.has(record.conversationId),
  )
  const misplaced = await findMisplaced(root, ofReviews)
  const madeInPart = done.filter(({ edit }) => inPart.includes(edit.id)).length
  const isCovered = ({ file }: ProposedChange) => decision === 'accepted' && !!file && file === inEditor
  const left = decision === 'rejected' ? after.filter(isUndecided) : []
  const isHalfTaken = (change: ProposedChange) => change.waitsFor.length > 0 && isReady(reviewsOf(latest(root)), change)
  const takenFrom = new Set(left.filter(isHalfTaken).map(({ file = '' }) => `“${pageNameOf(file)}”`))
  const toTell = [
    notDone.length > 0 && { says: `Not done: ${notDone.join('; ')}.` },
    notPlaced > 0 && { says: `${notPlaced} could not be placed: the words have changed since.` },
    madeInPart > 0 && {
      says: `${madeInPart} could be made only in part: the words have changed since. The letter has the rest.`,
    },
    unclear + notMade.length > notPlaced && { says: MOVED_TWICE },
    after.filter(isUndecided).some(isCovered) && {
      says: `What two editors have changed in one place is left for you to decide on “${pageNameOf(inEditor ?? '')}”.`,
      about: LEFT_TO_DECIDE,
    },
    left.some(({ edit }) => onNoPage.has(edit.id)) && { says: LEFT_TO_BRING, about: LEFT_TO_DECIDE },
    takenFrom.size > 0 && {
      says: `What stands on its new page already is left for you to take from ${listText([...takenFrom])}.`,
      about: LEFT_TO_DECIDE,
    },
    misplaced && { says: misplacedSays(root, misplaced), about: misplaced.id },
  ]
  const pages = new Set(done.map(({ file }) => file)).size
  return { done: done.length, pages, inEditor, toTell: toTell.flatMap((said) => said || []) }
}

export async function decideAllInBook(root: Root, decision: Decision): Promise<void> {
  const { changes, decidingAll, setDecidingAll } = reviewsOf(root)
  if (decidingAll) return
  setDecidingAll(decision)
  // Half of it would leave moved paragraphs on two pages.
  const why = `The changes in this book are still being ${decision}. Wait a moment, then try again.`
  const letGo = root.unsavedWork.hold('decide-all', why, root.project?.folder)
  const deciding = decideChanges(root, [...changes.values()], decision).finally(() => {
    letGo()
    setDecidingAll()
  })
  const { done, pages, inEditor, toTell } = await deciding
  if (!sameBookOpen(root)) return
  await placeWaiting(latest(root), { quietly: true })
  const summary = `${countText(done, 'change')} ${decision} on ${countText(pages, 'page')}.`
  const isShown = inEditor !== undefined && inEditor === root.pageSession.openFile
  const undo = decision === 'accepted' && isShown ? forPlatform(' On this page, ⌘Z puts them back.') : ''
  // The news of the review's arrival would be back once a warning is closed, and has changes to decide.
  root.showGoodNews(null)
  const [about, ...others] = new Set(toTell.map(({ about }) => about))
  if (toTell.length > 0)
    root.showRefusal([summary, ...toTell.map(({ says }) => says)].join(' '), others.length > 0 ? undefined : about)
  else root.showGoodNews(summary + undo)
}
