// What the server feeds share. None of them throws: each has a cached or built-in fallback.

import { mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { writeAtomic } from '../../core/files/writeAtomic'
import { parseJson } from '../../shared/values'

export const FEED_LIMIT_MS = 6000

export function readKeptCopy(path: string): Promise<unknown> {
  return readFile(path, 'utf8').then(parseJson, () => undefined)
}

export async function keepCopy(path: string, content: string | Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
    .then(() => writeAtomic(path, content))
    .catch(() => {})
}

/** Starts loading now and caches the promise, until a caller asks for a refresh. */
export function sharedLoad<T>(load: () => Promise<T>): (refresh?: boolean) => Promise<T> {
  let latest = load()
  return (refresh) => {
    if (refresh === true) latest = load()
    return latest
  }
}
