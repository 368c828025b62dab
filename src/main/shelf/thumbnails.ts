// The covers of the shelf. Scaling one takes a hidden page, so they are cached in memory and in the data folder.

import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { readCache, writeCache } from '../../core/files/cacheFile'
import { shortDigest } from '../../core/files/fitName'
import { realPathInside, resolveInside } from '../../core/files/insideFolder'
import { readPlainFile } from '../../core/files/readPlainFile'
import { statStamp } from '../../core/files/statStamp'
import type { Thumbnailer } from '../../core/shelf/summary'
import { LARGEST_RESOURCE } from '../../desktop/port'
import { makeQueue } from '../../shared/queue'
import { asRecord, asText } from '../../shared/values'
import { answerWithin } from '../answerWithin'
import type { Host } from '../host'
import { pictureUrl } from '../pictureUrl'

const COVER_HEIGHT = 420
const QUALITY = 82
/** How long a listing waits for covers that are not cached. The rest follow with `onShelfChanged`. */
const WAIT_MS = 1500

export function makeThumbnailer({ shell, env, window }: Host): Thumbnailer {
  const cache = new Map<string, { stamp: string; url: Promise<string | null> }>()
  const inTurn = makeQueue()
  let batch = { waiting: 0, deadline: 0, late: false }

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
    const stored = asRecord(await readCache(path))
    if (stored.stamp === stamp) return asText(stored.url) || null

    if (batch.waiting++ === 0) batch = { waiting: 1, deadline: Date.now() + WAIT_MS, late: false }
    const scaled = inTurn(async () => {
      // A failure is remembered for this run only: the hidden browser may have been at fault.
      const url = await scale(folder, file).catch(() => undefined)
      if (url !== undefined) await writeCache(path, JSON.stringify({ stamp, url }))
      cache.set(folder, { stamp, url: Promise.resolve(url ?? null) })
      if (--batch.waiting === 0 && batch.late) window.send('onShelfChanged', undefined)
      return url ?? null
    })
    const url = await answerWithin(Math.max(0, batch.deadline - Date.now()), scaled)
    batch.late ||= url === undefined
    return url ?? null
  }

  return async (folder, file) => {
    const path = resolveInside(folder, file)
    const stats = path && (await stat(path).catch(() => undefined))
    if (!stats) return null
    const stamp = statStamp(stats)
    const known = cache.get(folder)
    if (known?.stamp === stamp) return known.url
    const url = storedOrScaled(folder, file, stamp)
    cache.set(folder, { stamp, url })
    return url
  }
}
