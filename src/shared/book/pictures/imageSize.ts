/*
 * Reads a picture's size from its header without decoding the image. The kind is found from the
 * bytes first and picks a reader; a kind without one, such as SVG, gives undefined. The readers
 * use fixed offsets, so the length is checked before they run.
 */
import type { Pixels } from '../../print/survey'
import { type PictureKind, pictureKindOf } from './pictureKind'

type Size = [width: number, height: number] | undefined

function webpSize(view: DataView): Size {
  const chunk = String.fromCharCode(view.getUint8(15))
  // Reads three bytes, lowest first, by loading four from one byte earlier and shifting the extra
  // one out. Starting at the field itself would run past the end of a 30-byte header.
  const u24 = (at: number) => view.getUint32(at - 1, true) >>> 8
  if (chunk === ' ') return [view.getUint16(26, true) & 0x3fff, view.getUint16(28, true) & 0x3fff]
  if (chunk === 'X') return [u24(24) + 1, u24(27) + 1]
  const bits = view.getUint32(21, true)
  return chunk === 'L' ? [(bits & 0x3fff) + 1, ((bits >>> 14) & 0x3fff) + 1] : undefined
}

/** Walks the segments to the start of a frame. */
function jpegSize(view: DataView): Size {
  // The frame's size ends at `at + 8`, so the reads stay inside the data. Each branch moves on or
  // leaves the loop.
  for (let at = 2; at + 10 <= view.byteLength; ) {
    const marker = view.getUint8(at + 1)
    const length = view.getUint16(at + 2)
    if (view.getUint8(at) !== 0xff || marker === 0xff) at++
    else if (marker === 0x01 || (marker >= 0xd0 && marker <= 0xd8)) at += 2
    else if (marker >> 4 === 0xc && ![0xc4, 0xc8, 0xcc].includes(marker))
      return [view.getUint16(at + 7), view.getUint16(at + 5)]
    else if (marker === 0xd9 || marker === 0xda || length < 2) break
    else at += 2 + length
  }
  return undefined
}

const READERS: Partial<Record<PictureKind, { leastBytes: number; read(view: DataView): Size }>> = {
  png: { leastBytes: 24, read: (view) => [view.getUint32(16), view.getUint32(20)] },
  gif: { leastBytes: 10, read: (view) => [view.getUint16(6, true), view.getUint16(8, true)] },
  webp: { leastBytes: 30, read: webpSize },
  jpeg: { leastBytes: 4, read: jpegSize },
}

/** A picture's size in pixels, from its header. */
export function imageSize(bytes: Uint8Array): Pixels | undefined {
  const kind = pictureKindOf(bytes)
  const reader = kind && READERS[kind]
  if (!reader || bytes.length < reader.leastBytes) return undefined
  // The bytes may be a window into a larger buffer, so the view needs their offset and length.
  const [width, height] = reader.read(new DataView(bytes.buffer, bytes.byteOffset, bytes.length)) ?? []
  return width && height ? { width, height } : undefined
}
