// Showing the book's files in the system's file manager.

import { join, resolve, sep } from 'node:path'
import { latestPublished } from '../../core/book/published'
import { realFolder } from '../../core/files/folders'
import { PUBLISH_FOLDER } from '../../shared/book/folders'
import type { Host } from '../host'
import { tell } from './dialogs'

/** On a computer without a file manager, the author at least learns where to look. */
export async function show(host: Host, how: 'showInFolder' | 'openPath', path: string): Promise<void> {
  await host.shell[how](path).catch(() => tell(host, 'No file manager opened on this computer.', `Look here:\n${path}`))
}

export async function showPublished(host: Host): Promise<void> {
  const folder = host.book.get()?.folder
  if (!folder) return
  const latest = await latestPublished(folder)
  if (latest) return show(host, 'showInFolder', latest)
  // A stranger's book may have a link there, and a Mac would start the program to which it leads.
  if (realFolder(folder, PUBLISH_FOLDER)) return show(host, 'openPath', join(folder, PUBLISH_FOLDER))
  const detail =
    'Publish… makes the Kindle file or the print interior; they go into the Publish folder inside the book folder, and this command shows the newest one.'
  return tell(host, 'Nothing has been published yet.', detail)
}

/** The window may only reveal the book's folder, its published files, its cover files and what the author chose. */
export async function showInFolder(host: Host, given: unknown): Promise<void> {
  const project = host.book.get()
  if (!project || typeof given !== 'string') return
  const path = resolve(given)
  const liesIn = (folder: string) => path.startsWith(resolve(project.folder, folder) + sep)
  const isAt = (folder: string) => path === resolve(project.folder, folder)
  const { cover } = project.folders
  if (isAt('') || isAt(cover) || liesIn(cover) || liesIn(PUBLISH_FOLDER) || host.book.approved.has(path))
    await show(host, 'showInFolder', path)
}
