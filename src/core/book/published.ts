/*
 * Finds the newest output by modification time, or undefined when there is none or the folder
 * cannot be read.
 */
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { PUBLISH_FOLDER } from '../../shared/book/folders'
import { TEMP_SUFFIX } from '../files/tempName'

/** The absolute path of the newest file in the book's output folder. */
export async function latestPublished(root: string): Promise<string | undefined> {
  const folder = join(root, PUBLISH_FOLDER)
  let latest: { path: string; time: number } | undefined
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    // A file still being written under a temporary name must not pass for a finished one.
    if (!entry.isFile() || entry.name.startsWith('.') || entry.name.endsWith(TEMP_SUFFIX)) continue
    const path = join(folder, entry.name)
    const time = (await stat(path).catch(() => undefined))?.mtimeMs
    // A file that vanished since the listing has no time and is skipped.
    if (time !== undefined && (!latest || time > latest.time)) latest = { path, time }
  }
  return latest?.path
}
