// What a received version puts in the place of the book's own files, none of which is lost.

import { lstat, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { folderOf, META_DIR } from '../../shared/book/folders'
import { isPageEntry } from '../../shared/exchange/pack'
import type { ZipEntry } from '../archive/zipFormat'
import { stampNow, takeSnapshot } from '../book/pages/snapshots'
import { LinkedFolderError, ownDir } from '../book/recordsFolder'
import { ifThere } from '../files/errorCode'
import { makeFolders } from '../files/folders'
import { writeAtomic } from '../files/writeAtomic'

/** The name of the records folder for the files that one operation replaces. */
export const replacedStamp = () => stampNow().slice(0, 19)

/** For a file that has no History. False when the records folder is a link, and no copy can be kept. */
export async function keepCopy(root: string, stamp: string, name: string, old: Buffer): Promise<boolean> {
  try {
    await ownDir(root, 'replaced', stamp, ...folderOf(name).split('/').filter(Boolean))
  } catch (failure) {
    if (failure instanceof LinkedFolderError) return false
    throw failure
  }
  await writeAtomic(join(root, META_DIR, 'replaced', stamp, name), old)
  return true
}

/**
 * Writes a file of the book, whose real path is `path`, and returns whether that changed it. A page that is replaced goes
 * into History, and with `stamp` any other file into the records folder.
 */
export async function replaceFile(root: string, path: string, { name, data }: ZipEntry, stamp?: string) {
  const there = await ifThere(lstat(join(root, name)))
  if (there && !there.isFile()) return false
  const old = there && (await readFile(path))
  if (old?.equals(data)) return false
  if (old && isPageEntry(name)) await takeSnapshot(root, name, old)
  else if (old && stamp && !(await keepCopy(root, stamp, name, old))) return false
  await makeFolders(dirname(path))
  await writeAtomic(path, data)
  return true
}
