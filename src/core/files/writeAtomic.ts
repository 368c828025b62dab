import { createHash, randomBytes } from 'node:crypto'
import { link, lstat, open, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { errorCode } from './errorCode'
import { renameOver, renameToFree } from './rename'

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

/** The suffix of temporary files and locks: unique, and with the process id in it. */
export function tempTail(): string {
  return `${process.pid}-${randomBytes(4).toString('hex')}${TEMP_SUFFIX}`
}

/** What a temporary file or a lock is for and who made it. Undefined for any other name. */
export function parseTempName(name: string): { target: string; pid: number } | undefined {
  const [, target, pid] = /^(.+)[.-](\d+)-[0-9a-f]{8}\.kvl-tmp$/s.exec(name) ?? []
  return target ? { target, pid: Number(pid) } : undefined
}

export function tempPathFor(path: string): string {
  const tail = `.${tempTail()}`
  return join(dirname(path), fitName(basename(path), MAX_NAME_BYTES - tail.length) + tail)
}

/** The message reaches the author, who knows `path` but not the temporary file or lock that stood in for it. */
export function asFailureOf(path: string, temp: string, failure: unknown): unknown {
  if (failure instanceof Error) failure.message = failure.message.replace(`'${temp}' -> `, '').replace(temp, () => path)
  return failure
}

/** Writes and flushes a temporary file beside `path`, for `place` to move. It is removed when anything fails. */
async function throughTemp(
  path: string,
  content: string | Uint8Array,
  mode: number | undefined,
  place: (temp: string) => Promise<void>,
): Promise<void> {
  const temp = tempPathFor(path)
  try {
    const [file, replaced] = await Promise.all([open(temp, 'wx', mode), lstat(path).catch(() => undefined)])
    try {
      // Not every file system knows permissions.
      if (mode === undefined && replaced?.isFile()) await file.chmod(replaced.mode & 0o777).catch(() => {})
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await place(temp)
  } catch (failure) {
    await rm(temp, { force: true }).catch(() => {})
    throw asFailureOf(path, temp, failure)
  }
}

/**
 * After a crash or power cut the file holds all of the old content or all of the new. Without a `mode` its permissions
 * stay.
 */
export function writeAtomic(path: string, content: string | Uint8Array, mode?: number): Promise<void> {
  return throughTemp(path, content, mode, (temp) => renameOver(temp, path))
}

/** Like `writeAtomic`, but `commit` makes the last step. If it throws before `rename`, the file is left unchanged. */
export function writeAtomicWith(
  path: string,
  content: string | Uint8Array,
  commit: (rename: () => Promise<void>) => Promise<void>,
): Promise<void> {
  return throughTemp(path, content, undefined, (temp) => commit(() => renameOver(temp, path)))
}

/** Creates the file whole or not at all. Throws EEXIST if the name is taken. */
export function createAtomic(path: string, content: string | Uint8Array): Promise<void> {
  return throughTemp(path, content, undefined, async (temp) => {
    try {
      await link(temp, path)
    } catch (failure) {
      if (errorCode(failure) === 'EEXIST') throw failure
      // Memory sticks and many network folders have no hard links.
      return renameToFree(temp, path)
    }
    await rm(temp).catch(() => {})
  })
}
