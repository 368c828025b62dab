// A template travels as a pack, without what belongs to the book that it was made from.

import { randomUUID } from 'node:crypto'
import type { BookJson } from '../../shared/book/bookJson'
import { cleanBookJson } from '../../shared/book/cleanBookJson'
import { BOOK_FILE } from '../../shared/book/folders'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { NOT_A_BOOK_FILE } from '../../shared/exchange/handoff'
import { isUnder } from '../../shared/exchange/pack'
import { type BookTemplate, NOT_YOURS_TO_PUBLISH } from '../../shared/guided/templates'
import { mapBooks } from '../../shared/queue'
import { cleanStartedFrom, type StartedFrom, TEMPLATE_FILE } from '../../shared/shelf/startedFrom'
import { isRecord } from '../../shared/values'
import type { ZipEntry } from '../archive/zipFormat'
import { peekRecord, replaceRecord } from '../book/recordsFolder'
import { settlePrivateFolder } from '../book/settings/receivedBookJson'
import { gatherPack, zipPack } from '../exchange/packBook'
import { withoutPrivatePictures } from '../exchange/privatePages'
import { bookEntries, recordIn } from '../exchange/readPack'
import { unpackPack } from '../exchange/unpackBook'
import { recordText } from '../files/recordStore'

/** Takes the book's identity and history out of its book.json, and sets these details. */
function withFreshRecord(entries: ZipEntry[], details: BookJson['meta']): ZipEntry[] {
  const stored = recordIn(entries, BOOK_FILE)
  const book = isRecord(stored) ? cleanBookJson(stored) : refuse(NOT_A_BOOK_FILE)
  // Only of the pages that travel: a status would give away the name of a production note.
  const names = new Set(entries.map(({ name }) => name))
  const statuses = Object.entries(book.status ?? {}).filter(
    ([file, status]) => names.has(file) && (status === 'done' || status === 'work'),
  )
  const fresh: BookJson = {
    ...book,
    named: undefined,
    sentVersion: undefined,
    shelf: undefined,
    challenge: undefined,
    status: statuses.length > 0 ? Object.fromEntries(statuses) : undefined,
    meta: { ...book.meta, id: undefined, isbn: undefined, ebookIsbn: undefined, ...details },
  }
  return entries.map((entry) => (entry.name === BOOK_FILE ? { ...entry, data: Buffer.from(recordText(fresh)) } : entry))
}

function isProductionNote(project: ProjectRecord, name: string): boolean {
  const { notes, chapters } = project.folders
  // In a book that was not made by us, the chapters may lie inside the notes folder.
  const isOfChapters = bookPage(project, name) || (isUnder(chapters, notes) && isUnder(name, chapters))
  return isUnder(name, notes) && !isOfChapters
}

export async function packTemplate(
  book: ProjectRecord,
  version: number,
  title: string,
): Promise<{ data: Buffer; chapters: number }> {
  if (book.handoff) refuse(NOT_YOURS_TO_PUBLISH)
  const { handoff, entries, project } = await gatherPack(book, { given: true })
  // A manifest of its own: the usual one names the pages that changed since an editor had the book.
  const { id, author, sentAt } = handoff
  const others = entries.filter(({ name }) => !isProductionNote(project, name))
  const published = await withoutPrivatePictures(project, others, project.notes)
  const data = await zipPack({
    handoff: { id, version, title, author, sentAt },
    entries: withFreshRecord(published, { title }),
  })
  return { data, chapters: project.chapters.length }
}

/** Makes a book of the author's own in `parent`, and returns its folder. */
export async function unpackTemplate(
  bytes: Uint8Array,
  parent: string,
  { id, version, title }: Pick<BookTemplate, 'id' | 'version' | 'title'>,
  author: string,
  name: string,
): Promise<string> {
  const { handoff, entries } = await bookEntries(bytes)
  const details = { id: randomUUID(), author: author.slice(0, 200), title: name, cover: '', printCover: '' }
  const pack = { handoff: { ...handoff, title: name }, entries: withFreshRecord(entries, details) }
  async function finish(staging: string): Promise<void> {
    await settlePrivateFolder(staging)
    await replaceRecord(staging, TEMPLATE_FILE, recordText({ templateId: id, version, title, startedAt: Date.now() }))
  }
  return unpackPack(pack, parent, { own: true, finish })
}

/** Those of the books that came from a template, newest first. */
export async function startedBooks(folders: readonly string[]): Promise<StartedFrom[]> {
  const records = await mapBooks(folders, async (folder) => {
    const started = cleanStartedFrom(await peekRecord(folder, TEMPLATE_FILE))
    return started ? { ...started, folder } : []
  })
  return records.flat().sort((a, b) => b.startedAt - a.startedAt)
}
