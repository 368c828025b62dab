// Everything on the server that an account takes part in, as one record.

import { normalAddress } from '../account/profile'
import { groupsOf, oneOf, sum } from '../values'

export const BOOK_STAGES = [
  'writing',
  'with_editor',
  'book_details',
  'proof_submitted',
  'revisions',
  'published',
] as const
export type BookStage = (typeof BOOK_STAGES)[number]

export const STAGE_LABELS: Readonly<Record<BookStage, string>> = {
  writing: 'Drafting',
  with_editor: 'Editing',
  book_details: 'Book Details',
  proof_submitted: 'Proof submitted',
  revisions: 'Revisions',
  published: 'Published',
}

/** Names that older rows still carry. */
const OLD_STAGES = new Map<unknown, BookStage>([
  ['accepted', 'book_details'],
  ['in_production', 'book_details'],
  ['proof_ready', 'proof_submitted'],
])

export function toBookStage(stored: unknown): BookStage {
  return oneOf(BOOK_STAGES, stored) ?? OLD_STAGES.get(stored) ?? 'writing'
}

export interface ExchangeReview {
  id: string
  /** The name that the editor gave. */
  editor: string
  changes: number
  remarks: number
  byHand: number
  returnedAt: number
  openedAt: number | null
}

export interface ExchangeVersion {
  /** The hand-off id of its pack. */
  id: string
  version: number
  words: number
  note: string
  sentAt: number
  openedAt: number | null
  withdrawn: boolean
  /** Whether its pack is still on the server. */
  fileKept: boolean
  /** Newest first. Of someone else's book, only the account's own. */
  reviews: ExchangeReview[]
}

export interface ExchangeBook {
  id: string
  title: string
  author: string
  /** A user id. */
  owner: string
  mine: boolean
  stage: BookStage
  /** Highest first. */
  versions: ExchangeVersion[]
}

/** A book that an editor gave to an author. */
export interface SentBook {
  id: string
  bookId: string
  title: string
  author: string
  /** The giver's name. */
  from: string
  /** Only the giver can count on it. */
  fromEmail: string
  toEmail: string
  words: number
  note: string
  sentAt: number
  openedAt: number | null
  /** This account gave it. */
  mine: boolean
}

export interface ExchangeInvite {
  bookId: string
  title: string
  author: string
  invitedBy: string
  state: 'invited' | 'accepted'
}

/** Someone who accepted an invitation and waits for the author's OK. */
export interface WaitingReviewer {
  bookId: string
  title: string
  userId: string
  name: string
  email: string
}

/** Signed out, it has no books and none of the other lists. */
export interface ExchangeDashboard {
  books: ExchangeBook[]
  sentBooks?: SentBook[]
  invites?: ExchangeInvite[]
  toConfirm?: WaitingReviewer[]
  at: number
}

export type SentVersionState = 'withdrawn' | 'read' | 'returned' | 'opened' | 'new'

export function sentVersionState({ withdrawn, reviews, openedAt }: ExchangeVersion): SentVersionState {
  if (withdrawn) return 'withdrawn'
  if (reviews.length > 0) return reviews.every((review) => review.openedAt) ? 'read' : 'returned'
  return openedAt ? 'opened' : 'new'
}

/** The reviews of the account's own book that it has not opened, the newest version's first. */
export function reviewsBack({ mine, versions }: ExchangeBook): (ExchangeReview & { version: number })[] {
  const open = versions.filter(({ withdrawn }) => mine && !withdrawn)
  return open.flatMap(({ version, reviews }) =>
    reviews.filter(({ openedAt }) => !openedAt).map((review) => ({ ...review, version })),
  )
}

/** The versions that wait for this account to open them. Without its file a version cannot be opened any more. */
export function versionsToOpen({ mine, versions }: ExchangeBook): ExchangeVersion[] {
  return mine ? [] : versions.filter((version) => version.fileKept && sentVersionState(version) === 'new')
}

/** The times that one book was given to one address. */
export interface SentBookGroup {
  latest: SentBook
  times: number
  firstAt: number
  /** When an earlier one was last opened, while the latest has not been. */
  openedEarlier: number | null
}

/** The group with the newest book comes first. */
export function groupSentBooks(books: readonly SentBook[]): SentBookGroup[] {
  const keyOf = ({ bookId, title, toEmail }: SentBook) => `${bookId || `title:${title}`}\n${normalAddress(toEmail)}`
  const newestFirst = books.toSorted((a, b) => b.sentAt - a.sentAt)
  return groupsOf(newestFirst, keyOf).map(([latest, ...earlier]) => {
    const opened = Math.max(0, ...earlier.map(({ openedAt }) => openedAt ?? 0))
    const firstAt = (earlier.at(-1) ?? latest).sentAt
    return { latest, times: earlier.length + 1, firstAt, openedEarlier: (!latest.openedAt && opened) || null }
  })
}

/** What is new in each row of the Editing area. In the editor's view one row holds the invitations too. */
export function exchangeBadgeCounts(
  dashboard: ExchangeDashboard | undefined,
  editorView: boolean,
): Partial<Record<'sent-to-editor' | 'sent-to-me' | 'invitations', number>> {
  const { books = [], sentBooks = [], invites = [], toConfirm = [] } = dashboard ?? {}
  const given = sentBooks.filter(({ mine, openedAt }) => !mine && !openedAt)
  const sentToMe = books.flatMap(versionsToOpen).length + given.length
  const invitations = invites.filter(({ state }) => state === 'invited').length + toConfirm.length
  if (editorView) return { 'sent-to-me': sentToMe + invitations }
  const returned = books.flatMap(({ mine, versions }) =>
    versions.filter((version) => mine && sentVersionState(version) === 'returned'),
  )
  return { 'sent-to-editor': returned.length, 'sent-to-me': sentToMe, invitations }
}

export function editingNoticeCount(dashboard: ExchangeDashboard | undefined): number {
  return sum(Object.values(exchangeBadgeCounts(dashboard, false)))
}

export function hasEditing(dashboard: ExchangeDashboard | undefined): boolean {
  const { books, sentBooks, invites, toConfirm } = dashboard ?? {}
  return [books, sentBooks, invites, toConfirm].some((list) => list?.length)
}
