import type { Stats } from 'node:fs'
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { statStamp } from '../../files/statStamp'

/** Reads something of a page, and again only once its file has changed. Its `stats` are taken if they are not given. */
export function untilChanged<T>(read: (root: string, file: string) => Promise<T>) {
  const known = new Map<string, { stamp: string; value: T }>()
  return async (root: string, file: string, stats?: Stats): Promise<T> => {
    const path = join(root, file)
    const stamp = statStamp(stats ?? (await stat(path)))
    const last = known.get(path)
    if (last?.stamp === stamp) return last.value
    const value = await read(root, file)
    known.set(path, { stamp, value })
    return value
  }
}
