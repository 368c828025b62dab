// Makes a pack of a book: for an editor to review, or to give the book away.

import { randomUUID } from 'node:crypto'
import { BOOK_FILE, partFolders } from '../../shared/book/folders'
import { isAiGuide } from '../../shared/book/names'
import { IMAGES_FOLDER } from '../../shared/book/pictures/pictures'
import { bookPage, type ProjectRecord, titleOf } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { cleanHandoff, HANDOFF_FILE, type Handoff, type Person } from '../../shared/exchange/handoff'
import { isPageEntry, REAL_GUIDE } from '../../shared/exchange/pack'
import { copyWatermark, type WatermarkChoice, watermarkFor } from '../../shared/exchange/watermark'
import { asRecord, isRecord, sum } from '../../shared/values'
import { createZip } from '../archive/createZip'
import { ZIP_LIMITS } from '../archive/readZip'
import type { ZipEntry } from '../archive/zipFormat'
import { inBookTurn } from '../book/bookTurn'
import { readProject } from '../book/readProject'
import { ifThere } from '../files/errorCode'
import { filesUnder } from '../files/folders'
import { realPathInside } from '../files/insideFolder'
import { readPlainFile } from '../files/readPlainFile'
import { parseRecord, recordText } from '../files/recordStore'
import { TEMP_SUFFIX } from '../files/tempName'
import { withOriginal } from './packedOriginal'
import { type Privacy, privacyOf, withoutPrivatePictures } from './privatePages'
import { checkNames, contentDigest, type Pack, recordIn } from './readPack'
import { changesSince, type Fingerprints, pageFingerprints } from './sentPages'
import { shownElsewhere } from './shownPictures'
import { ownPicture } from './watermarkPictures'

const COMPRESSED_ALREADY = /\.(png|jpe?g|gif|webp)$/i

interface PackOptions {
  /** By default, one above the last version sent. */
  version?: number
  /** The book is given away. Such a pack has no watermark and no `publishBy`. */
  given?: boolean
  publishBy?: Person[]
  /** The choice in App Settings, and the data folder, which stores its picture. */
  watermark?: { choice?: WatermarkChoice; dataFolder: string }
}

/** When the picture is gone, the words stand in for it. */
async function watermarkOf({ meta }: ProjectRecord, settings: PackOptions['watermark']) {
  const choice = watermarkFor(meta, settings?.choice)
  const data =
    settings && choice.style === 'picture' ? (await ownPicture(settings.dataFolder, choice.picture))?.data : undefined
  const fields = copyWatermark({ ...choice, picture: data ? choice.picture : '' }, meta)
  return { fields, picture: data && fields.watermarkPicture && { name: fields.watermarkPicture, data } }
}

async function namesToPack(project: ProjectRecord): Promise<Set<string>> {
  const { chapters, notes, illustrations, cover } = project.folders
  const walk = (folder: string) => filesUnder(project.folder, folder)
  // Pages at the top of the book's folder have their pictures beside them, among things that are not the book's.
  const besidePages = chapters ? [chapters] : [IMAGES_FOLDER, ...partFolders(project.folders)]
  const names = [
    ...(await Promise.all(besidePages.map(walk)))
      .flat()
      .filter((name) => !isPageEntry(name) || bookPage(project, name)),
    ...project.chapters.map(({ file }) => file),
    ...(await Promise.all([notes, illustrations, cover].map(walk))).flat(),
  ]
  // What a crash left of a save may be the text of a private page.
  return new Set(names.filter((name) => !name.endsWith(TEMP_SUFFIX)))
}

/** Byte for byte, unless a status would give away the name of a private page. */
function withoutPrivateNames(bookJson: Buffer, { isPrivate }: Privacy): Buffer {
  const book = asRecord(parseRecord(bookJson))
  const all = Object.entries(asRecord(book.status))
  const shared = all.filter(([file]) => !isPrivate(file))
  if (shared.length === all.length) return bookJson
  return Buffer.from(recordText({ ...book, status: Object.fromEntries(shared) }))
}

async function bookFiles(project: ProjectRecord, { sharedPath }: Privacy): Promise<ZipEntry[]> {
  const entries: ZipEntry[] = []
  const names = await namesToPack(project)
  async function add(name: string): Promise<void> {
    const path = await sharedPath(name)
    const data = path && (await ifThere(readPlainFile(path)))
    if (data) entries.push({ name, data })
  }
  for (const name of names) await add(name)
  for (const name of shownElsewhere(entries, project.folders.chapters, names)) await add(name)
  return entries
}

/** Another program may have named a chapter "Agents.md", which unpacking would drop without a word. */
function assertEveryPageArrives({ chapters, notes }: ProjectRecord): void {
  const page = [...chapters, ...notes].find(({ file }) => isAiGuide(file) && !REAL_GUIDE.test(file))
  if (page)
    refuse(
      `AI apps take a file named “${page.name}” for their instructions, so that page cannot go into a copy of the book. Rename the page to “${page.name} 2”, and try again. Its heading can be changed back afterwards.`,
    )
}

/** The book as a pack in memory, for a caller that changes it before `zipPack`. Takes the book's turn. */
export async function gatherPack(
  { folder, journalOnly }: ProjectRecord,
  { version, given, publishBy, watermark }: PackOptions = {},
): Promise<Pack & { pages: Fingerprints; project: ProjectRecord }> {
  const pack = await inBookTurn(folder, async () => {
    if (journalOnly) refuse('A journal is yours alone: it is never sent to an editor.')
    const bookFile =
      (await realPathInside(folder, BOOK_FILE)) ??
      refuse('This book’s book.json is not in the book folder, so it cannot be sent.')
    // The caller's record may name pages that have been renamed since.
    const project = await readProject(folder)
    assertEveryPageArrives(project)
    const pages = await pageFingerprints(project)
    const mark = given ? undefined : await watermarkOf(project, watermark)
    const handoff = cleanHandoff({
      id: randomUUID(),
      version: version ?? (project.sentVersion ?? 0) + 1,
      title: titleOf(project),
      author: project.meta.author,
      sentAt: Date.now(),
      ...(await changesSince(project, pages)),
      ...(mark ? { ...mark.fields, publishBy } : { given }),
    })
    const privacy = await privacyOf(project)
    const record = { name: BOOK_FILE, data: withoutPrivateNames(await readPlainFile(bookFile), privacy) }
    const entries = [record, ...(mark?.picture ? [mark.picture] : []), ...(await bookFiles(project, privacy))]
    return { handoff, entries: await withoutPrivatePictures(project, entries), pages, project }
  })
  // Outside the book's turn: loading the original takes one too, and a link that names the book itself would deadlock.
  return given ? pack : { ...pack, entries: await withOriginal(pack.entries, pack.project) }
}

/** The pack as a book of its own, which has never been sent. */
export function withBookId({ handoff, entries }: Pack, id: string): Pack {
  const book = recordIn(entries, BOOK_FILE)
  if (!isRecord(book)) refuse('This book file has no book.json, so a copy of it cannot be made.')
  const data = Buffer.from(recordText({ ...book, sentVersion: undefined, meta: { ...asRecord(book.meta), id } }))
  return { handoff, entries: entries.map((entry) => (entry.name === BOOK_FILE ? { name: BOOK_FILE, data } : entry)) }
}

/** Equal for two packs of an unchanged book that go with the same note. */
export function packDigest({ handoff, entries }: Pack, note: string): string {
  const { id: _id, version: _version, sentAt: _time, ...manifest } = handoff
  return contentDigest([manifest, note], entries)
}

/** Refuses what the receiver would refuse, since only the sender can mend it. */
export async function zipPack({ handoff, entries }: Pack): Promise<Buffer> {
  const all = [{ name: HANDOFF_FILE, data: Buffer.from(JSON.stringify(handoff, null, 2)) }, ...entries]
  checkNames(all.map(({ name }) => name))
  if (all.length > ZIP_LIMITS.entries || sum(all.map(({ data }) => data.length)) > ZIP_LIMITS.bytes)
    refuse('This book has too many files, or too large ones, to go into one book file.')
  return createZip(all.map((entry) => ({ ...entry, store: COMPRESSED_ALREADY.test(entry.name) })))
}

export async function packBook(
  project: ProjectRecord,
  options?: PackOptions,
): Promise<{ data: Buffer; handoff: Handoff; pages: Fingerprints }> {
  const pack = await gatherPack(project, options)
  return { data: await zipPack(pack), handoff: pack.handoff, pages: pack.pages }
}
