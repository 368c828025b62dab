// The author's side on the server: registering the open book, and sending a version of it to its editors.

import { bookWords } from '../../core/book/bookWords'
import { readBookJson } from '../../core/book/settings/bookJsonFile'
import { bookId, knownBookId } from '../../core/book/settings/bookSettings'
import { gatherPack, packDigest, zipPack } from '../../core/exchange/packBook'
import { recordSending } from '../../core/exchange/sendings'
import { cleanEmail } from '../../shared/account/profile'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { Person } from '../../shared/exchange/handoff'
import { MAX_SENDERS_NOTE } from '../../shared/exchange/pack'
import { type BookPublisher, type ExchangePerson, isConfirmedEditor } from '../../shared/exchange/people'
import { notYoursToSend } from '../../shared/exchange/reviewCopy'
import { isUuid } from '../../shared/ids'
import { asList, cleanText } from '../../shared/values'
import { logFailure } from '../logFailure'
import { type ExchangeBackend, peopleIfKnown } from './backend'
import { deliver } from './delivery'
import { checkId, type Exchange, packFile } from './exchange'

/** The server holds the packs of this many versions of a book. Rows and reviews stay for good. */
const VERSIONS_KEPT = 2

/** Makes sure that the server knows the book under its present title. Returns its id. */
export async function registered({ backend, known }: Exchange, project: ProjectRecord): Promise<string> {
  if (project.journalOnly)
    refuse('A journal is yours alone: it is never sent to an editor, and has no editors to invite.')
  if (project.handoff)
    refuse('This is your editing copy of someone else’s book. Only its author can send it or choose its editors.')
  const { folder, meta } = project
  const id = checkId(await bookId(folder))
  await backend.ensureBook(id, (meta.title || project.title).slice(0, 300) || 'Untitled', meta.author.slice(0, 200))
  await known.remember('books', id, folder)
  return id
}

/** The id under which the server would know this book. None for a review copy, a journal or a book without one. */
export async function sharedBookId({ folder, handoff, journalOnly }: ProjectRecord): Promise<string | undefined> {
  const id = handoff || journalOnly ? undefined : await knownBookId(folder)
  return isUuid(id) ? id : undefined
}

function mayPublish(people: ExchangePerson[], asked: unknown): Person[] {
  const addresses = asList(asked).map(cleanEmail)
  return people
    .filter(isConfirmedEditor)
    .map(({ name, email }) => ({ name, email: cleanEmail(email) }))
    .filter(({ email }) => email && addresses.includes(email))
}

async function tidyOlderVersions(backend: ExchangeBackend, bookId: string): Promise<void> {
  const live = (await backend.versionsOf(bookId)).filter(({ withdrawn }) => !withdrawn)
  for (const { id, path } of live.slice(VERSIONS_KEPT).filter(({ fileKept }) => fileKept)) {
    await backend.remove(path)
    await backend.markFileRemoved(id)
  }
}

/** Nothing is recorded in the book before the server has the version. */
export async function send(exchange: Exchange, project: ProjectRecord, note: unknown, publishers: unknown) {
  const { host, backend } = exchange
  if (project.handoff) refuse(notYoursToSend(project.handoff))
  const bookId = await registered(exchange, project)
  const people = await backend.people(bookId)
  const editors = people.filter(({ role }) => role === 'editor').length
  if (editors === 0) refuse('Invite an editor first: there is nobody to send this book to yet.')

  // Versions that left as files are known only to the book, those of another computer only to the server.
  const last = await backend.lastVersion(bookId)
  const version = Math.max(last, (await readBookJson(project.folder)).sentVersion ?? 0) + 1
  const watermark = { choice: (await host.settings.get()).watermark, dataFolder: host.env.dataFolder }
  const pack = await gatherPack(project, { version, publishBy: mayPublish(people, publishers), watermark })
  const { id } = pack.handoff
  const file = packFile(bookId, id, await zipPack(pack), 'Send it as a file instead.')
  const words = await bookWords(pack.project)
  const row = {
    id,
    bookId,
    version,
    words,
    sizeBytes: file.data.length,
    path: file.path,
    note: cleanText(note, MAX_SENDERS_NOTE),
  }
  const earlier = await deliver(exchange, {
    subject: `version of ${bookId}`,
    digest: packDigest(pack, row.note),
    id,
    file,
    addRow: () => backend.addHandoff(row),
    readRow: backend.handoff,
  })

  const sent = earlier ? { ...pack, handoff: { ...pack.handoff, id: earlier.id, version: earlier.version } } : pack
  const data = earlier ? await zipPack(sent) : file.data
  host.book.adoptIfCurrent(await recordSending(project.folder, { ...sent, data }))
  await tidyOlderVersions(backend, bookId).catch(logFailure)
  return { version: sent.handoff.version, editors }
}

/** Of several publishers on the book, the one who gave it to the author, or else the first. */
export async function bookPublisher(
  { backend, known }: Exchange,
  project: ProjectRecord,
): Promise<BookPublisher | null> {
  const id = await sharedBookId(project)
  if (!id) return null
  const editors = (await peopleIfKnown(backend, id)).filter(
    (person) => isConfirmedEditor(person) && cleanEmail(person.email),
  )
  const kinds = await Promise.all(editors.map(({ email }) => backend.lookup(cleanEmail(email)).catch(() => 'none')))
  const publishers = editors.filter((_, place) => kinds[place] === 'publisher')
  const { givers } = await known.read()
  const giver = publishers.find((person) => person.id === givers[id])
  const publisher = giver ?? publishers[0]
  return publisher ? { name: publisher.name, email: cleanEmail(publisher.email), gave: !!giver } : null
}
