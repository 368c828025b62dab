// Earlier texts of pages (History). None is ever deleted, not even with its page.

import { lstat, readdir, readFile, rmdir } from 'node:fs/promises'
import { join } from 'node:path'
import { withoutMd } from '../../../shared/book/names'
import type { SnapshotEntry } from '../../../shared/book/pages/pages'
import { refuse } from '../../../shared/errors'
import { decodeText } from '../../files/decodeText'
import { fitName, MAX_NAME_BYTES } from '../../files/fitName'
import { exists, renameOver } from '../../files/rename'
import { writeAtomic } from '../../files/writeAtomic'
import { LinkedFolderError, ownDir, ownDirIfThere } from '../recordsFolder'
import { memoryOf } from './pageMemory'

const SNAPSHOTS = 'snapshots'

/** The name under which a page's records are filed. It leaves room for ".md". */
export function pageKey(file: string): string {
  return fitName(withoutMd(file).replace(/[\\/]/g, ' - '), MAX_NAME_BYTES - '.md'.length)
}

/** The time as it stands in file names: 2025-03-04T09-15-02-117. */
export function stampNow(now = Date.now()): string {
  return new Date(now).toISOString().slice(0, -1).replace(/[:.]/g, '-')
}

let lastStampAt = 0

async function newSnapshotPath(root: string, file: string): Promise<string> {
  const folder = await ownDir(root, SNAPSHOTS, pageKey(file))
  // Two snapshots within a millisecond must not share a name.
  lastStampAt = Math.max(Date.now(), lastStampAt + 1)
  return join(folder, `${stampNow(lastStampAt)}.md`)
}

/** Pass the page's bytes where possible: they may not be UTF-8, and this is then their only copy. */
export async function takeSnapshot(root: string, file: string, content: string | Uint8Array): Promise<void> {
  await writeAtomic(await newSnapshotPath(root, file), content)
  memoryOf(root, file).lastSnapshotAt = Date.now()
}

/** Makes the file at `path` a snapshot of the page, as of the time when it was written. */
export async function moveIntoHistory(root: string, file: string, path: string): Promise<void> {
  await renameOver(path, await newSnapshotPath(root, file))
}

/** Newest first. */
export async function listSnapshots(root: string, file: string): Promise<SnapshotEntry[]> {
  const folder = await ownDirIfThere(root, SNAPSHOTS, pageKey(file))
  if (!folder) return []
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const snapshots = await Promise.all(
    entries
      .filter((entry) => entry.isFile() && entry.name.endsWith('.md'))
      .map(async ({ name }) => {
        const { mtimeMs, size } = await lstat(join(folder, name))
        return { id: name, takenAt: mtimeMs, size }
      }),
  )
  return snapshots.sort((a, b) => b.takenAt - a.takenAt || (a.id < b.id ? 1 : -1))
}

export async function readSnapshot(root: string, file: string, id: string): Promise<string> {
  const folder = /^[^\\/]*\.md$/.test(id) && (await ownDirIfThere(root, SNAPSHOTS, pageKey(file)))
  const entry = folder ? await lstat(join(folder, id)).catch(() => undefined) : undefined
  if (!folder || !entry?.isFile()) refuse('Invalid snapshot')
  return decodeText(await readFile(join(folder, id)))
}

/** Idempotent. Snapshots already stored under the new name stay. */
export async function moveSnapshots(root: string, fromFile: string, toFile: string): Promise<void> {
  const from = await ownDirIfThere(root, SNAPSHOTS, pageKey(fromFile))
  if (!from || pageKey(fromFile) === pageKey(toFile)) return
  const to = join(from, '..', pageKey(toFile))
  if (!(await exists(to))) return renameOver(from, to)
  try {
    await ownDir(root, SNAPSHOTS, pageKey(toFile))
  } catch (failure) {
    if (failure instanceof LinkedFolderError) return
    throw failure
  }
  for (const name of await readdir(from)) {
    let free = name
    while (await exists(join(to, free))) free = `moved-${free}`
    await renameOver(join(from, name), join(to, free))
  }
  await rmdir(from).catch(() => {})
}
