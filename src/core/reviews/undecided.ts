// What the author has still to decide of the reviews in her book.

import { samePageName } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { isAuthorsHouseCopy } from '../../shared/house/houseHandoff'
import { type CurrentReview, type DueRemarks, editsOf, idsOfMoving, twinKeys } from '../../shared/reviews/conversation'
import { movedTogether } from '../../shared/reviews/merge/movedTogether'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { FROM_WORD, isChange, isUndecided, type SuggestedEdit } from '../../shared/reviews/review'
import { linesBrought, linesOf, linesTaken } from '../../shared/reviews/text/lines'
import { blocksOf, looseText } from '../../shared/reviews/text/locate'
import { compact, groupBy } from '../../shared/values'
import { readPageText } from '../book/pages/pageStore'
import {
  changeConversation,
  isOfReview,
  listEditorReviews,
  loadConversation,
  type ReviewConversation,
  recordEditOutcomes,
} from './conversations'
import type { ArrivedReview } from './earlierReturns'
import { withFiles } from './reviewedFiles'

const isNotMade = (edit: SuggestedEdit) => isChange(edit) && edit.outcome !== 'accepted'

export async function undecidedChanges(root: string): Promise<SuggestedEdit[]> {
  return (await listEditorReviews(root)).flatMap((review) => editsOf(review).filter(isUndecided))
}

/**
 * A newer text or newer changes have these, or all of the book's, whatever the author has decided. An AI app's are only
 * over: accepted, their words would count as its own in the book.
 */
export async function endChanges(root: string, changes?: SuggestedEdit[]): Promise<void> {
  const ids = changes && new Set(changes.map(({ id }) => id))
  for (const review of await listEditorReviews(root)) {
    const [ends, outcome] = review.fromEditor.sent ? [isNotMade, 'accepted'] : [isUndecided, 'gone']
    const ended = editsOf(review).filter((edit) => ends(edit) && (ids?.has(edit.id) ?? true))
    const outcomes = Object.fromEntries(ended.map(({ id }) => [id, outcome]))
    if (ended.length > 0) await recordEditOutcomes(root, review.id, outcomes)
  }
}

/** Ends what is left to decide of these returns: a later one of the same copy has all that the editor still wants. */
export async function endReturns(root: string, ids: readonly string[]): Promise<void> {
  for (const id of ids) {
    const review = await loadConversation(root, id)
    const left = review ? editsOf(review).filter(isUndecided) : []
    if (left.length > 0) await recordEditOutcomes(root, id, Object.fromEntries(left.map((edit) => [edit.id, 'gone'])))
  }
}

interface Piece {
  file: string
  text: string
}

/**
 * After a page was split into `pieces`, moves each of its undecided edits to the one piece that has its words. Returns
 * the new files by edit id.
 */
export async function followSplit(
  root: string,
  file: string,
  pieces: () => Piece[] | Promise<Piece[]>,
  stays = (_: SuggestedEdit) => false,
) {
  const waits = (edit: SuggestedEdit) => edit.file === file && !edit.outcome && !stays(edit)
  const reviews = (await listEditorReviews(root)).filter((review) => editsOf(review).some(waits))
  // Normalising a whole novel would hold up saves, so only when it has edits to move.
  if (reviews.length === 0) return {}
  const texts = (await pieces()).map((piece) => ({ ...piece, text: looseText(piece.text) }))
  const moved: Record<string, string> = {}
  for (const review of reviews) {
    await changeConversation(root, review.id, (conversation) => {
      for (const edit of editsOf(conversation).filter(waits)) {
        const find = looseText(edit.find)
        const [piece, second] = texts.filter(({ text }) => text.includes(find))
        if (!piece || second || piece.file === file) continue
        edit.file = piece.file
        moved[edit.id] = piece.file
      }
      return conversation
    })
  }
  return moved
}

/**
 * What one editor corrects or cuts of paragraphs that another has put on a new page goes there, as if the author had split
 * the old one: these are still to be taken from it. Returns the new files by edit id.
 */
export async function followNewPages(root: string): Promise<Record<string, string>> {
  const reviews = await listEditorReviews(root)
  const standElsewhere = (review: ReviewConversation) =>
    editsOf(review).some((edit) => isUndecided(edit) && edit.standsOn)
  if (!reviews.some(standElsewhere)) return {}
  // No end of a move goes there alone.
  const moving = new Set(
    reviews.map(editsOf).flatMap((edits) => {
      const [ids, together] = [idsOfMoving(edits), movedTogether(edits.filter(isChange))]
      return edits.flatMap((edit) => (ids.has(edit.id) || together.has(edit) ? edit.id : []))
    }),
  )
  const moved: Record<string, string> = {}
  for (const review of reviews) {
    const pages = review.messages.flatMap(({ pages = [] }) => pages)
    const fileOf = ({ standsOn = '' }: SuggestedEdit) => pages.find(({ name }) => samePageName(name, standsOn))?.added
    const cuts = editsOf(review).filter((edit) => isUndecided(edit) && edit.file && fileOf(edit))
    for (const [file = '', ofPage] of groupBy(cuts, ({ file }) => file)) {
      const pieces = async () => {
        const text = looseText(await readPageText(root, file).catch(() => ''))
        const left = ofPage.flatMap(linesTaken).reduce((rest, line) => rest.replace(looseText(line), ''), text)
        const taken = [...groupBy(ofPage, fileOf)]
        return [
          { file, text: left },
          ...taken.map(([file = '', cuts]) => ({ file, text: cuts.flatMap(linesTaken).join('\n') })),
        ]
      }
      // Of a paragraph, he may have put only a sentence there.
      const left = blocksOf(ofPage.flatMap(linesBrought))
      const isLeft = (edit: SuggestedEdit) => placeEdits(left, [edit])[0]?.status === 'placed'
      const stays = (edit: SuggestedEdit) => moving.has(edit.id) || edit.by === ofPage[0].by || isLeft(edit)
      Object.assign(moved, await followSplit(root, file, pieces, stays))
    }
  }
  return moved
}

/**
 * The review with each remark marked that is to become a Note. Those that its editor left before have theirs, or get it from
 * the earlier review: the author may have answered them since, or taken them off.
 */
export async function withNotesDue(project: ProjectRecord, review: ArrivedReview): Promise<ArrivedReview> {
  const { editor, bookVersion } = review
  const edits = await withFiles(project, review)
  const remarks = edits.filter(({ comment }) => comment)
  const reviews = remarks.length > 0 ? await listEditorReviews(project.folder).catch(() => []) : []
  // Nobody can tell which of two editors without a name a remark is from.
  const isEditors = (opened: ReviewConversation) =>
    editor ? opened.fromEditor.name === editor && opened.fromEditor.version === bookVersion : isOfReview(opened, review)
  const known = new Set<string>()
  for (const opened of reviews.filter(isEditors)) {
    const left = editsOf(opened).filter(({ comment, byHand }) => comment && !byHand)
    /** Of remarks that are alike, each is a Note of its own. */
    const withoutTwins = (remarks: SuggestedEdit[], isTwin: (isSamePage: boolean, isSameFind: boolean) => boolean) =>
      remarks.filter(({ id, file, page, find, reason }) => {
        const isSamePage = (other: SuggestedEdit) => (!!file && other.file === file) || samePageName(other.page, page)
        const twin = left.findIndex(
          (other) => other.reason === reason && isTwin(isSamePage(other), other.find === find),
        )
        if (twin < 0) return true
        left.splice(twin, 1)
        known.add(id)
        return false
      })
    const others = withoutTwins(remarks, (isSamePage, isSameFind) => isSamePage && isSameFind)
    // In a Word file, they are on the words that the book has by now.
    if (editor.endsWith(FROM_WORD)) withoutTwins(others, (isSamePage, isSameFind) => isSamePage || isSameFind)
  }
  const isDue = ({ id, comment }: SuggestedEdit) => comment && !known.has(id)
  return { ...review, edits: review.edits.map((edit) => compact({ ...edit, noteDue: isDue(edit) || undefined })) }
}

/** The oldest review's first. */
export async function remarksDue(root: string): Promise<DueRemarks[]> {
  const reviews = (await listEditorReviews(root)).reverse()
  const due = reviews.map((review) => ({
    conversationId: review.id,
    name: review.fromEditor.name,
    edits: editsOf(review).filter(({ noteDue }) => noteDue),
  }))
  return due.filter(({ edits }) => edits.length > 0)
}

export async function currentEditorReview(project: ProjectRecord): Promise<CurrentReview | null> {
  const reviews = await listEditorReviews(project.folder)
  const [newest] = reviews
  if (!newest) return null
  const earlier = leftOpen(reviews, isAuthorsHouseCopy(project))
  const returnedVersion = Math.max(
    0,
    ...reviews.flatMap(({ fromEditor }) => (fromEditor.sent ? fromEditor.version : [])),
  )
  return { ...newest.fromEditor, conversationId: newest.id, edits: editsOf(newest), returnedVersion, earlier }
}

/**
 * The edits of a review that are over because the author has since opened one of a later version by the same editor, which
 * is compared anew: a Word file is not, and may hold another chapter. What stands on its new page by then must still go
 * from its old one, or it would stay on both.
 */
function overtaken(review: ReviewConversation, reviews: ReviewConversation[]): Set<SuggestedEdit> {
  const { name, sent, version } = review.fromEditor
  const later = reviews.filter(
    ({ fromEditor, createdAt }) =>
      fromEditor.name === name && fromEditor.version > version && createdAt > review.createdAt,
  )
  if (!sent || later.length === 0 || name.endsWith(FROM_WORD)) return new Set()
  const edits = editsOf(review)
  const made = new Set(edits.flatMap(({ id, outcome }) => (outcome === 'accepted' ? id : [])))
  const changed = new Set(
    later.flatMap(editsOf).flatMap((edit) => linesOf(edit.find).map((line) => `${edit.file}\n${line}`)),
  )
  const isStillToGo = (edit: SuggestedEdit) =>
    (edit.standsOn || edit.movesTo?.some((id) => made.has(id))) &&
    !linesTaken(edit).some((line) => changed.has(`${edit.file}\n${line}`))
  return new Set(edits.filter((edit) => !isStillToGo(edit)))
}

/** The ids of the changes that a review has instead: of the `earlierReturns` of its copy, and of earlier versions. */
export async function overtakenBy(project: ProjectRecord, id: string, earlierReturns: string[]): Promise<string[]> {
  const reviews = await listEditorReviews(project.folder)
  const own = isAuthorsHouseCopy(project) ? [] : reviews.filter((review) => review.id === id)
  const ended = reviews.flatMap((review) =>
    earlierReturns.includes(review.id) ? editsOf(review) : [...overtaken(review, own)].filter(isUndecided),
  )
  return ended.map(({ id }) => id)
}

/**
 * The undecided changes and the highlights of all but the newest review: a second editor or an AI app must not end the
 * work on the first one's. With them come the changes that bring their words to other pages, which must stand there
 * before they are cut. A house sends only what it has changed since the last time, and its author may want a page back as
 * it came: so the changes that the author has rejected or written over are returned too.
 */
function leftOpen(reviews: ReviewConversation[], fromHouse: boolean): CurrentReview['earlier'] {
  const known = new Set<string | undefined>()
  const open = new Map<ReviewConversation, SuggestedEdit[]>()
  // Of a review that was opened twice, the later opening has the decisions.
  for (const review of reviews.toSorted((a, b) => b.createdAt - a.createdAt)) {
    const changes = editsOf(review).filter(({ comment }) => !comment)
    const keys = twinKeys(changes)
    const over = fromHouse ? undefined : overtaken(review, reviews)
    const isLeft = (edit: SuggestedEdit) => (!edit.outcome && !over?.has(edit)) || (fromHouse && isNotMade(edit))
    const isKnown = ({ id }: SuggestedEdit, index: number) => known.has(id) || known.has(keys[index])
    const left = new Set(changes.filter((edit, index) => isLeft(edit) && edit.file && !isKnown(edit, index)))
    const leftIds = new Set([...left].map(({ id }) => id))
    const awaited = new Set([...left].flatMap(({ movesTo = [] }) => movesTo))
    // What ended leaves its paragraphs on their page, and so is needed by the change that would bring them.
    const isTied = ({ id, movesTo = [] }: SuggestedEdit) =>
      awaited.has(id) || movesTo.some((other) => leftIds.has(other))
    if (review !== reviews[0] && left.size > 0)
      open.set(
        review,
        changes.filter((edit) => left.has(edit) || isTied(edit)),
      )
    for (const key of keys) known.add(key)
  }
  return [...open].reverse().map(([{ id }, edits]) => ({ conversationId: id, edits }))
}
