import { basename } from 'node:path'
import { FailedAfterRename, renameBookFolder } from '../../core/book/renameBookFolder'
import { BOOK_FILE } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { moveOnShelf } from '../shelf/shelfList'
import type { WatchBook } from './bookWatcher'
import type { KeptMarks } from './keptMarks'
import { openProject } from './openBook'

/** Gives the open book's folder another name. Whatever fails, the open book is afterwards where its folder is. */
export async function renameOpenBook(
  host: Host,
  watchBook: WatchBook,
  marks: KeptMarks,
  name: unknown,
): Promise<ProjectRecord> {
  const { book } = host
  const project = book.get()
  if (!project || typeof name !== 'string') refuse('Open the book first.')
  if (project.house || project.handoff) refuse("This copy's folder is kept as it was sent.")
  const from = project.folder

  const followTo = async (folder: string) => {
    // Before anything that could fail or take time, so that the next save finds the book.
    book.moved({ ...project, folder, title: basename(folder) })
    book.approved.delete(from)
    marks.forget(from)
    await moveOnShelf(host.settings, from, folder)
  }

  // The move is no change of the book, and Windows does not rename a folder in which others are being watched.
  watchBook()
  try {
    const folder = await renameBookFolder(from, name)
    if (folder === from) return project
    await followTo(folder)
    return await openProject(host, folder)
  } catch (failure) {
    if (failure instanceof FailedAfterRename) await followTo(failure.folder).catch(logFailure)
    // A refusal carries no record, so the page is told to read the book again.
    if (book.get()?.folder !== from) host.window.send('book-changed', { files: [BOOK_FILE] })
    throw failure
  } finally {
    if (book.get()?.folder === from) watchBook(from)
  }
}
