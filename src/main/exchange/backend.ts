// What the exchange asks of the server. `supabaseBackend` and `fakeBackend` implement it.

import { Unreachable } from '../../shared/account/accountError'
import { Refusal } from '../../shared/errors'
import type { BookStage, ExchangeDashboard } from '../../shared/exchange/dashboard'
import type { AddressKind, ExchangePerson, InviteAnswer, InviteResult } from '../../shared/exchange/people'

export interface Me {
  id: string
  /** In lower case. */
  email: string
}

export interface NewVersion {
  id: string
  bookId: string
  version: number
  words: number
  sizeBytes: number
  path: string
  note: string
}

export interface NewReview {
  id: string
  handoffId: string
  editorName: string
  path: string
  changes: number
  remarks: number
  byHand: number
}

export interface NewSentBook extends Omit<NewVersion, 'version'> {
  fromName: string
  toEmail: string
  title: string
  author: string
}

export interface StoredFile {
  bookId: string
  path: string
}

/** A failure is a sentence for the user. `handoff`, `review` and `sentBook` return null when there is no such row. */
export interface ExchangeBackend {
  me(): Promise<Me | null>
  dashboard(): Promise<ExchangeDashboard>
  /** Registers the book, or brings its title and author up to date. */
  ensureBook(bookId: string, title: string, author: string): Promise<void>
  /** 0 for a book that was never sent. */
  lastVersion(bookId: string): Promise<number>
  /** Never replaces a file. */
  upload(path: string, bytes: Uint8Array, contentType: string): Promise<void>
  download(path: string): Promise<Buffer>
  remove(path: string): Promise<void>
  addHandoff(row: NewVersion): Promise<void>
  handoff(handoffId: string): Promise<(StoredFile & { version: number; fileKept: boolean }) | null>
  /** Highest first. */
  versionsOf(
    bookId: string,
  ): Promise<{ id: string; version: number; path: string; fileKept: boolean; withdrawn: boolean }[]>
  markFileRemoved(handoffId: string): Promise<void>
  addReview(row: NewReview): Promise<void>
  review(reviewId: string): Promise<StoredFile | null>
  markHandoffOpened(handoffId: string): Promise<void>
  markReviewOpened(reviewId: string): Promise<void>
  people(bookId: string): Promise<ExchangePerson[]>
  invite(bookId: string, address: string): Promise<InviteResult>
  answerInvite(bookId: string, yes: boolean): Promise<InviteAnswer>
  confirmReviewer(bookId: string, userId: string): Promise<void>
  removeEditor(bookId: string, person: Pick<ExchangePerson, 'id' | 'email' | 'pending'>): Promise<void>
  setStage(bookId: string, stage: BookStage): Promise<void>
  lookup(address: string): Promise<AddressKind>
  addSentBook(row: NewSentBook): Promise<void>
  /** `from` is the giver's user id. */
  sentBook(sentId: string): Promise<(StoredFile & { title: string; toEmail: string; from: string }) | null>
  /** `new` when this made the account the book's owner. */
  acceptSentBook(sentId: string): Promise<'new' | 'mine'>
}

/** A refusal by the server's row security. */
export class NotAllowed extends Refusal {}

export function notAllowed(doing: string): never {
  throw new NotAllowed(`The server did not allow ${doing}.`)
}

/** The book that a file of the bucket belongs to. Other people write the rows that name files, so a path is checked. */
export function bookOfPath(path: string): string {
  return /^([0-9a-f-]{36})\/[\w-][\w.-]*$/.exec(path)?.[1] ?? notAllowed('that')
}

/** Nobody, when the server refuses because it does not know the book. An outage still fails: it tells nothing. */
export function peopleIfKnown(backend: ExchangeBackend, bookId: string): Promise<ExchangePerson[]> {
  return backend.people(bookId).catch((failure) => (failure instanceof Unreachable ? Promise.reject(failure) : []))
}
