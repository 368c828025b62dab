// Paragraphs that the editor moved from one page to another: each goes there and leaves its old place, or neither.

import type { Node } from '@tiptap/pm/model'
import { hasPage } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { makeQueue } from '../../shared/queue'
import { type Change, linesBrought, linesTaken, PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { isLong, phraseSearch, phrasesIn, phrasesOf, wordsIn } from '../../shared/reviews/phrases'
import { placeEdits } from '../../shared/reviews/placeEdits'
import { inOwnParagraphs } from '../../shared/reviews/rebase'
import { suggestionEdits } from '../../shared/reviews/suggestionEdits'
import { cached, groupBy } from '../../shared/values'
import type { CutPage } from '../editor/review/movedWords'
import { acceptInDoc, asItWillStand } from '../editor/review/placing'
import { shifted } from '../editor/review/ranges'
import { endWithLastChange, withdrawSuggestions } from '../editor/review/suggestions'
import { textBlocksOf } from '../editor/review/textBlocks'
import { latest, type Root, sameBookOpen } from '../root/store'
import {
  type Changes,
  changesById,
  dueChanges,
  editsOf,
  idsOf,
  isBrought,
  isLeaving,
  isOpen,
  isReady,
  isUndecided,
  type ProposedChange,
  withStatus,
} from './change'
import { readSavedPage } from './closedPage'
import { changesNow, marksNotDue, reviewsOf } from './state'
import { comingAsCorrected } from './tiedChanges'

/** With less of its words left, a paragraph is not there any more. */
const LEAST_LEFT = 0.25

/** A second look at the pages that ended later would end again what an undo has brought back meanwhile. */
const oneByOne = makeQueue()

/**
 * Call it right before changes come to `file`, or to any page. Those that bring paragraphs from other pages are told where
 * these stand, so that they come with their formatting and pictures. Moves that the author has overtaken end.
 */
export function prepareMoves(root: Root, where: { file?: string; quietly?: boolean } = {}): Promise<void> {
  return oneByOne(() => endOvertakenMoves(root, where))
}

type PageReader = (file: string) => Promise<Node | undefined>

/** Reads each page once. */
const pageReader = (root: Root): PageReader => cached((file) => readSavedPage(root, file).catch(() => undefined))

async function endOvertakenMoves(root: Root, { file = '', quietly = false }): Promise<void> {
  const comesNow = (change: ProposedChange) => isUndecided(change) && (!file || change.file === file)
  const takersIn = (changes: Changes) =>
    [...changes.values()].filter(
      ({ status, waitsFor }) => status !== 'gone' && changesById(changes, waitsFor).some(comesNow),
    )
  // The author may be writing there. What is found on the way must be of one text.
  const read = pageReader(root)
  await returnCuts(root, file)
  await followCorrections(root, takersIn(reviewsOf(latest(root)).changes), read)
  if (!sameBookOpen(root)) return
  const { changes } = reviewsOf(latest(root))
  const takers = takersIn(changes)
  const { takenFrom, overtaken } = await findTaken(root, changes, takers, read)
  if (!sameBookOpen(root)) return
  reviewsOf(latest(root)).noteTakenFrom(takenFrom)
  endOvertaken(root, takers, overtaken, quietly)
}

/** What the author has corrected in a paragraph that is still to come to its new page comes along, and goes with it. */
async function followCorrections(root: Root, takers: ProposedChange[], read: PageReader): Promise<void> {
  const corrected = new Map<string, Change>()
  for (const [file, ofPage] of groupBy(takers.filter(isUndecided), (change) => change.file ?? '')) {
    const doc = await read(file)
    const blocks = doc ? textBlocksOf(doc) : []
    // Where she has made one of two, that goes once.
    const going = new Set(ofPage.map(({ edit }) => edit.rebased?.find))
    for (const { edit } of ofPage) {
      // Among others, a line that it takes may stand there twice.
      const quoted = edit.rebased?.replace === '' ? edit.rebased : edit
      const find = quoted.replace ? undefined : inOwnParagraphs(blocks, quoted.find, edit.lookalikes)
      const known = linesTaken(edit.rebased ?? edit).join(PARAGRAPH_BREAK)
      if (!find || find === known || going.has(find)) continue
      corrected.set(edit.id, { find, replace: '' })
      going.add(find)
    }
  }
  if (corrected.size === 0 || !sameBookOpen(root)) return
  const reviews = reviewsOf(latest(root))
  void reviews.noteRebased(comingAsCorrected(reviews.changes, corrected))
  // Accepted now, they would bring what stood there before.
  withdrawSuggestions(root.editor, marksNotDue(latest(root)))
}

/**
 * Where the author has corrected a paragraph that stands on its new page, its cut ended. It is back once she has done the same
 * there, as by replacing a word on both pages.
 */
export async function returnCuts(root: Root, file = ''): Promise<void> {
  const { changes } = reviewsOf(latest(root))
  const ended = [...changes.values()].filter(
    (change) =>
      change.status === 'gone' &&
      change.file &&
      (!file || change.file === file) &&
      !change.edit.replace &&
      takesLong(change) &&
      isLeaving(change) &&
      isBrought(changes, change),
  )
  if (ended.length === 0) return
  const read = pageReader(root)
  const pages = [...(await phrasesOnPages(root))]
  const corrected = new Map<string, Change>()
  for (const { edit, file = '' } of ended) {
    const doc = await read(file)
    const own = doc && inOwnParagraphs(textBlocksOf(doc), edit.find, edit.lookalikes)
    const isThere = ([other, has]: (typeof pages)[number]) => other !== file && phrasesOf(own ?? '').every(has)
    if (own && own !== edit.find && pages.some(isThere)) corrected.set(edit.id, { find: own, replace: '' })
  }
  if (corrected.size === 0 || !sameBookOpen(root)) return
  const reviews = reviewsOf(latest(root))
  void reviews.noteRebased(corrected)
  reviews.setStatuses(
    withStatus(
      changesNow(root, ended).filter(({ edit }) => corrected.has(edit.id)),
      'waiting',
    ),
  )
}

/**
 * By the ids of the changes that bring paragraphs, where these are taken from. A move is overtaken when the author has
 * changed or moved the paragraph since, or changed one of the places to which it goes: brought to its new page without
 * being taken from its old one it would be doubled, and taken from its new one it would be lost.
 */
async function findTaken(root: Root, changes: Changes, takers: ProposedChange[], read: PageReader) {
  const bringers = takers.flatMap(({ waitsFor }) => changesById(changes, waitsFor))
  const lost = takers.filter(({ status }) => status === 'not_found')
  const overtaken = new Set(await standingElsewhere(root, lost))
  const takenFrom = new Map<string, CutPage[]>()
  const open = [...new Set([...takers, ...bringers])].filter(isUndecided)
  for (const [from, ofPage] of groupBy(open, (change) => change.file ?? '')) {
    const doc = await read(from)
    const placed = doc && placedOn(root, from, doc)
    const isThere = ({ waitsFor }: ProposedChange) => waitsFor.some((id) => changes.get(id)?.file === from)
    for (const change of placed ? ofPage : []) {
      const page = isThere(change) ? undefined : placed?.get(change.edit.id)
      if (!page) overtaken.add(change)
      else
        for (const id of change.waitsFor)
          takenFrom.set(id, [...(takenFrom.get(id) ?? []), { ...page, takenBy: change.edit.id }])
    }
  }
  return { takenFrom, overtaken }
}

function endOvertaken(
  root: Root,
  takers: ProposedChange[],
  overtaken: ReadonlySet<ProposedChange>,
  quietly: boolean,
): void {
  const { notice } = latest(root)
  // The author may have decided some while the pages were read.
  const { changes } = reviewsOf(latest(root))
  const ended = [...overtaken].filter((change) => {
    const now = changes.get(change.edit.id)
    return !!now && isOpen(now) === isOpen(change)
  })
  if (ended.length === 0) return
  // The rest of a move comes back with its end on this page.
  const onPage = ended.filter(({ file }) => file === root.pageSession.openFile)
  if (onPage.length > 0)
    endWithLastChange(
      root.editor,
      onPage.map(({ edit }) => ({ id: edit.id, outcome: 'gone' })),
    )
  reviewsOf(latest(root)).setStatuses(withStatus(ended, 'gone'))
  // Others may have ended with them.
  const now = changesNow(root, takers)
  // One that she has joined to another goes with that.
  const goesAlong = ({ edit }: ProposedChange) =>
    now.some((other) => isOpen(other) && other.edit.rebased?.find.includes(edit.find))
  const left = now.filter((change) => change.status === 'gone' && !goesAlong(change)).length
  // That some words stand twice now is the greater news.
  if (quietly || left === 0 || latest(root).notice !== notice) return
  const { yours } = changesFrom(root.project)
  root.showRefusal(
    left === 1
      ? `A paragraph that ${yours} moved to another page was left where you have it, because you have changed it, or its new place, since.`
      : `${left.toLocaleString()} paragraphs that ${yours} moved to other pages were left where you have them, because you have changed them, or their new places, since.`,
  )
}

/** Those whose page is gone, but not the words that they take from it: the author has put them on others. */
async function standingElsewhere(root: Root, lost: ProposedChange[]): Promise<ProposedChange[]> {
  const pages = lost.length > 0 ? [...(await phrasesOnPages(root)).values()] : []
  return lost.filter((change) => partStanding(root, change, pages) >= LEAST_LEFT)
}

interface PlacedCuts {
  change: ProposedChange
  cuts: { from: number; to: number }[]
}

/** Whether the author has joined all that one change takes to another page to a paragraph that another one takes there. */
function goesWith(one: PlacedCuts, other: PlacedCuts): boolean {
  const isWithin = ({ from, to }: PlacedCuts['cuts'][number]) =>
    other.cuts.some((cut) => cut.from <= from && to <= cut.to && to - from < cut.to - cut.from)
  const areMoves = one.change.waitsFor.length > 0 && other.change.waitsFor.length > 0
  return areMoves && one.change.edit.by === other.change.edit.by && one.cuts.length > 0 && one.cuts.every(isWithin)
}

/** By their ids, the undecided changes that could be made in their page's file or are, with what they cut there. */
function placedOn(root: Root, file: string, doc: Node): Map<string, CutPage> {
  const reviews = reviewsOf(latest(root))
  const changes = [...reviews.changes.values()].filter((change) => change.file === file && isUndecided(change))
  const placements = placeEdits(
    textBlocksOf(doc),
    changes.map(({ edit }) => asItWillStand(edit)),
  )
  const placed = changes.flatMap((change, index) => {
    const placement = placements[index]
    if (placement?.status !== 'placed') return []
    const { at, replace } = placement
    return { change, at, cuts: suggestionEdits(at.original, replace).map((edit) => shifted(edit, at.from)) }
  })
  // Another editor may have moved the paragraph too, and it stands where he put it.
  const leaving = placed.filter(({ change }) => isLeaving(change) && isReady(reviews, change))
  const isLeft = placed.filter(
    ({ change, at }) =>
      change.waitsFor.length === 0 ||
      !leaving.some(
        (other) => other.change.edit.by !== change.edit.by && other.at.from < at.to && at.from < other.at.to,
      ),
  )
  // The author may have put the paragraph there herself.
  const made = changes.filter(({ waitsFor }, index) => !waitsFor.length && placements[index]?.status === 'accepted')
  return new Map([
    ...idsOf(made).map((id): [string, CutPage] => [id, { doc, cuts: [] }]),
    ...isLeft
      .filter((one) => !isLeft.some((other) => goesWith(one, other)))
      .map(({ change, cuts }): [string, CutPage] => [change.edit.id, { doc, cuts }]),
  ])
}

/**
 * What one editor changes on a page from which another takes paragraphs. Made first, it goes along with them. But what stands on
 * a new page already is cut before.
 */
export function correctionsOfMoved(changes: readonly ProposedChange[]): ProposedChange[] {
  const takers = changes.filter(({ waitsFor }) => waitsFor.length > 0)
  const moving = new Set([...idsOf(takers), ...takers.flatMap(({ waitsFor }) => waitsFor)])
  const isFirst = (change: ProposedChange) =>
    takers.some(({ file, edit }) => file === change.file && (edit.by !== change.edit.by || isLeaving(change)))
  return leavingFirst(changes.filter((change) => !moving.has(change.edit.id) && isFirst(change)))
}

/**
 * Of two editors, one may have changed what the other has moved. So before all `changes` are accepted, that is tried on
 * the pages' texts, and a move of which only a part could be made is given up.
 */
export async function endHalfMoves(root: Root, changes: readonly ProposedChange[]): Promise<void> {
  const read = pageReader(root)
  for (let half = changes; half.length > 0 && sameBookOpen(root); ) {
    const reviews = reviewsOf(latest(root))
    const open = changesNow(root, changes).filter(isUndecided)
    // What moves on its page is made at both ends or at none, also where an end of it is not known here.
    const betweenPages = open.flatMap((change) => {
      const others = changesById(reviews.changes, change.edit.movesTo).filter(({ file }) => file !== change.file)
      return others.length > 0 ? [change, ...others] : []
    })
    const moving = new Set(idsOf(betweenPages))
    const isMoving = ({ edit }: ProposedChange) => moving.has(edit.id)
    const failed: ProposedChange[] = []
    for (const [file = '', ofPage] of groupBy(open, (change) => change.file)) {
      const doc = ofPage.some(isMoving) ? await read(file) : undefined
      const made = doc && madeIn(doc, stagesOf(reviews, ofPage))
      if (made) failed.push(...ofPage.filter((change) => isMoving(change) && !made.has(change.edit.id)))
    }
    reviewsOf(latest(root)).setStatuses(withStatus(failed, 'gone'))
    half = failed
  }
}

/**
 * What the author has accepted on its new page she may have deleted there since, or another review may take it off. Then
 * it stays on the old one, or it would be on neither. Call it when such cuts are shown on `file`, when the book loses a page
 * meanwhile, and before they are made on any page.
 */
export async function keepDeletedMoves(root: Root, { file = '', quietly = false } = {}): Promise<void> {
  const reviews = reviewsOf(latest(root))
  const due = dueChanges(reviews).filter((change) => isLeaving(change) && (!file || change.file === file))
  if (due.length === 0) return
  const { doc } = latest(root).editor.state
  const pages = await phrasesOnPages(root)
  // An undo may have taken them out meanwhile, and a redo may bring them back.
  if (!latest(root).editor.state.doc.eq(doc)) return keepDeletedMoves(root, { file, quietly })
  const { project } = latest(root)
  const stillDue = changesNow(root, due).filter(isUndecided)
  const dueOn = groupBy(dueChanges(reviewsOf(latest(root))), (change) => change.file)
  /** As they will be with the changes of other reviews than this one. */
  const pagesAfter = cached((review: string) =>
    [...pages].map(([file, has]) => {
      const others = dueOn.get(file)?.filter(({ record }) => record.conversationId !== review)
      return { file, has: others?.length ? onceMade(others, has) : has }
    }),
  )
  const isElsewhere = withLongLines(stillDue, (change) => {
    const others = pagesAfter(change.record.conversationId).flatMap(({ file, has }) =>
      file === change.file ? [] : has,
    )
    return partStanding(root, change, others) >= LEAST_LEFT || isCorrectedThere(reviews.changes, change)
  })
  const deleted = stillDue.filter((change) => {
    const files = changesById(reviews.changes, change.waitsFor).map(({ file = '' }) => file)
    // In the Trash there is nothing to read.
    const isRead = files.every((file) => pages.has(file) || (project && !hasPage(project, file)))
    return isRead && !isElsewhere(change)
  })
  if (deleted.length === 0 || !sameBookOpen(root)) return
  reviewsOf(latest(root)).setStatuses(withStatus(deleted, 'gone'))
  withdrawSuggestions(root.editor, marksNotDue(latest(root)))
  if (!quietly)
    root.showRefusal(
      `What ${changesFrom(root.project).yours} moved from here to another page stays here, because it is not on that page now, or is marked to go.`,
    )
}

const takesLong = ({ edit }: ProposedChange) => linesTaken(edit).some(isLong)

/**
 * A few words may be on any page, or be reworded whole, so a short line is where one of the long ones is that went along. What
 * she has deleted there, she does not want here.
 */
function withLongLines(changes: readonly ProposedChange[], isThere: (change: ProposedChange) => boolean) {
  const stands = cached(isThere)
  const placeOf = ({ edit, record }: ProposedChange) => `${record.conversationId} ${edit.standsOn ?? edit.movesTo}`
  const long = groupBy(changes.filter(takesLong), placeOf)
  return (change: ProposedChange) => ((!takesLong(change) && long.get(placeOf(change))) || [change]).some(stands)
}

/** Whether another editor corrects what a change takes away where it stands now. Of a short line, little may be left. */
function isCorrectedThere(changes: Changes, { edit, file }: ProposedChange): boolean {
  return [...changes.values()].some(
    (other) =>
      other.file !== file &&
      (isOpen(other) || other.status === 'accepted') &&
      linesBrought(other.edit).length > 0 &&
      edit.find.includes(other.edit.find),
  )
}

/** The first of `changes` that was not made and whose words its page and another have now. */
export async function findDoubled(root: Root, changes: readonly ProposedChange[]): Promise<ProposedChange | undefined> {
  const all = reviewsOf(latest(root)).changes
  const left = changesNow(root, changes).filter(
    (change) => !isOpen(change) && change.status !== 'accepted' && isBrought(all, change),
  )
  if (left.length === 0) return
  const pages = [...(await phrasesOnPages(root))]
  const stands = (change: ProposedChange, here: boolean) => {
    const searched = pages.flatMap(([file, has]) => ((file === change.file) === here ? has : []))
    return partStanding(root, change, searched) >= LEAST_LEFT
  }
  const isElsewhere = withLongLines(left, (change) => stands(change, false))
  return left.find((change) => stands(change, true) && isElsewhere(change))
}

type HasPhrase = ReturnType<typeof phraseSearch>

/** By file. */
async function phrasesOnPages(root: Root): Promise<Map<string, HasPhrase>> {
  await root.pageSession.flush()
  const pages = await root.bookSession.api.readAllChapters().catch(() => [])
  return new Map(pages.map(({ file, text }) => [file, phraseSearch(text)]))
}

/** For a page, whether it will have a phrase once the changes are made. */
function onceMade(changes: readonly ProposedChange[], has: HasPhrase): HasPhrase {
  const edits = changes.map(({ edit }) => asItWillStand(edit))
  const taken = phraseSearch(edits.map(({ find }) => find).join('\n'))
  const left = phraseSearch(edits.map(({ replace }) => replace).join('\n'))
  return (phrase) => left(phrase) || (has(phrase) && !taken(phrase))
}

/** How much of what a change takes to other pages stands on one of these. NaN if nothing tells. */
function partStanding(root: Root, { edit, waitsFor }: ProposedChange, pages: readonly HasPhrase[]): number {
  const { changes } = reviewsOf(latest(root))
  const { find, replace } = edit.rebased ?? edit
  const left = phrasesIn(wordsIn(replace))
  // What the editor has corrected on the way never stood there. What the author has corrected came in her words.
  const came = changesById(changes, waitsFor).map(({ edit }) => edit.replace)
  const brought = [...came, replace ? '' : (edit.rebased?.find ?? '')].map(phraseSearch)
  const taken = linesTaken({ find, replace })
    .flatMap(phrasesOf)
    .filter((phrase) => !left.has(phrase) && (edit.standsOn || brought.some((has) => has(phrase))))
  // All pages together have many a common phrase of a paragraph that is on none.
  const counts = pages.map((has) => taken.filter(has).length)
  return Math.max(0, ...counts) / taken.length
}

/** The ids of those that accepting all would make. Made already, a cut may be of words that the author has moved. */
function madeIn(start: Node, stages: ProposedChange[][]): Set<string> {
  const made = new Set<string>()
  let doc = start
  for (const changes of stages) {
    const result = acceptInDoc(doc, editsOf(changes))
    for (const { edit, waitsFor } of changes)
      if (waitsFor.length > 0 ? result.applied.includes(edit.id) : result.statuses[edit.id] === 'accepted')
        made.add(edit.id)
    doc = result.doc
  }
  return made
}

/** What can be accepted at once, and what must wait for that. First come cuts, which another editor's change could undo. */
export function stagesOf(reviews: { changes: Changes }, changes: readonly ProposedChange[]): ProposedChange[][] {
  const [now, later] = [true, false].map((ready) => changes.filter((change) => isReady(reviews, change) === ready))
  return [leavingFirst(now ?? []), later ?? []]
}

const leavingFirst = (changes: readonly ProposedChange[]) =>
  changes.toSorted((a, b) => Number(isLeaving(b)) - Number(isLeaving(a)))
