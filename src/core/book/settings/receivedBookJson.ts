// A book.json from another person must never choose the private folder, or private pages could be sent on.

import { isDeepStrictEqual } from 'node:util'
import type { BookJson } from '../../../shared/book/bookJson'
import { cleanBookJson } from '../../../shared/book/cleanBookJson'
import { type BookFolders, NEW_BOOK_FOLDERS, partFolders } from '../../../shared/book/folders'
import { nameKey } from '../../../shared/book/names'
import { isRecord, parseJson } from '../../../shared/values'
import { readBookJson, updateBookJson } from './bookJsonFile'

const PRIVATE_FOLDERS = [NEW_BOOK_FOLDERS.journal, 'Private Pages', 'Private Pages (yours)']

function overlap(a: string, b: string): boolean {
  const [one, other] = [`${nameKey(a)}/`, `${nameKey(b)}/`]
  return one.startsWith(other) || other.startsWith(one)
}

function privateFolder(folders: BookFolders): string {
  const { chapters, journal, notes, illustrations, cover } = folders
  const travelling = [chapters, notes, illustrations, cover, ...partFolders(folders)].filter(Boolean)
  return [journal, ...PRIVATE_FOLDERS].find((folder) => !travelling.some((other) => overlap(folder, other))) ?? journal
}

/** Moves the journal off any folder that travels with the book. Returns whether it had to. */
export async function settlePrivateFolder(root: string): Promise<boolean> {
  let moved = false
  await updateBookJson(root, (book) => {
    if (!book.folders) return book
    const journal = privateFolder(book.folders)
    moved = journal !== book.folders.journal
    return { ...book, folders: { ...book.folders, journal } }
  })
  return moved
}

/** Whether a returned copy's book.json would replace the author's Book Details, looks or order of chapters. */
export async function hasOtherSettings(root: string, incomingText: string): Promise<boolean> {
  const incoming = parseJson(incomingText)
  if (!isRecord(incoming)) return false
  const settingsOf = ({ meta, style, pageSetup, order }: BookJson) => [
    { ...meta, id: undefined },
    style,
    pageSetup,
    order,
  ]
  return !isDeepStrictEqual(settingsOf(cleanBookJson(incoming)), settingsOf(await readBookJson(root)))
}

/** Merges a returned copy's book.json over the author's. An unreadable one changes nothing. */
export async function mergeBookJsonFrom(root: string, incomingText: string): Promise<void> {
  const incoming = parseJson(incomingText)
  if (!isRecord(incoming)) return
  const theirs = cleanBookJson(incoming)
  await updateBookJson(root, (mine) => ({
    ...theirs,
    sentVersion: Math.max(mine.sentVersion ?? 0, theirs.sentVersion ?? 0) || undefined,
    challenge: mine.challenge,
    shelf: mine.shelf,
    folders: mine.folders ?? theirs.folders,
    meta: { ...theirs.meta, id: mine.meta.id || theirs.meta.id },
  }))
}
