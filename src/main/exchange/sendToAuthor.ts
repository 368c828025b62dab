// An editor gives a book through the server: as a hand-over, which makes it the addressee's, or as a copy with an id of
// its own.

import { createHash, randomUUID } from 'node:crypto'
import { bookWords } from '../../core/book/bookWords'
import { knownBookId } from '../../core/book/settings/bookSettings'
import { packDigest, withBookId, zipPack } from '../../core/exchange/packBook'
import { bookEntries, bookIdIn } from '../../core/exchange/readPack'
import { SIGN_IN_FIRST } from '../../shared/account/accountError'
import { normalAddress } from '../../shared/account/profile'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { ownedBySays, type SendCheck, type TakingAnswer } from '../../shared/exchange/copies'
import { MAX_SENDERS_NOTE } from '../../shared/exchange/pack'
import { isUuid } from '../../shared/ids'
import { cleanText } from '../../shared/values'
import { logFailure } from '../logFailure'
import { type ExchangeBackend, peopleIfKnown } from './backend'
import { deliver } from './delivery'
import { checkId, type Exchange, packFile } from './exchange'
import { packForAuthor, receiveBook } from './givenBooks'

/** A name-based UUID, so that a second copy for the same person is laid over the first. */
export function copyIdFor(bookId: string, address: string): string {
  // Both parts are normalised before hashing, so a difference in letter case in the book id gives
  // the same copy id. Another addressee gives another id.
  const digest = createHash('sha1')
    .update(`kv-copy:${bookId.toLowerCase()}:${normalAddress(address)}`)
    .digest()
  // The high half of byte 6 becomes 5, the UUID version for SHA-1 names: 0xc7 turns into 0x57.
  digest[6] = (digest.readUInt8(6) & 0x0f) | 0x50
  // The top two bits of byte 8 become 10, the UUID variant: 0xff turns into 0xbf.
  digest[8] = (digest.readUInt8(8) & 0x3f) | 0x80
  // SHA-1 yields 20 bytes, of which the first 16 are kept as 32 hex digits. Hyphens go in after
  // digits 8, 12, 16 and 20.
  return digest.toString('hex', 0, 16).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

/** The address of the book's owner on the server, unless that is this account. */
async function otherOwner(backend: ExchangeBackend, { folder }: ProjectRecord): Promise<string | undefined> {
  const [me, id] = await Promise.all([backend.me(), knownBookId(folder)])
  if (!me || !isUuid(id)) return undefined
  // A pending author or one without an id does not count as owner. The inner `id` is the person's
  // and hides the book's.
  const owner = (await peopleIfKnown(backend, id)).find(({ role, pending, id }) => role === 'author' && !pending && id)
  return owner && owner.id !== me.id ? normalAddress(owner.email) : undefined
}

/**
 * `to` is compared as it comes with a normalised owner address, so it must arrive normalised too.
 */
export async function sendCheck(backend: ExchangeBackend, project: ProjectRecord, to: string): Promise<SendCheck> {
  // A failed owner lookup counts as no other owner here, since this is only a preview. The sending
  // asks again through assertMayGive, where the same failure stops it.
  const [kind, owner] = await Promise.all([backend.lookup(to), otherOwner(backend, project).catch(() => undefined)])
  return { kind, ownedBy: owner && owner !== to ? owner : null, canCopy: !project.handoff && owner === undefined }
}

/**
 * A copy is refused as soon as somebody else owns the book. A hand-over passes if that owner is
 * the addressee, because it then goes back to its author.
 */
async function assertMayGive(backend: ExchangeBackend, project: ProjectRecord, to: string, copy: boolean) {
  const { meta, handoff } = project
  const title = meta.title || 'This book'
  // An editing copy already shows that the book is someone else's, so the server is not asked and
  // the name comes from the book itself.
  const owner = copy && handoff ? meta.author.trim() || 'its author' : await otherOwner(backend, project)
  if (owner === undefined) return
  if (copy)
    refuse(
      `“${title}” is ${owner}’s book, so a copy of it can’t be sent from here. Only a book’s owner sends copies of it.`,
    )
  if (owner !== to) refuse(ownedBySays(title, owner))
}

async function assertNewestCopy(backend: ExchangeBackend, bookId: string, version: number): Promise<void> {
  // A failed lookup counts as version 0, which never exceeds the copy's own, so the sending goes
  // on. With a copy of version 3, a last version of 3 passes and 4 refuses.
  const last = await backend.lastVersion(bookId).catch(() => 0)
  if (last > version)
    refuse(
      `This is your copy of version ${version}, and the author has sent version ${last} since. Sending it would write over what they changed in between. Open version ${last} from the Dashboard and make your changes there, or return this copy as a review instead.`,
    )
}

export async function sendToAuthor(
  exchange: Exchange,
  project: ProjectRecord,
  { to, note, copy }: { to: string; note: unknown; copy: boolean },
) {
  const { host, backend, known } = exchange
  const me = (await backend.me()) ?? refuse(SIGN_IN_FIRST)
  if (to === me.email) refuse('That is your own address.')
  await assertMayGive(backend, project, to, copy)
  const { pack, bookId: ownId, noteGiven } = await packForAuthor(host, project)
  const bookId = copy ? copyIdFor(ownId, to) : checkId(ownId)
  // assertMayGive has refused any copy of a book with a handoff, so `bookId` is the book's own id
  // here.
  if (project.handoff) await assertNewestCopy(backend, bookId, project.handoff.version)

  const id = randomUUID()
  const file = packFile(bookId, id, await zipPack(copy ? withBookId(pack, bookId) : pack), 'Save it as a file instead.')
  const { title, author } = pack.handoff
  const row = {
    id,
    bookId,
    fromName: (await host.account.currentProfile()).name.slice(0, 120),
    toEmail: to,
    title,
    author,
    words: await bookWords(project),
    sizeBytes: file.data.length,
    path: file.path,
    note: cleanText(note, MAX_SENDERS_NOTE),
  }
  await deliver(exchange, {
    subject: `gift of ${bookId} to ${to}`,
    digest: packDigest(pack, row.note),
    id,
    file,
    addRow: () => backend.addSentBook(row),
    readRow: backend.sentBook,
  })
  // The book has gone: a failure here must not make the editor send it again.
  if (!copy) await known.remember('books', bookId, project.folder).catch(logFailure)
  // Reached only when deliver has resolved; a failed delivery throws before it.
  await noteGiven()
  return { title, to, copy }
}

export async function openSentBook(exchange: Exchange, id: string, replace: boolean): Promise<TakingAnswer> {
  const { host, backend, known, assertSameAccount } = exchange
  const sent = (await backend.sentBook(id)) ?? refuse('This book is no longer on the server.')
  // When nobody is signed in, the right side is undefined and matches no address, so that is
  // refused too.
  if (sent.toEmail.toLowerCase() !== (await backend.me())?.email) refuse('This book was not sent to you.')
  const pack = await bookEntries(await backend.download(sent.path))
  assertSameAccount()

  // Handed to receiveBook instead of being called here, so the server's record changes only when
  // that function calls it.
  async function accept(asNewBook: boolean): Promise<void> {
    const becameMine = (await backend.acceptSentBook(id)) === 'new'
    // The giver is remembered only for a book that is new on both sides and whose pack carries the
    // same id as the server's row.
    if (asNewBook && becameMine && sent.from && bookIdIn(pack) === sent.bookId)
      await known.remember('givers', sent.bookId, sent.from).catch(logFailure)
    assertSameAccount()
  }
  return receiveBook(host, pack, { replace, accept })
}
