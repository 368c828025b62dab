// The browser copies a JPEG into the PDF as it is, unless it has an EXIF turn or is in CMYK. Such a one goes in
// unpacked, at ten times its size, so an upright RGB copy takes its place. A photo that has more pixels than paper can
// show is replaced by a smaller copy. So is a photo or painting in a PNG or WebP, which the browser packs anew for
// seconds: on white paper nobody sees that one could see through it.

import { createHash } from 'node:crypto'
import { mkdir, readdir, rm, stat, utimes } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifThere } from '../../core/files/errorCode'
import { statStamp } from '../../core/files/statStamp'
import { writeAtomic } from '../../core/files/writeAtomic'
import { LARGEST_RESOURCE, type Pictures, type SchemeHandler, type Size } from '../../desktop/port'
import { CLASS, sizeClass } from '../../shared/book/markup'
import { PRINTER_PAPER } from '../../shared/book/paper/printLimits'
import { ASSET_SCHEME } from '../../shared/book/pictures/assetUrl'
import { imageSize } from '../../shared/book/pictures/imageSize'
import { pictureKindOf } from '../../shared/book/pictures/pictureKind'
import { DAY_MS } from '../../shared/days'
import { textWidthOf } from '../../shared/print/figures'
import type { PrintJob } from '../../shared/print/job'
import { filledPageSize, PHOTO_DPI } from '../../shared/print/sharpness'
import { jpegHead, readHead } from '../jpegHead'
import { logFailure } from '../logFailure'
import type { Renderer } from './hiddenPage'

const QUALITY = 92
/** A painting may have lettering in it. */
const PAINTING_QUALITY = 95
/** Bytes for each pixel of a PNG. One with flat colours has fewer. It stays as it is, and is packed in no time. */
const PAINTED = 0.4
/** Less would cost sharpness and save little. */
const WORTH_SCALING = 2 / 3

const PICTURE_TAG = /<img (?:"[^"]*"|[^">])*>/g
/** In a picture's `src`, or among the addresses in a spread's JSON. */
const PHOTO_ADDRESS = new RegExp(`(?<=src="|&quot;)${ASSET_SCHEME}:[^"&]+\\.(?:jpe?g|png|webp)(?=["?&])`, 'gi')

/** On a page with one of these, a picture may stand on a tint, and not on white paper. */
const TINTED = new RegExp(`<(?:th|mark)[ >]|${CLASS.callout}`)

interface Room extends Size {
  onTint: boolean
}

/** The most paper, in inches, that each photo has to cover. The stylesheet's pictures are left to the browser. */
function roomOnPaper({ html, css, pageSetup, local }: PicturesOf): Map<string, Room> {
  const textWidth = local?.layout === 'reading' ? PRINTER_PAPER[local.paper].width : textWidthOf(pageSetup)
  const rooms = new Map<string, Room>()
  for (const page of html.split(/(?=<section )/)) {
    const onTint = TINTED.test(page)
    for (const [tag] of page.matchAll(PICTURE_TAG)) {
      const room = tag.includes(sizeClass('page')) ? filledPageSize(pageSetup) : { width: textWidth, height: 0 }
      for (const [address] of tag.matchAll(PHOTO_ADDRESS)) {
        const other = rooms.get(address) ?? { ...room, onTint }
        const [width, height] = [Math.max(other.width, room.width), Math.max(other.height, room.height)]
        rooms.set(address, { width, height, onTint: other.onTint || onTint })
      }
    }
  }
  // On a spread it may be cropped and enlarged, and lie over anything.
  for (const [address] of html.replace(PICTURE_TAG, '').matchAll(PHOTO_ADDRESS))
    rooms.set(address, { width: Infinity, height: Infinity, onTint: true })
  return new Map([...rooms].filter(([address]) => !css.includes(address)))
}

/** Copies of photos for print, one for each version and size. The next proof, also on another day, takes them from here. */
const copiesIn = (dataFolder: string) => join(dataFolder, 'print-pictures')
const KEPT_UNUSED_MS = 30 * DAY_MS

export async function removeOldCopies({ env }: Renderer): Promise<void> {
  const folder = copiesIn(env.dataFolder)
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    if (Date.now() - (await stat(path)).mtimeMs > KEPT_UNUSED_MS) await rm(path)
  }
}

export interface PrintPicture {
  /** By which its blank one is found in the PDF. */
  number: number
  file: string
  /** Upright, in pixels, as it is printed. */
  size: Size
  /** Where its copy belongs. Without one the file itself is printed. */
  copy?: string
  /** With `ifOpaque`, the copy is empty where one can see through the picture, which then stays as it is. */
  how: { quality: number; ifOpaque?: true }
}

let lastNumber = 0

/** Of a PNG or WebP. Undefined for a PNG that the browser turns, as its EXIF says. It turns no WebP. */
export function repackedSize(head: Buffer): Size | undefined {
  const kind = pictureKindOf(head)
  return kind === 'webp' || (kind === 'png' && !head.includes('eXIf')) ? imageSize(head) : undefined
}

/** Most WebPs are packed as photos are, in far fewer bytes than a PNG. */
function isPainted(head: Buffer, length: number, { width, height }: Size): boolean {
  return length >= PAINTED * width * height || (pictureKindOf(head) === 'webp' && head.includes('VP8 '))
}

/** Undefined for what is not served, or better left to the browser. */
async function printPicture(file: string, room: Room, copies: string): Promise<PrintPicture | undefined> {
  const found = await stat(file).catch(() => undefined)
  if (!found?.isFile() || found.size > LARGEST_RESOURCE) return undefined
  const bytes = await readHead(file)
  const repacked = repackedSize(bytes)
  if (repacked && !isPainted(bytes, found.size, repacked)) return undefined
  const head = repacked ? { size: repacked, needsCopy: true, isGrey: false } : jpegHead(bytes)
  if (!head) return undefined
  const { width, height } = head.size
  const scale = Math.max(room.width / width, room.height / height) * PHOTO_DPI
  // A copy is in colour, which some printers charge for.
  const isTooLarge = scale < WORTH_SCALING && !head.isGrey
  const size = isTooLarge ? { width: Math.ceil(width * scale), height: Math.ceil(height * scale) } : head.size
  const how = repacked
    ? { quality: PAINTING_QUALITY, ...(room.onTint && { ifOpaque: true as const }) }
    : { quality: QUALITY }
  const version = createHash('sha256').update(JSON.stringify([statStamp(found), size, how, file]))
  const copy = head.needsCopy || isTooLarge ? join(copies, `${version.digest('hex')}.jpg`) : undefined
  return { number: ++lastNumber, file, size, copy, how }
}

type PicturesOf = Pick<PrintJob, 'html' | 'css' | 'pageSetup' | 'local'>

/** By file, those that go into the PDF without the browser. */
export async function photosIn(
  job: PicturesOf,
  serve: SchemeHandler,
  { env }: Renderer,
): Promise<Map<string, PrintPicture>> {
  const copies = copiesIn(env.dataFolder)
  const found = new Map<string, PrintPicture>()
  for (const [address, room] of roomOnPaper(job)) {
    const resource = await serve(address)
    const picture = 'file' in resource && (await printPicture(resource.file, room, copies).catch(logFailure))
    if (picture) found.set(picture.file, picture)
  }
  return found
}

export async function makeCopy({ toJpeg }: Pictures, { file, size, copy, how }: PrintPicture): Promise<void> {
  if (!copy) return
  const now = new Date()
  if (await ifThere(utimes(copy, now, now).then(() => true))) return
  await mkdir(dirname(copy), { recursive: true })
  await writeAtomic(copy, await toJpeg(file, { size, ...how }))
}

/** One at a time, since the author is at work. A picture whose copy fails is left to the proof. */
export async function copyPicturesAhead(
  job: PicturesOf,
  serve: SchemeHandler,
  renderer: Renderer,
  signal: AbortSignal,
): Promise<void> {
  for (const picture of (await photosIn(job, serve, renderer)).values())
    if (!signal.aborted) await makeCopy(renderer.shell.pictures, picture).catch(() => {})
}
