// Paragraphs that the editor moved from one page to another: each goes there and leaves its old place, or neither.

import type { Node } from '@tiptap/pm/model'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { makeQueue } from '../../shared/queue'
import { bringsBackCut } from '../../shared/reviews/moves/pageMoves'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { suggestionEdits } from '../../shared/reviews/text/suggestionEdits'
import { groupBy } from '../../shared/values'
import type { CutPage } from '../editor/review/accepting/movedWords'
import { acceptInDoc, asItWillStand, type PlaceableEdit } from '../editor/review/placing'
import { shifted } from '../editor/review/ranges'
import { endWithLastChange } from '../editor/review/suggestions'
import { textBlocksOf } from '../editor/review/textBlocks'
import { latest, type Root, sameBookOpen } from '../root/store'
import {
  type Changes,
  changesById,
  dueChanges,
  editsOf,
  idsOf,
  isLeaving,
  isOpen,
  isReady,
  isUndecided,
  type ProposedChange,
  withStatus,
} from './change'
import { type PageReader, pageReader } from './closedPage'
import { followCorrections, followMoved, returnCuts } from './movedCorrections'
import { findMisplaced, standingElsewhere, takesAllOf } from './standingWords'
import { changesNow, misplacedSays, reviewsOf } from './state'

export const MOVED_TWICE = 'Two reviews move the same words to another page. They stay where they went first.'

/** A second look at the pages that ended later would end again what an undo has brought back meanwhile. */
const oneByOne = makeQueue()

/**
 * Call it right before changes come to `file`, or to any page. Those that bring paragraphs from other pages are told where
 * these stand, so that they come with their formatting and pictures. Moves that the author has overtaken end.
 */
export function prepareMoves(root: Root, where: { file?: string; quietly?: boolean } = {}): Promise<void> {
  return oneByOne(() => endOvertakenMoves(root, where))
}

async function endOvertakenMoves(root: Root, { file = '', quietly = false }): Promise<void> {
  const comesNow = (change: ProposedChange) => isUndecided(change) && (!file || change.file === file)
  const takersIn = (changes: Changes) =>
    [...changes.values()].filter(
      ({ status, waitsFor }) => status !== 'gone' && changesById(changes, waitsFor).some(comesNow),
    )
  // The author may be writing there. What is found on the way must be of one text.
  const read = pageReader(root)
  await followMoved(root, read)
  await returnCuts(root, file)
  await followCorrections(root, takersIn(reviewsOf(latest(root)).changes), read)
  if (!sameBookOpen(root)) return
  const { changes } = reviewsOf(latest(root))
  const takers = takersIn(changes)
  // Of pages that exchange words, one lets them go without waiting.
  const isFree = ({ file, edit, waitsFor }: ProposedChange) =>
    waitsFor.length === 0 && changesById(changes, edit.movesTo).some((other) => other.file !== file)
  const free = [...changes.values()].filter((change) => comesNow(change) && isFree(change))
  const { takenFrom, overtaken } = await findTaken(root, changes, takers, free, read)
  if (!sameBookOpen(root)) return
  reviewsOf(latest(root)).noteTakenFrom(takenFrom)
  await endOvertaken(root, takers, overtaken, quietly)
}

/**
 * By the ids of the changes that bring paragraphs, where these are taken from. A move is overtaken when the author has
 * changed or moved the paragraph since, or changed one of the places to which it goes: brought to its new page without
 * being taken from its old one it would be doubled, and taken from its new one it would be lost.
 */
async function findTaken(
  root: Root,
  changes: Changes,
  takers: ProposedChange[],
  free: ProposedChange[],
  read: PageReader,
) {
  const bringers = takers.flatMap(({ waitsFor }) => changesById(changes, waitsFor))
  const lost = takers.filter(({ status }) => status === 'not_found')
  const overtaken = new Set(await standingElsewhere(root, lost))
  const takenFrom = new Map<string, CutPage[]>()
  const open = [...new Set([...takers, ...bringers, ...free])].filter(isUndecided)
  for (const [from, ofPage] of groupBy(open, (change) => change.file ?? '')) {
    const doc = await read(from)
    const placed = doc && placedOn(root, from, doc)
    const isThere = ({ waitsFor }: ProposedChange) => waitsFor.some((id) => changes.get(id)?.file === from)
    for (const change of placed ? ofPage : []) {
      const page = isThere(change) ? undefined : placed?.get(change.edit.id)
      const others = changesById(changes, change.waitsFor.length > 0 ? change.waitsFor : change.edit.movesTo)
      if (page)
        for (const id of idsOf(others.filter(({ file }) => file !== from)))
          takenFrom.set(id, [...(takenFrom.get(id) ?? []), { ...page, takenBy: change.edit.id }])
      else if (takers.includes(change) || bringers.includes(change)) overtaken.add(change)
    }
  }
  return { takenFrom, overtaken }
}

async function endOvertaken(
  root: Root,
  takers: ProposedChange[],
  overtaken: ReadonlySet<ProposedChange>,
  quietly: boolean,
): Promise<void> {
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
  const gone = now.filter((change) => change.status === 'gone' && !goesAlong(change))
  if (quietly || gone.length === 0) return
  const due = dueChanges(reviewsOf(latest(root))).filter(isLeaving)
  const isTaken = (change: ProposedChange) => due.some((other) => takesAllOf(other, change, changes))
  const isNew = ({ edit, status }: ProposedChange) => status === 'gone' && changes.get(edit.id)?.status !== 'gone'
  // A part of them, or of what has ended with them, may be on a new page.
  const misplaced = await findMisplaced(root, [...reviewsOf(latest(root)).changes.values()].filter(isNew))
  // That some words stand twice now is the greater news, and that some stand nowhere still more so.
  if (!sameBookOpen(root) || (latest(root).notice !== notice && !misplaced?.isOnNone)) return
  const { yours } = changesFrom(root.project)
  // She may have deleted it.
  const left = `Some of what ${yours} moved to another page was left as you have it, because it, or its new place, has changed since.`
  const said = gone.every(isTaken) ? MOVED_TWICE : left
  root.showRefusal(misplaced ? `${said} ${misplacedSays(root, misplaced)}` : said)
}

interface PlacedCuts {
  change: ProposedChange
  cuts: { from: number; to: number }[]
}

/** Whether the author has joined all that one change takes to another page to a paragraph that another one takes there. */
function goesWith(one: PlacedCuts, other: PlacedCuts): boolean {
  const isWithin = ({ from, to }: PlacedCuts['cuts'][number]) =>
    from < to && other.cuts.some((cut) => cut.from <= from && to <= cut.to && to - from < cut.to - cut.from)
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
    const { rebased, ...edit } = asItWillStand(change.edit)
    const bringers = editsOf(changesById(reviews.changes, change.waitsFor).filter(isUndecided)).map(asItWillStand)
    if (bringsBackCut(rebased ?? edit, { find: at.original, replace }, bringers)) return []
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

/** Whether an edit has another's words beside its own, as it was sent or in the author's words. */
const quotes = ({ find, rebased }: PlaceableEdit, other: PlaceableEdit) =>
  find.includes(other.find) || !!rebased?.find.includes((other.rebased ?? other).find)

/** Whether a change takes away what its editor quotes beside one of the `others`: that must still find it there. */
const isNeededBy = (others: readonly ProposedChange[]) => (change: ProposedChange) =>
  isLeaving(change) &&
  others.some(({ file, edit }) => file === change.file && edit.by === change.edit.by && quotes(edit, change.edit))

/**
 * What one editor changes on a page from which another takes paragraphs. Made first, it goes along with them. But what stands on
 * a new page already is cut before.
 */
export function correctionsOfMoved(changes: readonly ProposedChange[]): ProposedChange[] {
  const open = new Set(idsOf(changes))
  const takers = changes.filter(({ waitsFor }) => waitsFor.some((id) => open.has(id)))
  const ends = new Set([...idsOf(takers), ...takers.flatMap(({ waitsFor }) => waitsFor)])
  // Of pages that exchange words, one lets them go without waiting.
  const moving = new Set([...ends, ...idsOf(changes.filter(({ edit }) => edit.movesTo?.some((id) => ends.has(id))))])
  const isNeeded = isNeededBy(changes.filter((change) => moving.has(change.edit.id) || !isLeaving(change)))
  const isFirst = (change: ProposedChange) =>
    !isNeeded(change) &&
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
  const isNeeded = isNeededBy(changes.filter((change) => !isReady(reviews, change)))
  const isNow = (change: ProposedChange) => isReady(reviews, change) && !isNeeded(change)
  const now = changes.filter(isNow)
  const stages = [leavingFirst(now)]
  for (let later = changes.filter((change) => !now.includes(change)); later.length > 0; ) {
    const left = new Set(idsOf(later))
    const free = later.filter(({ waitsFor }) => !waitsFor.some((id) => left.has(id)))
    // Those of two reviews may wait for each other.
    const next = free.length > 0 ? free : later
    stages.push(next)
    later = later.filter((change) => !next.includes(change))
  }
  return stages
}

const leavingFirst = (changes: readonly ProposedChange[]) =>
  changes.toSorted((a, b) => Number(isLeaving(b)) - Number(isLeaving(a)))
