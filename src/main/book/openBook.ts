import { hasBookFiles } from '../../core/book/bookPaths'
import { finishWork } from '../../core/book/finishWork'
import { clearLeftovers } from '../../core/book/leftovers'
import { loadProject } from '../../core/book/loadProject'
import { bookAbove } from '../../core/book/pictures/checkPictures'
import { unfinishedWork } from '../../core/book/unfinishedWork'
import { finishReplacing } from '../../core/exchange/replaceBook'
import { folderGoneOnOpen } from '../../shared/book/folders'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import type { DraftInspection } from '../../shared/draft/draft'
import { refuse } from '../../shared/errors'
import { plainText } from '../../shared/values'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { rememberBook } from '../settings/shelfList'
import { chooseFolder, newBookStart, pickFolder } from './dialogs'

async function rememberOpened(host: Host, { folder, journalOnly, house }: ProjectRecord): Promise<void> {
  await host.settings.update({ lastFolder: folder })
  if (!journalOnly && !house) await rememberBook(host, folder)
}

/** Reads a book that is about to be opened. After a crash this may take long. */
export async function prepareBook(folder: string): Promise<ProjectRecord> {
  await finishReplacing(folder).catch(logFailure)
  let project = await loadProject(folder)
  const cutOff = await unfinishedWork(folder)
  if (cutOff) {
    // What cannot be ended just now keeps no author from the book.
    await finishWork(project, cutOff).catch(logFailure)
    project = await loadProject(folder)
  }
  await clearLeftovers(project)
  return project
}

export async function openPrepared(host: Host, project: ProjectRecord): Promise<ProjectRecord> {
  // Settings that cannot be written are no reason to keep an author from the book.
  await rememberOpened(host, project).catch(logFailure)
  // Last, just before the response: until the window has it, its saves belong to the previous book.
  host.book.set(project)
  return project
}

/** Makes a folder the open book. When it fails, the book that was open stays open. */
export async function openProject(host: Host, folder: string): Promise<ProjectRecord> {
  return openPrepared(host, await prepareBook(folder))
}

/** Returns the draft that a folder holds in place of a book, if it does. */
export type ImportOffer = (folder: string) => Promise<DraftInspection | undefined>

export function registerOpening(host: Host, importOffer: ImportOffer): void {
  const { book } = host
  book.onChange((project) => project && book.approved.add(project.folder))

  function approve(folder: string): string {
    book.approved.add(folder)
    return folder
  }

  host.handle('openFolder', async () => {
    const folder = await pickFolder(host)
    if (!folder) return null
    const importDraft = await importOffer(folder)
    return importDraft ? { importDraft } : openProject(host, folder)
  })

  host.handle('openBookAbove', async () => {
    const project = book.get()
    const above = project && (await bookAbove(project))
    return above ? openProject(host, above) : null
  })

  host.handle('chooseFolder', async (title) => {
    const folder = await chooseFolder(host, plainText(title))
    return folder ? approve(folder) : null
  })

  host.handle('defaultBookLocation', async () => approve(await newBookStart(host)))
  host.handle('refreshProject', async () => {
    const before = book.get()
    if (!before) return null
    // The record of an empty folder would know none of the pages, and their saves would be refused for good.
    if (allPages(before).length > 0 && !(await hasBookFiles(before.folder))) refuse(folderGoneOnOpen(before.folder))
    return book.adoptIfCurrent(await loadProject(book.folder()))
  })
  host.handle('closeBook', () => book.set(undefined))
}
