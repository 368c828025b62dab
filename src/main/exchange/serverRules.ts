// The exchange server's rules in written form, over one plain record. `fakeBackend` stores that record in a file, and
// the tests' stub answers the real client from it. People are named by their addresses.

import { type AccountKind, isEditorKind } from '../../shared/account/status'
import { refuse } from '../../shared/errors'
import type { BookStage } from '../../shared/exchange/dashboard'
import { HANDOFF_EXT } from '../../shared/exchange/pack'
import type { InviteAnswer } from '../../shared/exchange/people'
import { bookOfPath, type NewReview, type NewSentBook, type NewVersion, notAllowed } from './backend'

/**
 * Every person in this record is a plain address compared exactly, so addresses must be stored in
 * one spelling.
 */
interface ServerBook {
  id: string
  owner: string
  title: string
  author: string
  stage: string
  /** The confirmed ones. */
  editors: string[]
  /**
   * An address waits here until it is confirmed: 'invited' has not answered, 'accepted' still
   * needs the owner's confirmation. putOn then moves it to `editors`.
   */
  asked: Record<string, 'invited' | 'accepted'>
  /** When each address was asked. */
  since: Record<string, number>
}

interface Opened {
  openedAt: number | null
}

/** `withdrawnAt` is only ever set from outside the application. */
export type ServerVersion = NewVersion & Opened & { sentAt: number; fileRemovedAt: number | null; withdrawnAt?: number }

export interface ServerRecord {
  books: ServerBook[]
  handoffs: ServerVersion[]
  reviews: (NewReview & Opened & { editor: string; returnedAt: number })[]
  sentBooks: (NewSentBook & Opened & { from: string; sentAt: number })[]
  kinds: Record<string, AccountKind>
}

export interface Caller {
  email: string
  kind: AccountKind
}

/**
 * Clears every trace of the address, so it also withdraws an open invitation. An address that is
 * not on the book changes nothing.
 */
function takeOff(book: ServerBook, address: string): void {
  book.editors = book.editors.filter((editor) => editor !== address)
  delete book.asked[address]
  delete book.since[address]
}

/**
 * `since` stays, so people() can still tell when a confirmed editor was asked. The check keeps an
 * address from being listed twice.
 */
function putOn(book: ServerBook, address: string): void {
  delete book.asked[address]
  if (!book.editors.includes(address)) book.editors.push(address)
}

/**
 * Keeps the first time of opening when called again, and ignores a row that was not found.
 */
function markOpened(row: Opened | undefined): void {
  if (row) row.openedAt ??= Date.now()
}

/** What the caller may read. */
export function readRules(record: ServerRecord, me: Caller) {
  const book = (id: string | undefined) => record.books.find((book) => book.id === id)
  const owns = (id: string | undefined) => book(id)?.owner === me.email
  const edits = (id: string | undefined) => book(id)?.editors.includes(me.email) ?? false
  const sees = (id: string | undefined) => owns(id) || edits(id)
  // An unknown book and one the caller may not see end in the same refusal, so the answer does not
  // tell them apart.
  const seenBook = (id: string | undefined) => (sees(id) && book(id)) || notAllowed('that')
  const version = (id: string | undefined) => record.handoffs.find((version) => version.id === id)
  // A withdrawn version stays visible to the book's owner but disappears for its editors.
  const versions = () => record.handoffs.filter(({ bookId, withdrawnAt }) => (withdrawnAt ? owns : sees)(bookId))
  const sentBooks = () => record.sentBooks.filter(({ from, toEmail }) => [from, toEmail].includes(me.email))

  return {
    book,
    owns,
    edits,
    seenBook,
    version,
    versions,
    sentBooks,
    books: () => record.books.filter(({ id }) => sees(id)),
    // Goes through `version`, which does not filter, so reviews of a withdrawn version remain
    // visible to the book's editors.
    reviews: () => record.reviews.filter(({ handoffId }) => sees(version(handoffId)?.bookId)),

    people(bookId: string) {
      const { owner, author, editors, asked, since } = seenBook(bookId)
      const editor = (email: string, state: 'invited' | 'accepted' | 'confirmed') =>
        ({ email, name: '', role: 'editor', state, since: since[email] }) as const
      return [
        { email: owner, name: author, role: 'author', state: 'confirmed', since: undefined } as const,
        ...editors.map((email) => editor(email, 'confirmed')),
        ...Object.entries(asked).map(([email, state]) => editor(email, state)),
      ]
    },

    invites: () =>
      record.books.flatMap(({ id, title, author, owner, asked }) => {
        const state = asked[me.email]
        return state ? [{ bookId: id, title, author, invitedBy: owner, state }] : []
      }),

    waiting: () =>
      record.books
        .filter(({ id }) => owns(id))
        .flatMap(({ id, title, asked }) =>
          Object.keys(asked).flatMap((email) => (asked[email] === 'accepted' ? [{ bookId: id, title, email }] : [])),
        ),

    kindOf: (address: string) => record.kinds[address] ?? ('none' as const),

    // A pack may be uploaded by the book's owner, or by an editor kind if the book is unknown here
    // or they are on it. Any other file, such as a review, needs a confirmed editor of the book;
    // owning it is not enough.
    assertMayUpload(path: string): void {
      const id = bookOfPath(path)
      const giving = isEditorKind(me.kind) && (!book(id) || edits(id))
      if (!(path.endsWith(`.${HANDOFF_EXT}`) ? giving || owns(id) : edits(id))) notAllowed('sending the file')
    },

    // The addressee of a sent book may not be on that book yet, so a matching row of sentBooks is
    // enough. Path and book id must both match; otherwise the caller has to see the book.
    assertMayDownload(path: string): void {
      const id = bookOfPath(path)
      if (!sentBooks().some((sent) => sent.path === path && sent.bookId === id)) seenBook(id)
    },

    assertMayRemove(path: string): void {
      if (!owns(seenBook(bookOfPath(path)).id)) notAllowed('removing the file')
    },
  }
}

/** What the caller may change. These change the record in place, and only after their last refusal. */
export function writeRules(record: ServerRecord, me: Caller) {
  const { book, owns, edits, version, versions, reviews, kindOf } = readRules(record, me)
  const ownBook = (id: string | undefined, doing = 'that') => (owns(id) && book(id)) || notAllowed(doing)

  // Returns the very object that was pushed, so later changes to it, as in acceptSentBook, land in
  // the record.
  function addBook(id: string, title: string, author: string): ServerBook {
    const added = { id, owner: me.email, title, author, stage: 'writing', editors: [], asked: {}, since: {} }
    record.books.push(added)
    return added
  }

  return {
    ensureBook(id: string, title: string, author: string): void {
      // An existing book gets the new title and author, but only from its owner; an unknown id
      // makes the caller its owner.
      if (book(id)) Object.assign(ownBook(id, 'registering this book'), { title, author })
      else addBook(id, title, author)
    },

    addHandoff(row: NewVersion): void {
      ownBook(row.bookId, 'recording this version')
      record.handoffs.push({ ...row, sentAt: Date.now(), openedAt: null, fileRemovedAt: null })
    },

    markFileRemoved(handoffId: string): void {
      const row = version(handoffId) ?? notAllowed('that')
      ownBook(row.bookId)
      row.fileRemovedAt ??= Date.now()
    },

    addReview(row: NewReview): void {
      // An unknown version has no book id, which nobody edits, so it is refused as well.
      if (!edits(version(row.handoffId)?.bookId)) notAllowed('recording your review')
      record.reviews.push({ ...row, editor: me.email, returnedAt: Date.now(), openedAt: null })
    },

    markHandoffOpened: (id: string) => markOpened(versions().find((row) => row.id === id)),
    markReviewOpened: (id: string) => markOpened(reviews().find((row) => row.id === id)),

    invite(bookId: string, address: string): 'asked' | 'invited' {
      const { owner, editors, asked, since } = ownBook(bookId)
      if (address === owner) refuse('That is the author of this book.')
      // Asking again changes nothing: somebody who has 'accepted' does not fall back to 'invited',
      // and the first date stays.
      if (!editors.includes(address) && !asked[address]) {
        asked[address] = 'invited'
        since[address] = Date.now()
      }
      return kindOf(address) === 'none' ? 'invited' : 'asked'
    },

    answerInvite(bookId: string, yes: boolean): InviteAnswer {
      const invitedTo = book(bookId)
      if (!invitedTo?.asked[me.email]) refuse('There is no invitation to answer.')
      if (!yes) {
        takeOff(invitedTo, me.email)
        return 'declined'
      }
      // An editor kind is confirmed at once. Anyone else stays in `asked` as 'accepted', which
      // puts them in the owner's waiting() list until confirmReviewer.
      if (isEditorKind(me.kind)) {
        putOn(invitedTo, me.email)
        return 'confirmed'
      }
      invitedTo.asked[me.email] = 'accepted'
      return 'accepted'
    },

    confirmReviewer(bookId: string, address: string): void {
      if (!owns(bookId)) refuse('Only the author or the publisher can do this.')
      if (ownBook(bookId).asked[address] !== 'accepted') refuse('They have not accepted the invitation yet.')
      putOn(ownBook(bookId), address)
    },

    removeEditor: (bookId: string, address: string) => takeOff(ownBook(bookId), address),

    setStage(bookId: string, stage: BookStage): void {
      const staged = book(bookId)
      // A publisher may set the stage only as a confirmed editor of this book.
      if (!staged || !(owns(bookId) || (me.kind === 'publisher' && edits(bookId))))
        refuse('Only the book’s author can say where it stands.')
      staged.stage = stage
    },

    addSentBook(row: NewSentBook): void {
      if (!isEditorKind(me.kind)) notAllowed('sending this book')
      if (row.toEmail === me.email) refuse('That is you.')
      const given = book(row.bookId)
      // A book unknown to the server may go to anyone else. A known one may be sent by its owner,
      // or by a confirmed editor back to the owner.
      if (given && !owns(given.id) && !(edits(given.id) && given.owner === row.toEmail)) notAllowed('sending this book')
      record.sentBooks.push({ ...row, from: me.email, sentAt: Date.now(), openedAt: null })
    },

    acceptSentBook(sentId: string): 'new' | 'mine' {
      const sent = record.sentBooks.find(({ id, toEmail }) => id === sentId && toEmail === me.email)
      if (!sent) refuse('This book was not sent to you.')
      // Must be read before the owner changes below, or the answer would be 'mine' each time.
      const wasMine = owns(sent.bookId)
      const taken = book(sent.bookId) ?? addBook(sent.bookId, sent.title, sent.author)
      // A book just added belongs to the caller and passes, so a refusal here leaves no new book
      // behind.
      if (![me.email, sent.from].includes(taken.owner)) refuse('This book belongs to someone else on the server.')
      taken.owner = me.email
      // The new owner must not stay listed as editor. If ed@ owned the book and ann@ accepts it,
      // ann@ becomes owner, ed@ a confirmed editor, and the answer is 'new'; accepting again gives
      // 'mine'.
      takeOff(taken, me.email)
      putOn(taken, sent.from)
      markOpened(sent)
      return wasMine ? 'mine' : 'new'
    },
  }
}
