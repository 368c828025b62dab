// A book is laid out and printed with blank pictures of the same sizes, since the browser takes long over real ones. It
// copies a JPEG into the PDF as it is, where the real one then takes the place of its data.

import type { Size } from '../../desktop/port'
import { jpegSegments } from '../jpegHead'
import { movedTable } from './pdfObjects'

/** What tells the browser the colours, and so how to describe the picture in the PDF. */
const COLOR_SEGMENTS = [0xffe0, 0xffe2, 0xffee]
const MARK = 'The picture of this number comes here: '
const MARK_DIGITS = 12
/** The bytes of a JPEG before its first comment's text. */
const BEFORE_MARK = 6
const STREAM_HEAD = /(\d+)>> stream\n$/
const LONGEST_HEAD = 30

function segment(marker: number, data: ArrayLike<number>): Buffer {
  const head = Buffer.alloc(4)
  head.writeUInt16BE(marker)
  head.writeUInt16BE(data.length + 2, 2)
  return Buffer.concat([head, Uint8Array.from(data)])
}

/** Codes of one bit for the one value that blank blocks have. */
const oneCode = (table: number) => segment(0xffc4, [table, 1, ...Array(15).fill(0), 0])

/** The header of one in the usual colours. */
export const PLAIN_JPEG = Buffer.from('ffd8ffc00011080001000103011100021100031100', 'hex')

/** In the colours of the given JPEG. By the number it is found again. */
export function blankJpeg(jpeg: Buffer, number: number, { width, height }: Size): Buffer {
  const { before, frame } = jpegSegments(jpeg)
  const inks = frame.readUInt8(5)
  const ids = Array.from({ length: inks }, (_, ink) => frame.readUInt8(6 + 3 * ink))
  const blocks = Math.ceil(width / 8) * Math.ceil(height / 8) * inks
  return Buffer.concat([
    Buffer.of(0xff, 0xd8),
    segment(0xfffe, Buffer.from(MARK + String(number).padStart(MARK_DIGITS, '0'))),
    ...before.filter(({ marker }) => COLOR_SEGMENTS.includes(marker)).map(({ marker, data }) => segment(marker, data)),
    segment(0xffdb, [0, ...Array(64).fill(1)]),
    segment(0xffc0, [
      8,
      height >> 8,
      height & 255,
      width >> 8,
      width & 255,
      inks,
      ...ids.flatMap((id) => [id, 0x11, 0]),
    ]),
    oneCode(0x00),
    oneCode(0x10),
    segment(0xffda, [inks, ...ids.flatMap((id) => [id, 0]), 0, 63, 0]),
    // Two codes of one bit for each.
    Buffer.alloc(Math.ceil(blocks / 4)),
    Buffer.of(0xff, 0xd9),
  ])
}

interface Room {
  number: number
  /** In bytes. */
  length: number
}

/**
 * A copy of the PDF, with room for the pictures in place of the blank ones. Undefined where the browser has not taken
 * each of those over as it was.
 */
export function makeRoom(bytes: Uint8Array, lengths: ReadonlyMap<number, number>) {
  const pdf = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const pieces: (Uint8Array | Room)[] = []
  const growth: { after: number; by: number }[] = []
  let copied = 0
  for (let at = pdf.indexOf(MARK); at >= 0; at = pdf.indexOf(MARK, copied)) {
    const number = Number(pdf.toString('latin1', at + MARK.length, at + MARK.length + MARK_DIGITS))
    const length = lengths.get(number)
    const begin = at - BEFORE_MARK
    const [head, oldLength] = STREAM_HEAD.exec(pdf.toString('latin1', begin - LONGEST_HEAD, begin)) ?? []
    if (!length || !head) return undefined
    const newHead = Buffer.from(`${length}>> stream\n`)
    pieces.push(pdf.subarray(copied, begin - head.length), newHead, { number, length })
    copied = begin + Number(oldLength)
    growth.push({ after: begin, by: newHead.length - head.length + length - Number(oldLength) })
  }
  const table = pdf.lastIndexOf('\nxref\n')
  const moved = (offset: number) => growth.reduce((sum, { after, by }) => (after < offset ? sum + by : sum), offset)
  pieces.push(pdf.subarray(copied, table), movedTable(pdf.subarray(table), moved))

  const roomy = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0))
  const rooms = new Map<number, Uint8Array[]>()
  let end = 0
  for (const piece of pieces) {
    const room = roomy.subarray(end, end + piece.length)
    end += piece.length
    if ('number' in piece) rooms.set(piece.number, [...(rooms.get(piece.number) ?? []), room])
    else room.set(piece)
  }
  return rooms.size < lengths.size ? undefined : { pdf: roomy, rooms }
}
