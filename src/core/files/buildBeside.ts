// Makes a folder that appears whole or not at all.

import { mkdir, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isRunning } from './fileLock'
import { namesIn } from './freeName'
import { renameToFree } from './rename'
import { parseTempName, tempTail } from './tempName'

const STAGING = '.new-copy'

const remove = (staging: string) => rm(staging, { recursive: true, force: true }).catch(() => {})

/**
 * Fills a hidden folder beside `folder`, for `place` to rename. Returns what `fill` did. What a crash left half made goes
 * with the next.
 */
export async function buildBeside<Filled>(
  folder: string,
  fill: (staging: string) => Promise<Filled>,
  place = (staging: string) => renameToFree(staging, folder),
): Promise<Filled> {
  const parent = dirname(folder)
  for (const name of await namesIn(parent)) {
    const left = parseTempName(name)
    if (left?.target === STAGING && !isRunning(left.pid)) await remove(join(parent, name))
  }
  const staging = join(parent, `${STAGING}.${tempTail()}`)
  await mkdir(staging, { recursive: true })
  try {
    const filled = await fill(staging)
    await place(staging)
    return filled
  } finally {
    await remove(staging)
  }
}
