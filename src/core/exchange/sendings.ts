// What the author's book keeps of the versions that it sent: their ids, the packs themselves, and the renames that
// their reviews made.

import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { HANDOFF_DIR, type Handoff } from '../../shared/exchange/handoff'
import { fileStamp, HANDOFF_EXT } from '../../shared/exchange/pack'
import type { SentCopy } from '../../shared/exchange/records'
import { asId } from '../../shared/ids'
import { asList, asRecord, asTexts, isWhole } from '../../shared/values'
import { loadProject } from '../book/loadProject'
import { ownDir, ownDirIfThere, peekRecord, readRecord } from '../book/recordsFolder'
import { updateBookJson } from '../book/settings/bookJsonFile'
import { namesIn } from '../files/freeName'
import { readPlainFile } from '../files/readPlainFile'
import { recordStore } from '../files/recordStore'
import { createAtomic } from '../files/writeAtomic'
import { withBookId } from './packBook'
import { bookEntries, pageTextsIn, readBookManifest } from './readPack'
import { type Fingerprints, recordSent } from './sentPages'
import { unpackPack } from './unpackBook'

const SENDINGS_FILE = 'sendings.json'
const RENAMED_FILE = 'renamed.json'
const COPIES_DIR = 'sent-copies'
const NOT_KEPT = 'That is not a version this book kept.'

async function recordSentVersion(root: string, version: number, pages: Fingerprints): Promise<ProjectRecord> {
  await updateBookJson(root, (book) => ({ ...book, sentVersion: Math.max(book.sentVersion ?? 0, version) }))
  await recordSent(root, version, pages)
  return loadProject(root)
}

/** Call once a pack has gone out. Returns the reloaded book. */
export async function recordSending(
  root: string,
  { data, handoff, pages }: { data: Uint8Array; handoff: Handoff; pages: Fingerprints },
): Promise<ProjectRecord> {
  const project = await recordSentVersion(root, handoff.version, pages)
  await noteSending(root, handoff)
  // The version has gone out whether or not there is room for a copy.
  await keepSentCopy(root, handoff, data).catch(() => {})
  return project
}

function cleanSendings(stored: unknown): Map<string, number> {
  const sendings = new Map<string, number>()
  for (const sending of asList(asRecord(stored).sendings).map(asRecord)) {
    const id = asId(sending.id)
    if (id && isWhole(sending.version, 0)) sendings.set(id, sending.version)
  }
  return sendings
}

/**
 * Versions by hand-off id, oldest first. Undefined for a book without this record. Throws when it cannot be read, since
 * such a book takes any review of a version that it sent for its editor's.
 */
export async function readSendings(root: string): Promise<Map<string, number> | undefined> {
  const stored = await readRecord(root, HANDOFF_DIR, SENDINGS_FILE)
  return stored === undefined ? undefined : cleanSendings(stored)
}

async function noteSending(root: string, { id, version }: Handoff): Promise<void> {
  await recordStore(join(await ownDir(root, HANDOFF_DIR), SENDINGS_FILE), { clean: asRecord }).update((stored) => ({
    sendings: [...cleanSendings(stored).set(id, version)].map(([id, version]) => ({ id, version })),
  }))
}

/** The renames that reviews of this version have made: the file now, by the file as sent. */
export async function readRenamed(root: string, version: number): Promise<Record<string, string>> {
  return asTexts(asRecord(await peekRecord(root, HANDOFF_DIR, RENAMED_FILE))[version])
}

/** Adds to what `readRenamed` returns. */
export async function noteRenamed(root: string, version: number, renamed: Record<string, string>): Promise<void> {
  await recordStore(join(await ownDir(root, HANDOFF_DIR), RENAMED_FILE), { clean: asRecord }).update((stored) => ({
    ...stored,
    [version]: { ...asTexts(stored[version]), ...renamed },
  }))
}

const copyNameEnd = (handoffId: string) => ` ${handoffId.slice(0, 8)}.${HANDOFF_EXT}`

async function keepSentCopy(root: string, { id, version, sentAt }: Handoff, data: Uint8Array): Promise<void> {
  const name = `v${version} ${fileStamp(sentAt)}${copyNameEnd(id)}`
  await createAtomic(join(await ownDir(root, HANDOFF_DIR, COPIES_DIR), name), data)
}

const isCopyName = (name: string) => /^[^./\\][^/\\]*$/.test(name) && name.toLowerCase().endsWith(`.${HANDOFF_EXT}`)

/** Newest first. A file that is no pack is left out. */
export async function listSentCopies(root: string): Promise<SentCopy[]> {
  const folder = await ownDirIfThere(root, HANDOFF_DIR, COPIES_DIR)
  if (!folder) return []
  const copies: SentCopy[] = []
  // One at a time: each is a whole book in memory.
  for (const file of (await namesIn(folder)).filter(isCopyName)) {
    const data = await readPlainFile(join(folder, file)).catch(() => undefined)
    const handoff = data && (await readBookManifest(data).catch(() => undefined))
    if (data && handoff) copies.push({ file, version: handoff.version, sentAt: handoff.sentAt, bytes: data.length })
  }
  return copies.sort((a, b) => b.sentAt - a.sentAt)
}

/** The texts of the pages that went out with this hand-off, by file. Empty when no copy of it was kept. */
export async function textsAsSent(root: string, handoffId: string): Promise<Map<string, string>> {
  const folder = await ownDirIfThere(root, HANDOFF_DIR, COPIES_DIR)
  const name = folder && (await namesIn(folder)).find((name) => name.endsWith(copyNameEnd(handoffId)))
  if (!folder || !name) return new Map()
  const pack = await bookEntries(await readPlainFile(join(folder, name)))
  return new Map(Object.entries(pageTextsIn(pack)))
}

/** Makes a book of its own, with a new id, of a version as it was sent. Returns its folder. */
export async function openSentCopy(root: string, file: string, parent: string): Promise<string> {
  const folder = (isCopyName(file) && (await ownDirIfThere(root, HANDOFF_DIR, COPIES_DIR))) || refuse(NOT_KEPT)
  const pack = await bookEntries(await readPlainFile(join(folder, file)))
  const { version, sentAt } = pack.handoff
  const suffix = ` - as sent, v${version} (${fileStamp(sentAt)})`
  return unpackPack(withBookId(pack, randomUUID()), parent, { own: true, suffix })
}
