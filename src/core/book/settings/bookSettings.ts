// What book.json says about the book as a whole. Values come from a window, and are cleaned here.

import { randomUUID } from 'node:crypto'
import type { BookJson } from '../../../shared/book/bookJson'
import { cleanChallenge } from '../../../shared/book/challenge'
import { cleanNamed } from '../../../shared/book/cleanBookJson'
import { cleanMeta, MAX_META_LINE, MAX_SERIES_NUMBER } from '../../../shared/book/details/cleanMeta'
import { NOT_SET_UP } from '../../../shared/book/folders'
import { cleanPageSetup } from '../../../shared/book/paper/pageSetup'
import type { ProjectRecord } from '../../../shared/book/project'
import type { BookShelf } from '../../../shared/book/shelves'
import { cleanStyle } from '../../../shared/bookStyle/cleanStyle'
import { refuse } from '../../../shared/errors'
import { asRecord, asText, isRecord, parseJson, plainText, squeeze } from '../../../shared/values'
import { recordText } from '../../files/recordStore'
import { writeAtomic } from '../../files/writeAtomic'
import { loadProject } from '../loadProject'
import { holdingBookJson, readBookFile, readBookJson, updateBookJson } from './bookJsonFile'

type Change = (book: BookJson) => Partial<BookJson>

async function set(root: string, change: Change): Promise<void> {
  await updateBookJson(root, (book) => ({ ...book, ...change(book) }))
}

async function setAndLoad(root: string, change: Change): Promise<ProjectRecord> {
  await set(root, change)
  return loadProject(root)
}

/** The pages' texts are not converted. */
export function setFormat(root: string, format: unknown): Promise<ProjectRecord> {
  return setAndLoad(root, () => ({ format: format === 'classic' ? 'classic' : 'markdown' }))
}

/**
 * Takes the whole of the Book Details: a field that is left out is cleared. The id and unknown fields stay, and with
 * `edited` so does every stored field that it does not name.
 */
export function setBookMeta(root: string, meta: unknown, edited?: string[]): Promise<ProjectRecord> {
  return setAndLoad(root, (book) => {
    // The caller's copy may be older than what the connector has written since.
    const untouched = Object.entries(book.meta).filter(([field]) => edited && !edited.includes(field))
    return { meta: { ...book.meta, ...cleanMeta(meta), ...Object.fromEntries(untouched) } }
  })
}

/** Without a style, the book's stays. */
export async function setPageSetup(root: string, setup: unknown, style?: unknown): Promise<ProjectRecord> {
  if (setup == null) refuse('Invalid page setup')
  return setAndLoad(root, (book) => ({
    pageSetup: cleanPageSetup(setup, book.pageSetup),
    style: style == null ? book.style : cleanStyle(style),
  }))
}

/** Null ends the challenge. One that keeps its first day keeps its baseline. */
export async function setChallenge(
  { folder }: ProjectRecord,
  wanted: unknown,
  wordsNow: number,
): Promise<ProjectRecord> {
  if (wanted == null) return setAndLoad(folder, () => ({ challenge: undefined }))
  const challenge =
    cleanChallenge({ ...asRecord(wanted), baseline: wordsNow }) ??
    refuse('That is not a challenge: it needs a first day, a number of days and a goal in words.')
  return setAndLoad(folder, ({ challenge: running }) => ({
    challenge: running?.start === challenge.start ? { ...challenge, baseline: running.baseline } : challenge,
  }))
}

export function declinePartFolders({ folder }: ProjectRecord): Promise<ProjectRecord> {
  return setAndLoad(folder, () => ({ partsDeclined: true }))
}

/** The book's identity, made when it is first needed. */
export async function bookId(root: string): Promise<string> {
  const { meta } = await updateBookJson(root, (book) => ({
    ...book,
    meta: { ...book.meta, id: asText(book.meta.id) || randomUUID() },
  }))
  return asText(meta.id)
}

export async function knownBookId(root: string): Promise<string | undefined> {
  return asText((await readBookJson(root)).meta.id) || undefined
}

export function setSeries(root: string, name: string, number: string): Promise<void> {
  const seriesName = squeeze(name).slice(0, MAX_META_LINE)
  const seriesNumber = seriesName && squeeze(number).slice(0, MAX_SERIES_NUMBER)
  return set(root, (book) => ({ meta: { ...book.meta, seriesName, seriesNumber } }))
}

export function setShelf(root: string, shelf: BookShelf, now = Date.now()): Promise<void> {
  return set(root, (book) => {
    if (shelf === 'draft') return { shelf: undefined }
    return book.shelf?.is === shelf ? {} : { shelf: { is: shelf, at: now } }
  })
}

export function setBookNamed(root: string, named?: unknown): Promise<void> {
  return set(root, () => ({ named: cleanNamed(named) }))
}

// The Bookshelf corrects the author's name in books that are not open. Nothing else in their files is touched.

function withAuthorName(text: string, name: string): string {
  const book = parseJson(text)
  if (!isRecord(book)) refuse('Its book.json could not be read, so nothing in it was changed.')
  return recordText({ ...book, meta: { ...asRecord(book.meta), author: squeeze(name).slice(0, MAX_META_LINE) } })
}

export function setAuthorName(root: string, expected: string, name: string): Promise<void> {
  return holdingBookJson(root, async (path) => {
    const text = (await readBookFile(root).catch(() => undefined))?.toString() ?? refuse(NOT_SET_UP)
    const now = squeeze(plainText(asRecord(asRecord(parseJson(text)).meta).author))
    if (now !== squeeze(expected)) {
      refuse(`Its author is “${now || 'not named'}” now, not “${squeeze(expected)}”: nothing was changed.`)
    }
    await writeAtomic(path, withAuthorName(text, name))
  })
}
