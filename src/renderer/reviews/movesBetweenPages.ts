// Words that an editor moves from page to page are one decision. It is made on the page in the editor, and the files of the
// others follow: with the words as the author has them at that moment, and wherever she leads by undo and redo.

import type { Node } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import { errorText, refuse } from '../../shared/errors'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { quote } from '../../shared/reviews/byHand'
import { groupBy } from '../../shared/values'
import { earlierWithout } from '../editor/review/accepting/putBack'
import { acceptInDoc } from '../editor/review/placing'
import { endWithLastChange } from '../editor/review/suggestions'
import { areaState, perArrival } from '../root/areaState'
import { latest, type Root, sameBookOpen } from '../root/store'
import {
  type Changes,
  changesById,
  editsOf,
  idsOf,
  isUndecided,
  type ProposedChange,
  undecidedOn,
  withStatus,
  withTied,
} from './change'
import { CHANGED_OUTSIDE, type ClosedPage, isChangedOutside, readClosedPage, writeClosedPage } from './closedPage'
import { rebasedNotes } from './rebasedNotes'
import { type Arriving, changesNow, reviewsOf } from './state'
import { arriving, type Cut, cutsOn } from './wordsFromOtherPages'

/** By the ids of changes, their pages as they were before those were made in their files, and as they were then written. */
const madeOn = areaState(() => ({ pages: new Map<string, { before: Node; after: Node }>() }), perArrival)

const isKnown = ({ brings, takenFrom }: Arriving, now: Arriving) =>
  brings === now.brings && now.takenFrom?.every(({ doc }, index) => takenFrom?.[index]?.doc.eq(doc))

/**
 * Call it before moves are shown on the open page, or made. What comes from other pages is told how it stands there now. Moves
 * that have no place on one of their pages end: returns whether there are any.
 */
export async function prepareMoves(root: Root, changes: readonly ProposedChange[]): Promise<boolean> {
  const movingIn = (changes: Changes, some: readonly ProposedChange[]) =>
    withTied(changes, some).filter((change) => change.edit.decision && isUndecided(change))
  const files = new Set(movingIn(reviewsOf(latest(root)).changes, changes).map(({ file }) => file))
  // The author may have written on one of them just before she turned it.
  for (const file of files) await rebasedNotes(root, file).flush()
  const before = reviewsOf(latest(root)).changes
  const { doc: shown } = latest(root).editor.state
  const cuts = new Map<string, Cut>()
  for (const file of files) {
    const { editor, pageSession, bookSession } = latest(root)
    const isInEditor = file === pageSession.openFile
    const page = isInEditor ? undefined : await readClosedPage(root, bookSession.api, file ?? '').catch(() => undefined)
    const doc = isInEditor ? editor.state.doc : page?.doc
    const found = doc ? cutsOn(doc, undecidedOn(before, file), isInEditor ? editor.state : undefined) : []
    for (const [id, cut] of found) cuts.set(id, cut)
  }
  if (!sameBookOpen(root)) return false
  // An undo may have brought back what had no place.
  if (!latest(root).editor.state.doc.eq(shown)) return prepareMoves(root, changes)
  // The author may have decided some while the pages were read.
  const reviews = reviewsOf(latest(root))
  const moving = movingIn(reviews.changes, changesNow(root, changes))
  const { words, lost } = arriving(reviews.changes, moving, cuts)
  // Marks with the same words stay.
  for (const [id, now] of words) if (isKnown(reviews.changes.get(id)?.edit ?? {}, now)) words.delete(id)
  reviews.noteEdits(words)
  const ended = moving.filter(({ edit }) => lost.has(edit.decision))
  // They come back with what the last change of the open page has taken.
  const here = ended.filter(({ file }) => file === root.pageSession.openFile)
  if (here.length > 0)
    endWithLastChange(
      latest(root).editor,
      idsOf(here).map((id) => ({ id, outcome: 'gone' })),
    )
  reviews.setStatuses(withStatus(ended, 'gone'))
  return ended.length > 0
}

/**
 * Makes moves on pages that are not in the editor, on all of theirs or on none, where `own` is what they take out of the page that
 * is. Returns those that could not be made. Call it inside `whileClosed`.
 */
export async function makeInFiles(
  root: Root,
  changes: readonly ProposedChange[],
  own: readonly [string, Cut][] = [],
): Promise<ProposedChange[]> {
  const { api } = root.bookSession
  const all = reviewsOf(latest(root)).changes
  const pages: ClosedPage[] = []
  const cuts = new Map(own)
  for (const file of new Set(changes.flatMap(({ file }) => file ?? []))) {
    // Found only as it is written, that would leave the words on two pages.
    if (await isChangedOutside(root, api, file)) refuse(`“${shownNames(root.project)({ file })}”: ${CHANGED_OUTSIDE}`)
    const page = await readClosedPage(root, api, file)
    pages.push(page)
    for (const [id, cut] of cutsOn(page.doc, undecidedOn(all, file))) cuts.set(id, cut)
  }
  const isMoving = (change: ProposedChange) => isUndecided(change) || cuts.has(change.edit.id)
  const { words, lost } = arriving(all, withTied(all, changes).filter(isMoving), cuts)
  const isLost = ({ edit }: ProposedChange) => lost.has(edit.decision)
  const made = pages.map((page) => {
    const ofPage = changes.filter((change) => change.file === page.file && !isLost(change))
    const edits = editsOf(ofPage).map((edit) => ({ ...edit, ...words.get(edit.id) }))
    return { page, ofPage, result: acceptInDoc(page.doc, edits) }
  })
  for (const { ofPage, result } of made)
    for (const { edit } of ofPage) if (result.statuses[edit.id] !== 'accepted') lost.add(edit.decision)
  const left = changes.filter((change) => !isLost(change))
  if (made.some(({ ofPage }) => ofPage.some(isLost)))
    return [...changes.filter(isLost), ...(await makeInFiles(root, left, own))]

  // On two pages for a moment, the words are on none at no time.
  const isTaker = ({ edit }: ProposedChange) => !!edit.movesTo?.length
  const inTurn = made.toSorted((a, b) => Number(a.ofPage.some(isTaker)) - Number(b.ofPage.some(isTaker)))
  const written: ProposedChange[] = []
  try {
    for (const { page, ofPage, result } of inTurn) {
      await writeClosedPage(root, api, page, result.doc)
      for (const id of idsOf(ofPage)) madeOn(latest(root)).pages.set(id, { before: page.doc, after: result.doc })
      written.push(...ofPage)
      await root.pageSession.rewritten(page.file)
    }
  } catch (failure) {
    await putBack(root, written)
    throw failure
  }
  const reviews = reviewsOf(latest(root))
  // An undo looks for what was brought there.
  reviews.noteEdits(words)
  reviews.setStatuses(withStatus(written, 'accepted'))
  return changes.filter(isLost)
}

/** The files of moves that were made, without those again. Returns those that cannot be taken out any more. */
async function putBack(root: Root, changes: readonly ProposedChange[]): Promise<ProposedChange[]> {
  const { pages } = madeOn(latest(root))
  const staying: ProposedChange[] = []
  for (const [file = '', ofPage] of groupBy(changes, (change) => change.file)) {
    const edits = editsOf(ofPage)
    const page = await readClosedPage(root, root.bookSession.api, file).catch(() => undefined)
    const made = pages.get(edits[0]?.id ?? '')
    const isAsMade = made && page?.doc.eq(made.after)
    // What she has written there since stays.
    const back = page && made && (isAsMade ? made.before : earlierWithout(acceptInDoc(made.before, edits).tr, page.doc))
    const isBack =
      back &&
      (isAsMade ||
        (acceptInDoc(page.doc, edits).applied.length === 0 && acceptInDoc(back, edits).applied.length === edits.length))
    if (!isBack) {
      staying.push(...ofPage)
      continue
    }
    await writeClosedPage(root, root.bookSession.api, page, back)
    reviewsOf(latest(root)).setStatuses(withStatus(ofPage, 'waiting'))
    await root.pageSession.rewritten(file)
  }
  return staying
}

/**
 * Makes on the other pages what the author has just decided on the open one, which was as `before`, or takes it back there. Call it
 * inside `whileClosed`.
 */
export async function followDecisions(root: Root, ids: readonly string[], before: EditorState): Promise<void> {
  const { changes } = reviewsOf(latest(root))
  const { pages } = madeOn(latest(root))
  const { editor, pageSession } = latest(root)
  const { doc } = editor.state
  const [toMake, toUndo]: [ProposedChange[], ProposedChange[]] = [[], []]
  for (const [, group] of groupBy(withTied(changes, changesById(changes, ids)), ({ edit }) => edit.decision)) {
    const own = group.filter(({ edit, file }) => edit.decision && file === pageSession.openFile)
    const others = group.filter((change) => !own.includes(change))
    if (own.length === 0) continue
    if (own.every(({ status }) => status === 'accepted'))
      toMake.push(...others.filter((change) => isUndecided(change) || change.status === 'rejected'))
    else toUndo.push(...others.filter(({ edit, status }) => status === 'accepted' && pages.has(edit.id)))
  }
  if (toMake.length + toUndo.length === 0) return
  const says = await makeInFiles(root, toMake, cutsOn(before.doc, changesById(changes, ids), before)).then(
    (lost) => {
      reviewsOf(latest(root)).setStatuses(withStatus(lost, 'gone'))
      return lost.length > 0 && leftSays(root)
    },
    (failure) => `Not done: ${errorText(failure)}`,
  )
  if (says) {
    // On one page alone, they would be doubled or lost.
    if (latest(root).editor.state.doc.eq(doc)) editor.commands.undo()
    root.showRefusal(says)
  }
  const [staying] = await putBack(root, toUndo)
  if (staying) root.showRefusal(stayingSays(root, staying), staying.edit.id)
  await latest(root).bookSession.refresh()
}

export const leftSays = ({ project }: Root) =>
  `Some of what ${changesFrom(project).yours} moved to another page was left as you have it, because it, or its new place, has changed since.`

function stayingSays({ project }: Root, { edit, file = '' }: ProposedChange): string {
  const [moved, page] = [`What ${changesFrom(project).yours} moved`, shownNames(project)({ file })]
  return edit.movesTo?.length
    ? `${moved} here from “${page}” cannot go back, because that page has changed since. So it is on neither page: ${quote(edit.find, 60)}. History has “${page}” as it was.`
    : `${moved} from here stands on “${page}” too, because that page has changed since.`
}
