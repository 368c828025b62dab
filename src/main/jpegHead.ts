// What the header of a JPEG tells, without unpacking it.

import { open, readFile } from 'node:fs/promises'
import type { Size } from '../desktop/port'
import { pictureKindOf } from '../shared/book/pictures/pictureKind'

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

/** Room for a colour profile and a small preview. */
const USUAL_HEAD = 1 << 16

interface JpegHead {
  /** Upright. */
  size: Size
  /** It has an EXIF turn, or is in CMYK. */
  needsCopy: boolean
  isGrey: boolean
}

interface JpegSegment {
  marker: number
  data: Buffer
}

/** The frame tells the size. Throws where the header is cut short. */
export function jpegSegments(jpeg: Buffer): { before: JpegSegment[]; frame: Buffer } {
  const before: JpegSegment[] = []
  for (let at = 2; ; ) {
    const marker = jpeg.readUInt16BE(at)
    const end = at + 2 + jpeg.readUInt16BE(at + 2)
    if (end > jpeg.length) throw new RangeError('The header of this JPEG is cut short.')
    const data = jpeg.subarray(at + 4, end)
    if (FRAMES.includes(marker)) return { before, frame: data }
    before.push({ marker, data })
    at = end
  }
}

/** Undefined for another kind of picture. Throws where the header is cut short. */
export function jpegHead(jpeg: Buffer): JpegHead | undefined {
  if (pictureKindOf(jpeg) !== 'jpeg') return undefined
  const { before, frame } = jpegSegments(jpeg)
  const exif = before.findLast(({ marker, data }) => marker === EXIF && data.toString('latin1', 0, 4) === 'Exif')?.data
  const orientation = exif ? orientationIn(new DataView(exif.buffer, exif.byteOffset + 6)) : 1
  const [height, width, inks] = [frame.readUInt16BE(1), frame.readUInt16BE(3), frame.readUInt8(5)]
  return {
    size: orientation >= 5 && orientation <= 8 ? { width: height, height: width } : { width, height },
    needsCopy: (orientation >= 2 && orientation <= 8) || inks === 4,
    isGrey: inks === 1,
  }
}

/** Of a file of any kind: the beginning that the functions above need. */
export async function readHead(path: string): Promise<Buffer> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(USUAL_HEAD), 0, USUAL_HEAD, 0)
    const head = buffer.subarray(0, bytesRead)
    if (pictureKindOf(head) === 'jpeg') jpegSegments(head)
    return head
  } catch {
    return readFile(path)
  } finally {
    await file.close()
  }
}
