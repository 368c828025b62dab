import { basename } from 'node:path'
import { FailedAfterRename, renameBookFolder } from '../../core/book/renameBookFolder'
import { BOOK_FILE } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { moveOnShelf } from '../settings/shelfList'
import type { WatchBook } from './bookWatcher'
import type { KeptMarks } from './keptMarks'
import { openProject } from './openBook'
import { relinkTranslations } from './translations'

/** Renames the open book's folder. Even after a failure, the open book points at where the folder really is. */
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
    await moveOnShelf(host.settings, from, folder).finally(() =>
      relinkTranslations(host, from, folder).catch(logFailure),
    )
  }

  // Stop watching: the move is no change of the book, and Windows cannot rename a watched folder.
  watchBook()
  try {
    const folder = await renameBookFolder(from, name)
    if (folder === from) return project
    await followTo(folder)
    return await openProject(host, folder)
  } catch (failure) {
    if (failure instanceof FailedAfterRename) await followTo(failure.folder).catch(logFailure)
    // An error carries no record, so tell the window to reload the book.
    if (book.get()?.folder !== from) host.window.send('onBookChanged', { files: [BOOK_FILE] })
    throw failure
  } finally {
    if (book.get()?.folder === from) watchBook(from)
  }
}
