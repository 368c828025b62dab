// What a review copy keeps of how it arrived, of what its editor has looked at, and of its return.

import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { META_DIR } from '../../shared/book/folders'
import { ARRIVED_FILE, HANDOFF_DIR, HANDOFF_FILE } from '../../shared/exchange/handoff'
import { isPageEntry } from '../../shared/exchange/pack'
import type { Arrival } from '../../shared/exchange/records'
import { isReviewLetterPage } from '../../shared/reviews/conversation'
import { cleanNumbering } from '../../shared/reviews/review'
import { asRecord, asTextList, asTexts, asTime, isRecord } from '../../shared/values'
import { loadProject } from '../book/loadProject'
import { readProject } from '../book/readProject'
import { ownDir, ownDirIfThere, peekRecord } from '../book/recordsFolder'
import { updateBookJson } from '../book/settings/bookJsonFile'
import { buildBeside } from '../files/buildBeside'
import { decodeText } from '../files/decodeText'
import { exists } from '../files/exists'
import { filesUnder } from '../files/folders'
import { readPlainFile } from '../files/readPlainFile'
import { recordStore, recordText } from '../files/recordStore'
import { renameOver } from '../files/rename'
import { writeAtomic } from '../files/writeAtomic'
import type { Pack } from './readPack'
import { hasEdits, unpackPack, writeBase } from './unpackBook'

const SEEN_FILE = 'seen.json'
const RETURNED_FILE = 'returned.json'

const recordPath = async (root: string, name: string) => join(await ownDir(root, HANDOFF_DIR), name)

/**
 * Makes a review copy of a pack, and returns its folder. `remember` is told of that before it is there: a crash would
 * leave a copy that nothing knows, and its editor would get another.
 */
export function makeReviewCopy(
  pack: Pack,
  parent: string,
  { house, remember }: { house?: boolean; remember?: (folder: string) => Promise<unknown> } = {},
): Promise<string> {
  async function finish(staging: string, folder: string): Promise<void> {
    await markHandoffChanges(staging, Object.keys(await handoffBase(staging)))
    await remember?.(folder)
  }
  return unpackPack(pack, parent, { house, finish })
}

/** Pages that the author changed get the status "Needs work". `pages` are the files that came under their own names. */
async function markHandoffChanges(root: string, pages?: string[]): Promise<void> {
  const { handoff, chapters, style } = await loadProject(root)
  if (!handoff) return
  const arrival: Arrival = {
    order: chapters.map(({ file }) => file),
    unnumbered: chapters.filter((page) => page.unnumbered).map(({ file }) => file),
    numbering: cleanNumbering(style),
    pages: pages && Object.fromEntries(pages.map((file) => [file, file])),
  }
  await writeAtomic(await recordPath(root, ARRIVED_FILE), recordText(arrival))
  const marks = handoff.changed?.filter(({ kind }) => kind !== 'removed').map(({ file }) => [file, 'work'])
  if (marks?.length)
    await updateBookJson(root, (book) => ({ ...book, status: { ...book.status, ...Object.fromEntries(marks) } }))
}

/** Makes the book a review copy of this pack, which it is compared with from now on. Its pages stay as they are. */
export async function resetBase(root: string, { handoff, entries }: Pack): Promise<void> {
  const records = await ownDir(root, HANDOFF_DIR)
  const base = join(records, 'base')
  async function replaceBase(staging: string): Promise<void> {
    await rm(base, { recursive: true, force: true })
    await renameOver(staging, base)
  }
  // Whole or not at all: a page that the base lacks would be returned as a new one.
  await buildBeside(base, (staging) => writeBase(staging, entries), replaceBase)
  for (const name of [ARRIVED_FILE, RETURNED_FILE]) await rm(join(records, name), { force: true })
  await writeAtomic(join(records, HANDOFF_FILE), recordText(handoff))
  await markHandoffChanges(root)
}

export async function readArrived(root: string): Promise<Arrival | undefined> {
  const { order, unnumbered, numbering, pages } = asRecord(await peekRecord(root, HANDOFF_DIR, ARRIVED_FILE))
  if (!Array.isArray(order)) return undefined
  return {
    order: asTextList(order),
    unnumbered: asTextList(unnumbered),
    numbering: cleanNumbering(numbering),
    pages: isRecord(pages) ? asTexts(pages) : undefined,
  }
}

/** The text of every page below these folders, by its path from `root`. */
export async function pagesNow(root: string, folders: string[]): Promise<Record<string, string>> {
  const pages: Record<string, string> = {}
  for (const folder of folders) {
    for (const file of (await filesUnder(root, folder)).filter(isPageEntry))
      pages[file] = decodeText(await readPlainFile(join(root, file)))
  }
  return pages
}

/** The copy's pages as they arrived, by file. The book's come first, in their order, as a review tells of them. */
export async function handoffBase(root: string): Promise<Record<string, string>> {
  if (!(await ownDirIfThere(root, HANDOFF_DIR, 'base'))) return {}
  const stored = Object.entries(await pagesNow(join(root, META_DIR, HANDOFF_DIR), ['base']))
  const pages = new Map(stored.map(([file, text]) => [file.slice('base/'.length), text]))
  const inOrder = ((await readArrived(root))?.order ?? []).filter((file) => pages.has(file))
  return Object.fromEntries([...new Set([...inOrder, ...pages.keys()])].map((file) => [file, pages.get(file) ?? '']))
}

const cleanSeen = (stored: unknown) => ({ files: asTextList(asRecord(stored).files) })

/** The pages on which the editor has looked at the author's changes. */
export async function readSeen(root: string): Promise<string[]> {
  return cleanSeen(await peekRecord(root, HANDOFF_DIR, SEEN_FILE)).files
}

export async function markSeen(root: string, files: string[]): Promise<void> {
  await recordStore(await recordPath(root, SEEN_FILE), { clean: cleanSeen }).update((seen) => ({
    files: [...new Set([...seen.files, ...files])],
  }))
}

/** `at` is when the review was made of the pages. */
export async function markReturned(root: string, version: number, at = Date.now()): Promise<void> {
  await writeAtomic(await recordPath(root, RETURNED_FILE), recordText({ version, at }))
}

export function wasReturned(root: string): Promise<boolean> {
  return exists(join(root, META_DIR, HANDOFF_DIR, RETURNED_FILE)).catch(() => false)
}

/** The pages and notes that were added or changed since the copy arrived. The letter of a review is someone else's. */
async function workedPages(root: string): Promise<string[]> {
  const [{ chapters, notes }, base] = await Promise.all([readProject(root), handoffBase(root)])
  const worked: string[] = []
  for (const { file } of [...chapters, ...notes.filter(({ name }) => !isReviewLetterPage(name))])
    if (base[file] !== decodeText(await readPlainFile(join(root, file)))) worked.push(join(root, file))
  return worked
}

/** Whether the copy holds work that its author has not been sent. One that cannot be read might. */
export async function isUnreturned(root: string): Promise<boolean> {
  try {
    const worked = await workedPages(root)
    if (!(await wasReturned(root))) return worked.length > 0 || (await hasEdits(root))
    const returnedAt = asTime(asRecord(await peekRecord(root, HANDOFF_DIR, RETURNED_FILE)).at)
    const stats = await Promise.all(worked.map((path) => stat(path)))
    return stats.some(({ mtimeMs }) => Math.floor(mtimeMs) > returnedAt)
  } catch {
    return true
  }
}
