/*
 * Registers the handlers by which the window chooses a draft, looks through it, turns it into a
 * book and cleans up a manuscript. A choice fills the one `pending` slot, and the later search,
 * preview and create requests are checked against it, so choosing has to come first. A book folder
 * or cover must be in `book.approved` before it is used. Both ways of making a book end in
 * `makeAndOpen`, which adds the cover, keeps a picture report for one later request and opens the
 * result. The function returned at the end takes a draft found in an opened folder into the same
 * slot.
 */
import { join } from 'node:path'
import { isJournalFolder } from '../../core/book/journalsFolder'
import { loadProject } from '../../core/book/loadProject'
import { importImage } from '../../core/book/pictures/importPicture'
import { readHouseCopy } from '../../core/book/readProject'
import { setBookMeta } from '../../core/book/settings/bookSettings'
import { cleanBook, scanBook } from '../../core/draft/cleanBook'
import { removeConversion } from '../../core/draft/convertDocx'
import { type BookOrder, createBookIn, type MadeBook, setUpBookInPlace } from '../../core/draft/createBook'
import { holdsDraft } from '../../core/draft/draftFiles'
import { type DraftWork, draftWork } from '../../core/draft/draftWork'
import type { InspectedDraft } from '../../core/draft/inspectDraft'
import { exists } from '../../core/files/exists'
import { withWorkerIfBuilt, workerFile } from '../../core/workers'
import type { OpenDialog } from '../../desktop/port'
import { baseName } from '../../shared/book/folders'
import { hasPictureName } from '../../shared/book/pictures/pictures'
import type { ProjectRecord } from '../../shared/book/project'
import { cleanRules } from '../../shared/draft/cleanupRules'
import { type DraftInspection, draftFixes, filesOf } from '../../shared/draft/draft'
import { cleanHeadings, cleanImportPlan, FRONT_TO, isForOtherFiles } from '../../shared/draft/importPlan'
import type { DraftPicturesReport } from '../../shared/draft/pictures'
import { errorText, refuse } from '../../shared/errors'
import { houseGuard } from '../../shared/house/houseCopy'
import { HOUSE_PARTS } from '../../shared/house/vocabulary'
import { JOURNAL_ONLY } from '../../shared/shelf/journals'
import { oneOf } from '../../shared/values'
import { openDialogStart } from '../book/dialogs'
import { type ImportOffer, openProject } from '../book/openBook'
import { choosePicture } from '../book/pictureCommands'
import type { Host } from '../host'

/** The draft that was chosen last. Requests may name only its files. */
interface PendingDraft extends InspectedDraft {
  /** The files in which the author's last search found more than one start. */
  searched: Set<string>
}

const DRAFT_DIALOG: OpenDialog = {
  title: 'Where is your draft?',
  message: 'Choose the folder that holds your chapters, or the chapter files themselves (.md, .txt or a Word .docx).',
  pick: 'either',
  many: true,
  filters: [{ name: 'Chapters', extensions: ['md', 'txt', 'docx'] }],
}

const COVER_DIALOG = {
  title: 'Choose Cover Image',
  filters: [{ name: 'Images', extensions: ['png', 'jpg', 'jpeg', 'gif', 'webp'] }],
}

const CHOOSE_AGAIN = 'Please choose the draft again.'

/**
 * The project is loaded afresh because the book has only just been made. The import finishes
 * before the settings are written, so a failed import leaves the book's details as they were.
 */
async function finishCover(root: string, cover: string): Promise<void> {
  const project = await loadProject(root)
  await setBookMeta(root, { ...project.meta, cover: await importImage(project, cover, 'cover') })
}

/** New Book and Prepare Manuscript. Returns what opening a folder asks first. */
export function registerDraft(host: Host): ImportOffer {
  const { book, handle } = host
  // Empty until a draft is chosen, then replaced as a whole by `keep`.
  let pending: PendingDraft | undefined
  let lastReport: DraftPicturesReport | null = null

  function withDraftWork<T>(job: (work: DraftWork) => Promise<T>): Promise<T> {
    return withWorkerIfBuilt(workerFile(host.env.outFolder, 'draft'), draftWork, job)
  }

  // Locations arrive by request, so each is held against the approved set before anything is
  // written there or read from it.
  function assertApproved(path: string): void {
    if (!book.approved.has(path)) refuse('Please choose that location again.')
  }

  // The new draft takes the slot before the old conversion is removed, so a request that comes in
  // during the removal already meets the new files. The set of searched files starts empty,
  // because a search in the earlier draft says nothing about this one. A draft without a folder of
  // its own approves no location.
  async function keep(draft: InspectedDraft): Promise<DraftInspection> {
    const replaced = pending
    pending = { ...draft, searched: new Set() }
    if (draft.inspection.folder) book.approved.add(draft.inspection.folder)
    await removeConversion(replaced?.conversion)
    return draft.inspection
  }

  // Returns the whole draft, not the one file. With no draft chosen, or with a value that is not
  // exactly the path of one of its files, it refuses, so callers must use the path only after this
  // call.
  function draftWith(file: unknown): PendingDraft {
    return pending && filesOf(pending.inspection.groups).some(({ path }) => path === file)
      ? pending
      : refuse(CHOOSE_AGAIN)
  }

  /** Fixes count without the draft too: setting up in place, they name the folder's own pages. */
  function draftOrderOf(useDraft: unknown, fixes: unknown, plan: unknown): Pick<BookOrder, 'draft' | 'fixes' | 'plan'> {
    const groups = pending?.inspection.groups ?? []
    // Without `useDraft`, a pending draft and the plan stay out of the order, and only the fixes
    // go along.
    if (!useDraft) return { fixes: draftFixes(fixes, groups) }
    // The plan for an earlier draft names none of this one's files, and would make a book without them.
    if (!pending || isForOtherFiles(plan, groups)) refuse(CHOOSE_AGAIN)
    // The plan is cleaned against the groups and searches held here, not against what the request
    // says about them.
    return {
      draft: pending.inspection,
      fixes: draftFixes(fixes, groups),
      plan: cleanImportPlan(plan, groups, pending.searched),
    }
  }

  // The cover is checked in full before `make` runs, so a bad cover is refused while there is
  // still no new book.
  async function makeAndOpen(
    cover: string | null,
    order: BookOrder,
    make: (work: DraftWork, order: BookOrder) => Promise<MadeBook>,
  ): Promise<ProjectRecord> {
    // Cleared first, so that a failed attempt cannot leave an earlier book's report to be read as
    // its own.
    lastReport = null
    if (cover) {
      assertApproved(cover)
      if (!hasPictureName(cover)) refuse('Unsupported image type')
      if (!(await exists(cover))) refuse(`The cover picture ${baseName(cover)} is no longer there. Choose it again.`)
    }
    // Filled when the cover fails inside `finish`, which then still resolves, so making the book
    // goes on and the failure travels in the report.
    let coverFailure = ''
    async function finish(root: string): Promise<void> {
      // The author must not be told that there is no book.
      if (cover) await finishCover(root, cover).catch((failure) => (coverFailure = errorText(failure)))
    }
    const { root, pictures = null } = await withDraftWork((work) => make(work, { ...order, finish }))
    // The zero and the empty lists are only a base for the spread. A report with 3 copied pictures
    // keeps its 3 and gains `coverFailure`; a null report becomes 0 copied with empty lists.
    // Without a failure the report is stored as it came, null included.
    lastReport = coverFailure ? { copied: 0, missing: [], left: [], ...pictures, coverFailure } : pictures
    return openProject(host, root)
  }

  // Reads `pending` at quitting time, so it removes the conversion of the last draft; those before
  // it went when they were replaced.
  host.beforeQuit(() => removeConversion(pending?.conversion))

  handle('chooseDraft', async () => {
    // With no window, or nothing chosen, the answer is null and the earlier draft stays pending.
    const over = host.window.get()
    const paths =
      over && (await host.shell.showOpenDialog({ ...DRAFT_DIALOG, startAt: await openDialogStart(host) }, over))
    return paths?.length ? keep(await withDraftWork((work) => work.inspectDraft(paths))) : null
  })

  handle('importFindChapters', async (file, headings) => {
    // `searched` is taken before the wait. If another draft is chosen meanwhile, the result marks
    // the old draft's set and not the new one's.
    const { inspection, searched } = draftWith(file)
    const found = await withDraftWork((work) => work.chaptersIn(file, inspection.format, cleanHeadings(headings)))
    // The latest search decides: 5 starts add the file, and a later search with other headings
    // that finds 1 takes it out again.
    if (found.chapters.length > 1) searched.add(file)
    else searched.delete(file)
    return found
  })

  handle('importPreview', async (path, fixes, split, headings, frontTo) => {
    const { format, groups } = draftWith(path).inspection
    // The values from the request are narrowed here: only a literal true splits, and an unknown
    // `frontTo` becomes 'notes'. `frontKind` comes from the inspected draft instead.
    const file = {
      path,
      frontKind: filesOf(groups).find((file) => file.path === path)?.frontKind,
      split: split === true,
      headings: cleanHeadings(headings),
      frontTo: oneOf(FRONT_TO, frontTo) ?? 'notes',
    }
    return { lines: await withDraftWork((work) => work.preview(file, format, draftFixes(fixes, groups))) }
  })

  handle('chooseImageFile', async () => {
    const file = await choosePicture(host, COVER_DIALOG)
    // Without this approval `makeAndOpen` would refuse the picture as a cover.
    if (file) book.approved.add(file)
    return file ?? null
  })

  handle('createBookIn', (parent, name, meta, pages, draft, cover, fixes, plan) => {
    assertApproved(parent)
    // In a journal, or as one
    if (isJournalFolder(parent) || isJournalFolder(join(parent, 'book')))
      refuse('That is where your journals are kept. Choose another folder for a book.')
    const order = { meta, pages, ...draftOrderOf(draft, fixes, plan) }
    return makeAndOpen(cover, order, (work, order) => createBookIn(work, parent, name, order))
  })

  handle('setUpBookInPlace', async (folder, meta, pages, cover, draft, fixes, plan) => {
    assertApproved(folder)
    if (isJournalFolder(folder)) refuse(JOURNAL_ONLY)
    const house = await readHouseCopy(folder)
    // The guard runs for every house part before an order is built, so a throw for one part stops
    // the setup with the folder unchanged.
    for (const part of HOUSE_PARTS) houseGuard({ house }, part)
    const order = { meta, pages, ...draftOrderOf(draft, fixes, plan) }
    return makeAndOpen(cover, order, (work, order) => setUpBookInPlace(work, folder, order))
  })

  handle('draftPicturesReport', () => {
    // Read and cleared together, so each report is handed out once.
    const report = lastReport
    lastReport = null
    return report
  })

  handle('prepareScan', () => {
    const project = book.current()
    return withDraftWork((work) => scanBook(work, project))
  })
  handle('prepareApply', async (rules) => {
    // The project is fixed before the work starts. Another book may be open by the time it ends,
    // so the result goes through `adoptIfCurrent`.
    const project = book.current()
    const outcome = await withDraftWork((work) => cleanBook(work, project, cleanRules(rules)))
    book.adoptIfCurrent(outcome.project)
    return outcome
  })

  // A folder without a draft gives undefined and leaves the pending draft alone.
  return async (folder) => {
    if (!(await holdsDraft(folder))) return undefined
    return keep(await withDraftWork((work) => work.inspectDraft([folder])))
  }
}
