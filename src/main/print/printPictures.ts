// The browser copies a JPEG into the PDF as it is, unless it has an EXIF turn or is in CMYK. Such a one goes in
// unpacked, at ten times its size, so an upright RGB copy takes its place. A photo that has more pixels than paper can
// show is replaced by a smaller copy.

import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { statStamp } from '../../core/files/statStamp'
import { LARGEST_RESOURCE, type Pictures, type Resource, type SchemeHandler, type Size } from '../../desktop/port'
import { sizeClass } from '../../shared/book/markup'
import { PRINTER_PAPER } from '../../shared/book/paper/printLimits'
import { ASSET_SCHEME } from '../../shared/book/pictures/assetUrl'
import { textWidthOf } from '../../shared/print/figures'
import type { PrintJob } from '../../shared/print/job'
import { filledPageSize, PHOTO_DPI } from '../../shared/print/sharpness'
import { mapFew } from '../../shared/queue'
import { clamp } from '../../shared/values'
import { jpegHead, readHead } from '../jpegHead'
import { logFailure } from '../logFailure'
import { blankJpeg, makeRoom } from './blankPictures'

const QUALITY = 92
/** Less would cost sharpness and save little. */
const WORTH_SCALING = 2 / 3
const COPIES_AT_ONCE = clamp(availableParallelism(), 2, 6)
const CHUNK = 1 << 20

const PICTURE_TAG = /<img (?:"[^"]*"|[^">])*>/g
/** In a picture's `src`, or among the addresses in a spread's JSON. */
const JPEG_ADDRESS = new RegExp(`(?<=src="|&quot;)${ASSET_SCHEME}:[^"&]+\\.jpe?g(?=["?&])`, 'gi')

/** The most paper, in inches, that each JPEG has to cover. The stylesheet's pictures are left to the browser. */
function roomOnPaper({ html, css, pageSetup, local }: PrintJob): Map<string, Size> {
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
  return new Map([...rooms].filter(([address]) => !css.includes(address)))
}

interface PrintPicture {
  file: string
  /** In bytes. */
  length: number
  /** By which its blank one is found in the PDF. */
  number: number
  head: Buffer
  /** Upright, in pixels, as it is printed. */
  size: Size
  /** Or else the file itself is printed. */
  needsCopy: boolean
  /** Under which its copy is cached. */
  key: string
}

/** Those of the last layout, by file, version and size: a proof is laid out again after every change. */
let cache = new Map<string, Promise<Uint8Array>>()
let lastNumber = 0

/** Undefined for what is no JPEG that can be served. */
async function printPicture(file: string, room: Size): Promise<PrintPicture | undefined> {
  const found = await stat(file).catch(() => undefined)
  if (!found?.isFile() || found.size > LARGEST_RESOURCE) return undefined
  const head = await readHead(file)
  const jpeg = jpegHead(head)
  if (!jpeg) return undefined
  const { width, height } = jpeg.size
  const scale = Math.max(room.width / width, room.height / height) * PHOTO_DPI
  // A copy is in colour, which some printers charge for.
  const isTooLarge = scale < WORTH_SCALING && !jpeg.isGrey
  const size = isTooLarge ? { width: Math.ceil(width * scale), height: Math.ceil(height * scale) } : jpeg.size
  const needsCopy = jpeg.needsCopy || isTooLarge
  const key = `${statStamp(found)} ${size.width} ${size.height} ${file}`
  return { file, length: found.size, number: ++lastNumber, head, size, needsCopy, key }
}

export interface PrintPictures {
  /** Serves blank pictures in place of those that `fill` can put into the PDF. */
  blank: SchemeHandler
  /** Undefined where that does not work, and the book has to be laid out with its `real` pictures. */
  fill(pdf: Uint8Array): Promise<Uint8Array | undefined>
  real: SchemeHandler
}

/** The copies are made while the book is laid out. Where that fails, the browser has to judge the file itself. */
export async function printPictures(
  serve: SchemeHandler,
  pictures: Pictures,
  job: PrintJob,
  signal: AbortSignal,
): Promise<PrintPictures> {
  const found = new Map<string, PrintPicture>()
  for (const [address, room] of roomOnPaper(job)) {
    const resource = await serve(address)
    const picture = 'file' in resource && (await printPicture(resource.file, room).catch(logFailure))
    if (picture) found.set(picture.file, picture)
  }

  const copies = new Map<PrintPicture, Uint8Array>()
  async function copy(picture: PrintPicture): Promise<void> {
    const { file, size, key } = picture
    if (signal.aborted) return
    const making = cache.get(key) ?? pictures.toJpeg(file, { size, quality: QUALITY })
    cache.set(key, making)
    try {
      copies.set(picture, await making)
    } catch (failure) {
      cache.delete(key)
      logFailure(failure)
    }
  }
  const [first, ...others] = [...found.values()].filter(({ needsCopy }) => needsCopy)
  if (first) await copy(first)
  const copying = mapFew(others, COPIES_AT_ONCE, copy).then(() => {
    const used = new Set(Array.from(found.values(), ({ key }) => key))
    if (!signal.aborted) cache = new Map([...cache].filter(([key]) => used.has(key)))
  })
  /** The browser begins all its JPEGs alike, but for their size. */
  const copyHead = first && Buffer.from(copies.get(first) ?? first.head)

  const asked = new Set<PrintPicture>()
  const pictureAt = async (address: string) => {
    const resource = await serve(address)
    return { resource, picture: 'file' in resource ? found.get(resource.file) : undefined }
  }
  return {
    async blank(address) {
      const { resource, picture } = await pictureAt(address)
      if (!picture) return resource
      asked.add(picture)
      const { head, number, size, needsCopy } = picture
      return jpegResource(blankJpeg(needsCopy && copyHead ? copyHead : head, number, size))
    },
    async fill(pdf) {
      await copying
      const lengths = [...asked].map(
        (picture) => [picture.number, copies.get(picture)?.length ?? picture.length] as const,
      )
      const made = makeRoom(pdf, new Map(lengths))
      for (const picture of asked) {
        const copy = copies.get(picture)
        if (picture.needsCopy && !copy) return undefined
        for (const room of made?.rooms.get(picture.number) ?? []) {
          if (copy) room.set(copy)
          else if (!(await readInto(room, picture.file))) return undefined
        }
      }
      return made?.pdf
    },
    async real(address) {
      const { resource, picture } = await pictureAt(address)
      await copying
      const copy = picture && copies.get(picture)
      return copy ? jpegResource(copy) : resource
    },
  }
}

function jpegResource(body: Uint8Array): Resource {
  return { status: 200, type: 'image/jpeg', body }
}

/** False where the file no longer has the size of the room. */
async function readInto(room: Uint8Array, file: string): Promise<boolean> {
  let end = 0
  for await (const chunk of createReadStream(file, { highWaterMark: CHUNK })) {
    if (end + chunk.length > room.length) return false
    room.set(chunk, end)
    end += chunk.length
  }
  return end === room.length
}

/** For a layout that is not printed. */
export function blankPictures(serve: SchemeHandler): SchemeHandler {
  async function blankOf(file: string): Promise<Resource> {
    const head = await readHead(file)
    const size = jpegHead(head)?.size
    return size ? jpegResource(blankJpeg(head, 0, size)) : { file }
  }
  return async (address) => {
    const resource = await serve(address)
    if (!('file' in resource) || !/\.jpe?g$/i.test(resource.file)) return resource
    return blankOf(resource.file).catch(() => resource)
  }
}
