import { crc32, createGzip } from 'node:zlib'
import { refuse } from '../../shared/errors'
import { makeQueues } from '../../shared/queue'
import { clamp } from '../../shared/values'
import {
  CENTRAL_HEADER,
  DEFLATED,
  END_RECORD,
  joinBytes,
  LOCAL_HEADER,
  STORED,
  slicesOf,
  type ZipEntry,
} from './zipFormat'

const VERSION = 20
const NAME_IN_UTF8 = 0x0800
const MAX_16_BITS = 0xffff
const MAX_32_BITS = 0xffffffff
const TOO_LARGE = 'This is too much to go into one file.'

/** zlib shares libuv's four threads with the file system, and a save must always find one free. */
const LANES = 2

/** The bytes around the deflated data. The trailer is the CRC-32 and the length. */
const GZIP = { header: 10, trailer: 8 }

/** A buffer of a whole entry's size would start a full garbage collection every few entries, and delay saves. */
const CHUNK_BYTES = 64 * 1024

const inLane = makeQueues()

/** In local time. The format knows the years 1980 to 2107 only. */
export function dosDateTime(moment: Date): { time: number; date: number } {
  return {
    time: (moment.getHours() << 11) | (moment.getMinutes() << 5) | (moment.getSeconds() >> 1),
    date: (clamp(moment.getFullYear() - 1980, 0, 127) << 9) | ((moment.getMonth() + 1) << 5) | moment.getDate(),
  }
}

function u16(value: number): Buffer {
  if (value > MAX_16_BITS) refuse(TOO_LARGE)
  return Buffer.from([value & 0xff, value >> 8])
}

function u32(value: number): Buffer {
  if (value > MAX_32_BITS) refuse(TOO_LARGE)
  return Buffer.concat([u16(value & MAX_16_BITS), u16(value >>> 16)])
}

async function checksum(data: Uint8Array): Promise<number> {
  let crc = 0
  for await (const slice of slicesOf(data)) crc = crc32(slice, crc)
  return crc
}

async function pack(entry: ZipEntry): Promise<{ entry: ZipEntry; data: Uint8Array; crc: number }> {
  if (entry.store) return { entry, data: entry.data, crc: await checksum(entry.data) }
  // gzip is raw deflate with the checksum that a ZIP needs, so that too is computed off the main thread.
  const packed = await joinBytes(await createGzip({ level: 9, chunkSize: CHUNK_BYTES }).end(entry.data).toArray())
  const end = packed.length - GZIP.trailer
  return { entry, data: packed.subarray(GZIP.header, end), crc: packed.readUInt32LE(end) }
}

/** The data must not change until the archive is made. */
export async function createZip(entries: readonly ZipEntry[], now = new Date()): Promise<Buffer> {
  const { time, date } = dosDateTime(now)
  const count = u16(entries.length)
  const body: Uint8Array[] = []
  const directory: Buffer[] = []
  let offset = 0

  const packed = await Promise.all(entries.map((entry, index) => inLane(String(index % LANES), () => pack(entry))))
  for (const { entry, data, crc } of packed) {
    const name = Buffer.from(entry.name)
    const inBothHeaders = [
      u16(VERSION),
      u16(name.length === entry.name.length ? 0 : NAME_IN_UTF8),
      u16(entry.store ? STORED : DEFLATED),
      u16(time),
      u16(date),
      u32(crc),
      u32(data.length),
      u32(entry.data.length),
      u16(name.length),
      u16(0), // No extra field
    ]
    const noCommentDiskOrAttributes = Buffer.alloc(10)
    const header = Buffer.concat([u32(LOCAL_HEADER.signature), ...inBothHeaders, name])
    body.push(header, data)
    directory.push(u32(CENTRAL_HEADER.signature), u16(VERSION), ...inBothHeaders, noCommentDiskOrAttributes)
    directory.push(u32(offset), name)
    offset += header.length + data.length
  }

  const listing = Buffer.concat(directory)
  const firstDisk = u16(0)
  const end = [u32(END_RECORD.signature), firstDisk, firstDisk, count, count, u32(listing.length), u32(offset), u16(0)]
  return joinBytes([...body, listing, Buffer.concat(end)])
}
