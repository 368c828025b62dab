// An editor gives a book back, and the author takes it in the place of her own.

import { lstat, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { META_DIR } from '../../shared/book/folders'
import type { PageMove } from '../../shared/book/pages/pages'
import { ownDir, ownDirIfThere } from '../book/recordsFolder'
import { ifThere } from '../files/errorCode'
import { writeAtomic } from '../files/writeAtomic'
import { zipPack } from './packBook'
import { bookEntries, type Pack } from './readPack'
import { renameAsInPack } from './renamedInPack'
import { layBookOver } from './unpackBook'

/** In the records folder while its pages are laid over the book's, for `finishReplacing`. */
const FILE = 'replacing.kvbook'

/** Returns the pages that were renamed, and how many were written. */
export async function replaceBook(pack: Pack, root: string): Promise<{ moved: PageMove[]; pages: number }> {
  await writeAtomic(join(await ownDir(root), FILE), await zipPack(pack))
  try {
    return { moved: await renameAsInPack(root, pack), pages: await layBookOver(pack, root) }
  } finally {
    // After an error, which the author is told, nothing is left to finish.
    await rm(join(root, META_DIR, FILE), { force: true }).catch(() => {})
  }
}

/** Ends what a crash has cut off, and left with pages of both. */
export async function finishReplacing(root: string): Promise<void> {
  const records = await ownDirIfThere(root)
  const path = records && join(records, FILE)
  // A stranger's book may have a link there, to another book on this computer.
  const isOwn = path && (await ifThere(lstat(path)))?.isFile()
  if (isOwn) await replaceBook(await bookEntries(await readFile(path)), root)
}
