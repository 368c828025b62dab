import { rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { hasBookFiles } from '../../core/book/bookPaths'
import { finishWork } from '../../core/book/finishWork'
import { clearLeftovers } from '../../core/book/leftovers'
import { loadProject } from '../../core/book/loadProject'
import { bookAbove } from '../../core/book/pictures/checkPictures'
import { bookName } from '../../core/book/readProject'
import { unfinishedWork } from '../../core/book/unfinishedWork'
import { isRunning } from '../../core/files/fileLock'
import { folderGoneOnOpen } from '../../shared/book/folders'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import type { DraftInspection } from '../../shared/draft/draft'
import { refuse } from '../../shared/errors'
import { houseBadge } from '../../shared/house/houseName'
import { dotted, plainText } from '../../shared/values'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { rememberBook, tellingFolderOf } from '../settings/shelfList'
import { chooseFolder, newBookStart, pickFolder } from './dialogs'

async function rememberOpened(host: Host, { folder, journalOnly, house }: ProjectRecord): Promise<void> {
  await host.settings.update({ lastFolder: folder })
  if (!journalOnly && !house) await rememberBook(host, folder)
}

/** Reads a book that is about to be opened. After a crash this may take long. */
async function prepareBook(folder: string): Promise<ProjectRecord> {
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

async function openPrepared(host: Host, project: ProjectRecord): Promise<ProjectRecord> {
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

/** A file names the book that a start is reopening until its page is drawn, so one that hangs the window does so once. */
function registerReopening(host: Host): void {
  const file = join(host.env.dataFolder, 'reopening-book')
  let begun = false

  /** Synchronous, since the process ends right after its window. */
  function mark(folder: string | undefined): void {
    try {
      if (folder) writeFileSync(file, `${process.pid} ${folder}`)
      else rmSync(file, { force: true })
    } catch (failure) {
      logFailure(failure)
    }
  }

  /** Another running copy may be opening the same book at this moment, after a double click on the application. */
  async function hungLastTime(folder: string): Promise<boolean> {
    const [, pid, marked] = /^(\d+) (.*)$/s.exec(await readFile(file, 'utf8').catch(() => '')) ?? []
    return marked === folder && (Number(pid) === process.pid || !isRunning(Number(pid)))
  }

  host.handle('reopenLastFolder', async () => {
    const openFolder = () => host.book.get()?.folder
    const before = openFolder()
    // The settings are those of the account that is signed in only once its status is known.
    await host.accountStatus()
    const { lastFolder } = await host.settings.get()
    if (!lastFolder) return null
    if (await hungLastTime(lastFolder))
      refuse(
        `“${bookName(lastFolder)}” did not finish opening last time, so it was left closed. File > Open Book… tries again.`,
      )
    if (!host.window.get()) return null
    begun = true
    mark(lastFolder)
    try {
      const project = await prepareBook(lastFolder)
      // The author may have been quicker with another book, whose saves would be refused from now on.
      if (openFolder() === before) return await openPrepared(host, project)
    } catch {}
    mark(undefined)
    return null
  })

  host.on('bookDrawn', () => mark(undefined))
  // No hang: the author only left before the page was drawn.
  host.window.onClosed((responsive) => begun && responsive && mark(undefined))
}

/** `among` tells the book's folder from those of other copies. The title is the folder's own name. */
function windowTitle(project: ProjectRecord, handedBack: string[], among?: string): string {
  const { title, house, handoff } = project
  // Renaming a journal leaves its folder.
  if (project.journalOnly) return project.meta.title || title
  const managed = house ?? handoff?.house
  // The folder of a house's copy also has the book's id in its name.
  if (managed) return dotted(house?.title || title, houseBadge(managed.houseName, handedBack.includes(managed.bookId)))
  return dotted(title, among && among !== title && `in ${among}`)
}

/** Returns the draft that a folder holds in place of a book, if it does. */
export type ImportOffer = (folder: string) => Promise<DraftInspection | undefined>

/** Takes the ids of the houses' books that are their authors' again. Their copies say so in the window's title. */
export type HandedBackTold = (bookIds: string[]) => void

export function registerOpening(host: Host, importOffer: ImportOffer): HandedBackTold {
  const { book } = host
  let handedBack: string[] = []

  function showTitle(project: ProjectRecord, among?: string): void {
    host.window.setTitle({ title: windowTitle(project, handedBack, among), folder: project.folder })
  }

  book.onChange((project) => {
    if (!project) return host.window.setTitle()
    book.approved.add(project.folder)
    showTitle(project)
    tellApart(project).catch(logFailure)
  })

  async function tellApart(project: ProjectRecord): Promise<void> {
    const { folder } = project
    const among = await tellingFolderOf(host.settings, folder)
    if (among && book.get()?.folder === folder) showTitle(project, among)
  }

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

  registerReopening(host)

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

  return (ids) => {
    handedBack = ids
    const open = book.get()
    if (open?.house || open?.handoff?.house) showTitle(open)
  }
}
