// Asking the author for a folder, a file or a yes, over the main window.

import { dirname, join } from 'node:path'
import { isJournalFolder } from '../../core/book/journalsFolder'
import { isCopiesHome } from '../../core/exchange/unpackBook'
import { isFolder } from '../../core/files/folders'
import type { Box, OpenDialog } from '../../desktop/port'
import type { Host } from '../host'

export interface Question extends Partial<Pick<Box, 'kind' | 'defaultButton'>> {
  message: string
  detail: string
  buttons: [yes: string, no: string]
}

/** Never the root of the file system, where nobody keeps anything. */
export async function existingDirOrAbove(path: string | undefined, fallback: string): Promise<string> {
  for (let folder = path; folder && folder !== dirname(folder); folder = dirname(folder)) {
    if (await isFolder(folder)) return folder
  }
  return fallback
}

/** Beside the book that was opened last. */
export async function openDialogStart({ settings, env }: Host): Promise<string> {
  const { lastFolder } = await settings.get()
  return existingDirOrAbove(lastFolder && dirname(lastFolder), env.paths.documents)
}

/** Where a journal's entries or an editor's copies lie, a book would be taken for one of them. */
const isForBooks = (folder: string) =>
  !isJournalFolder(folder) && !isJournalFolder(join(folder, 'book')) && !isCopiesHome(folder)

/** Where New Book proposes to make a book. */
export async function newBookStart(host: Host): Promise<string> {
  const start = await openDialogStart(host)
  return isForBooks(start) ? start : newBooksFolder(host)
}

/** Beside the author's other books. */
export async function newBooksFolder(host: Host): Promise<string> {
  const { shelf } = await host.settings.get()
  for (const folder of [...shelf.map((book) => dirname(book)), await openDialogStart(host)]) {
    if (isForBooks(folder) && (await isFolder(folder))) return folder
  }
  return host.env.paths.documents
}

export async function chooseOne({ shell, window }: Host, dialog: OpenDialog): Promise<string | undefined> {
  const over = window.get()
  return over && (await shell.showOpenDialog(dialog, over))[0]
}

/** The folder of a book to open. */
export async function pickFolder(host: Host): Promise<string | undefined> {
  const startAt = await openDialogStart(host)
  return chooseOne(host, { title: 'Open Book', message: 'Choose the book’s folder.', pick: 'folder', startAt })
}

export async function chooseFolder(host: Host, title: string, buttonLabel?: string): Promise<string | undefined> {
  return chooseOne(host, { title, buttonLabel, pick: 'folder', startAt: await openDialogStart(host) })
}

/** A file that came from an editor. The extension has no dot. */
export function pickFile(host: Host, title: string, extension: string): Promise<string | undefined> {
  return chooseOne(host, { title, pick: 'file', filters: [{ name: 'Book from an editor', extensions: [extension] }] })
}

export async function tell({ shell, window }: Host, message: string, detail: string): Promise<void> {
  await shell.showBox({ kind: 'info', message, detail, buttons: ['OK'] }, window.get())
}

/** Whether the first of two buttons was pressed. Escape and closing the box count as the second. */
export async function confirmed({ shell, window }: Host, question: Question): Promise<boolean> {
  const { button } = await shell.showBox(
    { kind: 'question', defaultButton: 0, cancelButton: 1, ...question },
    window.get(),
  )
  return button === 0
}

/** For deletions that the author did not ask for: Return and Escape both cancel. */
export async function askToTrash({ shell, window }: Host, message: string, detail: string): Promise<boolean> {
  const { button } = await shell.showBox(
    { kind: 'question', message, detail, buttons: ['Keep Them', 'Move to Trash'], defaultButton: 0, cancelButton: 0 },
    window.get(),
  )
  return button === 1
}
