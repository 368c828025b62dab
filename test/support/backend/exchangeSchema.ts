// The exchange's tables, procedures and bucket, as views over the rules that the development substitute also runs on.

import { NotAllowed, notAllowed } from '../../../src/main/exchange/backend'
import { readRules, type ServerRecord, writeRules } from '../../../src/main/exchange/serverRules'
import { cleanKind } from '../../../src/shared/account/status'
import { toBookStage } from '../../../src/shared/exchange/dashboard'
import { asList } from '../../../src/shared/values'
import { duplicateKeyError, rowSecurityError } from './call'
import { type Caller, type Procedure, type Row, type Schema, storedBucket, type Table } from './schema'
import type { StubBackend } from './stubBackend'

/**
 * Every request is answered from one in-memory record, through a set of rules that `rulesOf` makes
 * anew for the caller. Reads go through `view`, which turns the record's objects into rows, and
 * inserts through `inserting`, which checks the claimed user and the id before a rule sees the
 * row. Procedures reach the same rules by way of `procedure`. A rule that refuses by throwing
 * shows up as a row security error for an insert and as a plain no for the bucket, while a
 * procedure lets the error through. The rules know people by address and the rows by user id, so
 * `idOf` and `emailOf` translate at the border.
 */
type Rules = ReturnType<typeof readRules> & ReturnType<typeof writeRules>

/** The record's names for the columns whose names differ in more than case. */
const FIELDS: Record<string, string> = { author_name: 'author' }
/**
 * `book_id` becomes `bookId`, while `author_name` is found in FIELDS and becomes `author`.
 */
const fieldOf = (column: string) => FIELDS[column] ?? column.replace(/_(.)/g, (_, next: string) => next.toUpperCase())
/**
 * Only a number counts as a time, so a field that is not set reads as null. Zero is a number and
 * gives 1970-01-01T00:00:00.000Z, which the first book's `created_at` relies on.
 */
const iso = (time: unknown) => (typeof time === 'number' ? new Date(time).toISOString() : null)

/**
 * Fields of the stored object that no column asks for are dropped. The `_at` ending alone decides
 * what is turned into a time.
 */
function toRow(columns: string[], stored: object): Row {
  const value = (column: string) => (stored as Row)[fieldOf(column)]
  return Object.fromEntries(
    columns.map((column) => [column, column.endsWith('_at') ? iso(value(column)) : value(column)]),
  )
}

/** Adds the exchange to the stub. Returns the server's record, for a test to read or to change. */
export function addExchange(backend: StubBackend): ServerRecord {
  const record: ServerRecord = { books: [], handoffs: [], reviews: [], sentBooks: [], kinds: {} }
  const users = () => [...backend.auth.users.values()]
  // Undefined for an address that has no user. It must not create one, as `backend.auth.user`
  // would, because `invitations` and `book_people` tell people with an account from those without
  // by this.
  const idOf = (email: string) => backend.auth.users.get(email)?.id
  // An unknown id gives an empty address, so the rule that gets it still receives a string.
  const emailOf = (id: unknown) => users().find((user) => user.id === id)?.email ?? ''
  const nameOf = (email: string) => backend.profileOf(email).name

  // Made for each request, so a profile or record that a test changes counts from the next one.
  // The kinds are rebuilt first because `me` is looked up in them; a kind written straight into
  // `record.kinds` is therefore overwritten, and belongs in the profile. Without a sign-in the
  // address is empty.
  function rulesOf(user: Caller): Rules {
    record.kinds = Object.fromEntries(users().map(({ email }) => [email, cleanKind(backend.profileOf(email).kind)]))
    const me = { email: user?.email ?? '', kind: cleanKind(user && record.kinds[user.email]) }
    return { ...readRules(record, me), ...writeRules(record, me) }
  }

  // `names` is both the list of columns and, through `fieldOf`, the list of fields read from each
  // object, so the objects from `read` need the record's spelling: `bookId`, not `book_id`.
  function view(names: string, read: (rules: Rules) => object[], references?: Table['references']): Table {
    const columns = names.split(' ')
    return { columns, references, read: (user) => read(rulesOf(user)).map((stored) => toRow(columns, stored)) }
  }

  /** `userColumn` must hold the caller's id. */
  function inserting(
    table: Table,
    list: Exclude<keyof ServerRecord, 'kinds'>,
    userColumn: string,
    add: (rules: Rules, row: never) => void,
  ): Table {
    return {
      ...table,
      // The user column is taken out of the row here, so the rule never sees it and works from the
      // caller in `rulesOf` instead.
      insert({ [userColumn]: claimed, ...row }, user) {
        // Comes before the duplicate check, so that someone who claims another's id does not learn
        // whether the row exists.
        if (!user || claimed !== user.id) throw rowSecurityError()
        // Looks through the whole list, including rows that the caller may not read, as a primary
        // key would.
        if (record[list].some(({ id }) => id === row.id)) throw duplicateKeyError()
        try {
          add(
            rulesOf(user),
            Object.fromEntries(Object.entries(row).map(([name, value]) => [fieldOf(name), value])) as never,
          )
        } catch (refusal) {
          // Only a refusal by the rules is reported as row security. Other errors go on unchanged,
          // so that a bug in a rule is not mistaken for a missing right.
          throw refusal instanceof NotAllowed ? rowSecurityError() : refusal
        }
      },
    }
  }

  // One entry for each person on each book, so someone on two books comes twice. `bookId` is added
  // because the view needs it for `book_id`.
  const peopleOfAll = (rules: Rules) =>
    rules.books().flatMap(({ id }) => rules.people(id).map((person) => ({ ...person, bookId: id })))

  // The place in the record serves as the time in milliseconds: the first book gets 0 and the
  // second 1, so ordering by `created_at` gives the order in which they were added. `indexOf`
  // compares by identity, so this needs the record's own book objects, not copies.
  const books = view('id owner title author_name org_id stage created_at', (rules) =>
    rules.books().map((book) => ({ ...book, owner: idOf(book.owner), createdAt: record.books.indexOf(book) })),
  )
  const handoffs = view(
    'id book_id version words size_bytes path note sent_by sent_at opened_at withdrawn_at file_removed_at',
    (rules) => rules.versions(),
    { book_id: 'books' },
  )
  const reviews = view(
    'id handoff_id editor_id editor_name path changes remarks by_hand returned_at opened_at',
    (rules) => rules.reviews().map((review) => ({ ...review, editorId: idOf(review.editor) })),
    { handoff_id: 'handoffs' },
  )
  const sentBooks = view(
    'id book_id from_id from_name to_email title author_name words size_bytes path note sent_at opened_at',
    (rules) => rules.sentBooks().map((sent) => ({ ...sent, fromId: idOf(sent.from) })),
  )
  // Someone is listed here only until a user with that address exists. From then on `idOf` finds
  // an id and the row disappears, while `book_editors` shows that id for people whose role is
  // editor.
  const invitations = view('book_id email created_at accepted_at', (rules) =>
    peopleOfAll(rules).flatMap((person) => (idOf(person.email) ? [] : { ...person, createdAt: person.since })),
  )

  const tables: Schema['tables'] = {
    books: inserting(books, 'books', 'owner', (rules, { id, title, author }) => rules.ensureBook(id, title, author)),
    handoffs: inserting(handoffs, 'handoffs', 'sent_by', (rules, row) => rules.addHandoff(row)),
    reviews: inserting(reviews, 'reviews', 'editor_id', (rules, row) => rules.addReview(row)),
    sent_books: inserting(sentBooks, 'sentBooks', 'from_id', (rules, row) => rules.addSentBook(row)),
    invitations: {
      ...invitations,
      delete: (row, user) => rulesOf(user).removeEditor(`${row.book_id}`, `${row.email}`),
    },
    book_editors: view('book_id user_id added_at', (rules) =>
      peopleOfAll(rules).flatMap((person) =>
        person.role === 'editor' ? { ...person, userId: idOf(person.email), addedAt: person.since } : [],
      ),
    ),
  }

  /** `run` gets the arguments in the order of their names. */
  function procedure(names: string, run: (rules: Rules, ...values: never[]) => unknown): Procedure {
    // Splitting an empty string gives one empty name, which the filter removes, so a procedure
    // without arguments gets none.
    const args = names.split(' ').filter(Boolean)
    // The values are picked by name and passed by position, so the order in `names` must match the
    // parameters of `run`. A name that the request leaves out arrives as undefined.
    return { args, run: (given, user) => run(rulesOf(user), ...(args.map((name) => given[name]) as never[])) }
  }

  // In `my_shelf_standing` the order of the tests matters: owning comes before editing, and a book
  // that can be found but is neither is `other`. The owner's address is given only for a book that
  // the caller edits.
  const procedures: Schema['procedures'] = {
    update_book: procedure('book new_title new_author new_org', (rules, book, title, author) =>
      rules.book(book) ? rules.ensureBook(book, title, author) : notAllowed('that'),
    ),
    my_review_invites: procedure('', (rules) =>
      rules.invites().map((invite) => toRow(['book_id', 'title', 'author_name', 'invited_by', 'state'], invite)),
    ),
    my_reviewers_waiting: procedure('', (rules) =>
      rules.waiting().map(({ bookId, title, email }) => ({
        book_id: bookId,
        title,
        user_id: idOf(email),
        name: nameOf(email),
        email,
      })),
    ),
    book_people: procedure('book', (rules, book) =>
      rules
        .people(book)
        .filter(({ email }) => idOf(email))
        .map(({ email, name, role, state }) => ({
          user_id: idOf(email),
          name: nameOf(email) || name,
          email,
          role,
          state,
        })),
    ),
    mark_handoff_file_removed: procedure('handoff', (rules, id) => rules.markFileRemoved(id)),
    mark_handoff_opened: procedure('handoff', (rules, id) => rules.markHandoffOpened(id)),
    mark_review_opened: procedure('review', (rules, id) => rules.markReviewOpened(id)),
    invite_editor: procedure('book editor_email', (rules, book, email) => rules.invite(book, email)),
    answer_review_invite: procedure('book yes', (rules, book, yes) => rules.answerInvite(book, yes)),
    confirm_reviewer: procedure('book editor', (rules, book, id) => rules.confirmReviewer(book, emailOf(id))),
    remove_editor: procedure('book editor', (rules, book, id) => rules.removeEditor(book, emailOf(id))),
    set_book_stage: procedure('book new_stage', (rules, book, stage) => rules.setStage(book, toBookStage(stage))),
    account_kind_of: procedure('addr', (rules, address) => rules.kindOf(address)),
    accept_sent_book: procedure('sent', (rules, id) => rules.acceptSentBook(id)),
    my_shelf_standing: procedure('books', (rules, ids) =>
      (asList(ids) as string[]).map((id) => ({
        book_id: id,
        standing: rules.owns(id) ? 'own' : rules.edits(id) ? 'editor' : rules.book(id) ? 'other' : 'unknown',
        owner_email: rules.edits(id) ? rules.book(id)?.owner : null,
      })),
    ),
  }

  const exchange = storedBucket(backend.objects, 'exchange', (action, path, user) => {
    const rules = rulesOf(user)
    try {
      ;({ read: rules.assertMayDownload, write: rules.assertMayUpload, remove: rules.assertMayRemove })[action](path)
      return true
    } catch {
      // Whatever was thrown counts as a refusal. `storedBucket` turns the false into no file for a
      // read, a row security error for a write, and nothing removed for a removal.
      return false
    }
  })

  backend.add({ tables, procedures, buckets: { exchange } })
  // The same object that the closures above use, so a change to its lists is seen by the next
  // request.
  return record
}
