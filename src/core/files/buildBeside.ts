// Makes a folder that appears whole or not at all.

import { readFile, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { isRunning } from './fileLock'
import { isFolder, makeFolders } from './folders'
import { namesIn } from './freeName'
import { renameToFree } from './rename'
import { asFailureOf, parseTempName, tempTail } from './tempName'

const STAGING = '.new-copy'

/** Here each folder that is being made has a note: a file of the same name, with its path. */
let notes: string | undefined

/** What cannot be removed now keeps its note, and is tried again at the next start. */
async function discard(staging: string): Promise<void> {
  try {
    await rm(staging, { recursive: true, force: true })
    if (notes) await rm(join(notes, basename(staging)), { force: true })
  } catch {}
}

/** Called at start-up. Removes what a crash left half made, in whatever folder that is. Never throws. */
export async function clearHalfMade(dataFolder: string): Promise<void> {
  notes = dataFolder
  for (const name of await namesIn(notes).catch(() => [])) {
    const temp = parseTempName(name)
    if (temp?.target !== STAGING || isRunning(temp.pid)) continue
    const note = join(dataFolder, name)
    const noted = await readFile(note, 'utf8').catch(() => '')
    // A note that was cut off names some other folder.
    const left = basename(noted) === name ? noted : note
    // Its drive may be back at the next start.
    if (await isFolder(dirname(left))) await discard(left)
  }
}

/** Fills a hidden folder beside `folder`, for `place` to rename. Returns what `fill` did. */
export async function buildBeside<Filled>(
  folder: string,
  fill: (staging: string) => Promise<Filled>,
  place = (staging: string) => renameToFree(staging, folder),
): Promise<Filled> {
  const staging = join(dirname(folder), `${STAGING}.${tempTail()}`)
  if (notes) await writeFile(join(notes, basename(staging)), staging).catch(() => {})
  try {
    await makeFolders(staging)
    const filled = await fill(staging)
    await place(staging)
    return filled
  } catch (failure) {
    throw asFailureOf(folder, staging, failure)
  } finally {
    await discard(staging)
  }
}
