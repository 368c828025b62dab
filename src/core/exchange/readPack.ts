// Reads a pack, which is always a stranger's file. Nothing here touches the disk.

import { createHash } from 'node:crypto'
import { BOOK_FILE, folderOf } from '../../shared/book/folders'
import { nameKey } from '../../shared/book/names'
import { refuse } from '../../shared/errors'
import { cleanHandoff, HANDOFF_FILE, type Handoff, NOT_A_BOOK_FILE } from '../../shared/exchange/handoff'
import { isPageEntry } from '../../shared/exchange/pack'
import { asId } from '../../shared/ids'
import { asRecord } from '../../shared/values'
import { readZip, safeEntryPath } from '../archive/readZip'
import type { ZipEntry } from '../archive/zipFormat'
import { decodeText } from '../files/decodeText'
import { MAX_NAME_BYTES } from '../files/fitName'
import { parseRecord } from '../files/recordStore'

/** A few kilobytes of ZIP can hold enough JSON to exhaust the heap when it is parsed. */
const MAX_RECORD_BYTES = 8 * 1024 ** 2
/** Each level costs a look-up in `checkNames` and a folder on the disk. */
const MAX_DEPTH = 32
/** The short name under which Windows also finds the records folder. */
const RECORDS_ALIAS = /^kvlett~\d+\//i

/** A pack in memory, whose names have passed `checkNames`. */
export interface Pack {
  handoff: Handoff
  /** All but the manifest. */
  entries: ZipEntry[]
}

function recordEntry(entries: readonly ZipEntry[], name: string): ZipEntry | undefined {
  return entries.find((entry) => entry.name === name && entry.data.length <= MAX_RECORD_BYTES)
}

/** Undefined when the entry is missing, too large or no JSON. */
export function recordIn(entries: readonly ZipEntry[], name: string): unknown {
  const entry = recordEntry(entries, name)
  return entry && parseRecord(Buffer.from(entry.data))
}

const refuseName = (name: string) => refuse(`This book file holds a name that is not allowed (${name.slice(0, 60)}).`)
const refuseTwin = (name: string) => refuse(`This book file holds two files of the same name (${name.slice(0, 60)}).`)

export function isAllowedName(name: string): boolean {
  const segments = name.split('/', MAX_DEPTH + 1)
  if (segments.length > MAX_DEPTH || segments.some((segment) => Buffer.byteLength(segment) > MAX_NAME_BYTES))
    return false
  // HFS+ ignores invisible characters, so one in front of the dot would lead into the records folder.
  return !RECORDS_ALIAS.test(name) && safeEntryPath('book', name.replace(/\p{Cf}/gu, '')) !== undefined
}

/** Refuses unless each name can become a file of its own inside the book's folder, on any disk. */
export function checkNames(names: readonly string[]): void {
  for (const name of names) if (!isAllowedName(name)) refuseName(name)
  const keys = new Set<string>()
  for (const name of names) {
    const key = nameKey(name)
    if (keys.has(key)) refuseTwin(name)
    if ([BOOK_FILE, HANDOFF_FILE].includes(key) && key !== name) refuseName(name)
    keys.add(key)
  }
  // A file cannot also be a folder.
  for (const name of names) {
    for (let folder = folderOf(nameKey(name)); folder; folder = folderOf(folder)) if (keys.has(folder)) refuseName(name)
  }
}

export async function bookEntries(bytes: Uint8Array): Promise<Pack> {
  const entries = await readZip(bytes)
  if (!recordEntry(entries, BOOK_FILE)) refuse(NOT_A_BOOK_FILE)
  const handoff = cleanHandoff(recordIn(entries, HANDOFF_FILE))
  checkNames(entries.map(({ name }) => name))
  return { handoff, entries: entries.filter(({ name }) => name !== HANDOFF_FILE) }
}

export async function readBookManifest(bytes: Uint8Array): Promise<Handoff> {
  return cleanHandoff(recordIn(await readZip(bytes), HANDOFF_FILE))
}

/** The id in the packed book's details. Empty when it has none. */
export function bookIdIn({ entries }: Pack): string {
  const { meta } = asRecord(recordIn(entries, BOOK_FILE))
  return asId(asRecord(meta).id) ?? ''
}

/** By file. */
export function pageTextsIn({ entries }: Pack): Record<string, string> {
  const pages = entries.filter(({ name }) => isPageEntry(name))
  return Object.fromEntries(pages.map(({ name, data }) => [name, decodeText(data)]))
}

/** Tells archives apart by their files and these facts: the bytes of a ZIP file hold the time when it was made. */
export function contentDigest(facts: unknown, entries: readonly ZipEntry[] = []): string {
  const sizes = entries.map(({ name, data }) => [name, data.length])
  const hash = createHash('sha256').update(JSON.stringify([facts, sizes]))
  for (const { data } of entries) hash.update(data)
  return hash.digest('hex')
}
