// Showing the book's files in the system's file manager.

import { join, resolve, sep } from 'node:path'
import { latestPublished } from '../../core/book/published'
import { isFolder } from '../../core/files/folders'
import { PUBLISH_FOLDER } from '../../shared/book/folders'
import type { Host } from '../host'

export async function showPublished({ book, shell, window }: Host): Promise<void> {
  const folder = book.get()?.folder
  if (!folder) return
  const latest = await latestPublished(folder)
  if (latest) return shell.showInFolder(latest)
  if (await isFolder(join(folder, PUBLISH_FOLDER))) return shell.openPath(join(folder, PUBLISH_FOLDER))
  const detail =
    'Publish… makes the Kindle file or the print interior; they go into the Publish folder inside the book folder, and this command shows the newest one.'
  await shell.showBox(
    { kind: 'info', message: 'Nothing has been published yet.', detail, buttons: ['OK'] },
    window.get(),
  )
}

/** A page may point at the book's folder, or at what was published or made for the cover, and at nothing else. */
export async function showInFolder({ book, shell }: Host, given: unknown): Promise<void> {
  const project = book.get()
  if (!project || typeof given !== 'string') return
  const path = resolve(given)
  const liesIn = (folder: string) => path.startsWith(resolve(project.folder, folder) + sep)
  if (path === resolve(project.folder) || liesIn(PUBLISH_FOLDER) || liesIn(project.folders.cover))
    await shell.showInFolder(path)
}
