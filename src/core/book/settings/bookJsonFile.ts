import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { BookJson } from '../../../shared/book/bookJson'
import { cleanBookJson } from '../../../shared/book/cleanBookJson'
import { BOOK_FILE, folderGoneOnOpen } from '../../../shared/book/folders'
import type { PageMove } from '../../../shared/book/pages/pages'
import { refuse } from '../../../shared/errors'
import { makeQueues } from '../../../shared/queue'
import { isRecord, parseJson } from '../../../shared/values'
import { withFileLock } from '../../files/fileLock'
import { isFolder } from '../../files/folders'
import { readRecordFile } from '../../files/readPlainFile'
import { keepDamaged, keepUnreadable, parseRecord, recordText } from '../../files/recordStore'
import { writeAtomic } from '../../files/writeAtomic'

const LOOK_AGAIN_MS = 150
const MOST_LOOKS = 8

/** What a change of book.json did to page files, by their paths from the book folder. */
export interface PageFates {
  /** These pages took their marks to another name. */
  renamed?: PageMove[]
  /** All marks of these paths were removed. Applies after `renamed`. */
  gone?: string[]
}

export interface OwnChange extends Required<PageFates> {
  /** As the caller gave it. */
  folder: string
  before: BookJson
  after: BookJson
}

const inTurn = makeQueues()
const listeners = new Set<(change: OwnChange) => void>()
const damagedCopies = new Map<string, string>()

/** The name of this run's latest copy of a damaged book.json. Only one reader meets the damage, maybe not the window's. */
export function damagedCopyOf(root: string): string | undefined {
  return damagedCopies.get(resolve(root))
}

/** Calls the listener after every write of book.json by this process. Returns the function that removes it. */
export function onOwnChange(listener: (change: OwnChange) => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** The bytes of book.json, or undefined when there is none. */
export function readBookFile(root: string): Promise<Buffer | undefined> {
  return readRecordFile(root, join(root, BOOK_FILE))
}

/** The parsed book.json. Undefined also when it cannot be read, so never write what follows from it. */
export function peekBookJson(root: string): Promise<unknown> {
  return readBookFile(root).then(parseRecord, () => undefined)
}

/** Other programs write in place, so a blank or malformed file is read again until it stops changing. */
async function readSettled(root: string): Promise<{ bytes?: Buffer; raw?: unknown; damaged?: Buffer }> {
  let earlier: Buffer | undefined
  for (let look = 0; look < MOST_LOOKS; look++) {
    const bytes = await readBookFile(root)
    if (!bytes) return {}
    const text = bytes.toString()
    const raw = parseJson(text)
    if (isRecord(raw)) return { bytes, raw }
    if (earlier?.equals(bytes)) return text.trim() ? { damaged: bytes } : {}
    earlier = bytes
    await pause(LOOK_AGAIN_MS)
  }
  return refuse(`The file ${BOOK_FILE} could not be read just now, so nothing in it was changed. Please try again.`)
}

/** A missing, blank or damaged file reads as empty; a damaged one is backed up first. Any other error is thrown. */
export async function readBookJson(root: string): Promise<BookJson> {
  const path = join(root, BOOK_FILE)
  const { raw, damaged } = await readSettled(root)
  if (damaged)
    await keepUnreadable(path, damaged).then(
      (name) => damagedCopies.set(resolve(root), name),
      () => {},
    )
  return cleanBookJson(raw)
}

/** Only for a book that is being made. An existing book's file is changed by `updateBookJson`. */
export function writeBookJson(root: string, book: Partial<BookJson>): Promise<void> {
  return writeAtomic(join(root, BOOK_FILE), recordText(book))
}

/** Runs `work` with the file's path, holding book.json's queue and cross-process lock. */
export function holdingBookJson<T>(root: string, work: (path: string) => Promise<T>): Promise<T> {
  const path = resolve(root, BOOK_FILE)
  return inTurn(path, async () => {
    if (!(await isFolder(root))) refuse(folderGoneOnOpen(root))
    return withFileLock(path, () => work(path))
  })
}

/** Read, change, clean, write, under the lock. Returns what was written. */
export function updateBookJson(
  root: string,
  change: (book: BookJson) => BookJson,
  fates: PageFates = {},
): Promise<BookJson> {
  return holdingBookJson(root, async (path) => {
    const { bytes, raw, damaged } = await readSettled(root)
    if (damaged) damagedCopies.set(resolve(root), await keepDamaged(path, damaged))
    const after = cleanBookJson(change(cleanBookJson(raw)))
    const text = recordText(after)
    if (text !== bytes?.toString()) await writeAtomic(path, text)
    // Cleaned again, since `change` may have altered the record it was given.
    const before = cleanBookJson(raw)
    for (const listener of listeners) listener({ folder: root, before, after, renamed: [], gone: [], ...fates })
    return after
  })
}
