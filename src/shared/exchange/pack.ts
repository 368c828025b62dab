// A pack is a book as one ZIP file. These are the names of such files, and of what is in them.

import { type BookFolders, fileNameOf, folderOf, partFolders } from '../book/folders'
import { isWorkingName, nameForDisk, nameKey, withoutForbiddenSigns } from '../book/names'
import { refuse } from '../errors'
import { stamp } from '../exportName'
import { squeeze } from '../values'

export const HANDOFF_EXT = 'kvbook'
/** The largest file that the backend stores. */
export const MAX_EXCHANGE_BYTES = 50 * 1024 ** 2
/** Of the line that goes along with a book through the server. */
export const MAX_SENDERS_NOTE = 2000
/** The folder of a pack that holds a translation's original. */
export const ORIGINAL_DIR = 'Translation Original'

/** Refuses a pack that the backend would not store. `advice` tells what to do instead. */
export function assertStorable({ length }: Uint8Array, advice = ''): void {
  if (length <= MAX_EXCHANGE_BYTES) return
  const size = Math.ceil(length / 1024 ** 2)
  refuse(
    `This book is ${size} MB, and the server takes 50 MB for one file (pictures are usually why). ${advice}`.trim(),
  )
}

/** Without a dot at the end: Windows cannot open a folder whose name ends in one. */
export function safeFileName(title: string): string {
  const plain = squeeze(withoutForbiddenSigns(title)).replace(/^[\s.]+/, '')
  return nameForDisk(plain.slice(0, 100)).replace(/[\s.]+$/, '') || 'Book'
}

/** Local time: 2026-03-07 0905. */
export function fileStamp(time: number): string {
  const when = new Date(time)
  return `${stamp(when).day} ${String(when.getHours() * 100 + when.getMinutes()).padStart(4, '0')}`
}

export function handoffFileName(title: string, version: number, time: number): string {
  return `${safeFileName(title)} - for editing - v${version} - ${fileStamp(time)}`
}

export function reviewFileName(title: string, version: number, time: number): string {
  return `${safeFileName(title)} - review of v${version} - ${fileStamp(time)}`
}

export function sentBookFileName(title: string, time: number): string {
  return `${safeFileName(title)} - from editor - ${fileStamp(time)}`
}

/** Whether the path is the folder or lies below it, on any disk. Nothing is under the empty path. */
export function isUnder(name: string, folder: string): boolean {
  const key = (path: string) => nameKey(path).replace(/^\/+|\/+$/g, '')
  return key(folder) !== '' && `${key(name)}/`.startsWith(`${key(folder)}/`)
}

/** A journal folder that holds the whole book is not private. */
export function isInJournal({ chapters, journal }: BookFolders, name: string): boolean {
  return isUnder(name, journal) && !isUnder(chapters, journal)
}

/** By its name alone: anything in the journal, a working page, or another program's copy of one ("_ideas.md~"). */
export function isPrivateFile(folders: BookFolders, name: string): boolean {
  const isBesidePages = [folders.chapters, ...partFolders(folders)].map(nameKey).includes(nameKey(folderOf(name)))
  return isInJournal(folders, name) || (isBesidePages && isWorkingName(fileNameOf(name)) && /\.md/i.test(name))
}

/** Tells a real AI guide, named in capitals or with a second ending, from a chapter that only passes `isAiGuide`. */
export const REAL_GUIDE = /(^|\/)(AGENTS|CLAUDE|GEMINI|\w+\.(local|override))\.md$/

export function isOriginalEntry(name: string): boolean {
  return name.startsWith(`${ORIGINAL_DIR}/`)
}

export function isPageEntry(name: string): boolean {
  return /\.md$/i.test(name)
}
