// The exchange on the hosted backend, whose row security and procedures do the refusing. Reads are not retried: offline,
// the client would hold a dialog for seconds before it fails.

import { SIGN_IN_FIRST } from '../../shared/account/accountError'
import { ACCOUNT_KINDS } from '../../shared/account/status'
import { refuse } from '../../shared/errors'
import {
  type ExchangeBook,
  type ExchangeDashboard,
  type ExchangeReview,
  type ExchangeVersion,
  type SentBook,
  toBookStage,
} from '../../shared/exchange/dashboard'
import type { ExchangePerson } from '../../shared/exchange/people'
import { asList, asNumber, asRecord, asText, asTime, compact, oneOf, plainText } from '../../shared/values'
import { type Answer, downloadFrom, type Refusals, refuseFailed } from '../account/backendAnswers'
import type { BackendClient } from '../account/backendClient'
import { bookOfPath, type ExchangeBackend, type Me, NotAllowed, notAllowed } from './backend'

/**
 * The client's answers carry no row types, so the mappers below read each column through a
 * converter from `values` and not by a cast.
 */
type Row = Record<string, unknown>
type Request = Answer | PromiseLike<Answer>

const BUCKET = 'exchange'
/**
 * The columns of a review as they come nested inside a version. `toReview` does not pass
 * `editor_id` on: it is fetched so that `toBook` can tell whose review it is.
 */
const REVIEWS = 'reviews(id,editor_id,editor_name,changes,remarks,by_hand,returned_at,opened_at)'
const VERSIONS = `handoffs(id,version,words,note,sent_at,opened_at,withdrawn_at,file_removed_at,${REVIEWS})`
/**
 * One query brings a book with its versions and their reviews nested in it. A column that is
 * dropped from these strings raises no type error, because rows are untyped; the mapper would just
 * find nothing there.
 */
const BOOKS = `id,owner,title,author_name,stage,${VERSIONS}`
const SENT_BOOKS = 'id,book_id,from_id,from_name,to_email,title,author_name,words,note,sent_at,opened_at'
/**
 * Postgres reports this code when an insert meets a key that is already taken. `ensureBook` tells
 * that case from other failures by it.
 */
const UNIQUE_VIOLATION = '23505'

/**
 * The sentences that `refuseFailed` uses for this backend. `notAllowed` throws a class of its own,
 * so a caller can tell a lack of permission from a server that did not answer.
 */
const REFUSALS: Refusals = {
  notAllowed(doing) {
    throw new NotAllowed(`The server did not allow ${doing}. If you were just invited, sign out and in again.`)
  },
  tooLarge:
    'This book is larger than the 50 MB the server takes for one file (pictures are usually why). Send it as a file instead.',
}

/**
 * The client reports a failure in `error` and not by throwing, so a request that skips this
 * function fails silently. `request` may be a query that starts when it is awaited, or an answer
 * already in hand, as `ensureBook` passes one that it has looked at first.
 */
async function dataOf(doing: string, request: Request): Promise<unknown> {
  const answer = await request
  return answer.error ? refuseFailed(answer, doing, REFUSALS) : answer.data
}

const asRows = (data: unknown) => asList(data).map(asRecord)
const rowsOf = async (doing: string, request: Request) => asRows(await dataOf(doing, request))
/**
 * Leaves `error` unread, so a request that the server turns down does not stop the caller. It
 * serves the parts that a dashboard or a list of people can be shown without; the main rows go
 * through `rowsOf`, which throws.
 */
const rowsOrNone = async (request: Request) => asRows((await request).data)

/**
 * Text that people typed goes through `plainText`, ids through `asText`. A review that nobody has
 * opened has no time in its row, which becomes null here and not 0.
 */
function toReview(row: Row): ExchangeReview {
  return {
    id: asText(row.id),
    editor: plainText(row.editor_name),
    changes: asNumber(row.changes),
    remarks: asNumber(row.remarks),
    byHand: asNumber(row.by_hand),
    returnedAt: asTime(row.returned_at),
    openedAt: asTime(row.opened_at) || null,
  }
}

/**
 * Turns the two timestamps for withdrawal and removal into yes or no, since nothing here needs the
 * moment. It also takes a row with fewer columns: `versionsOf` passes one without words, note or
 * reviews and picks out the fields it did ask for.
 */
function toVersion(row: Row): ExchangeVersion {
  return {
    id: asText(row.id),
    version: asNumber(row.version),
    words: asNumber(row.words),
    note: plainText(row.note),
    sentAt: asTime(row.sent_at),
    openedAt: asTime(row.opened_at) || null,
    withdrawn: !!row.withdrawn_at,
    fileKept: !row.file_removed_at,
    reviews: asRows(row.reviews)
      .map(toReview)
      .sort((a, b) => b.returnedAt - a.returnedAt),
  }
}

/**
 * Sorts the versions newest first, and callers take the first as the latest. What the account may
 * see of the reviews is settled here, before `toVersion` drops the editor's id.
 */
function toBook(row: Row, me: Me): ExchangeBook {
  const mine = row.owner === me.id
  // The owner gets all the reviews of a version, an editor just their own. With one review each
  // from two editors, the owner's list has two and each editor's has one, so neither editor's
  // version looks returned because of the other.
  const ownReviews = ({ reviews }: Row) => asRows(reviews).filter((review) => mine || review.editor_id === me.id)
  return {
    id: asText(row.id),
    title: plainText(row.title),
    author: plainText(row.author_name),
    owner: asText(row.owner),
    mine,
    stage: toBookStage(row.stage),
    versions: asRows(row.handoffs)
      .map((version) => toVersion({ ...version, reviews: ownReviews(version) }))
      .sort((a, b) => b.version - a.version),
  }
}

/**
 * The row has the giver's id and name but not the giver's address. It can be filled in from `me`
 * when this account gave the book, and is left blank for a book that was received.
 */
function toSentBook(row: Row, me: Me): SentBook {
  const mine = row.from_id === me.id
  return {
    id: asText(row.id),
    bookId: asText(row.book_id),
    title: plainText(row.title),
    author: plainText(row.author_name),
    from: plainText(row.from_name),
    fromEmail: mine ? me.email : '',
    toEmail: asText(row.to_email),
    words: asNumber(row.words),
    note: plainText(row.note),
    sentAt: asTime(row.sent_at),
    openedAt: asTime(row.opened_at) || null,
    mine,
  }
}

/**
 * Books and sent books must both arrive or the whole dashboard fails, because a list that is short
 * without saying so would mislead. Invitations and waiting reviewers may be missing from it. `me`
 * decides in the mappers which rows count as the user's own.
 */
async function dashboardOf(client: BackendClient, me: Me): Promise<ExchangeDashboard> {
  const newestFirst = (table: string, columns: string, by: string) =>
    client.from(table).select(columns).order(by, { ascending: false }).retry(false)
  const books = await rowsOf('reading your books', newestFirst('books', BOOKS, 'created_at'))
  const sent = await rowsOf('reading the books sent to you', newestFirst('sent_books', SENT_BOOKS, 'sent_at'))
  const [invites, waiting] = await Promise.all([
    rowsOrNone(client.rpc('my_review_invites')),
    rowsOrNone(client.rpc('my_reviewers_waiting')),
  ])
  return {
    books: books.map((row) => toBook(row, me)),
    sentBooks: sent.map((row) => toSentBook(row, me)),
    invites: invites.map((row) => ({
      bookId: asText(row.book_id),
      title: plainText(row.title),
      author: plainText(row.author_name),
      invitedBy: plainText(row.invited_by),
      state: row.state === 'accepted' ? 'accepted' : 'invited',
    })),
    toConfirm: waiting.map((row) => ({
      bookId: asText(row.book_id),
      title: plainText(row.title),
      userId: asText(row.user_id),
      name: plainText(row.name),
      email: asText(row.email),
    })),
    at: Date.now(),
  }
}

/**
 * Joins three sources: people with an account, invitations not yet accepted, which are known by
 * address alone, and the dates on which editors were added. Just the first must succeed. People
 * with an account come before the pending ones.
 */
async function peopleOf(client: BackendClient, book: string): Promise<ExchangePerson[]> {
  const ofBook = (table: string, columns: string) => client.from(table).select(columns).eq('book_id', book).retry(false)
  const [people, invitations, editors] = await Promise.all([
    rowsOf('reading who is on this book', client.rpc('book_people', { book })),
    rowsOrNone(ofBook('invitations', 'email,created_at').is('accepted_at', null)),
    rowsOrNone(ofBook('book_editors', 'user_id,added_at')),
  ])
  // Undefined when there is no row for this person, and also when the list of editors could not be
  // read.
  const addedAt = (id: unknown) => asTime(editors.find((row) => row.user_id === id)?.added_at) || undefined
  // A state other than `invited` or `accepted` counts as confirmed. That includes the author, who
  // has no date of joining.
  const withAccount = people.map(
    (row): ExchangePerson => ({
      id: asText(row.user_id),
      name: plainText(row.name),
      email: asText(row.email),
      role: row.role === 'author' ? 'author' : 'editor',
      pending: false,
      state: oneOf(['invited', 'accepted'] as const, row.state) ?? 'confirmed',
      since: row.role === 'author' ? undefined : addedAt(row.user_id),
    }),
  )
  // A pending person has no user id yet, so `removeEditor` has to find the invitation by its
  // address.
  const pending = invitations.map(
    (row): ExchangePerson => ({
      id: '',
      name: '',
      email: asText(row.email),
      role: 'editor',
      pending: true,
      since: asTime(row.created_at) || undefined,
    }),
  )
  return [...withAccount, ...pending].map(compact)
}

/**
 * `server` and `me` are functions and are called again for each request. A client kept from an
 * earlier call would pass by the check on the account that comes with `server`.
 */
export function supabaseBackend(server: () => Promise<BackendClient>, me: () => Promise<Me | null>): ExchangeBackend {
  // What `from` returns is not a query yet, so an async function can hand it back. After `select`
  // it can be awaited, and returning it from here would send it at once, before its filters are
  // added.
  const table = async (name: string) => (await server()).from(name)
  const bucket = async () => (await server()).storage.from(BUCKET)
  const myId = async () => (await me())?.id ?? refuse(SIGN_IN_FIRST)
  const call = async (doing: string, name: string, args: Row) => dataOf(doing, (await server()).rpc(name, args))
  const tell = async (doing: string, name: string, args: Row) => void (await call(doing, name, args))
  const insert = async (doing: string, name: string, row: Row) =>
    void (await dataOf(doing, (await table(name)).insert(row)))

  // Asks for a list and takes its first row, so a row that is missing or hidden by row security
  // gives undefined and not an error.
  async function find(doing: string, name: string, columns: string, id: string): Promise<Row | undefined> {
    return (await rowsOf(doing, (await table(name)).select(columns).eq('id', id).retry(false)))[0]
  }

  // Newest first, so a limit of 1 gives the latest version: of versions 1 to 3, the row for 3.
  // Without `most` all of them come.
  async function versionRows(bookId: string, columns: string, most?: number): Promise<Row[]> {
    const rows = (await table('handoffs')).select(columns).eq('book_id', bookId).order('version', { ascending: false })
    return rowsOf('reading this book’s versions', (most ? rows.limit(most) : rows).retry(false))
  }

  return {
    me,
    async dashboard() {
      const account = await me()
      return account ? dashboardOf(await server(), account) : { books: [], at: Date.now() }
    },
    // Registers the book when the account cannot see it, updates its title or author when they
    // differ, and sends nothing more when they agree. It can therefore run before any step that
    // needs the book on the server.
    async ensureBook(id, title, author) {
      const owner = await myId()
      const row = await find('looking up this book', 'books', 'id,title,author_name,org_id', id)
      if (!row) {
        // The insert does not go through `dataOf` at once, because its error code has to be looked
        // at first. Other errors are refused two lines further on, from the same answer.
        const added = await (await table('books')).insert({ id, owner, title, author_name: author })
        // Row security hid the row: the book is someone else's.
        if (added.error?.code === UNIQUE_VIOLATION) notAllowed('registering this book')
        await dataOf('registering this book', added)
      } else if (row.title !== title || row.author_name !== author) {
        // The organisation goes back as it was read, since the procedure is given title, author
        // and organisation together.
        const args = { book: id, new_title: title, new_author: author, new_org: row.org_id }
        await tell('updating this book’s title', 'update_book', args)
      }
    },
    lastVersion: async (bookId) => asNumber((await versionRows(bookId, 'version', 1))[0]?.version),

    async upload(path, bytes, contentType) {
      // Without `upsert` a second upload to the same path is refused and does not replace the file
      // that is there.
      await dataOf('sending the file', (await bucket()).upload(path, bytes, { contentType, upsert: false }))
    },
    async download(path) {
      // Refuses a path that is not one of a book.
      bookOfPath(path)
      const file = (await dataOf('fetching the file', downloadFrom(await server(), BUCKET, path))) as Blob | null
      return file ? Buffer.from(await file.arrayBuffer()) : refuse('Could not finish fetching the file.')
    },
    remove: async (path) => void (await dataOf('removing the file', (await bucket()).remove([path]))),

    // Fields that are not named here go to the column of the same name, so a new field with a
    // capital in it must be renamed in this list. `sent_by` comes from the account and not from
    // the caller.
    addHandoff: async ({ bookId, sizeBytes, ...row }) =>
      insert('recording this version', 'handoffs', {
        ...row,
        book_id: bookId,
        size_bytes: sizeBytes,
        sent_by: await myId(),
      }),
    // Null stands both for a version that does not exist and for one that row security hides.
    async handoff(id) {
      const row = await find('finding this version', 'handoffs', 'book_id,version,path,file_removed_at', id)
      if (!row) return null
      return {
        bookId: asText(row.book_id),
        version: asNumber(row.version),
        path: asText(row.path),
        fileKept: !row.file_removed_at,
      }
    },
    versionsOf: async (bookId) =>
      (await versionRows(bookId, 'id,version,path,file_removed_at,withdrawn_at')).map((row) => {
        // The path is no part of an `ExchangeVersion`, so it is read from the row itself.
        const { id, version, fileKept, withdrawn } = toVersion(row)
        return { id, version, path: asText(row.path), fileKept, withdrawn }
      }),
    markFileRemoved: (handoff) => tell('noting the file removed', 'mark_handoff_file_removed', { handoff }),
    addReview: async ({ handoffId, editorName, byHand, ...row }) =>
      insert('recording your review', 'reviews', {
        ...row,
        handoff_id: handoffId,
        editor_id: await myId(),
        editor_name: editorName,
        by_hand: byHand,
      }),
    async review(id) {
      const row = await find('finding this review', 'reviews', 'path,handoffs(book_id)', id)
      // The version that a review belongs to may come as one object or as a list of one. Wrapping
      // and flattening makes both a list.
      const bookId = asText(asRows([row?.handoffs].flat())[0]?.book_id)
      return bookId ? { bookId, path: asText(row?.path) } : null
    },
    markHandoffOpened: (handoff) => tell('noting this version opened', 'mark_handoff_opened', { handoff }),
    markReviewOpened: (review) => tell('noting this review opened', 'mark_review_opened', { review }),

    people: async (bookId) => peopleOf(await server(), bookId),
    async invite(book, address) {
      const said = await call('inviting this editor', 'invite_editor', { book, editor_email: address })
      // An answer that is neither of these words is taken as a plain invitation. `answerInvite`
      // and `lookup` fall back in the same way.
      return oneOf(['added', 'asked'] as const, said) ?? 'invited'
    },
    async answerInvite(book, yes) {
      const said = await call('answering the invitation', 'answer_review_invite', { book, yes })
      return oneOf(['confirmed', 'declined'] as const, said) ?? 'accepted'
    },
    confirmReviewer: (book, editor) => tell('confirming them', 'confirm_reviewer', { book, editor }),
    async removeEditor(book, { id, email, pending }) {
      if (!pending) return tell('removing this editor', 'remove_editor', { book, editor: id })
      // The last filter leaves an invitation alone that was accepted after the list of people was
      // read.
      const invitations = (await table('invitations')).delete()
      await dataOf('removing this editor', invitations.eq('book_id', book).eq('email', email).is('accepted_at', null))
    },
    setStage: (book, stage) => tell('changing where the book stands', 'set_book_stage', { book, new_stage: stage }),
    lookup: async (addr) =>
      oneOf(ACCOUNT_KINDS, await call('looking that address up', 'account_kind_of', { addr })) ?? 'none',

    addSentBook: async ({ bookId, fromName, toEmail, author, sizeBytes, ...row }) =>
      insert('sending this book', 'sent_books', {
        ...row,
        book_id: bookId,
        from_id: await myId(),
        from_name: fromName,
        to_email: toEmail,
        author_name: author,
        size_bytes: sizeBytes,
      }),
    // `from` is the giver's user id here, whereas in a `SentBook` it is the giver's name.
    async sentBook(id) {
      const row = await find('finding this book', 'sent_books', 'book_id,path,title,to_email,from_id', id)
      if (!row) return null
      return {
        bookId: asText(row.book_id),
        path: asText(row.path),
        title: plainText(row.title),
        toEmail: asText(row.to_email),
        from: asText(row.from_id),
      }
    },
    // Whatever the procedure says other than `new` counts as a book that the account already had.
    acceptSentBook: async (sent) =>
      (await call('taking this book', 'accept_sent_book', { sent })) === 'new' ? 'new' : 'mine',
  }
}
