import { promisify } from 'node:util'
import { inflateRaw } from 'node:zlib'
import { refuse } from '../../shared/errors'
import { resolveInside } from '../files/insideFolder'
import { CENTRAL_HEADER, DEFLATED, END_RECORD, joinBytes, LOCAL_HEADER, STORED } from './zipFormat'

export interface ZipLimits {
  entries: number
  /** Of all entries together, uncompressed. */
  bytes: number
}

export const ZIP_LIMITS: ZipLimits = { entries: 5000, bytes: 1024 ** 3 }

const MAX_COMMENT = 0xffff
const DAMAGED = 'This book file is damaged.'
export const TOO_LARGE = 'This file is too large to be a book.'

const inflate = promisify(inflateRaw)

function endRecord(archive: Buffer): Buffer {
  const last = archive.length - END_RECORD.size
  for (let at = last; at >= Math.max(0, last - MAX_COMMENT); at--) {
    if (archive.readUInt32LE(at) === END_RECORD.signature) return archive.subarray(at)
  }
  return refuse('This is not a book file (it cannot be read as an archive).')
}

/** Returns the archive's bytes from that header on. */
function headerAt(archive: Buffer, at: number, { signature, size }: typeof LOCAL_HEADER): Buffer {
  if (at + size > archive.length || archive.readUInt32LE(at) !== signature) refuse(DAMAGED)
  return archive.subarray(at)
}

/** Never inflates past the declared size, so the limits hold even when the sizes lie. */
async function unpack(packed: Buffer, method: number, size: number): Promise<Buffer> {
  if (method === STORED) return packed.length === size ? joinBytes([packed]) : refuse(DAMAGED)
  if (method !== DEFLATED) refuse('This book file uses a compression this app does not read.')
  // With a buffer big enough for all its output, zlib finishes an entry in one call off the main thread.
  const chunkSize = size + Math.ceil(size / 1000) + 64
  const data = await inflate(packed, { maxOutputLength: Math.max(1, size), chunkSize }).catch(() => undefined)
  return data?.length === size ? data : refuse(DAMAGED)
}

/** Names are returned unchecked (duplicates, ".."): pass them through `safeEntryPath` before writing to disk. */
export async function readZip(bytes: Uint8Array, limits = ZIP_LIMITS): Promise<{ name: string; data: Buffer }[]> {
  const archive = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  const end = endRecord(archive)
  const count = end.readUInt16LE(10)
  if (count > limits.entries) refuse('This file holds too many entries to be a book.')

  const entries = []
  let at = end.readUInt32LE(16)
  let total = 0
  let packedTotal = 0
  while (entries.length < count) {
    const central = headerAt(archive, at, CENTRAL_HEADER)
    const method = central.readUInt16LE(10)
    const packedSize = central.readUInt32LE(20)
    const size = central.readUInt32LE(24)
    const nameEnd = CENTRAL_HEADER.size + central.readUInt16LE(28)
    const extraAndComment = central.readUInt16LE(30) + central.readUInt16LE(32)
    at += nameEnd + extraAndComment

    total += size
    if (total > limits.bytes) refuse(TOO_LARGE)

    const local = headerAt(archive, central.readUInt32LE(42), LOCAL_HEADER)
    const start = LOCAL_HEADER.size + local.readUInt16LE(26) + local.readUInt16LE(28)
    const packed = local.subarray(start, start + packedSize)
    // Overlapping entries (a ZIP bomb) would make us inflate the whole archive once for each.
    packedTotal += packed.length
    if (packedTotal > archive.length) refuse(DAMAGED)
    entries.push({
      name: central.toString('utf8', CENTRAL_HEADER.size, nameEnd),
      data: await unpack(packed, method, size),
    })
  }
  return entries
}

/**
 * Where an archive's entry goes when it is unpacked into the folder. Undefined for a name that would leave the folder,
 * enter a hidden one, or name no file. Archives travel, so "\" is refused also where it would be harmless.
 */
export function safeEntryPath(folder: string, name: string): string | undefined {
  return name.includes('\\') ? undefined : resolveInside(folder, name)
}
