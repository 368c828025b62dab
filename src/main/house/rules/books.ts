// A book's life in the house: import, author, stage, archive and hand-back.

import { normalAddress } from '../../../shared/account/profile'
import { refuse } from '../../../shared/errors'
import { toBookStage } from '../../../shared/exchange/dashboard'
import { houseSaid } from '../../../shared/house/houseName'
import { HOUSE_PARTS } from '../../../shared/house/vocabulary'
import { startCheckout } from './checkouts'
import {
  assertOpen,
  type Book,
  type Call,
  CLOSED,
  findBook,
  findHouse,
  log,
  managedBook,
  managesHouse,
  myRolesOn,
  newestVersion,
  openCheckout,
  type Rules,
  shownName,
} from './state'

/**
 * Shared by `books` and `handBacks`, so both describe a book alike. A book without a house gets an
 * empty house id.
 */
function heading(call: Call, { title, author, house = '', received }: Book) {
  return { title, author, house, houseName: houseSaid(findHouse(call, house)?.name), receivedAt: received ?? null }
}

/**
 * A part with no version yet is left out: `?? []` gives flatMap nothing to add. The rest keep the
 * order of HOUSE_PARTS.
 */
export function newestParts(call: Call, book: string) {
  return HOUSE_PARTS.flatMap((part) => newestVersion(call, book, part) ?? []).map(({ part, version, path, files }) => ({
    part,
    version,
    path,
    files,
  }))
}

export const bookRules = {
  importBook(call, { house, ...given }) {
    const { id } = given
    if (!managesHouse(call, house)) refuse('Only a project manager can import a manuscript into the house.')
    // Ids are unique in the state, and importing the same book twice is refused, not merged.
    if (findBook(call, id)) refuse('The server has this book already.')
    // The spread comes first so that the normalised address, the stage and the time win over
    // anything given. handBacks compares this address with the caller's by plain equality.
    const book: Book = { ...given, authorEmail: normalAddress(given.authorEmail), stage: 'writing', at: call.now }
    // The house key is added only when there is one, so a book without a house has no such key at
    // all.
    call.state.books.push(house ? { ...book, house } : book)
    // The importer starts out holding every part. With no versions saved yet, each checkout starts
    // from 0 and its first check-in becomes version 1.
    for (const part of HOUSE_PARTS) startCheckout(call, id, part)
  },

  // A person is their address here, so no book waits to be joined to an account.
  claimMyBooks: () => 0,

  // Roles are worked out for each book first, then books on which the caller has none are dropped.
  books: (call) =>
    call.state.books
      .map((book) => ({
        id: book.id,
        ...heading(call, book),
        stage: book.stage,
        authorMode: book.mode,
        authorEmail: book.authorEmail,
        importedAt: book.at,
        myRoles: myRolesOn(call, book),
        handedBackAt: book.handedBack ?? null,
      }))
      .filter(({ myRoles }) => myRoles.length > 0),

  setAuthorMode(call, id, mode) {
    managedBook(call, id, 'Only a project manager can change this.').mode = mode
  },

  setAuthor(call, id, address, mode) {
    const book = managedBook(call, id, 'Only a project manager gives a house book an author.')
    // A loose test: something, one @ between two runs without spaces. It is made on the normalised
    // address, which is also what gets stored.
    if (!/^\S+@\S+$/.test(normalAddress(address))) refuse("Give the author's email address.")
    // An author can be given once only. This rule does not replace one.
    if (book.authorEmail) refuse('This book has an author already.')
    Object.assign(book, { authorEmail: normalAddress(address), mode })
  },

  setStage(call, id, given) {
    const stage = toBookStage(given)
    // 'writing' is accepted only when it was literally asked for, so a word that toBookStage turns
    // into 'writing' is refused and does not move the book back to that stage.
    if (stage === 'writing' && given !== stage) refuse('No such stage.')
    const book = managedBook(call, id, 'Only a project manager can say where a house book stands.')
    assertOpen(book)
    // Logged before the assignment below, because the entry needs the old stage. Setting the same
    // stage again logs nothing.
    if (book.stage !== stage) log(call, id, null, 'stage', { was: { stage: book.stage }, now: { stage } })
    book.stage = stage
  },

  archive(call, id, putAway) {
    const book = managedBook(call, id, 'Only a project manager archives or restores a house book.')
    if (book.handedBack) refuse(CLOSED)
    // Asking for the state the book is already in changes nothing: the first archive date stays
    // and no entry is logged.
    if (!!book.archived === putAway) return
    // The first open checkout in the order of HOUSE_PARTS, if any. It blocks archiving only;
    // restoring goes ahead regardless.
    const [held] = HOUSE_PARTS.flatMap((part) => openCheckout(call, id, part) ?? [])
    if (putAway && held)
      refuse(
        `${shownName(call, held.user)} is editing the ${held.part}: take it back first, so that work not saved is not let go of unseen.`,
      )
    if (putAway) book.archived = call.now
    else delete book.archived
    log(call, id, null, putAway ? 'archive' : 'restore')
  },

  // Only the author sees these, and only once the book is handed back. The newest version of each
  // part comes along.
  handBacks: (call) =>
    call.state.books.flatMap((book) =>
      book.handedBack && book.authorEmail === call.me
        ? { bookId: book.id, ...heading(call, book), handedBackAt: book.handedBack, parts: newestParts(call, book.id) }
        : [],
    ),

  handBackReceived(call, id) {
    const book = findBook(call, id)
    if (!book?.handedBack || book.authorEmail !== call.me) refuse('No such book was handed back to you.')
    // Keeps the first time it was received, so a repeated call changes nothing.
    book.received ??= call.now
  },
} satisfies Partial<Rules>
