/*
 * Turns the name of a news picture into a data URL, or null where there is none to show. The
 * folder of kept pictures is tried first, then the development folder or the server. Each source
 * ends in `urlIfValid`, and only a download that passes it is written to disk.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { writeCache } from '../../core/files/cacheFile'
import { isNewsPictureName } from '../../shared/news/cleanNews'
import type { Host } from '../host'
import { pictureUrl } from '../pictureUrl'
import { isNewsFake } from './developmentNews'

export const NEWS_IMAGE_MAX_BYTES = 1024 * 1024
const DOWNLOAD_LIMIT_MS = 8000

function urlIfValid(bytes: Uint8Array | undefined): string | null {
  if (!bytes || bytes.length > NEWS_IMAGE_MAX_BYTES) return null
  // A place past the end is undefined and matches nothing, so an empty or short file fails here.
  const begins = (...signature: number[]) => signature.every((byte, place) => bytes[place] === byte)
  if (begins(137, 80, 78, 71)) return pictureUrl('png', bytes)
  return begins(255, 216) ? pictureUrl('jpeg', bytes) : null
}

function readPicture(path: string): Promise<string | null> {
  return readFile(path).then(urlIfValid, () => null)
}

/** Aborts as soon as the download exceeds the size limit. */
async function download({ env, fetch }: Host, name: string): Promise<Uint8Array | undefined> {
  const { ok, headers, body } = await fetch(`${env.server.url}/storage/v1/object/public/news-images/${name}`, {
    redirect: 'error',
    signal: AbortSignal.timeout(DOWNLOAD_LIMIT_MS),
  })
  // A parameter may follow the type: `image/png; q=1` passes, `image/pngx` does not.
  if (!ok || !body || !/^image\/(png|jpeg)\s*(;|$)/i.test(headers.get('content-type') ?? '')) return undefined
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body) {
    size += chunk.length
    if (size > NEWS_IMAGE_MAX_BYTES) return undefined
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

export async function newsThumbnail(host: Host, name: string): Promise<string | null> {
  const { env } = host
  // Must come first, as the name goes into a file path and a URL.
  if (!isNewsPictureName(name)) return null
  const path = join(env.dataFolder, 'news-thumbs', name)
  const kept = await readPicture(path)
  if (kept) return kept
  if (isNewsFake(env)) return readPicture(join(env.dataFolder, 'news-server-images', name))
  if (!env.accountsOn) return null

  // A failure becomes null and is not kept, so the next call tries again.
  const bytes = await download(host, name).catch(() => undefined)
  const url = urlIfValid(bytes)
  if (bytes && url) await writeCache(path, bytes)
  return url
}
