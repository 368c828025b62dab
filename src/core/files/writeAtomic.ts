import { link, lstat, open, rm } from 'node:fs/promises'
import { errorCode } from './errorCode'
import { renameOver, renameToFree } from './rename'
import { asFailureOf, tempPathFor } from './tempName'

/**
 * Writes and flushes a temporary file beside `path`, for `place` to move. It is removed when anything fails. What a crash
 * leaves is known by its name: only a whole file is named after `path` itself.
 */
async function throughTemp(
  path: string,
  content: string | Uint8Array,
  mode: number | undefined,
  place: (temp: string) => Promise<void>,
): Promise<void> {
  const [part, whole] = [tempPathFor(`${path}.part`), tempPathFor(path)]
  try {
    const [file, replaced] = await Promise.all([open(part, 'wx', mode), lstat(path).catch(() => undefined)])
    try {
      // Not every file system knows permissions.
      if (mode === undefined && replaced?.isFile()) await file.chmod(replaced.mode & 0o777).catch(() => {})
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await renameOver(part, whole)
    await place(whole)
  } catch (failure) {
    for (const temp of [part, whole]) await rm(temp, { force: true }).catch(() => {})
    throw asFailureOf(path, whole, asFailureOf(whole, part, failure))
  }
}

/**
 * After a crash or power cut the file holds all of the old content or all of the new. Without a `mode` its permissions
 * stay.
 */
export function writeAtomic(path: string, content: string | Uint8Array, mode?: number): Promise<void> {
  return throughTemp(path, content, mode, (temp) => renameOver(temp, path))
}

/** Like `writeAtomic`, but `commit` makes the last step. If it throws before `rename`, nothing has changed. */
export function writeAtomicWith(
  path: string,
  content: string | Uint8Array,
  commit: (rename: () => Promise<void>) => Promise<void>,
): Promise<void> {
  return throughTemp(path, content, undefined, (temp) => commit(() => renameOver(temp, path)))
}

/** Creates the file whole or not at all. Throws EEXIST if the name is taken. */
export function createAtomic(path: string, content: string | Uint8Array): Promise<void> {
  return throughTemp(path, content, undefined, async (temp) => {
    try {
      await link(temp, path)
    } catch (failure) {
      if (errorCode(failure) === 'EEXIST') throw failure
      // Memory sticks and many network folders have no hard links.
      return renameToFree(temp, path)
    }
    await rm(temp).catch(() => {})
  })
}
