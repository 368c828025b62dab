// The browser copies a JPEG into the PDF as it is, unless it has an EXIF turn or is in CMYK. Such a one goes in
// unpacked, at ten times its size, so the layout is served an upright RGB copy of it.

import { readFile, stat } from 'node:fs/promises'
import { statStamp } from '../../core/files/statStamp'
import { LARGEST_RESOURCE, type Pictures, type SchemeHandler, type Size } from '../../desktop/port'
import { ASSET_SCHEME } from '../../shared/book/pictures/assetUrl'
import { pictureKindOf } from '../../shared/book/pictures/pictureKind'
import { logFailure } from '../logFailure'

const QUALITY = 92
/** In a picture's `src`, or among the addresses in a spread's JSON. */
const JPEG_ADDRESS = new RegExp(`(?<=src="|&quot;)${ASSET_SCHEME}:[^"&]+\\.jpe?g(?=["?&])`, 'gi')

const EXIF = 0xffe1
const FRAMES = [0xffc0, 0xffc1, 0xffc2]
const ORIENTATION_TAG = 0x0112

/** 1 is upright; 5 to 8 lie on their side. */
function orientationIn(tiff: DataView): number {
  const little = tiff.getUint8(0) === 0x49
  const table = tiff.getUint32(4, little)
  for (let entry = 0; entry < tiff.getUint16(table, little); entry++) {
    const at = table + 2 + entry * 12
    if (tiff.getUint16(at, little) === ORIENTATION_TAG) return tiff.getUint16(at + 8, little)
  }
  return 1
}

/** The upright size of a JPEG that needs a copy. Throws where its header is cut short. */
export function sizeOfCopy(jpeg: Buffer): Size | undefined {
  if (pictureKindOf(jpeg) !== 'jpeg') return undefined
  let orientation = 1
  let at = 2
  for (; !FRAMES.includes(jpeg.readUInt16BE(at)); at += 2 + jpeg.readUInt16BE(at + 2)) {
    if (jpeg.readUInt16BE(at) === EXIF && jpeg.toString('latin1', at + 4, at + 8) === 'Exif')
      orientation = orientationIn(new DataView(jpeg.buffer, jpeg.byteOffset + at + 10))
  }
  const [height, width, inks] = [jpeg.readUInt16BE(at + 5), jpeg.readUInt16BE(at + 7), jpeg.readUInt8(at + 9)]
  if (orientation >= 5 && orientation <= 8) return { width: height, height: width }
  return (orientation >= 2 && orientation <= 4) || inks === 4 ? { width, height } : undefined
}

type Copies = Map<string, Promise<Uint8Array | undefined>>

/** Those of the last layout, by file and version: a proof is laid out again after every change. */
let cache: Copies = new Map()

async function uprightCopy(pictures: Pictures, file: string): Promise<Uint8Array | undefined> {
  const jpeg = await readFile(file)
  const size = sizeOfCopy(jpeg)
  return size && pictures.toJpeg(jpeg, { size, quality: QUALITY })
}

/**
 * Makes the copies before the page asks for any, since it takes a picture that is slow to come for a missing one.
 * Where no copy can be made the file itself is served, and the browser judges it.
 */
export async function withUprightPictures(
  serve: SchemeHandler,
  pictures: Pictures,
  html: string,
  signal: AbortSignal,
): Promise<SchemeHandler> {
  const used: Copies = new Map()
  const bodies = new Map<string, Uint8Array | undefined>()
  for (const [address] of html.matchAll(JPEG_ADDRESS)) {
    signal.throwIfAborted()
    const resource = await serve(address)
    if (!('file' in resource)) continue
    const found = await stat(resource.file).catch(() => undefined)
    if (!found?.isFile() || found.size > LARGEST_RESOURCE) continue
    const key = `${statStamp(found)} ${resource.file}`
    const copy = cache.get(key) ?? uprightCopy(pictures, resource.file)
    cache.set(key, copy)
    try {
      bodies.set(resource.file, await copy)
      used.set(key, copy)
    } catch (failure) {
      logFailure(failure)
    }
  }
  cache = used
  return async (address) => {
    const resource = await serve(address)
    const body = 'file' in resource && bodies.get(resource.file)
    return body ? { status: 200, type: 'image/jpeg', body } : resource
  }
}
