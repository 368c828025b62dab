// Keeps file names within what a file system takes.

import { createHash } from 'node:crypto'
import { cutToBytes } from '../../shared/values'

export const MAX_NAME_BYTES = 255

export function shortDigest(content: string | Uint8Array): string {
  return createHash('sha1').update(content).digest('hex').slice(0, 8)
}

/** The name itself when it fits; else its beginning and a digest, so that two long names stay apart. */
export function fitName(name: string, mostBytes: number): string {
  if (Buffer.byteLength(name) <= mostBytes) return name
  const tag = `-${shortDigest(name)}`
  return cutToBytes(name, mostBytes - tag.length) + tag
}
