// A review's changes on the open page: putting them there, and going from one to the next.

import { pageNameOf } from '../../shared/book/names'
import { hasPage, inBookOrder } from '../../shared/book/project'
import { movesSaid, withShownPages } from '../../shared/reviews/movesSaid'
import { countText } from '../../shared/values'
import { placeAiMarks, showAiMark } from '../editor/review/aiMarks'
import { liveIds } from '../editor/review/liveSuggestions'
import { asItWillStand, type PlaceableEdit, placeOnOpenPage, showWords } from '../editor/review/placing'
import { rebasedEdits } from '../editor/review/rebasedEdits'
import { endWithLastChange, showSuggestion, withdrawSuggestions } from '../editor/review/suggestions'
import { areaState, perArrival } from '../root/areaState'
import { latest, type Root } from '../root/store'
import {
  type EditStatus,
  editsOf,
  idsOf,
  isHighlight,
  isOpen,
  isUndecided,
  type ProposedChange,
  recordable,
  undecidedOn,
  withStatus,
} from './change'
import { leftSays, prepareMoves } from './movesBetweenPages'
import { marksNotDue, ofReview, reviewsOf, undecidedWithoutMark } from './state'
import { keepDeleted } from './wordsOnNewPages'

/** Lets the page come to the front before it is scrolled. */
const AREA_CLOSING_MS = 60

/** The change or highlight to which the author was last taken. */
const lastShown = areaState(() => ({ id: '' }), perArrival)

function withdrawNotDue(root: Root): void {
  const ids = marksNotDue(root)
  if (ids.length > 0) withdrawSuggestions(root.editor, ids)
}

/** The edits of these, each with where its words go or come from. */
function editsToPlace(root: Root, changes: ProposedChange[]): PlaceableEdit[] {
  const all = [...reviewsOf(root).changes.values()].map(({ edit, file }) => ({ ...edit, file }))
  const said = movesSaid(withShownPages(all, root.project))
  return editsOf(changes).map((edit) => ({ ...edit, where: said.get(edit.id) }))
}

/** Returns the new statuses, by edit id. */
export function placeChanges(root: Root, changes: ProposedChange[]): Record<string, EditStatus> {
  const { editor } = root
  const live = liveIds(editor.state)
  const isLive = ({ edit }: ProposedChange) => live.has(edit.id)
  const bold = new Set(idsOf(changes.filter(({ bold }) => bold)))
  const statuses = recordable(placeOnOpenPage(editor, editsToPlace(root, changes), (id) => bold.has(id)))
  const hidden = new Set(idsOf(changes.filter((change) => change.status === 'placed' && !isLive(change))))
  const ended = Object.entries(statuses).flatMap(([id, status]) =>
    hidden.has(id) && status !== 'placed' ? { id, outcome: status === 'accepted' ? status : ('gone' as const) } : [],
  )
  if (ended.length > 0) endWithLastChange(editor, ended)
  reviewsOf(root).setStatuses(statuses)
  // The author has put them there herself, or could not save the page from which they came.
  const standing = changes.filter(({ edit }) => edit.decision && statuses[edit.id] === 'accepted')
  for (const { edit, file = '' } of standing) {
    const takers = [...reviewsOf(root).changes.values()].filter((change) => change.edit.movesTo?.includes(edit.id))
    const alone = { standsOn: pageNameOf(file), movesTo: undefined, decision: undefined }
    reviewsOf(root).noteEdits(new Map(idsOf(takers).map((id) => [id, alone])))
  }
  // What has no place on another page has none here.
  withdrawNotDue(latest(root))
  // Without those that are gone, the next start would not know what the author has cut of a move.
  if (Object.values(statuses).includes('gone')) void reviewsOf(root).noteRebased(rebasedEdits(editor.state))
  return statuses
}

/** Says which changes have no place, but for those of which the author is `told` already. */
export async function placeWaiting(
  before: Root,
  { quietly = false, told = [] }: { quietly?: boolean; told?: readonly string[] } = {},
): Promise<void> {
  const file = before.pageSession.openFile
  // While a page is being read, none is open. Its changes are placed when it is, and while all are decided, after that.
  if (!file || reviewsOf(before).decidingAll) return
  const onPage = undecidedOn(reviewsOf(before).changes, file)
  await keepDeleted(before, onPage, quietly)
  const areLeft = await prepareMoves(before, onPage)
  const root = latest(before)
  if (areLeft && !quietly) root.showRefusal(leftSays(root))
  const { takesInput, pageSession, showRefusal } = root
  if (!takesInput) return
  withdrawNotDue(root)
  const waiting = [...reviewsOf(root).changes.values()].filter(
    ({ file, status }) => status === 'waiting' && file === pageSession.openFile,
  )
  const live = liveIds(root.editor.state)
  const isLive = ({ edit }: ProposedChange) => live.has(edit.id)
  reviewsOf(root).setStatuses(withStatus(waiting.filter(isLive), 'placed'))
  const highlights = editsOf(waiting.filter(isHighlight))
  if (highlights.length > 0) reviewsOf(root).setStatuses(placeAiMarks(root.editor, highlights))

  // New ones are placed with all of their review: words may move between them, as when a copy comes back again with a part of what
  // it had. In its order: of one paragraph, what comes beside it is placed by it, and must be decided before it goes.
  const undecided = undecidedOn(reviewsOf(root).changes, pageSession.openFile)
  const reviews = new Set(
    undecided.flatMap(({ status, record }) => (status === 'waiting' ? record.conversationId : [])),
  )
  const due = undecided.filter((change) => !isLive(change) || reviews.has(change.record.conversationId))
  if (due.length === 0) return
  withdrawSuggestions(root.editor, idsOf(due.filter(isLive)))
  const statuses = placeChanges(root, due)
  const { changes } = reviewsOf(latest(root))
  const missed = Object.keys(statuses).filter(
    (id) => statuses[id] !== 'placed' && changes.get(id)?.status !== 'accepted' && !told.includes(id),
  )
  if (missed.length === 0 || quietly) return
  const said = `${countText(missed.length, 'proposed change')} could not be placed on this page (the words have changed since, or stand there more than once).`
  showRefusal(said, missed[0])
}

/** An earlier text of the open page is back. The changes that it does not have can be decided once more. */
export async function placeAgain(before: Root): Promise<void> {
  // What a change with a mark would bring may stand beside it now.
  withdrawSuggestions(before.editor, liveIds(before.editor.state))
  await placeWaiting(before)
  const root = latest(before)
  const file = root.pageSession.openFile
  if (!file) return
  const ended = [...reviewsOf(root).changes.values()].filter(
    (change) => change.file === file && !isUndecided(change) && !change.edit.mark && change.status !== 'rejected',
  )
  const found = placeOnOpenPage(root.editor, editsToPlace(root, ended))
  const open = ended.filter(({ edit }) => found[edit.id] === 'placed')
  // As an undo would.
  root.editor.emit(
    'suggestionOutcomes',
    open.map(({ edit }) => ({ id: edit.id, outcome: 'placed' })),
    root.editor.state,
  )
}

export async function nextChange(root: Root): Promise<void> {
  await goToNext(root, isUndecided)
}

export async function nextHighlight(root: Root): Promise<void> {
  await goToNext(root, isHighlight)
}

/** The newest review's come first. It goes on from where the author was last taken, and after the last to the first. */
async function goToNext(root: Root, isWanted: (change: ProposedChange) => boolean): Promise<void> {
  const { project } = root
  if (!project) return
  const reviews = reviewsOf(root)
  const all = [...reviews.changes.values()]
  const ordered = [...new Set([...inBookOrder(project, ofReview(reviews)), ...inBookOrder(project, all)])]
  const after = ordered.findIndex(({ edit }) => edit.id === lastShown(root).id) + 1
  for (const next of [...ordered.slice(after), ...ordered.slice(0, after)].filter(isWanted)) {
    await goToReviewEdit(latest(root), next)
    // One that another overlaps has no mark to show, and the other comes in its turn.
    if (!undecidedWithoutMark(latest(root)).some(({ edit }) => edit.id === next.edit.id)) return
  }
}

async function goToReviewEdit(root: Root, { edit, file }: ProposedChange): Promise<void> {
  const { project, area, pageSession } = root
  const reviews = reviewsOf(root)
  lastShown(root).id = edit.id
  if (!project || !file || !hasPage(project, file)) {
    // Otherwise Next Change would never get past them.
    const lost = [...reviews.changes.values()].filter((change) => change.file === file && isOpen(change))
    reviews.setStatuses(withStatus(lost, 'not_found'))
    return root.showRefusal(`There is no page called “${edit.page}” in this book now.`)
  }
  await root.selectPage(file)
  await pageSession.shown
  if (area) await new Promise((resolve) => setTimeout(resolve, AREA_CLOSING_MS))
  await placeWaiting(latest(root))
  const change = reviewsOf(latest(root)).changes.get(edit.id)
  if (change && change.file === pageSession.openFile) showReviewItem(latest(root), change)
}

function showReviewItem(root: Root, change: ProposedChange): void {
  const { editor, showRefusal } = root
  const { edit, status } = change
  const { id, mark } = edit
  const { replace } = asItWillStand(edit)
  // One that another overlaps has no mark. Placed by itself, it could be one end of a move without the other.
  if (showSuggestion(editor, id) || showAiMark(editor, id) || isUndecided(change)) return
  if (mark) {
    showRefusal('Those words are no longer on this page, so the highlight cannot be shown.')
    return
  }
  if (status === 'ambiguous')
    showRefusal('Those words now appear more than once on this page, so the change cannot be placed.')
  else if (status !== 'accepted') showRefusal('Those words are no longer on this page, so the change cannot be placed.')
  else if (!replace.trim()) showRefusal('This change removed words, so there is nothing left on the page to point to.')
  else if (!showWords(editor, replace))
    showRefusal('Those words are no longer on this page as they were, so the exact place cannot be shown.')
}
