// Keeps what was fetched or made once, for when that is slow or impossible. Neither function fails.

import { mkdir, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { parseJson } from '../../shared/values'
import { writeAtomic } from './writeAtomic'

export function readCache(path: string): Promise<unknown> {
  return readFile(path, 'utf8').then(parseJson, () => undefined)
}

export async function writeCache(path: string, content: string | Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
    .then(() => writeAtomic(path, content))
    .catch(() => {})
}
