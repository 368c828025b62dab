// The exchange server in a folder, for the development account: `serverRules` over server.json, with the bucket's
// files beside it. Several running copies may share the folder.

import { mkdir, readFile, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { withFileLock } from '../../core/files/fileLock'
import { recordStore } from '../../core/files/recordStore'
import { createAtomic } from '../../core/files/writeAtomic'
import { SIGN_IN_FIRST } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import { type ExchangeDashboard, toBookStage } from '../../shared/exchange/dashboard'
import { asList, asRecord, compact, isRecord } from '../../shared/values'
import type { ExchangeBackend } from './backend'
import { type Caller, readRules, type ServerRecord, type ServerVersion, writeRules } from './serverRules'

/**
 * The rules as `read` hands them out. `change` hands out those of `writeRules` instead.
 */
type Reading = ReturnType<typeof readRules>

/** Only this module writes the file, so the rows are trusted once the lists are there. */
function cleanRecord(value: unknown): ServerRecord {
  const stored = asRecord(value)
  // Entries that are not records are dropped. The cast to `never[]` lets one helper fill four
  // lists of different row types.
  const rows = (name: string) => asList(stored[name]).filter(isRecord) as never[]
  // For books the defaults stand before the spread, so a stored `editors`, `asked` or `since` wins
  // and an absent one becomes empty.
  return {
    books: rows('books').map((book: object) => ({ editors: [], asked: {}, since: {}, ...book }) as never),
    handoffs: rows('handoffs'),
    reviews: rows('reviews'),
    sentBooks: rows('sentBooks'),
    kinds: asRecord(stored.kinds) as ServerRecord['kinds'],
  }
}

/**
 * Highest version first, which `lastVersion` relies on when it takes the first row. Rows 1, 3, 2
 * come out as 3, 2, 1. The filter makes a new array, so the sort does not reorder the list it came
 * from.
 */
function versionsOf(rules: Reading, bookId: string): ServerVersion[] {
  return rules
    .versions()
    .filter((version) => version.bookId === bookId)
    .sort((a, b) => b.version - a.version)
}

/**
 * The rows keep times and the callers want yes or no: a row without `fileRemovedAt` still has its
 * file.
 */
const stateOf = (version: ServerVersion) => ({ fileKept: !version.fileRemovedAt, withdrawn: !!version.withdrawnAt })

function dashboardOf(rules: Reading, me: Caller): ExchangeDashboard {
  // The book's owner gets every review of the version, anyone else just their own. The stored
  // `editor` is an address and is compared before the editor's name takes its place in the result.
  const reviewsOf = (versionId: string, mine: boolean) =>
    rules
      .reviews()
      .flatMap(({ handoffId, editorName, editor, path: _, ...review }) =>
        handoffId === versionId && (mine || editor === me.email) ? [{ ...review, editor: editorName }] : [],
      )
  const shown = (row: ServerVersion) => {
    // Fields are picked by name, so the row's `path` does not reach the dashboard.
    const { id, bookId, version, words, note, sentAt, openedAt } = row
    const reviews = reviewsOf(id, rules.owns(bookId))
    return { id, version, words, note, sentAt, openedAt, ...stateOf(row), reviews }
  }
  // `from` changes its meaning on the way out: the row holds the giver's address, which goes to
  // `fromEmail`, while `from` becomes the giver's name. In `toConfirm` the address doubles as the
  // user id, as it does in `me`.
  return {
    books: rules.books().map(({ id, title, author, owner, stage }) => ({
      id,
      title,
      author,
      owner,
      mine: owner === me.email,
      stage: toBookStage(stage),
      versions: versionsOf(rules, id).map(shown),
    })),
    sentBooks: rules
      .sentBooks()
      .reverse()
      .map(({ from, fromName, path: _path, sizeBytes: _size, ...sent }) => ({
        ...sent,
        from: fromName,
        fromEmail: from,
        mine: from === me.email,
      })),
    invites: rules.invites(),
    toConfirm: rules.waiting().map((waiting) => ({ ...waiting, userId: waiting.email, name: '' })),
    at: Date.now(),
  }
}

/** `caller` is asked at every call. Its address is empty when nobody is signed in. */
export function fakeBackend(home: string, caller: () => Caller): ExchangeBackend {
  const file = join(home, 'server.json')
  const store = recordStore(file, { clean: cleanRecord })
  const signedIn = () => (caller().email ? caller() : refuse(SIGN_IN_FIRST))

  // A rule that refuses throws inside `work`, and the caller gets that as a rejected promise.
  async function read<T>(work: (rules: Reading, record: ServerRecord) => T): Promise<T> {
    // Taken once, before the wait for the file, so the rules judge the account that made the call
    // even if another signs in meanwhile.
    const me = signedIn()
    const record = await store.read()
    return work(readRules(record, me), record)
  }

  // `work` changes the record in place and must finish synchronously, because the record is
  // returned for storing right after it.
  async function change<T>(work: (rules: ReturnType<typeof writeRules>, record: ServerRecord) => T): Promise<T> {
    const me = signedIn()
    // Assigned inside the callback below, which has to return the record and so cannot return
    // this.
    let result!: T
    await mkdir(home, { recursive: true })
    // The lock spans the whole update. Without it, two running copies could start from the same
    // record, and the later write would lose the earlier one's row.
    await withFileLock(file, () =>
      store.update((record) => {
        // When a rule refuses here, the record is not returned to the store.
        result = work(writeRules(record, me), record)
        return record
      }),
    )
    return result
  }

  /** There is no sign-up here: an account exists once it has shown itself. */
  async function noteOwnKind(): Promise<void> {
    const { email, kind } = signedIn()
    // Reads first, so that the lock and a write are needed just for a new account or a changed
    // kind.
    if ((await read((rules) => rules.kindOf(email))) !== kind) await change((_, { kinds }) => (kinds[email] = kind))
  }

  return {
    // Does not go through `signedIn`, since nobody being signed in is an answer here and not a
    // refusal.
    me: async () => (caller().email ? { id: caller().email, email: caller().email } : null),
    async dashboard() {
      // An empty dashboard, where the calls that go through `read` or `change` refuse.
      if (!caller().email) return { books: [], at: Date.now() }
      await noteOwnKind()
      return read((rules) => dashboardOf(rules, caller()))
    },
    ensureBook: (bookId, title, author) => change((rules) => rules.ensureBook(bookId, title, author)),
    // The optional chain covers a book without versions, which gives 0.
    lastVersion: (bookId) => read((rules) => versionsOf(rules, bookId)[0]?.version ?? 0),

    async upload(path, bytes) {
      // Asked before the disk is touched, so a refused upload leaves no folder or file behind.
      await read((rules) => rules.assertMayUpload(path))
      await mkdir(dirname(join(home, path)), { recursive: true })
      await createAtomic(join(home, path), bytes)
    },
    async download(path) {
      await read((rules) => rules.assertMayDownload(path))
      return readFile(join(home, path))
    },
    async remove(path) {
      await read((rules) => rules.assertMayRemove(path))
      // With `force`, a file that is already gone is no error. `storeWithRow` also removes a path
      // whose upload may never have arrived.
      await rm(join(home, path), { force: true })
    },

    addHandoff: (row) => change((rules) => rules.addHandoff(row)),
    handoff: (id) =>
      read((rules) => {
        const row = rules.version(id)
        if (!row) return null
        const { version, path, fileRemovedAt } = row
        return { bookId: rules.seenBook(row.bookId).id, version, path, fileKept: !fileRemovedAt }
      }),
    versionsOf: (bookId) =>
      read((rules) =>
        versionsOf(rules, rules.seenBook(bookId).id).map((row) => ({
          id: row.id,
          version: row.version,
          path: row.path,
          ...stateOf(row),
        })),
      ),
    markFileRemoved: (id) => change((rules) => rules.markFileRemoved(id)),
    addReview: (row) => change((rules) => rules.addReview(row)),
    review: (id) =>
      read((rules, { reviews }) => {
        const row = reviews.find((review) => review.id === id)
        // A review row names its version and not its book, so the book is found by way of the
        // version.
        return row ? { bookId: rules.seenBook(rules.version(row.handoffId)?.bookId).id, path: row.path } : null
      }),
    markHandoffOpened: (id) => change((rules) => rules.markHandoffOpened(id)),
    markReviewOpened: (id) => change((rules) => rules.markReviewOpened(id)),

    people: (bookId) =>
      read((rules) => rules.people(bookId).map((person) => compact({ ...person, id: person.email, pending: false }))),
    invite: (bookId, address) => change((rules) => rules.invite(bookId, address)),
    answerInvite: (bookId, yes) => change((rules) => rules.answerInvite(bookId, yes)),
    confirmReviewer: (bookId, userId) => change((rules) => rules.confirmReviewer(bookId, userId)),
    // `people` gives the address as the id too, so either one names the editor; the id steps in
    // when the address is empty.
    removeEditor: (bookId, { id, email }) => change((rules) => rules.removeEditor(bookId, email || id)),
    setStage: (bookId, stage) => change((rules) => rules.setStage(bookId, stage)),
    async lookup(address) {
      // Comes first, so that people who look up their own address find the current kind.
      await noteOwnKind()
      return read((rules) => rules.kindOf(address))
    },

    addSentBook: (row) => change((rules) => rules.addSentBook(row)),
    sentBook: (id) =>
      read((rules) => {
        const row = rules.sentBooks().find((sent) => sent.id === id)
        return row
          ? { bookId: row.bookId, path: row.path, title: row.title, toEmail: row.toEmail, from: row.from }
          : null
      }),
    acceptSentBook: (id) => change((rules) => rules.acceptSentBook(id)),
  }
}
