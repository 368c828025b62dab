// Earlier texts of pages (History). None is ever deleted, not even with its page.

import { link, lstat, readdir, readFile, rm, rmdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { withoutMd } from '../../../shared/book/names'
import type { SnapshotEntry } from '../../../shared/book/pages/pages'
import { refuse } from '../../../shared/errors'
import { decodeText } from '../../files/decodeText'
import { errorCode, ifThere } from '../../files/errorCode'
import { exists } from '../../files/exists'
import { isRunning } from '../../files/fileLock'
import { fitName, MAX_NAME_BYTES } from '../../files/fitName'
import { renameOver, renameToFree } from '../../files/rename'
import { parseTempName } from '../../files/tempName'
import { createAtomic, writeAtomic } from '../../files/writeAtomic'
import { realPathInBook } from '../bookPaths'
import { inPageTurn } from '../bookTurn'
import { LinkedFolderError, ownDir, ownDirIfThere } from '../recordsFolder'
import { memoryOf } from './pageMemory'

export const SNAPSHOT_EVERY_MS = 10 * 60_000
const COPY_AGAIN_MS = 3000
/** A file's time may be this much behind the clock. */
const FILE_TIME_LAG_MS = 10

const SNAPSHOTS = 'snapshots'
/** Begins the name of the author's latest text, which counts as a snapshot once the page holds another. */
const LATEST = 'latest'

/** The name under which a page's records are filed. It leaves room for ".md". */
export function pageKey(file: string): string {
  return fitName(withoutMd(file).replace(/[\\/]/g, ' - '), MAX_NAME_BYTES - '.md'.length)
}

/** The time as it stands in file names: 2025-03-04T09-15-02-117. */
export function stampNow(now = Date.now()): string {
  return new Date(now).toISOString().slice(0, -1).replace(/[:.]/g, '-')
}

/** Undefined for a name that has no time in it. */
function timeInName(name: string): number | undefined {
  const [, day, hour, minute, second] = /(\d{4}-\d\d-\d\d)T(\d\d)-(\d\d)-(\d\d-\d{3})\.md$/.exec(name) ?? []
  return Date.parse(`${day}T${hour}:${minute}:${second?.replace('-', '.')}Z`) || undefined
}

/** Puts a text into History under the time when it was written, or the next one that is free. */
async function addSnapshot(
  root: string,
  file: string,
  writtenAt: number,
  create: (path: string) => Promise<void>,
): Promise<void> {
  const folder = await ownDir(root, SNAPSHOTS, pageKey(file))
  for (let time = writtenAt; ; time++) {
    try {
      return await create(join(folder, `${stampNow(time)}.md`))
    } catch (failure) {
      if (errorCode(failure) !== 'EEXIST') throw failure
    }
  }
}

/** Pass the page's bytes where possible: they may not be UTF-8, and this is then their only copy. */
export async function takeSnapshot(
  root: string,
  file: string,
  content: string | Uint8Array,
  takenAt = Date.now(),
): Promise<void> {
  await addSnapshot(root, file, takenAt, async (path) => {
    if (!(await moveLatest(path, content).catch(() => false))) await createAtomic(path, content)
  })
  memoryOf(root, file).lastSnapshotAt = takenAt
}

/** Makes the file at `path` a snapshot of the page, as of the time when it was written. */
export async function moveIntoHistory(root: string, file: string, path: string): Promise<void> {
  const changedAt = Math.round((await lstat(path)).mtimeMs)
  // Words that a crash left come after the snapshot that was made while they were written.
  const namedAt = timeInName(path) ?? changedAt + FILE_TIME_LAG_MS
  // A file of a copied book is as old as the copy. A latest text keeps its name while others take its place.
  const isCopied = changedAt > namedAt + SNAPSHOT_EVERY_MS
  await addSnapshot(root, file, isCopied ? namedAt : Math.max(namedAt, changedAt), (free) => renameToFree(path, free))
}

function isCutOffWrite(name: string): boolean {
  const temp = parseTempName(name)
  return temp !== undefined && !isRunning(temp.pid)
}

/** More than one after a crash, or where two pages of one name have met. Clears away what a crash has left half written. */
async function latestIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile()).map(({ name }) => join(folder, name))
  await removeAll(files.filter(isCutOffWrite)).catch(() => {})
  return files.filter((path) => basename(path).startsWith(LATEST) && path.endsWith('.md'))
}

/** Makes the latest text a snapshot where it is `content`, since a full disk may have no room for a copy. */
async function moveLatest(to: string, content: string | Uint8Array): Promise<boolean> {
  for (const path of await latestIn(dirname(to))) {
    if (!(await readFile(path)).equals(Buffer.from(content))) continue
    await renameToFree(path, to)
    return true
  }
  return false
}

/** Newest first. */
async function snapshotsIn(folder: string): Promise<SnapshotEntry[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const snapshots = await Promise.all(
    entries
      .filter((entry) => entry.isFile() && entry.name.endsWith('.md') && !entry.name.startsWith(LATEST))
      .map(async ({ name }) => {
        const { mtimeMs, size } = await lstat(join(folder, name))
        // The files of a copied book are all as old as the copy.
        return { id: name, takenAt: timeInName(name) ?? mtimeMs, size }
      }),
  )
  return snapshots.sort((a, b) => b.takenAt - a.takenAt || (a.id < b.id ? 1 : -1))
}

async function isSnapshot(folder: string, text: Buffer): Promise<boolean> {
  for (const { id, size } of await snapshotsIn(folder))
    if (size === text.length && text.equals(await readFile(join(folder, id)))) return true
  return false
}

const newLatestIn = (folder: string) => join(folder, `${LATEST}-${stampNow()}.md`)

async function removeAll(paths: readonly string[]): Promise<void> {
  for (const path of paths) await rm(path, { force: true })
}

/**
 * Stores the author's latest text of a page a second time, since another program may write over the page at any moment,
 * and this process may end at any moment. It takes the place of those in `replaced` when `saved` has resolved, but not
 * of one that another copy of the application has stored meanwhile.
 */
export async function storeLatest(
  root: string,
  file: string,
  text: Uint8Array,
  replaced: readonly string[],
  saved?: Promise<void>,
): Promise<void> {
  const latest = newLatestIn(await ownDir(root, SNAPSHOTS, pageKey(file)))
  // It has this name before the page is saved, and only when it is whole: after a crash it may be the newest text.
  await writeAtomic(latest, text)
  try {
    await saved
  } catch (failure) {
    await removeAll([latest])
    throw failure
  }
  // A new name at each save would fill a sync service's trash. After a snapshot it needs one, or the snapshot would
  // seem the newer of the two.
  const { lastSnapshotAt = Infinity } = memoryOf(root, file)
  const place = replaced.find((old) => (timeInName(old) ?? 0) >= lastSnapshotAt) ?? latest
  await renameOver(latest, place)
  await removeAll(replaced.filter((old) => old !== place && old !== latest))
}

/**
 * `storeLatest` for a full disk, once the page itself is saved. A second name for the page's file takes no room, keeps
 * its text when another program replaces or removes that file, and makes room for a copy by replacing the older ones.
 */
export async function storeLatestWhereFull(
  root: string,
  file: string,
  path: string,
  text: Uint8Array,
  replaced: readonly string[],
): Promise<void> {
  const latest = newLatestIn(await ownDir(root, SNAPSHOTS, pageKey(file)))
  try {
    await link(path, latest)
  } catch {
    // Memory sticks and many network folders have no hard links.
    return storeLatest(root, file, text, replaced)
  }
  await removeAll(replaced)
  await copyLinked(root, file, latest, text)
}

/** Tries until there is room, since another program that writes into the page's own file changes both. */
async function copyLinked(root: string, file: string, latest: string, text: Uint8Array): Promise<void> {
  try {
    const entry = await ifThere(lstat(latest))
    if (entry && entry.nlink > 1) await writeAtomic(latest, text)
  } catch {
    const again = () => inPageTurn(root, file, () => copyLinked(root, file, latest, text))
    setTimeout(again, COPY_AGAIN_MS).unref()
  }
}

/**
 * Makes the author's latest text a snapshot, unless it is one of `spared`, whose files are returned. Call inside the
 * page's turn.
 */
export async function keepLatest(root: string, file: string, ...spared: (Buffer | undefined)[]): Promise<string[]> {
  const left: string[] = []
  const memory = memoryOf(root, file)
  async function keep(path: string): Promise<void> {
    const text = await readFile(path)
    if (spared.some((other) => other?.equals(text))) left.push(path)
    else if (text.length === 0 || (await isSnapshot(dirname(path), text))) await rm(path)
    else {
      await moveIntoHistory(root, file, path)
      // Where the page's own text must still go into History, this one does not stand in for it.
      if (memory.lastSnapshotAt !== undefined) memory.lastSnapshotAt = Date.now()
    }
  }
  const folder = await ownDirIfThere(root, SNAPSHOTS, pageKey(file))
  // One that can't be moved just now is safe where it is, and the next save tries again. Another copy of the application
  // may also keep or replace it at the same time.
  for (const path of folder ? await latestIn(folder) : []) await keep(path).catch(() => {})
  return left
}

/** Newest first. */
export function listSnapshots(root: string, file: string): Promise<SnapshotEntry[]> {
  return inPageTurn(root, file, async (file) => {
    // A page that can’t be read has its History all the same.
    await ifThere(realPathInBook(root, file).then((path) => readFile(path)))
      .then((onPage) => keepLatest(root, file, onPage))
      .catch(() => {})
    const folder = await ownDirIfThere(root, SNAPSHOTS, pageKey(file))
    return folder ? snapshotsIn(folder) : []
  })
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
