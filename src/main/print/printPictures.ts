// The browser lays a book out with blank JPEGs, and the real photos go straight into its PDF.

import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import type { Resource, SchemeHandler } from '../../desktop/port'
import type { PrintJob } from '../../shared/print/job'
import { mapFew } from '../../shared/queue'
import { clamp } from '../../shared/values'
import { jpegHead, readHead } from '../jpegHead'
import { logFailure } from '../logFailure'
import { blankJpeg, makeRoom, PLAIN_JPEG } from './blankPictures'
import type { Renderer } from './hiddenPage'
import { makeCopy, type PrintPicture, photosIn, removeOldCopies, repackedSize } from './photoCopies'

const COPIES_AT_ONCE = clamp(availableParallelism(), 2, 6)
const CHUNK = 1 << 20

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
  renderer: Renderer,
  job: PrintJob,
  signal: AbortSignal,
): Promise<PrintPictures> {
  const found = await photosIn(job, serve, renderer)
  const failed = new Set<PrintPicture>()
  async function copyNow(picture: PrintPicture): Promise<void> {
    if (signal.aborted) return
    await makeCopy(renderer.shell.pictures, picture).catch((failure) => {
      failed.add(picture)
      logFailure(failure)
    })
  }
  // Whether one can see through a picture is known only once it is copied.
  const copied = [...found.values()].filter(({ copy }) => copy)
  const firstSure = copied.find(({ how }) => !how.ifOpaque)
  const first = copied.filter((picture) => picture.how.ifOpaque || picture === firstSure)
  await mapFew(first, COPIES_AT_ONCE, copyNow)
  for (const picture of first)
    if (failed.has(picture) || !picture.copy || !(await stat(picture.copy)).size) found.delete(picture.file)
  const others = copied.filter((picture) => !first.includes(picture))
  const copying = mapFew(others, COPIES_AT_ONCE, copyNow)
  if (copied.length > 0) copying.then(() => removeOldCopies(renderer)).catch(logFailure)

  const printed = (picture: PrintPicture) => (!failed.has(picture) && picture.copy) || picture.file
  /** The browser begins all its JPEGs alike, but for their size. */
  const example = first.find(({ file }) => found.has(file))?.copy
  const copyHead = example && (await readHead(example))
  const asked = new Set<PrintPicture>()
  return {
    async blank(address) {
      const resource = await serve(address)
      const picture = 'file' in resource && found.get(resource.file)
      if (!picture) return resource
      asked.add(picture)
      const head = (picture.copy && copyHead) || (await readHead(picture.file))
      return jpegResource(blankJpeg(head, picture.number, picture.size))
    },
    async fill(pdf) {
      await copying
      const lengths = new Map<number, number>()
      for (const picture of asked) {
        if (failed.has(picture)) return undefined
        lengths.set(picture.number, (await stat(printed(picture))).size)
      }
      const made = makeRoom(pdf, lengths)
      for (const picture of asked)
        for (const room of made?.rooms.get(picture.number) ?? [])
          if (!(await readInto(room, printed(picture)))) return undefined
      return made?.pdf
    },
    async real(address) {
      const resource = await serve(address)
      const picture = 'file' in resource && found.get(resource.file)
      await copying
      return picture ? { file: printed(picture) } : resource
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
    const repacked = repackedSize(head)
    const size = repacked ?? jpegHead(head)?.size
    return size ? jpegResource(blankJpeg(repacked ? PLAIN_JPEG : head, 0, size)) : { file }
  }
  return async (address) => {
    const resource = await serve(address)
    if (!('file' in resource) || !/\.(jpe?g|png|webp)$/i.test(resource.file)) return resource
    return blankOf(resource.file).catch(() => resource)
  }
}
