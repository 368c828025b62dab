// Where the browser draws without the graphics card, the whole window stands still while it unpacks a photo. So the page
// in the editor is served a smaller copy of a large one, made in the browser of the hidden pages.

import { stat } from 'node:fs/promises'
import { statStamp } from '../../core/files/statStamp'
import { LARGEST_RESOURCE, type Pictures, type SchemeHandler } from '../../desktop/port'
import { isForScreen } from '../../shared/book/pictures/assetUrl'
import { makeQueue } from '../../shared/queue'
import { jpegHead, readHead } from '../jpegHead'
import { logFailure } from '../logFailure'

/** In pixels. A smaller photo is drawn as soon as its copy would be made. */
const LARGE_PHOTO = 15_000_000
/** In pixels: more than the widest page has on a sharp screen. */
const LONGEST_SIDE = 3000
const QUALITY = 88
const COPIES_KEPT = 20

export function withScreenPictures(serve: SchemeHandler, pictures: Pictures): SchemeHandler {
  const inTurn = makeQueue()
  /** By file and version, the oldest first. */
  const copies = new Map<string, Promise<Uint8Array | undefined>>()

  async function makeCopy(file: string): Promise<Uint8Array | undefined> {
    const { width, height } = jpegHead(await readHead(file))?.size ?? { width: 0, height: 0 }
    if (width * height < LARGE_PHOTO) return undefined
    const scale = LONGEST_SIDE / Math.max(width, height)
    const size = { width: Math.round(width * scale), height: Math.round(height * scale) }
    return inTurn(() => pictures.toJpeg(file, { size, quality: QUALITY }))
  }

  async function copyOf(file: string): Promise<Uint8Array | undefined> {
    const found = await stat(file)
    if (!found.isFile() || found.size > LARGEST_RESOURCE) return undefined
    const key = `${statStamp(found)} ${file}`
    const copy = copies.get(key) ?? makeCopy(file)
    copies.delete(key)
    copies.set(key, copy)
    for (const oldest of [...copies.keys()].slice(0, -COPIES_KEPT)) copies.delete(oldest)
    return copy
  }

  return async (address) => {
    const resource = await serve(address)
    if (!('file' in resource) || !isForScreen(address)) return resource
    // The browser judges a file of which no copy can be made.
    const body = await copyOf(resource.file).catch(logFailure)
    return body ? { status: 200, type: 'image/jpeg', body } : resource
  }
}
