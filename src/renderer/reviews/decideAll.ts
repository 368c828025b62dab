// Accept All in Book and Reject All in Book.

import { bookPage } from '../../shared/book/project'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import type { BookApi } from '../../shared/channels/mainWindow'
import { errorText } from '../../shared/errors'
import { makeQueue } from '../../shared/queue'
import { countText, groupsOf } from '../../shared/values'
import { forPlatform } from '../design/platform'
import { liveIds } from '../editor/review/liveSuggestions'
import { acceptInDoc, acceptOnOpenPage } from '../editor/review/placing'
import { rebasedEdits } from '../editor/review/rebasedEdits'
import { rejectSuggestions, withdrawSuggestions } from '../editor/review/suggestions'
import { nameAfterHeading } from '../pages/state'
import { latest, type Root, sameBookOpen } from '../root/store'
import {
  editsOf,
  idsOf,
  isUndecided,
  type ProposedChange,
  recordable,
  standsOnNewPage,
  withStatus,
  withTied,
} from './change'
import { changedSinceSentOf } from './changedSinceSent'
import { changeClosedPage } from './closedPage'
import { makeInFiles, prepareMoves } from './movesBetweenPages'
import { placeChanges, placeWaiting } from './openPage'
import { changesNow, type Decision, LEFT_TO_DECIDE, marksNotDue, reviewsOf } from './state'
import { doubledIn, keepDeleted } from './wordsOnNewPages'

interface Decided {
  /** Those that were to be decided. */
  changes: ProposedChange[]
  /** Why some pages could not be changed. */
  notDone: string[]
  /** The ids of those that could be made only in part. */
  inPart: string[]
  /** How many wait until the author sees them, as their words stand several times on a page. */
  unclear: number
  /** For each undo step in the editor, its page. */
  inEditor: string[]
}

/** Returns the ids of those that could be made only in part. */
function decideOnOpenPage(root: Root, changes: ProposedChange[], decision: Decision): string[] {
  if (decision === 'rejected') {
    rejectSuggestions(root.editor, idsOf(changes))
    reviewsOf(root).setStatuses(withStatus(changes, 'rejected'))
    return []
  }
  withdrawSuggestions(root.editor, marksNotDue(root))
  placeChanges(root, changes)
  // A move without its mark beside another change would be made here and not on its other page, or the other way round.
  const live = liveIds(root.editor.state)
  const due = changesNow(root, changes).filter(({ edit }) => !edit.decision || live.has(edit.id))
  const inPart = acceptOnOpenPage(root.editor, editsOf(due.filter(isUndecided)))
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
  const { project } = latest(root)
  const page = project ? bookPage(project, file) : undefined
  let inPart: string[] = []
  let name: string | undefined
  if (decision === 'rejected') setStatuses(withStatus(changes, 'rejected'))
  else {
    const { statuses, findInPart } = await changeClosedPage(root, api, file, (doc) => {
      const made = acceptInDoc(doc, editsOf(changes))
      name = project && page ? nameAfterHeading(project, page, doc, made.doc) : undefined
      return made
    })
    inPart = findInPart()
    // Where words stand several times, the page shows which of them each change is for.
    const unclear = changes.filter(({ edit }) => statuses[edit.id] === 'ambiguous')
    setStatuses({ ...recordable(statuses), ...withStatus(unclear, 'waiting') })
  }
  // Also after rejecting: the cached editor state of the page still has the suggestions.
  await root.pageSession.rewritten(file)
  if (name) await root.bookSession.renameChapter(file, name)
  return inPart
}

/** Two at once would each look for words that the other has just changed. */
const oneByOne = makeQueue()

/** Decides those of `changes` that are still open, page after page. The open page takes input meanwhile. */
export function decideChanges(root: Root, changes: ProposedChange[], decision: Decision): Promise<Decided> {
  return oneByOne(() => decidePageByPage(root, changes, decision))
}

/** Accepts what moves between pages, in the author's words by now. Returns the open page if that has changed. */
async function acceptMoves(root: Root, changes: readonly ProposedChange[]): Promise<string | undefined> {
  await root.pageSession.released()
  await prepareMoves(root, changes)
  const now = latest(root)
  const { openFile } = now.pageSession
  const left = () => changesNow(root, changes).filter(isUndecided)
  const here = left().filter(({ file }) => file === openFile)
  if (here.length > 0) decideOnOpenPage(now, here, 'accepted')
  // The files of the other pages follow before that.
  await now.pageSession.flush()
  await now.pageSession.whileClosed(async () => {
    const open = left().filter(({ file }) => file === now.pageSession.openFile)
    const onOthers = new Set(withTied(reviewsOf(latest(root)).changes, open))
    const lost = await makeInFiles(
      now,
      left().filter((change) => !onOthers.has(change)),
    )
    reviewsOf(latest(root)).setStatuses(withStatus(lost, 'gone'))
  })
  return here.length > 0 ? openFile : undefined
}

async function decidePageByPage(root: Root, changes: ProposedChange[], decision: Decision): Promise<Decided> {
  const { api } = root.bookSession
  const changedSinceSent = changedSinceSentOf(root)
  const open = changesNow(root, withTied(reviewsOf(latest(root)).changes, changes)).filter(isUndecided)
  const decided: Decided = { changes: open, notDone: [], inPart: [], unclear: 0, inEditor: [] }

  const fail = (failure: unknown, page = '') => {
    decided.notDone.push(page + errorText(failure).replace(/\.$/, ''))
  }

  async function decide(changes: ProposedChange[]): Promise<void> {
    await root.pageSession.released()
    const now = latest(root)
    const ofPage = changesNow(now, changes).filter(isUndecided)
    const file = ofPage[0]?.file
    if (!file) return
    try {
      if (file !== now.pageSession.openFile) {
        decided.inPart.push(...(await decideOnClosedPage(now, api, file, ofPage, decision)))
        decided.unclear += changesNow(now, ofPage).filter(isUndecided).length
      } else {
        decided.inPart.push(...decideOnOpenPage(now, ofPage, decision))
        decided.inEditor.push(file)
      }
    } catch (failure) {
      fail(failure, `“${shownNames(root.project)({ file })}”: `)
    }
  }

  await changedSinceSent.reload()
  if (decision === 'accepted') await keepDeleted(root, open, true)
  const [moving, standing, staying] = [
    open.filter(({ edit }) => edit.decision),
    open.filter(standsOnNewPage),
    open.filter((change) => !change.edit.decision && !standsOnNewPage(change)),
  ]
  const decideEach = async (changes: ProposedChange[]) => {
    for (const ofPage of groupsOf(changes, ({ file }) => file)) await decide(ofPage)
  }
  if (decision === 'rejected') await decideEach(open)
  else {
    // What is corrected in paragraphs that move goes along with them, and their marks would keep it from being made. Without
    // these, they are found by what the author has there now.
    void reviewsOf(latest(root)).noteRebased(rebasedEdits(root.editor.state))
    withdrawSuggestions(root.editor, idsOf(moving))
    await decideEach(staying)
    // Two editors may take the same words to different pages.
    for (const moves of groupsOf(moving, ({ record }) => record.conversationId)) {
      const file = await acceptMoves(root, moves).catch(fail)
      if (file) decided.inEditor.push(file)
    }
    // What comes may be told its place by what goes.
    await decideEach(standing)
  }
  if (decision === 'accepted') await Promise.allSettled([changedSinceSent.reload(), root.bookSession.refresh()])
  return decided
}

/** What the author should know of those that are not as she wanted. With `about`, it may be over before she has closed the warning. */
async function leftToTell(
  root: Root,
  decision: Decision,
  { changes, notDone, inPart, unclear, inEditor }: Decided,
): Promise<{ says: string; about?: string }[]> {
  const done = changes.filter(({ status }) => status === decision)
  const notMade = changes.filter((change) => change.status !== decision && !isUndecided(change))
  const notPlaced = unclear + notMade.length
  const madeInPart = done.filter(({ edit }) => inPart.includes(edit.id)).length
  const covered = changes.find((change) => isUndecided(change) && inEditor.includes(change.file ?? ''))
  const toTell = [
    notDone.length > 0 && { says: `Not done: ${notDone.join('; ')}.` },
    notPlaced > 0 && { says: `${notPlaced} could not be placed: the words have changed since.` },
    madeInPart > 0 && {
      says: `${madeInPart} could be made only in part: the words have changed since. The letter has the rest.`,
    },
    decision === 'accepted' &&
      covered?.file && {
        says: `What two editors have changed in one place is left for you to decide on “${shownNames(root.project)(covered)}”.`,
        about: LEFT_TO_DECIDE,
      },
    await doubledIn(root, changes),
  ]
  return toTell.flatMap((said) => said || [])
}

export async function decideAllInBook(root: Root, decision: Decision): Promise<void> {
  const { changes, decidingAll, setDecidingAll } = reviewsOf(root)
  if (decidingAll) return
  setDecidingAll(decision)
  // Half of it would leave moved paragraphs on two pages.
  const why = `The changes in this book are still being ${decision}. Wait a moment, then try again.`
  const letGo = root.unsavedWork.hold('decide-all', why, root.project?.folder)
  const deciding = decideChanges(root, [...changes.values()], decision).then(async (decided) => {
    const after = { ...decided, changes: changesNow(root, decided.changes) }
    return { ...after, toTell: await leftToTell(root, decision, after) }
  })
  const after = await deciding.finally(() => {
    letGo()
    setDecidingAll()
  })
  if (!sameBookOpen(root)) return
  await placeWaiting(latest(root), { quietly: true })
  const { toTell } = after
  const done = after.changes.filter(({ status }) => status === decision)
  const pages = new Set(done.map(({ file }) => file)).size
  const summary = `${countText(done.length, 'change')} ${decision} on ${countText(pages, 'page')}.`
  const isShown = after.inEditor.length === 1 && after.inEditor[0] === root.pageSession.openFile
  const undo = decision === 'accepted' && isShown ? forPlatform(' On this page, ⌘Z puts them back.') : ''
  // The news of the review's arrival would be back once a warning is closed, and has changes to decide.
  root.showGoodNews(null)
  const [about, ...others] = new Set(toTell.map(({ about }) => about))
  if (toTell.length > 0)
    root.showRefusal([summary, ...toTell.map(({ says }) => says)].join(' '), others.length > 0 ? undefined : about)
  else root.showGoodNews(summary + undo)
}
