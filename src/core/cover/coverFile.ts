// A book's cover design on disk, and the earlier copies of it in the records folder.

import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { ProjectRecord } from '../../shared/book/project'
import type { KeptCover } from '../../shared/channels/cover'
import { turnedFromBarcode } from '../../shared/cover/barcode'
import { boundByLanguage } from '../../shared/cover/boundSide'
import { cleanDesign } from '../../shared/cover/cleanDesign'
import { COVER_FILE, type CoverDesign } from '../../shared/cover/design'
import { joinedWholePhoto } from '../../shared/cover/photos'
import { type BoxTexts, boxTexts, withNewerWords } from '../../shared/cover/words'
import { DAY_MS } from '../../shared/days'
import { refuse } from '../../shared/errors'
import { shortTitle } from '../../shared/exportName'
import { assertBookIsThere, makeBookFolder } from '../book/bookPaths'
import { inBookTurn, withPagesLock } from '../book/bookTurn'
import { stampNow } from '../book/pages/snapshots'
import { ownDir, ownDirIfThere } from '../book/recordsFolder'
import { namesIn } from '../files/freeName'
import { readRecordFile } from '../files/readPlainFile'
import { parseRecord, recordText } from '../files/recordStore'
import { writeAtomic } from '../files/writeAtomic'

const HISTORY_FOLDER = 'cover-history'
const KEEP_ALL_DAYS = 30
const KEEP_AT_MOST = 40

/** What a copy's reason may hold: the letters and digits of any script, and little else. */
const REASON = String.raw`\p{L}\p{M}\p{N}_ \-`
const NOT_IN_REASON = new RegExp(`[^${REASON}]`, 'gu')
const COPY_ID = new RegExp(String.raw`^(?!.*\.\.)[${REASON}.:]+\.json$`, 'u')
const COPY_NAME = /^(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)(?:-(\d{3}))? (.*)\.json$/

function readDesignFile({ folder, folders }: ProjectRecord): Promise<Buffer | undefined> {
  return readRecordFile(folder, join(folder, folders.cover, COVER_FILE))
}

function asDesign(value: unknown): CoverDesign {
  return cleanDesign(value) ?? refuse('That is not a cover design.')
}

/** Ready to draw, after any save that is under way. A missing, unreadable or damaged file is null. */
export async function loadDesign(project: ProjectRecord): Promise<CoverDesign | null> {
  const { folder, meta, pageSetup } = project
  const stored = cleanDesign(await inBookTurn(folder, () => readDesignFile(project)).then(parseRecord, () => null))
  if (!stored) return null
  const design = boundByLanguage(joinedWholePhoto(stored, pageSetup.size), meta.language)
  return design.bound === stored.bound ? design : turnedFromBarcode(design, pageSetup.size, meta)
}

/**
 * Reads, changes and writes the design while the connector's process is locked out. Nothing is written when `change`
 * returns null. With `keepAs`, the file's present text is kept first, for that reason. A damaged file's always is.
 */
export function changeDesign<Changed extends CoverDesign | null>(
  project: ProjectRecord,
  change: (stored: CoverDesign | null) => Changed,
  keepAs?: string,
): Promise<Changed> {
  async function rewrite(): Promise<Changed> {
    const before = await readDesignFile(project)
    const stored = cleanDesign(parseRecord(before))
    const design = change(stored)
    if (!design) return design
    if (before && (keepAs || !stored)) await addCopy(project.folder, before, keepAs ?? 'could not be read')
    const folder = await makeBookFolder(project.folder, project.folders.cover)
    await writeAtomic(join(folder, COVER_FILE), recordText(asDesign(design)))
    return design
  }
  return inBookTurn(project.folder, async () => {
    await assertBookIsThere(project.folder)
    return withPagesLock(project.folder, rewrite)
  })
}

/** `seen` has the words that the caller last read or saved. A box that only someone else has changed since stays so. */
export async function saveDesign(
  project: ProjectRecord,
  value: unknown,
  keepAs?: string,
  seen: BoxTexts = {},
): Promise<CoverDesign> {
  const design = asDesign(value)
  return changeDesign(project, (stored) => withNewerWords(design, seen, boxTexts(stored)), keepAs)
}

/** False when there is no design, or the newest copy is the same. */
export function keepCopy(project: ProjectRecord, why: string): Promise<boolean> {
  return inBookTurn(project.folder, async () => {
    const text = await readDesignFile(project)
    return !!text && addCopy(project.folder, text, why)
  })
}

export async function restoreCopy(project: ProjectRecord, id: unknown): Promise<CoverDesign> {
  const text = typeof id === 'string' && COPY_ID.test(id) && (await readCopy(project.folder, id))
  return saveDesign(project, parseRecord(text || refuse('That is not a kept cover.')), 'before restoring')
}

/** Newest first. */
export async function listCopies(root: string): Promise<KeptCover[]> {
  return (await allCopies(root)).slice(0, KEEP_AT_MOST)
}

async function allCopies(root: string): Promise<KeptCover[]> {
  const folder = await ownDirIfThere(root, HISTORY_FOLDER)
  const copies = (folder ? await namesIn(folder) : [])
    .filter((name) => name.endsWith('.json'))
    .map((id) => {
      const [, hour, minute, second, thousandths = '000', why = ''] = COPY_NAME.exec(id) ?? []
      return { id, at: Date.parse(`${hour}:${minute}:${second}.${thousandths}Z`) || 0, why }
    })
  return copies.sort((a, b) => b.at - a.at)
}

async function readCopy(root: string, id: string): Promise<Buffer | undefined> {
  const folder = await ownDirIfThere(root, HISTORY_FOLDER)
  return folder ? readRecordFile(root, join(folder, id)) : undefined
}

async function addCopy(root: string, text: Buffer, why: string): Promise<boolean> {
  const copies = await allCopies(root)
  const newest = copies[0] && (await readCopy(root, copies[0].id).catch(() => undefined))
  if (newest?.equals(text)) return false
  const folder = await ownDir(root, HISTORY_FOLDER)
  const at = Date.now()
  const reason = why.replace(NOT_IN_REASON, '').trim()
  const id = `${stampNow(at)} ${reason && shortTitle(reason)}.json`
  await writeAtomic(join(folder, id), text)
  for (const old of thinnedOut([{ id, at, why }, ...copies], at)) await rm(join(folder, old.id), { force: true })
  return true
}

/** The copies to delete, of a list that has the newest first: of older days only the last copy stays. */
function thinnedOut(copies: KeptCover[], now: number): KeptCover[] {
  const dayOf = (copy?: KeptCover) => copy && Math.floor(copy.at / DAY_MS)
  const kept = copies
    .filter((copy, place) => now - copy.at <= KEEP_ALL_DAYS * DAY_MS || dayOf(copy) !== dayOf(copies[place - 1]))
    .slice(0, KEEP_AT_MOST)
  return copies.filter((copy) => !kept.includes(copy))
}
