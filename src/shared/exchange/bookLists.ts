// Where each shared book stands, and how the lists of the Editing area filter and sort them.

import { asRecord, isNumber, naturalCompare } from '../values'
import {
  BOOK_STAGES,
  type ExchangeBook,
  type ExchangeDashboard,
  type ExchangeVersion,
  reviewsBack,
  type SentVersionState,
  STAGE_LABELS,
  sentVersionState,
} from './dashboard'

/** The newest version that was not withdrawn. */
export function latestVersion({ versions }: ExchangeBook): ExchangeVersion | undefined {
  return versions.find(({ withdrawn }) => !withdrawn)
}

function latestStand(book: ExchangeBook): SentVersionState | undefined {
  const latest = latestVersion(book)
  return latest && sentVersionState(latest)
}

const isBack = (state?: SentVersionState) => state === 'returned' || state === 'read'

export function stageSteps(book: ExchangeBook): { label: string; done: boolean }[] {
  const state = latestStand(book)
  const stages = (['book_details', 'proof_submitted', 'published'] as const).map((stage) => ({
    label: STAGE_LABELS[stage],
    done: BOOK_STAGES.indexOf(book.stage) >= BOOK_STAGES.indexOf(stage),
  }))
  return [
    { label: 'Sent', done: !!state },
    { label: 'Opened', done: !!state && state !== 'new' },
    { label: 'Review ready', done: isBack(state) },
    ...stages,
  ]
}

export interface ReviewBack {
  reviewId: string
  editor: string
  version: number
}

/** The newest review of one of the account's own books that has not been opened. */
export function reviewBackOf(dashboard: ExchangeDashboard | undefined, bookId?: string): ReviewBack | undefined {
  const [review] = dashboard?.books.filter(({ id }) => id === bookId).flatMap(reviewsBack) ?? []
  return review && { reviewId: review.id, editor: review.editor, version: review.version }
}

/** What the button that opens it says when it is pointed at. */
export function reviewBackTitle({ editor, version }: Pick<ReviewBack, 'editor' | 'version'>, title: string): string {
  return `${editor || 'Your editor'} returned a review of “${title}”, version ${version}. Press to open it.`
}

/** By book id, how many versions the book had when it was archived on this computer. */
export type ArchivedSends = Record<string, number>

export function cleanArchivedSends(value: unknown): ArchivedSends {
  const entries = Object.entries(asRecord(value)).filter((entry): entry is [string, number] => isNumber(entry[1]))
  return Object.fromEntries(entries)
}

/** A new version brings an archived book back. */
export function isArchivedSend({ id, versions }: ExchangeBook, archived: ArchivedSends): boolean {
  return versions.length <= (archived[id] ?? -1)
}

export type ListFilter = 'all' | 'new' | 'opened' | 'returned' | 'archived'

export function passesFilter(book: ExchangeBook, filter: ListFilter, archived: ArchivedSends): boolean {
  if (isArchivedSend(book, archived)) return filter === 'archived'
  const state = latestStand(book)
  if (filter === 'returned') return isBack(state) || reviewsBack(book).length > 0
  return filter === 'all' || filter === state
}

export const SHARED_SORTS = { sent: 'Last sent', needs: 'Needs you first', title: 'Title', stage: 'Stands at' }
export type SharedSort = keyof typeof SHARED_SORTS

type Compare = (a: ExchangeBook, b: ExchangeBook) => number

function needRank(book: ExchangeBook): number {
  const first = book.mine ? ['returned', 'new', 'opened'] : ['new', 'opened', 'returned']
  return [...first, 'read', undefined].indexOf(reviewsBack(book).length > 0 ? 'returned' : latestStand(book))
}

const byTitle: Compare = (a, b) => naturalCompare(a.title, b.title)
const newestFirst: Compare = (a, b) => (b.versions[0]?.sentAt ?? 0) - (a.versions[0]?.sentAt ?? 0)

const ORDERS: Record<SharedSort, Compare> = {
  sent: (a, b) => newestFirst(a, b) || byTitle(a, b),
  needs: (a, b) => needRank(a) - needRank(b) || newestFirst(a, b),
  title: (a, b) => byTitle(a, b) || newestFirst(a, b),
  stage: (a, b) => BOOK_STAGES.indexOf(a.stage) - BOOK_STAGES.indexOf(b.stage) || byTitle(a, b),
}

export function sortSharedBooks(books: readonly ExchangeBook[], sort: SharedSort): ExchangeBook[] {
  return books.toSorted(ORDERS[sort])
}
