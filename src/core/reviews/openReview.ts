// Takes a review into the author's book, whatever its source. No word of an existing page changes here: the window
// places the edits.

import { randomUUID } from 'node:crypto'
import { nameKey, samePageName } from '../../shared/book/names'
import { fileAfter } from '../../shared/book/pages/pageRecords'
import type { PageMove } from '../../shared/book/pages/pages'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { structureProposal } from '../../shared/reviews/arrangement'
import type { OpenedReview, ReturnedPage, StructureProposal } from '../../shared/reviews/conversation'
import { editSaid } from '../../shared/reviews/fromCopy/remarks'
import { reviewMessage, reviewSummary } from '../../shared/reviews/letter'
import { withoutParts } from '../../shared/reviews/longEdits'
import { isChange, type RenamedPage, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { compact, squeeze } from '../../shared/values'
import type { WordCopy } from '../../shared/word/wordReview'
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
import { changeConversation, keyOfReview, saveConversation } from './conversations'
import { type ArrivedReview, sinceEarlierReturns } from './earlierReturns'
import type { HouseCopy } from './editorsCopy'
import { changesInBook } from './mergedChanges'
import { type OpeningPlan, type PlannedRename, planOpening } from './openingPlan'
import { withoutPrivateRemarks } from './privateWords'
import { returnedPages } from './returnedAgain'
import { pageFinder } from './reviewedFiles'
import { keepLetter, lostChanges, withByHand } from './reviewLetter'
import { addPage, markAdded } from './reviewPages'
import { endReturns, followNewPages, overtakenBy, withNotesDue } from './undecided'
import { withWiderQuotes } from './widerQuotes'
import { withWordsOfFiles } from './wordsOfFiles'

export interface ReviewArrival {
  /** Through the exchange server or from a publishing house. */
  throughServer?: boolean
  /** What a Word file has. */
  fromWord?: WordCopy
  /** What a publishing house or its author has, of which the book keeps no copy. */
  fromHouse?: HouseCopy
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
  {
    sent,
    bold,
    renamed,
    returned = returnedPages(review.copy),
  }: { sent: boolean; bold: boolean; renamed?: RenamedPage[]; returned?: ReturnedPage[] },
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
    copy: returned,
    fromEditor: {
      name: editor,
      version: bookVersion,
      returnedAt,
      key,
      letterFile: '',
      newPages: reviewSummary(review).newPages,
      byHand: notPlaceable.length > 0 ? notPlaceable : undefined,
      sent,
    },
  })
  return id
}

/** Returns the file that each page became, by its name. A page that cannot be created is passed over. */
async function addAllReviewPages(start: ProjectRecord, conversationId: string, { pages = [] }: ArrivedReview) {
  let project = start
  const files = new Map<string, string>()
  const created: string[] = []
  for (const [index, page] of pages.entries()) {
    const afterFile = files.get(page.after ?? '') ?? page.afterFile
    const added = await addPage(project, { ...page, afterFile }).catch(ignore)
    if (!added) continue
    project = added.project
    files.set(page.name, added.file)
    created.push(added.file)
    await markAdded(project.folder, conversationId, index, added.file).catch(ignore)
  }
  return { project, files, created }
}

/** Whose they are tells how they are placed. */
function signed<R extends Review>(review: R): R {
  // Only an AI app highlights words.
  const signerOf = ({ mark }: SuggestedEdit) => review.editor || (mark ? undefined : 'Your editor')
  const edits = review.edits.map((edit) => compact({ ...edit, by: signerOf(edit), color: review.editorColor }))
  return { ...review, edits }
}

/** The review with the book's files for the names of its pages. */
async function reviewInBook(project: ProjectRecord, review: ArrivedReview, plan: OpeningPlan): Promise<ArrivedReview> {
  const finder = await pageFinder(project, review)
  const filesOf = (name: string) => [
    ...review.copy.flatMap((page) => (samePageName(page.name, name) ? page.file : [])),
    ...finder.filesOf(name),
  ]
  return {
    ...review,
    pages: plan.newPages.map((page) => ({
      ...page,
      afterFile: filesOf(page.after ?? '').find((file) => bookPage(project, file)),
    })),
    notPlaceable: [...plan.byHand, ...review.edits.filter((edit) => edit.byHand).flatMap(editSaid)],
    checked: review.checked?.map((mark) => ({ ...mark, page: finder.fileNow(mark.page) })),
  }
}

/** What is left to decide of a review, and what opening it will do. Nothing is written yet. */
async function prepare(project: ProjectRecord, received: Review, arrival: ReviewArrival) {
  const whole = { ...received, edits: withoutParts(received.edits) }
  const quoted = arrival.fromAiApp ? await withWiderQuotes(project, await withWordsOfFiles(project, whole)) : whole
  const news = await sinceEarlierReturns(project, { ...quoted, key: keyOfReview(whole) }, arrival)
  const { confirmed, human } = await trustIn(project, news, arrival)
  const kept = human ? { review: news, isPrivate: false } : await withoutPrivateRemarks(project, news)
  const merged = await changesInBook(project, await withNotesDue(project, kept.review), confirmed)
  const plan = await planOpening(project, merged.review, { confirmed, pages: merged.newPages })
  const review = await withByHand(project, merged.review, plan, arrival.fromAiApp).catch(() => merged.review)
  return { review, plan, human, isPrivate: kept.isPrivate }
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
  const placed = signed(arrived).edits
  const lost = new Map(await lostChanges(project, placed, arrived).catch(() => []))

  // A book without a stored order goes by its pages' names, and a rename would move a chapter unasked.
  const order = project.chapters.map(({ file }) => file)
  if (changesPages) await reorderChapters(project, order).catch(ignore)
  const renames = await makeRenames(project, arrived.bookVersion, plan.renames).catch(() => [])
  project = await loadProject(root)

  const edits = placed.map((edit) => ({ ...edit, file: edit.file && fileAfter(renames, edit.file) }))
  const copy = arrived.copy.map((page) => ({ ...page, file: fileAfter(renames, page.file) }))
  const review = await reviewInBook(project, { ...arrived, edits, copy }, plan)
  if (bold || direct) await snapshotPages(root, review.edits)
  const conversationId = await adoptReview(project, review, {
    sent: human,
    bold,
    renamed: received.renamed,
    returned: arrival.fromWord?.returned,
  })
  await endReturns(root, arrived.earlierReturns).catch(ignore)
  if (plan.confirmed && review.checked) {
    await recordChecked(root, review.checked, review.editor).catch(ignore)
    project = await loadProject(root)
  }

  const added = await addAllReviewPages(project, conversationId, review)
  project = added.project
  const untouched = renames.filter(({ from }) => !ownChanges?.some(({ file }) => file === from))
  for (const file of [...untouched.map(({ to }) => to), ...added.created])
    await markChangedSeen(root, file).catch(ignore)

  const movedEdits: Record<string, string> = await followNewPages(root).catch(() => ({}))
  const editsNow = review.edits.map((edit) => ({ ...edit, file: movedEdits[edit.id] ?? edit.file }))
  const told = { ...arrived, edits: editsNow }
  const letterFile = (await keepLetter(project, told, plan, { lost, bold, isPrivate }).catch(ignore)) ?? ''
  await changeConversation(root, conversationId, (conversation) => {
    if (conversation.fromEditor) conversation.fromEditor.letterFile = letterFile
    return conversation
  }).catch(ignore)
  project = await loadProject(root)
  const finder = await pageFinder(project, arrived)
  const filesOf = (name: string) => [...new Set([...finder.filesOf(name), added.files.get(name) ?? []].flat())]
  return compact({
    conversationId,
    overtaken: await overtakenBy(project, conversationId, arrived.earlierReturns),
    edits: editsNow,
    movedEdits,
    lost: placed.flatMap(({ id, file }) => (file && lost.get(id) === '' ? id : [])),
    summary: reviewSummary(review),
    editor: review.editor,
    version: review.bookVersion,
    letterFile,
    byHand: review.notPlaceable,
    tellsOfBook: review.notPlaceable.some((sentence) => !received.notPlaceable.includes(sentence)),
    sent: human,
    project,
    added: added.created.length,
    renamed: renames.length > 0 ? renames : undefined,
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
