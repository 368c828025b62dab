// The browser copies a JPEG into the PDF as it is, unless it has an EXIF turn or is in CMYK. Such a one goes in
// unpacked, at ten times its size, so the layout is served an upright RGB copy of it. It is served a smaller copy of a
// photo that has more pixels than paper can show: a book of photos would take minutes.

import { readFile, stat } from 'node:fs/promises'
import { statStamp } from '../../core/files/statStamp'
import { LARGEST_RESOURCE, type Pictures, type SchemeHandler, type Size } from '../../desktop/port'
import { sizeClass } from '../../shared/book/markup'
import { PRINTER_PAPER } from '../../shared/book/paper/printLimits'
import { ASSET_SCHEME } from '../../shared/book/pictures/assetUrl'
import { textWidthOf } from '../../shared/print/figures'
import type { PrintJob } from '../../shared/print/job'
import { filledPageSize, PHOTO_DPI } from '../../shared/print/sharpness'
import { jpegHead } from '../jpegHead'
import { logFailure } from '../logFailure'

const QUALITY = 92
/** Less would cost sharpness and save little. */
const WORTH_SCALING = 2 / 3
const COPIES_AT_ONCE = 4

const PICTURE_TAG = /<img (?:"[^"]*"|[^">])*>/g
/** In a picture's `src`, or among the addresses in a spread's JSON. */
const JPEG_ADDRESS = new RegExp(`(?<=src="|&quot;)${ASSET_SCHEME}:[^"&]+\\.jpe?g(?=["?&])`, 'gi')

/** The most paper, in inches, that each JPEG has to cover. */
function roomOnPaper({ html, pageSetup, local }: PrintJob): Map<string, Size> {
  const textWidth = local?.layout === 'reading' ? PRINTER_PAPER[local.paper].width : textWidthOf(pageSetup)
  const rooms = new Map<string, Size>()
  for (const [tag] of html.matchAll(PICTURE_TAG)) {
    const room = tag.includes(sizeClass('page')) ? filledPageSize(pageSetup) : { width: textWidth, height: 0 }
    for (const [address] of tag.matchAll(JPEG_ADDRESS)) {
      const { width, height } = rooms.get(address) ?? room
      rooms.set(address, { width: Math.max(width, room.width), height: Math.max(height, room.height) })
    }
  }
  // On a spread it may be cropped and enlarged.
  for (const [address] of html.replace(PICTURE_TAG, '').matchAll(JPEG_ADDRESS))
    rooms.set(address, { width: Infinity, height: Infinity })
  return rooms
}

type Copies = Map<string, Promise<Uint8Array | undefined>>

/** Those of the last layout, by file, version and room: a proof is laid out again after every change. */
let cache: Copies = new Map()

async function printCopy(pictures: Pictures, file: string, room: Size): Promise<Uint8Array | undefined> {
  const jpeg = await readFile(file)
  const head = jpegHead(jpeg)
  if (!head) return undefined
  const { width, height } = head.size
  const scale = Math.max(room.width / width, room.height / height) * PHOTO_DPI
  // A copy is in colour, which some printers charge for.
  const isTooLarge = scale < WORTH_SCALING && !head.isGrey
  if (!head.needsCopy && !isTooLarge) return undefined
  const size = isTooLarge ? { width: Math.ceil(width * scale), height: Math.ceil(height * scale) } : head.size
  return pictures.toJpeg(jpeg, { size, quality: QUALITY })
}

/**
 * Makes the copies before the page asks for any, since it takes a picture that is slow to come for a missing one.
 * Where no copy can be made the file itself is served, and the browser judges it.
 */
export async function withPrintPictures(
  serve: SchemeHandler,
  pictures: Pictures,
  job: PrintJob,
  signal: AbortSignal,
): Promise<SchemeHandler> {
  const used: Copies = new Map()
  const bodies = new Map<string, Uint8Array | undefined>()

  async function addCopy(address: string, room: Size): Promise<void> {
    const resource = await serve(address)
    if (!('file' in resource)) return
    const found = await stat(resource.file).catch(() => undefined)
    if (!found?.isFile() || found.size > LARGEST_RESOURCE) return
    const key = `${statStamp(found)} ${room.width} ${room.height} ${resource.file}`
    const copy = cache.get(key) ?? printCopy(pictures, resource.file, room)
    cache.set(key, copy)
    try {
      bodies.set(resource.file, await copy)
      used.set(key, copy)
    } catch (failure) {
      logFailure(failure)
    }
  }

  const rooms = roomOnPaper(job).entries()
  async function addCopies(): Promise<void> {
    for (const [address, room] of rooms) {
      signal.throwIfAborted()
      await addCopy(address, room)
    }
  }
  await Promise.all(Array.from({ length: COPIES_AT_ONCE }, addCopies))
  cache = used
  return async (address) => {
    const resource = await serve(address)
    const body = 'file' in resource && bodies.get(resource.file)
    return body ? { status: 200, type: 'image/jpeg', body } : resource
  }
}
