// A review's way through the server: from the editor's copy into the author's book.

import { randomUUID } from 'node:crypto'
import { knownBookId } from '../../core/book/settings/bookSettings'
import { checkedForReview } from '../../core/book/translationLink'
import { markReturned } from '../../core/exchange/arrival'
import { parseRecord } from '../../core/files/recordStore'
import { cleanEmail } from '../../shared/account/profile'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { Person } from '../../shared/exchange/handoff'
import type { OpenedReview } from '../../shared/reviews/conversation'
import { cleanReview, REVIEW_EXT, type Review } from '../../shared/reviews/review'
import { asText } from '../../shared/values'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { offerStructure, takeReview } from '../reviews/registerReviews'
import { type ExchangeBackend, NotAllowed } from './backend'
import { deliver, reviewDigest } from './delivery'
import { tidyOlderCopies } from './editorCopies'
import { type Exchange, inExchange } from './exchange'
import { folderOfBook } from './givenBooks'

/** False for a copy that came as a file, and whenever the server cannot be asked. */
export async function canReturn(backend: ExchangeBackend, { handoff }: ProjectRecord): Promise<boolean> {
  try {
    return !!handoff && !!(await backend.me()) && !!(handoff.house || (await backend.handoff(handoff.id)))
  } catch {
    return false
  }
}

export async function returnsTo(backend: ExchangeBackend, { handoff }: ProjectRecord): Promise<Person | null> {
  const version = handoff && !handoff.house && (await backend.handoff(handoff.id))
  if (!version) return null
  const author = (await backend.people(version.bookId)).find(({ role }) => role === 'author')
  const email = cleanEmail(author?.email)
  return author && email ? { name: author.name.trim().slice(0, 120), email } : null
}

/** The window's draft as it leaves this computer, through the server or as a file. */
export async function outgoingReview(project: ProjectRecord, draft: unknown): Promise<Review> {
  const { handoff } = project
  const checked = await checkedForReview(project)
  return {
    ...cleanReview(draft),
    ...(handoff && { handoffId: handoff.id, bookVersion: handoff.version }),
    ...(checked.length > 0 && { checked }),
  }
}

export async function returnReview(exchange: Exchange, project: ProjectRecord, draft: unknown): Promise<void> {
  const { backend } = exchange
  const { folder, handoff } = project
  if (!handoff) refuse('This book was not sent to you by an author, so there is nothing to return.')
  // What the editor writes while the review is on its way is not in it.
  const takenAt = Date.now()
  const review = await outgoingReview(project, draft)
  // The hosted server hides the version from someone who was taken off the book; the substitute refuses.
  const version = await backend
    .handoff(handoff.id)
    .catch((failure) => (failure instanceof NotAllowed ? null : Promise.reject(failure)))
  if (!version)
    refuse(
      'This book did not reach you through the server (or you are no longer its editor). Save your review as a file instead.',
    )

  const id = randomUUID()
  const path = `${version.bookId}/${handoff.id}.${id}.${REVIEW_EXT}`
  const remarks = review.edits.filter(({ comment }) => comment).length
  const counts = { changes: review.edits.length - remarks, remarks, byHand: review.notPlaceable.length }
  await deliver(exchange, {
    subject: `review of ${handoff.id}`,
    digest: reviewDigest(review),
    id,
    file: { path, data: Buffer.from(JSON.stringify(review, null, 2)), type: 'application/json' },
    addRow: () => backend.addReview({ id, handoffId: handoff.id, editorName: review.editor, path, ...counts }),
    readRow: backend.review,
  })
  await markReturned(folder, handoff.version, takenAt).catch(logFailure)
  exchange.assertSameAccount()
  await tidyOlderCopies(exchange, project).catch(logFailure)
}

async function storedReview(backend: ExchangeBackend, id: string) {
  return (await backend.review(id)) ?? refuse('This review is no longer on the server.')
}

/** Opens the book that a review is of. Null when that is open already. */
export async function openReviewBook(exchange: Exchange, id: string, title: unknown): Promise<ProjectRecord | null> {
  const { host, backend } = exchange
  const { bookId } = await storedReview(backend, id)
  const open = host.book.get()
  if (open && (await knownBookId(open.folder)) === bookId) return null
  const folder = await folderOfBook(host, bookId)
  if (folder) return exchange.open(folder)
  const name = asText(title).trim().slice(0, 200)
  return refuse(
    `${name ? `“${name}”` : 'The book this review is of'} is not on this computer, so its review has nowhere to go. Open the book (File > Open Book…), then press Open Review again.`,
  )
}

export async function openReview({ host, backend, assertSameAccount }: Exchange, id: string): Promise<OpenedReview> {
  const current = host.book.pin()
  const { bookId, path } = await storedReview(backend, id)
  if ((await knownBookId(current().folder)) !== bookId)
    refuse(
      'This review is of another book. Open that book first (File > Open Book…), then open the review from the Dashboard.',
    )
  const review = cleanReview(parseRecord(await backend.download(path)))
  assertSameAccount()
  const opened = await offerStructure(host, await takeReview(host, current(), review, { throughServer: true }))
  await backend.markReviewOpened(id).catch(() => {})
  return opened
}

/** For a review that came as a file: whether the server has a review of that version. Null when it cannot tell. */
export async function serverVouches(host: Host, handoffId: string): Promise<boolean | null> {
  const dashboard = await inExchange(host, ({ backend }) => backend.dashboard().catch(() => undefined))
  const version = dashboard?.books.flatMap(({ versions }) => versions).find(({ id }) => id === handoffId)
  return version ? version.reviews.length > 0 : null
}
