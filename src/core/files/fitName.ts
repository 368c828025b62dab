// Keeps file names within what a file system takes.

import { createHash } from 'node:crypto'

export const MAX_NAME_BYTES = 255

export function shortDigest(content: string | Uint8Array): string {
  return createHash('sha1').update(content).digest('hex').slice(0, 8)
}

/** Never cuts inside a character. */
export function cutToBytes(text: string, mostBytes: number): string {
  return text.slice(0, new TextEncoder().encodeInto(text, new Uint8Array(mostBytes)).read)
}

/** The name itself when it fits; else its beginning and a digest, so that two long names stay apart. */
export function fitName(name: string, mostBytes: number): string {
  if (Buffer.byteLength(name) <= mostBytes) return name
  const tag = `-${shortDigest(name)}`
  return cutToBytes(name, mostBytes - tag.length) + tag
}
