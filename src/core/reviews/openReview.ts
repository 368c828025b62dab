// Takes a review into the author's book, whatever its source. No word of an existing page changes here: the window
// places the edits.

import { randomUUID } from 'node:crypto'
import { nameKey } from '../../shared/book/names'
import { fileAfter } from '../../shared/book/pages/pageRecords'
import type { PageMove } from '../../shared/book/pages/pages'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { structureProposal } from '../../shared/reviews/arrangement'
import type { OpenedReview, StructureProposal } from '../../shared/reviews/conversation'
import { editSaid } from '../../shared/reviews/fromCopy/remarks'
import { CLASHING_HEADING, reviewMessage, reviewSummary } from '../../shared/reviews/letter'
import { withoutParts } from '../../shared/reviews/longEdits'
import { halfSentences, tiedOnPage } from '../../shared/reviews/moves/bookMoves'
import {
  isChange,
  isUndecided,
  type RenamedPage,
  type Review,
  type ReviewPage,
  type SuggestedEdit,
} from '../../shared/reviews/review'
import { linesBrought, linesTaken } from '../../shared/reviews/text/lines'
import { hasMostOf, phraseSearch, phrasesOf } from '../../shared/reviews/text/phrases'
import { compact, squeeze } from '../../shared/values'
import { loadProject } from '../book/loadProject'
import { reorderChapters } from '../book/pages/pageOperations'
import { readPageText } from '../book/pages/pageStore'
import { renamePageFiles } from '../book/pages/renamePages'
import { takeSnapshot } from '../book/pages/snapshots'
import { setPageSetup } from '../book/settings/bookSettings'
import { setPageNumbered } from '../book/settings/pageMarks'
import { recordChecked } from '../book/translationLink'
import { noteRenamed, readSendings } from '../exchange/sendings'
import { changesSince, markChangedSeen } from '../exchange/sentPages'
import { type ArrivedReview, sinceEarlierReturns } from './again/returnedAgain'
import { saveConversation } from './conversations'
import type { CopyPage } from './copyPages'
import { placedInBook } from './movedSince'
import { type OpeningPlan, type PlannedRename, planOpening } from './openingPlan'
import { privateWordsIn, withPrivateRemarks } from './privateWords'
import { chapterTexts, pageFinder, samePageName, withFiles } from './reviewedFiles'
import { keepLetter, lostChanges, withByHand } from './reviewLetter'
import { markAdded, takePage } from './reviewPages'
import { followNewPages, overtakenBy, withNotesDue } from './undecided'
import { withWiderQuotes } from './widerQuotes'
import { withWordsOfFiles } from './wordsOfFiles'

export interface ReviewArrival {
  /** Through the exchange server or from a publishing house. */
  throughServer?: boolean
  fromWord?: boolean
  /** It may quote no more than the words that it changes. */
  fromAiApp?: boolean
  /** It does not tell when it was made, by which one that comes again would be known. */
  untimed?: boolean
  /** The author chose the file in a dialog; no other program put it there. */
  pickedByHand?: boolean
  /** Whether the server knows of a review of this hand-off. Null when it cannot tell. */
  vouch?: (handoffId: string) => Promise<boolean | null | undefined>
  /** Changes that only add words go into their pages at once. */
  bold?: boolean
  /** All changes go into their pages at once. */
  direct?: boolean
}

const ignore = () => undefined

async function fromSentBook({ folder, sentVersion = 0 }: ProjectRecord, review: Review): Promise<boolean> {
  if (!review.handoffId || review.bookVersion > sentVersion) return false
  return (await readSendings(folder))?.has(review.handoffId) ?? true
}

/** The review's title when it names another book than this one. */
export async function reviewOfAnotherBook(project: ProjectRecord, review: Review): Promise<string | null> {
  if (await fromSentBook(project, review)) return null
  const key = (title: string) => nameKey(squeeze(title))
  const isThisBook = ['', 'Untitled', project.meta.title, project.title].map(key).includes(key(review.title))
  return isThisBook ? null : review.title.trim()
}

/** Only a `confirmed` review may add and rename pages. The words of one that is `human` are not counted as an AI's. */
async function trustIn(project: ProjectRecord, review: Review, arrival: ReviewArrival) {
  if (arrival.throughServer || arrival.fromWord) return { confirmed: true, human: true }
  const confirmed =
    (await fromSentBook(project, review)) && (await arrival.vouch?.(review.handoffId).catch(ignore)) !== false
  // A version sent through the server may well come back as a file.
  const answersSending = arrival.pickedByHand && (await readSendings(project.folder))?.has(review.handoffId)
  return { confirmed, human: confirmed || answersSending === true }
}

async function makeRenames(project: ProjectRecord, version: number, renames: PlannedRename[]): Promise<PageMove[]> {
  if (renames.length === 0) return []
  const requests = renames.map(({ page, to }) => ({ file: page.file, to }))
  const { files } = await renamePageFiles(project, requests)
  const made = renames.map(({ file, page }, index) => ({ sent: file, from: page.file, to: files[index] ?? page.file }))
  await noteRenamed(project.folder, version, Object.fromEntries(made.map(({ sent, to }) => [sent, to]))).catch(ignore)
  return made.filter(({ from, to }) => from !== to).map(({ from, to }) => ({ from, to }))
}

async function snapshotPages(root: string, edits: SuggestedEdit[]): Promise<void> {
  for (const file of new Set(edits.flatMap((edit) => (isChange(edit) && edit.file) || []))) {
    const text = await readPageText(root, file).catch(() => '')
    if (text.trim()) await takeSnapshot(root, file, text).catch(ignore)
  }
}

/** Saves the review as a new conversation, and returns that one's id. */
async function adoptReview(
  project: ProjectRecord,
  review: ArrivedReview,
  { letterFile, sent, bold, renamed }: { letterFile: string; sent: boolean; bold: boolean; renamed?: RenamedPage[] },
): Promise<string> {
  const { editor, bookVersion, returnedAt, key, notPlaceable, edits, pages } = review
  const [id, now] = [randomUUID(), Date.now()]
  const text = reviewMessage(review, project.sentVersion ?? 0, bold)
  await saveConversation(project.folder, {
    id,
    title: squeeze(`Review of version ${bookVersion} from ${editor || 'your editor'}`).slice(0, 60),
    createdAt: now,
    updatedAt: now,
    messages: [{ role: 'assistant', text, at: now, edits, pages: pages?.length ? pages : undefined, renamed }],
    fromEditor: {
      name: editor,
      version: bookVersion,
      returnedAt,
      key,
      letterFile,
      newPages: reviewSummary(review).newPages,
      byHand: notPlaceable.length > 0 ? notPlaceable : undefined,
      sent,
    },
  })
  return id
}

/**
 * Returns the file that each page became, by its name: none of those `staying` in the editor's copy, of which it may be a copy.
 * A page that cannot be created is passed over.
 */
async function addAllReviewPages(
  start: ProjectRecord,
  conversationId: string,
  { pages = [], edits }: Pick<Review, 'pages' | 'edits'>,
  staying: readonly string[],
) {
  let project = start
  const files = new Map<string, string>()
  const moves: PageMove[] = []
  const created: string[] = []
  // What the editor has taken from a page to a new one would be cut there too if the one became the other.
  const isCut = (edit: SuggestedEdit) => !linesTaken(edit).every(hasMostOf(edit.replace))
  const cutPages = edits.flatMap((edit) => (isChange(edit) && isCut(edit) && edit.file) || [])
  for (const [index, page] of pages.entries()) {
    const afterFile = files.get(page.after ?? '') ?? (page.afterFile && fileAfter(moves, page.afterFile))
    const taken = await takePage(project, { ...page, afterFile }, [...files.values(), ...staying, ...cutPages]).catch(
      ignore,
    )
    if (!taken) continue
    project = taken.project
    files.set(page.name, taken.file)
    if (taken.created) created.push(taken.file)
    if (taken.renamedFrom) moves.push({ from: taken.renamedFrom, to: taken.file })
    await markAdded(project.folder, conversationId, index, taken.file).catch(ignore)
  }
  return { project, files, moves, created }
}

/** What the author has corrected stands so on the new page, and goes so from its old one. */
function asPlanned(edit: SuggestedEdit, { rebased: planned, newPages }: OpeningPlan): SuggestedEdit {
  const rebased = planned.get(edit.id)
  if (!rebased) return edit
  if (rebased.find === '') return { ...edit, outcome: edit.outcome ?? 'accepted' }
  const { standsOn } = edit
  // Where he has corrected the few words that she has left, nothing would tell that they stand there.
  const phrases = phrasesOf(linesTaken(rebased).join('\n'))
  const isFound = ({ name, text, ownText = text }: ReviewPage) =>
    (standsOn === undefined || samePageName(name, standsOn)) && phrases.some(phraseSearch(ownText))
  const page = newPages.find(isFound)
  return { ...edit, rebased, standsOn: page && (standsOn ?? page.name) }
}

/**
 * Of a paragraph that he has parted between a new page and another, the author may have cut or moved what goes to the other. It
 * does not come there then.
 */
function withoutCut(edits: SuggestedEdit[], { rebased }: OpeningPlan): SuggestedEdit[] {
  const broughtBy = new Map(edits.map((edit) => [edit.id, phrasesOf(linesBrought(edit).join('\n'))]))
  const ended = new Set(
    edits.flatMap((edit) => {
      const own = rebased.get(edit.id)
      if (!own || !edit.movesTo) return []
      const isTaken = phraseSearch(linesTaken(edit).join('\n'))
      const isLeft = phraseSearch(linesTaken(own).join('\n'))
      return edit.movesTo.filter((id) => {
        const taken = broughtBy.get(id)?.filter(isTaken) ?? []
        return taken.length > 0 && !taken.some(isLeft)
      })
    }),
  )
  return edits.map((edit) => {
    if (ended.has(edit.id)) return { ...edit, outcome: edit.outcome ?? 'gone' }
    const left = edit.movesTo?.filter((id) => !ended.has(id))
    return left?.length === edit.movesTo?.length ? edit : { ...edit, movesTo: left?.length ? left : undefined }
  })
}

/** Whose they are tells how they are placed. */
function signed<R extends Review>(review: R): R {
  // Only an AI app highlights words.
  const signerOf = ({ mark }: SuggestedEdit) => review.editor || (mark ? undefined : 'Your editor')
  const edits = review.edits.map((edit) => compact({ ...edit, by: signerOf(edit), color: review.editorColor }))
  return { ...review, edits }
}

/** The edits where their paragraphs are in the book by now, and those that no page will show, as `lostChanges` gives them. */
async function placeInBook(project: ProjectRecord, toPlace: Review, arrived: ArrivedReview, plan: OpeningPlan) {
  const named = await withFiles(project, toPlace)
  const inBook = placedInBook({ project, texts: await chapterTexts(project), copy: plan.copy }, named)
  const placed = withoutCut(inBook, plan).map((edit) => asPlanned(edit, plan))
  const lost = new Map(await lostChanges(project, placed, arrived).catch(() => []))
  const open = placed.filter(isUndecided)
  const tied = tiedOnPage(open)
  const halves = [...halfSentences(open, ({ id }) => lost.get(id) === '')]
  const ended = new Set(halves.flatMap((edit) => tied.get(edit) ?? edit))
  for (const { id } of ended) lost.set(id, '')
  return { placed: placed.map((edit): SuggestedEdit => (ended.has(edit) ? { ...edit, outcome: 'gone' } : edit)), lost }
}

/** The review with the book's files for the names of its pages. */
async function reviewInBook(
  project: ProjectRecord,
  review: ArrivedReview,
  plan: OpeningPlan,
  letter?: { text: string },
) {
  const finder = await pageFinder(project, review)
  // The letter of an earlier opening may not have the text of a page whose name is taken by now. That is added under a free
  // name then, as without a letter.
  const isInLetter = letter?.text.includes(CLASHING_HEADING)
  const pages = isInLetter ? plan.newPages.filter((page) => !plan.clashing.includes(page)) : plan.newPages
  const byHand = review.edits.filter((edit) => edit.byHand && !edit.toldWithPage)
  return {
    ...review,
    pages: pages.map((page) => ({
      ...page,
      afterFile: finder.filesOf(page.after ?? '').find((file) => bookPage(project, file)),
    })),
    notPlaceable: [...plan.byHand, ...(isInLetter ? plan.clashesSaid : []), ...byHand.flatMap(editSaid)],
    checked: review.checked?.map((mark) => ({ ...mark, page: finder.fileNow(mark.page) })),
  }
}

/** Two rounds of renames as one. */
function chained(first: PageMove[], then: PageMove[]): PageMove[] {
  return [
    ...first.map(({ from, to }) => ({ from, to: fileAfter(then, to) })),
    ...then.filter(({ from }) => !first.some(({ to }) => to === from)),
  ]
}

/** What is left to decide of a review, and what opening it will do. Nothing is written yet. */
async function prepare(project: ProjectRecord, received: Review, arrival: ReviewArrival) {
  const whole = { ...received, edits: withoutParts(received.edits) }
  let review = await sinceEarlierReturns(project, whole, arrival)
  if (arrival.fromAiApp) review = await withWordsOfFiles(project, review)
  const { confirmed, human } = await trustIn(project, review, arrival)
  const privateWords = human || review.withPrivate ? [] : await privateWordsIn(project, review)
  const isPrivate = !human && (review.withPrivate === true || privateWords.length > 0)
  if (isPrivate) review = withPrivateRemarks(project, review, privateWords)
  review = await withNotesDue(project, review)
  const plan = await planOpening(project, review, confirmed)
  const told = await withByHand(project, review, plan, arrival.fromAiApp).catch(() => review)
  return { review: told, plan, human, isPrivate }
}

/** The letter and the renames may fail without stopping the review; saving its conversation may not. */
export async function openEditorReview(
  { folder: root }: ProjectRecord,
  received: Review,
  arrival: ReviewArrival = {},
): Promise<OpenedReview> {
  const { bold = false, direct } = arrival
  let project = await loadProject(root)
  const { review: arrived, plan, human, isPrivate } = await prepare(project, received, arrival)
  const changesPages = plan.renames.length + plan.newPages.length > 0
  // Marking these as seen would hide the author's own changes to them.
  const ownChanges = changesPages ? (await changesSince(project))?.changed : undefined
  const toPlace = arrival.fromAiApp ? await withWiderQuotes(project, arrived) : arrived
  const { placed, lost } = await placeInBook(project, signed(toPlace), arrived, plan)
  const withPages = new Set(placed.flatMap(({ id, toldWithPage }) => (toldWithPage ? id : [])))
  const told = { ...arrived, edits: arrived.edits.filter(({ id }) => !withPages.has(id)) }
  const letter = await keepLetter(project, told, plan, { lost, bold, isPrivate }).catch(ignore)
  const letterFile = letter?.file ?? ''

  // A book without a stored order goes by its pages' names, and a rename would move a chapter unasked.
  const order = project.chapters.map(({ file }) => file)
  if (changesPages) await reorderChapters(project, order).catch(ignore)
  const renames = await makeRenames(project, arrived.bookVersion, plan.renames).catch(() => [])
  project = await loadProject(root)

  const edits = placed.map((edit) => ({ ...edit, file: edit.file && fileAfter(renames, edit.file) }))
  const review = await reviewInBook(project, { ...arrived, edits }, plan, letter)
  if (bold || direct) await snapshotPages(root, review.edits)
  const conversationId = await adoptReview(project, review, {
    letterFile,
    sent: human,
    bold,
    renamed: received.renamed,
  })
  if (plan.confirmed && review.checked) {
    await recordChecked(root, review.checked, review.editor).catch(ignore)
    project = await loadProject(root)
  }

  const stays = ({ isNew, isRemoved }: CopyPage) => !isNew && !isRemoved
  const staying = plan.copy.filter(stays).map(({ file }) => fileAfter(renames, file))
  const added = await addAllReviewPages(project, conversationId, review, staying)
  project = added.project
  const renamed = chained(renames, added.moves)
  const untouched = renamed.filter(({ from }) => !ownChanges?.some(({ file }) => file === from))
  for (const file of [...untouched.map(({ to }) => to), ...added.created])
    await markChangedSeen(root, file).catch(ignore)

  const movedEdits: Record<string, string> = await followNewPages(root).catch(() => ({}))
  const finder = await pageFinder(project, arrived)
  const filesOf = (name: string) => [...new Set([...finder.filesOf(name), added.files.get(name) ?? []].flat())]
  return compact({
    conversationId,
    overtaken: await overtakenBy(project, conversationId, arrived.earlierReturns),
    edits: review.edits.map((edit) => ({
      ...edit,
      file: movedEdits[edit.id] ?? (edit.file && fileAfter(added.moves, edit.file)),
    })),
    movedEdits,
    lost: placed.flatMap(({ id, file }) => (file && lost.get(id) === '' ? id : [])),
    summary: reviewSummary(review),
    editor: review.editor,
    version: review.bookVersion,
    letterFile,
    byHand: review.notPlaceable,
    tellsOfBook: review.notPlaceable.some((sentence) => !arrived.notPlaceable.includes(sentence)),
    sent: human,
    project,
    added: added.created.length,
    renamed: renamed.length > 0 ? renamed : undefined,
    structure: structureProposal(project, plan.structure, filesOf) ?? undefined,
    direct,
  })
}

export async function applyStructure(
  { folder }: ProjectRecord,
  { order, numbered = [], numbering }: StructureProposal,
): Promise<ProjectRecord> {
  // The book may have changed while the author was being asked.
  let project = await loadProject(folder)
  const files = order?.filter((file) => bookPage(project, file))
  if (files) project = await reorderChapters(project, files)
  for (const page of numbered) project = await setPageNumbered(project, page.file, page.numbered).catch(() => project)
  return numbering ? setPageSetup(folder, project.pageSetup, { ...project.style, ...numbering }) : project
}
