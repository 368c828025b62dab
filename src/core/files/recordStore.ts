import { lstat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { refuse } from '../../shared/errors'
import { makeQueues } from '../../shared/queue'
import { isRecord, parseJson } from '../../shared/values'
import { ifThere } from './errorCode'
import { shortDigest } from './fitName'
import { readRecordFile } from './readPlainFile'
import { writeAtomic } from './writeAtomic'

/** One JSON record in a file. Its folder must exist and be trusted: in a book, take it from `ownDir`. */
export interface RecordStore<T> {
  /** For display: an unreadable record reads as empty, so never write the result back. */
  read(): Promise<T>
  /** For a step that acts on what is missing: refuses when the record cannot be read just now. */
  readOrRefuse(): Promise<T>
  /** Read, change, write, queued per file. Returns what was written. */
  update(change: (record: T) => T | Promise<T>): Promise<T>
}

interface RecordFormat<T> {
  /** Is given undefined when there is no record yet. */
  clean(stored: unknown): T
  format?(record: T): string
  mode?: number
}

const inTurn = makeQueues()

const readOwn = (path: string) => readRecordFile(dirname(path), path)

/** Undefined for a missing or malformed record. */
export function parseRecord(bytes: Buffer | undefined): unknown {
  return bytes && parseJson(bytes.toString().trim())
}

export function recordText(record: unknown): string {
  return `${JSON.stringify(record, null, 2)}\n`
}

/** Copies to `name.unreadable-<digest>.json`, and returns that name. When this fails, the original must stay. */
export async function keepUnreadable(path: string, content: string | Uint8Array): Promise<string> {
  const name = `${basename(path, '.json')}.unreadable-${shortDigest(content)}.json`
  const copy = join(dirname(path), name)
  // Rewriting it on every read would trigger the folder's watcher, and so the next read.
  if (!(await ifThere(lstat(copy)))?.isFile()) await writeAtomic(copy, content)
  return name
}

/** Like `keepUnreadable`, but refuses with a sentence for the author when the backup fails. */
export async function keepDamaged(path: string, content: Uint8Array): Promise<string> {
  return keepUnreadable(path, content).catch(() =>
    refuse(`The file ${basename(path)} is damaged and no copy of it could be kept, so nothing in it was changed.`),
  )
}

/** Parses a record that is about to be replaced. Undefined for a blank file, and for a damaged one, once it is backed up. */
export async function parseToReplace<T>(
  path: string,
  bytes: Buffer | undefined,
  isSound: (stored: unknown) => stored is T,
): Promise<T | undefined> {
  const text = bytes?.toString().trim()
  if (!bytes || !text) return undefined
  const stored = parseJson(text)
  if (isSound(stored)) return stored
  await keepDamaged(path, bytes)
  return undefined
}

const isRecordOrList = (stored: unknown): stored is object => isRecord(stored) || Array.isArray(stored)

/** Only "not found" counts as empty. */
const bytesOrRefuse = (path: string) =>
  readOwn(path).catch(() =>
    refuse(`The file ${basename(path)} could not be read just now, so nothing in it was changed. Please try again.`),
  )

export function recordStore<T>(path: string, { clean, format = recordText, mode }: RecordFormat<T>): RecordStore<T> {
  return {
    read: async () => clean(await readOwn(path).then(parseRecord, () => undefined)),
    readOrRefuse: async () => clean(parseRecord(await bytesOrRefuse(path))),
    update: (change) =>
      inTurn(resolve(path), async () => {
        const stored = await parseToReplace(path, await bytesOrRefuse(path), isRecordOrList)
        const record = await change(clean(stored))
        await writeAtomic(path, format(record), mode)
        return record
      }),
  }
}

/** Changes a record only if it exists. When `change` returns undefined the file is left alone. */
export function amendRecord(path: string, change: (stored: unknown) => object | undefined): Promise<void> {
  return inTurn(resolve(path), async () => {
    const changed = change(parseRecord(await readOwn(path)))
    if (changed) await writeAtomic(path, recordText(changed))
  })
}
