import { createHash, randomBytes } from 'node:crypto'
import { open, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

export const TEMP_SUFFIX = '.kvl-tmp'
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

export function tempPathFor(path: string): string {
  const tail = `.${process.pid}-${randomBytes(4).toString('hex')}${TEMP_SUFFIX}`
  return join(dirname(path), fitName(basename(path), MAX_NAME_BYTES - tail.length) + tail)
}

/** Whatever happens to the machine, the file holds either all of the old content or all of the new. */
export async function writeAtomic(path: string, content: string | Uint8Array, mode?: number): Promise<void> {
  const temp = tempPathFor(path)
  try {
    const file = await open(temp, 'wx', mode)
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await rename(temp, path)
  } catch (failure) {
    await rm(temp, { force: true }).catch(() => {})
    throw failure
  }
}
