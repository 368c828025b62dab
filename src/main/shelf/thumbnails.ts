// The covers of the shelf. Scaling one takes a hidden page, so they are cached in memory and in the data folder.

import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { realPathInside, resolveInside } from '../../core/files/insideFolder'
import { readPlainFile } from '../../core/files/readPlainFile'
import { shortDigest } from '../../core/files/writeAtomic'
import { fileStamp } from '../../core/shelf/bookWords'
import type { Thumbnailer } from '../../core/shelf/summary'
import { LARGEST_RESOURCE } from '../../desktop/port'
import { asRecord, asText } from '../../shared/values'
import type { Host } from '../host'
import { keepCopy, readKeptCopy } from '../news/feed'
import { pictureUrl } from '../pictureUrl'

const COVER_HEIGHT = 420
const QUALITY = 82

export function makeThumbnailer({ shell, env }: Pick<Host, 'shell' | 'env'>): Thumbnailer {
  const cache = new Map<string, { stamp: string; url: Promise<string | null> }>()

  async function scale(folder: string, file: string): Promise<string | null> {
    const path = await realPathInside(folder, file)
    const bytes = path && (await readPlainFile(path, LARGEST_RESOURCE))
    const whole = bytes && (await shell.pictures.size(bytes))
    if (!bytes || !whole) return null
    const size = { width: Math.ceil((whole.width * COVER_HEIGHT) / whole.height), height: COVER_HEIGHT }
    return pictureUrl('jpeg', await shell.pictures.toJpeg(bytes, { size, quality: QUALITY }))
  }

  async function storedOrScaled(folder: string, file: string, stamp: string): Promise<string | null> {
    const path = join(env.dataFolder, 'shelf-covers', `${shortDigest(folder)}.json`)
    const stored = asRecord(await readKeptCopy(path))
    if (stored.stamp === stamp) return asText(stored.url) || null
    const url = await scale(folder, file)
    await keepCopy(path, JSON.stringify({ stamp, url }))
    return url
  }

  return async (folder, file) => {
    const path = resolveInside(folder, file)
    const stats = path && (await stat(path).catch(() => undefined))
    if (!stats) return null
    const stamp = fileStamp(stats)
    const known = cache.get(folder)
    if (known?.stamp === stamp) return known.url
    const url = storedOrScaled(folder, file, stamp).catch(() => {
      // The next listing tries again.
      cache.delete(folder)
      return null
    })
    cache.set(folder, { stamp, url })
    return url
  }
}
