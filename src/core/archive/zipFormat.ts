// The part of the ZIP format that we use: no ZIP64, no encryption, no archive of several disks.

import { setImmediate } from 'node:timers/promises'

export interface ZipEntry {
  /** With "/" between folders. */
  name: string
  data: Uint8Array
  /** For writing: keeps the data uncompressed. */
  store?: boolean
}

export const LOCAL_HEADER = { signature: 0x04034b50, size: 30 }
export const CENTRAL_HEADER = { signature: 0x02014b50, size: 46 }
export const END_RECORD = { signature: 0x06054b50, size: 22 }
export const STORED = 0
export const DEFLATED = 8

const SLICE_BYTES = 16 * 1024

/** For CPU work on the main thread: yields to the event loop between slices, so that saves are not blocked. */
export async function* slicesOf(data: Uint8Array): AsyncGenerator<Uint8Array> {
  for (let at = 0; at < data.length; at += SLICE_BYTES) {
    yield data.subarray(at, at + SLICE_BYTES)
    await setImmediate()
  }
}

export async function joinBytes(parts: Uint8Array[]): Promise<Buffer> {
  const whole = Buffer.alloc(parts.reduce((length, part) => length + part.length, 0))
  let at = 0
  for (const part of parts) {
    for await (const slice of slicesOf(part)) {
      whole.set(slice, at)
      at += slice.length
    }
  }
  return whole
}
