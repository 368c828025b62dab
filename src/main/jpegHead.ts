// What the header of a JPEG tells, without unpacking it.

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

interface JpegHead {
  /** Upright. */
  size: Size
  /** It has an EXIF turn, or is in CMYK. */
  needsCopy: boolean
  isGrey: boolean
}

/** Undefined for another kind of picture. Throws where the header is cut short. */
export function jpegHead(jpeg: Buffer): JpegHead | undefined {
  if (pictureKindOf(jpeg) !== 'jpeg') return undefined
  let orientation = 1
  let at = 2
  for (; !FRAMES.includes(jpeg.readUInt16BE(at)); at += 2 + jpeg.readUInt16BE(at + 2)) {
    if (jpeg.readUInt16BE(at) === EXIF && jpeg.toString('latin1', at + 4, at + 8) === 'Exif')
      orientation = orientationIn(new DataView(jpeg.buffer, jpeg.byteOffset + at + 10))
  }
  const [height, width, inks] = [jpeg.readUInt16BE(at + 5), jpeg.readUInt16BE(at + 7), jpeg.readUInt8(at + 9)]
  return {
    size: orientation >= 5 && orientation <= 8 ? { width: height, height: width } : { width, height },
    needsCopy: (orientation >= 2 && orientation <= 8) || inks === 4,
    isGrey: inks === 1,
  }
}
