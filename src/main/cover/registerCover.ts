// Every handler takes the open book as its request arrives, and works on that book whichever is opened meanwhile.

import { keepCopy, listCopies, loadDesign, restoreCopy, saveDesign } from '../../core/cover/coverFile'
import { readCoverPdf, savePdfPicture } from '../../core/cover/uploadedCover'
import type { ProjectRecord } from '../../shared/book/project'
import { shelfOf } from '../../shared/book/shelves'
import type { CoverExport } from '../../shared/channels/cover'
import { cleanDesign, MIN_COVER_PAGES } from '../../shared/cover/cleanDesign'
import { seriesLookKey } from '../../shared/cover/lookName'
import { refuse } from '../../shared/errors'
import { REVIEW_COPY_NO_OUTPUT } from '../../shared/exchange/reviewCopy'
import { asText } from '../../shared/values'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { lastPageCount } from '../print/pageCount'
import { makeCover, makeCoverImage, makeCoverTemplate } from './exports'
import {
  findLook,
  LOOK_GONE,
  layLook,
  listLooks,
  removeLook,
  renameLook,
  retagSeries,
  saveLook,
  suggestLook,
} from './looks'

const LOCKED =
  'This book is published, so its cover is locked. Edit Anyway, on the cover, unlocks it (and keeps a copy of it first).'
const JOURNAL = 'A journal has no cover: it is never published.'

export function registerCover(host: Host): void {
  const { handle, book } = host
  /** Both hold book folders, for as long as the application runs. */
  const unlocked = new Set<string>()
  // A folder enters at its first save, which is how `coverSave` knows to label that save alone.
  const savedBefore = new Set<string>()

  // Both parts must hold: the book stands on the completed shelf, and its folder has not been
  // unlocked since the application started. After a restart a completed book is locked again.
  const isLocked = ({ shelf, folder }: ProjectRecord) => shelfOf(shelf) === 'completed' && !unlocked.has(folder)

  /** The open book, when it may have a cover made. */
  async function coverBook(): Promise<ProjectRecord> {
    // Taken before the first `await`. If another book is opened while `outputOff` is being
    // answered, the checks and the result still concern this one.
    const project = book.current()
    if (await host.outputOff()) refuse(REVIEW_COPY_NO_OUTPUT)
    if (project.journalOnly) refuse(`${JOURNAL} Make it into a book first (Journals > Make It a Book).`)
    return project
  }

  async function unlockedBook(): Promise<ProjectRecord> {
    // The refusals of `coverBook` come first, so a journal is told that it has no cover, not that
    // its cover is locked.
    const project = await coverBook()
    return isLocked(project) ? refuse(LOCKED) : project
  }

  /** Lets the window reveal the file, also outside the book. */
  function approve(made: CoverExport | null): CoverExport | null {
    if (made) book.approved.add(made.path)
    return made
  }

  handle('coverLoad', async () => {
    const project = book.current()
    // The default turns a count of undefined into null, so `pages` is a number or null in the
    // answer.
    const [design, pages = null] = await Promise.all([loadDesign(project), lastPageCount(project.folder)])
    return { design, pages, locked: isLocked(project) }
  })

  handle('coverSave', async (design, seen) => {
    const project = await unlockedBook()
    // The test and the mark follow each other with no `await` between them. Of two saves that
    // overlap, one alone is passed 'before this sitting'.
    const isFirst = !savedBefore.has(project.folder)
    savedBefore.add(project.folder)
    return saveDesign(project, design, isFirst ? 'before this sitting' : undefined, seen)
  })

  handle('coverUnlock', async () => {
    const project = book.current()
    // The copy comes before the unlocking. If it fails, the handler rejects here and the cover
    // stays locked.
    await keepCopy(project, 'before unlocking')
    unlocked.add(project.folder)
  })

  // A reason that is empty or all spaces becomes 'kept by hand'.
  handle('coverKeepCopy', (why) => keepCopy(book.current(), asText(why).trim() || 'kept by hand'))
  handle('coverHistory', () => listCopies(book.folder()))
  // Restoring needs an unlocked book, as saving does. Keeping and listing copies work on a locked
  // one too.
  handle('coverRestore', async (id) => restoreCopy(await unlockedBook(), id))

  handle('coverSeriesLook', (name) => findLook(host, name))
  handle('coverSeriesLooks', () => listLooks(host))
  handle('coverRemoveSeriesLook', (name) => removeLook(host, name))
  handle('coverRenameSeriesLook', (from, to) => renameLook(host, from, to))
  handle('coverSuggestSeriesLook', (name, series) => suggestLook(host, name, series))
  handle('coverRetagSeries', (from, to) => retagSeries(host, from, to))
  // Asks for `coverBook`, not `unlockedBook`, so the cover of a published book can still be saved
  // as a look.
  handle('coverSaveSeriesLook', async (name, design, series) => saveLook(host, await coverBook(), name, design, series))

  handle('coverUseSeriesLook', async (name, picture, mine) => {
    const project = await unlockedBook()
    const look = (await findLook(host, name)) ?? refuse(LOOK_GONE)
    return layLook(host, project, [seriesLookKey(name), look], picture, cleanDesign(mine))
  })

  handle('coverMake', async (kind, folder, ask) => {
    const project = await coverBook()
    // A locked design has not followed the book's page count. A very short book gets the spine that the designer shows.
    const counted = await lastPageCount(project.folder)
    // A count that is missing or 0 passes through as it is. Raising it to the minimum would pass
    // off an unknown length as a known one.
    const pages = counted && Math.max(MIN_COVER_PAGES, counted)
    const made = await makeCover(host, project, kind, { folder, ask: ask === true }, { pages })
    // Runs once the export exists, so a copy that cannot be kept is logged and the export still
    // succeeds. A null `made` keeps no copy.
    if (made) await keepCopy(project, 'as exported').catch(logFailure)
    return approve(made)
  })

  handle('coverImage', async () => makeCoverImage(host, await coverBook()))

  handle('coverTemplate', async (of, ask) => {
    const project = book.current()
    // Makes the journal check itself instead of calling `coverBook`, so `outputOff` is not asked
    // here and a locked cover is no obstacle.
    if (project.journalOnly) refuse(JOURNAL)
    return approve(await makeCoverTemplate(host, project, of, ask === true))
  })

  handle('coverPdfBytes', (file) => readCoverPdf(book.current(), file))
  handle('coverPdfPicture', (file, png) => savePdfPicture(book.current(), file, png))
}
