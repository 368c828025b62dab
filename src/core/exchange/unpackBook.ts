// Makes a book of a pack: in a new folder, or over the author's own.

import { readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { BOOK_FILE, META_DIR } from '../../shared/book/folders'
import { isAiGuide } from '../../shared/book/names'
import { hasPictureName } from '../../shared/book/pictures/pictures'
import { refuse } from '../../shared/errors'
import { HANDOFF_DIR, HANDOFF_FILE, type Handoff } from '../../shared/exchange/handoff'
import { fileStamp, isOriginalEntry, isPageEntry, isUnder, safeFileName } from '../../shared/exchange/pack'
import { REVIEW_COPY_NOTE, reviewCopyNote } from '../../shared/exchange/reviewCopy'
import { cutToBytes } from '../../shared/values'
import type { ZipEntry } from '../archive/zipFormat'
import { changePages, loadProject } from '../book/loadProject'
import { ownDir } from '../book/recordsFolder'
import { readBookFile } from '../book/settings/bookJsonFile'
import { hasOtherSettings, mergeBookJsonFrom } from '../book/settings/receivedBookJson'
import { buildBeside } from '../files/buildBeside'
import { exists } from '../files/exists'
import { filesUnder, makeFolders } from '../files/folders'
import { freeName, MAX_NEW_NAME_BYTES, namesIn } from '../files/freeName'
import { realPathInside } from '../files/insideFolder'
import { readPlainFile } from '../files/readPlainFile'
import { recordText } from '../files/recordStore'
import { renameToFree } from '../files/rename'
import { writeAtomic } from '../files/writeAtomic'
import { placeOriginal } from './packedOriginal'
import { type Privacy, privacyOf } from './privatePages'
import type { Pack } from './readPack'
import { keepCopy, replacedStamp, replaceFile } from './replaceFile'

/** A review copy's pages as they arrived. */
const BASE_DIR = `${META_DIR}/${HANDOFF_DIR}/base`
/** Leaves room for the version, the time and a number. */
const TITLE_BYTES = MAX_NEW_NAME_BYTES - 42

interface UnpackOptions {
  /** Makes a book of one's own, not a review copy. */
  own?: boolean
  /** Follows the title in the name of one's own book's folder. */
  suffix?: string
  /** Keeps the manifest's house block, which any sender could have written. */
  house?: boolean
  /** The last step before the files in `staging` become `folder`. What must know of that folder is told here. */
  finish?(staging: string, folder: string): Promise<unknown>
}

const filesOf = ({ entries }: Pack) => entries.filter(({ name }) => !isAiGuide(name) && !isOriginalEntry(name))

async function createFile(folder: string, { name, data }: ZipEntry): Promise<void> {
  await makeFolders(dirname(join(folder, name)))
  await writeFile(join(folder, name), data, { flag: 'wx' })
}

export async function writeBase(base: string, files: ZipEntry[]): Promise<void> {
  for (const file of files) if (isPageEntry(file.name) && !isAiGuide(file.name)) await createFile(base, file)
}

async function markAsReviewCopy(folder: string, handoff: Handoff, files: ZipEntry[]): Promise<void> {
  await writeAtomic(join(await ownDir(folder, HANDOFF_DIR), HANDOFF_FILE), recordText(handoff))
  await writeBase(join(folder, BASE_DIR), files)
}

/** The copy can be reviewed without these. */
async function addExtras(staging: string, folder: string, { handoff, entries }: Pack): Promise<void> {
  await writeFile(join(staging, REVIEW_COPY_NOTE), reviewCopyNote(handoff)).catch(() => {})
  for (const file of placeOriginal(folder, entries)) await createFile(staging, file)
}

/** Whether a folder is the one that `unpackPack` makes for the copies of one book. */
export const isCopiesHome = (folder: string) => /\(editor['’]s copies\)$/.test(folder)

/** Writes a checked pack into a new folder, and returns that. The folder appears whole or not at all. */
export async function unpackPack(
  pack: Pack,
  parent: string,
  { own, suffix, house, finish }: UnpackOptions = {},
): Promise<string> {
  const { version, sentAt } = pack.handoff
  const title = safeFileName(pack.handoff.title)
  const short = cutToBytes(title, TITLE_BYTES)
  // The folder dialog opens where the last copy lies.
  const beside = isCopiesHome(parent) ? dirname(parent) : parent
  const home = own ? parent : join(beside, `${short} (editor’s copies)`)
  const tail = own ? suffix : ` v${version} (${fileStamp(sentAt)})`
  const folder = join(home, freeName(await namesIn(home), tail ? short + tail : title, ''))

  async function fill(staging: string): Promise<void> {
    const files = filesOf(pack)
    if (!own) await markAsReviewCopy(staging, house ? pack.handoff : { ...pack.handoff, house: undefined }, files)
    for (const file of files) await createFile(staging, file)
    if (!own) await addExtras(staging, folder, pack).catch(() => {})
    await finish?.(staging, folder)
  }

  async function place(staging: string): Promise<void> {
    await makeFolders(home)
    await renameToFree(staging, folder)
  }

  // Beside the home of the copies, which must not be left empty by a crash.
  await buildBeside(own ? folder : home, fill, place)
  return folder
}

const bookJsonIn = ({ entries }: Pack) =>
  Buffer.from(entries.find(({ name }) => name === BOOK_FILE)?.data ?? '').toString()

/** Whether laying the pack over this book would replace its Book Details, looks or order. */
export const replacesSettings = (pack: Pack, root: string) => hasOtherSettings(root, bookJsonIn(pack))

/**
 * Lays a given book over the author's own, and returns the number of pages written. A page that is replaced goes into
 * History, any other file into the records folder. Private pages and files that the pack lacks are left alone.
 */
export async function layBookOver(pack: Pack, root: string): Promise<number> {
  const { folders } = await loadProject(root).catch(() =>
    refuse(
      'Your copy of this book could not be read (its book.json), so nothing was laid over it. Open the book first, then open the file again.',
    ),
  )
  const stamp = replacedStamp()
  const bookJson = await realPathInside(root, BOOK_FILE)

  async function lay(file: ZipEntry, { sharedPath }: Privacy): Promise<boolean> {
    const path = await sharedPath(file.name)
    // Under another name (a link, a short name on Windows), their book.json would get past the merge.
    if (!path || path === bookJson || isUnder(file.name, folders.journal)) return false
    return replaceFile(root, path, file, stamp)
  }

  async function mergeBookJson(incoming: string): Promise<void> {
    const own = (await hasOtherSettings(root, incoming)) && (await readBookFile(root))
    if (own) await keepCopy(root, stamp, BOOK_FILE, own)
    await mergeBookJsonFrom(root, incoming)
  }

  return changePages(root, async (project) => {
    const privacy = await privacyOf(project)
    let pages = 0
    for (const file of filesOf(pack)) {
      if (file.name === BOOK_FILE) await mergeBookJson(bookJsonIn(pack))
      else if ((await lay(file, privacy)) && isPageEntry(file.name)) pages++
    }
    return pages
  })
}

/** Adds the pack's pictures that the book lacks, for the suggestions that name them. Replaces nothing. */
export function addNewPictures(root: string, pack: Pack): Promise<void> {
  return changePages(root, async (project) => {
    const { sharedPath } = await privacyOf(project)
    for (const { name, data } of filesOf(pack)) {
      if (!hasPictureName(name) || isUnder(name, project.folders.cover)) continue
      const path = await sharedPath(name)
      if (!path || (await exists(join(root, name)))) continue
      await makeFolders(dirname(path))
      await writeAtomic(path, data)
    }
  })
}

/** Whether a page that came with this review copy was changed, renamed or removed. Added pages do not count. */
export async function hasEdits(root: string): Promise<boolean> {
  for (const base of await filesUnder(root, BASE_DIR)) {
    const now = await readPlainFile(join(root, base.slice(BASE_DIR.length))).catch(() => undefined)
    if (!now?.equals(await readFile(join(root, base)))) return true
  }
  return false
}
