// Reviews in the author's open book, however they came.

import { changePages } from '../../core/book/loadProject'
import { disclosureOf } from '../../core/reviews/aiDisclosure'
import {
  loadConversation,
  recordEditOutcomes,
  recordFiles,
  recordNotesMade,
  recordRebased,
} from '../../core/reviews/conversations'
import type { ReviewArrival } from '../../core/reviews/openReview'
import { addReviewPage } from '../../core/reviews/reviewPages'
import { currentEditorReview, remarksDue } from '../../core/reviews/undecided'
import type { ProjectRecord } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { editsOf, type OpenedReview } from '../../shared/reviews/conversation'
import type { Review } from '../../shared/reviews/review'
import { asText } from '../../shared/values'
import { confirmed } from '../book/dialogs'
import { structureQuestion } from '../book/questions'
import type { Host } from '../host'

/** It reads Markdown, and the application starts sooner without the parser. */
export const loadOpening = () => import('../../core/reviews/openReview')

/**
 * `openEditorReview`, with `bold` as the settings have it. The book that results becomes the open one's record. An author
 * who types on may rename a page meanwhile, which only the stored review follows: so both are read again in a turn.
 */
export async function takeReview(
  { book, settings }: Host,
  project: ProjectRecord,
  review: Review,
  arrival: ReviewArrival,
): Promise<OpenedReview> {
  const { openEditorReview } = await loadOpening()
  const opened = await openEditorReview(project, review, { bold: (await settings.get()).outsideBold, ...arrival })
  const latest = changePages(opened.project.folder, async (now) => {
    const stored = await loadConversation(now.folder, opened.conversationId)
    const files = new Map(stored && editsOf(stored).map(({ id, file }) => [id, file]))
    const edits = opened.edits.map((edit) => ({ ...edit, file: files.get(edit.id) ?? edit.file }))
    return { ...opened, edits, project: book.adoptIfCurrent(now) }
  })
  // The review is in the book by now. Were it reported as failed, it would be opened a second time.
  return latest.catch(() => ({ ...opened, project: book.adoptIfCurrent(opened.project) }))
}

/** Asks the author whether to arrange the chapters as the editor did. */
export async function offerStructure(host: Host, opened: OpenedReview): Promise<OpenedReview> {
  const { structure, ...rest } = opened
  if (!structure || !host.window.get()) return opened
  if (!(await confirmed(host, structureQuestion(opened.editor, structure.said, changesFrom(opened.project)))))
    return opened
  const { applyStructure } = await loadOpening()
  const project = host.book.adoptIfCurrent(await applyStructure(opened.project, structure))
  return { ...rest, project, structureTaken: structure.said }
}

export function registerReviews({ book, handle }: Host): void {
  handle('reviewCurrent', () => currentEditorReview(book.current()))
  handle('reviewOutcomes', (id, outcomes) => recordEditOutcomes(book.folder(), id, outcomes))
  handle('reviewRebased', (id, edits) => recordRebased(book.folder(), id, edits))
  handle('reviewFollowed', (id, files) => recordFiles(book.folder(), id, files))
  handle('reviewRemarksDue', () => remarksDue(book.folder()))
  handle('reviewNotesMade', (id, editIds) => recordNotesMade(book.folder(), id, editIds))
  handle('reviewAddPage', async (id, index) => {
    const placed = await addReviewPage(book.current(), asText(id), index)
    book.adoptIfCurrent(placed.project)
    return placed
  })
  handle('aiDisclosure', () => disclosureOf(book.current()))
}
