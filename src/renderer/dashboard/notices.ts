// What waits for the user. A notice goes when its cause does.

import { CLUB_NAME } from '../../shared/club/prompts'
import { type ExchangeBook, reviewsBack, versionsToOpen } from '../../shared/exchange/dashboard'
import { houseBookNotice } from '../../shared/house/myWork'
import { newClubMonth } from '../club/state'
import { openSentVersion, openServerReview, takeSentBook } from '../exchange/receiving'
import { exchangeDashboardOf } from '../exchange/state'
import { houseWaitingOf, showHouseBook } from '../house/state'
import { chooseRow } from '../root/navigation'
import type { Root } from '../root/store'

/**
 * The id has to be unique over all sources and the same each time the list is built, since
 * followNotice finds a notice by it alone. Hence the prefix for each kind.
 */
interface Notice {
  id: string
  text: string
  /** The words of its button. */
  action: string
  /**
   * The larger number comes first, and a missing one counts as 0.
   */
  when?: number
  run(root: Root): Promise<unknown>
}

/** Notices without a time keep this order, after the others. */
const SOURCES: ((root: Root) => Notice[])[] = [
  versionNotices,
  givenBookNotices,
  invitationNotices,
  houseNotices,
  clubNotices,
]

/**
 * Built anew from the root at each call and stored nowhere. The fresh array is also why noticesOf
 * may sort in place.
 */
const allNotices = (root: Root) => SOURCES.flatMap((source) => source(root))

/**
 * Times of 100, none and 200 come out as 200, 100, none. The sort is stable, so equal times stay
 * in the order of SOURCES. Omit only hides `run` from the type; the objects still carry it.
 */
export function noticesOf(root: Root): Omit<Notice, 'run'>[] {
  return allNotices(root).sort((a, b) => (b.when ?? 0) - (a.when ?? 0))
}

/**
 * Searches the notices as they are now, not as they were when shown. If the cause has gone in the
 * meantime, nothing is found and the call ends quietly.
 */
export async function followNotice(root: Root, id: string): Promise<void> {
  // The await covers the whole chain, so a `run` that fails rejects here.
  await allNotices(root)
    .find((notice) => notice.id === id)
    ?.run(root)
}

/**
 * While the exchange dashboard has no value there are no notices, rather than an error.
 */
function versionNotices(root: Root): Notice[] {
  return exchangeDashboardOf(root).value?.books.flatMap((book) => [...newReviews(book), ...newVersions(book)]) ?? []
}

function newReviews(book: ExchangeBook): Notice[] {
  return reviewsBack(book).map(({ id, editor, version, returnedAt }) => ({
    id: `review:${id}`,
    text: `${editor || 'Your editor'} returned a review of “${book.title}”, version ${version}.`,
    action: 'Open the Review',
    when: returnedAt,
    run: (root) => openServerReview(root, id, book.title),
  }))
}

function newVersions(book: ExchangeBook): Notice[] {
  return versionsToOpen(book).map(({ id, version, sentAt }) => ({
    id: `version:${id}`,
    text: `${book.author || 'An author'} sent version ${version} of “${book.title}” to edit.`,
    action: 'Open the Version',
    when: sentAt,
    run: (root) => openSentVersion(root, id),
  }))
}

function givenBookNotices(root: Root): Notice[] {
  // Leaves out the user's own books and those already opened, so the notice ends once `openedAt`
  // is set.
  return (exchangeDashboardOf(root).value?.sentBooks ?? [])
    .filter(({ mine, openedAt }) => !mine && !openedAt)
    .map(({ id, from, title, sentAt }) => ({
      id: `sent:${id}`,
      text: `${from || 'An editor'} sent you “${title}”.`,
      action: 'Open the Book',
      when: sentAt,
      run: (root) => takeSentBook(root, id),
    }))
}

function invitationNotices(root: Root): Notice[] {
  const { invites = [], toConfirm = [] } = exchangeDashboardOf(root).value ?? {}
  // The editor's view has no such row, and falls back to its first, which starts with the invitations.
  const run = (root: Root) => chooseRow(root, 'editing', 'invitations')
  // One book can have several people to confirm, so that id needs the user as well as the book; an
  // invitation needs only the book.
  return [
    ...invites
      .filter(({ state }) => state === 'invited')
      .map(({ bookId, invitedBy, title }) => ({
        id: `invite:${bookId}`,
        text: `${invitedBy} asks you to review “${title}”.`,
        action: 'Answer',
        run,
      })),
    ...toConfirm.map(({ bookId, userId, name, email, title }) => ({
      id: `confirm:${bookId}:${userId}`,
      text: `${name || email} accepted to review “${title}” and waits for your OK.`,
      action: 'Confirm or Decline',
      run,
    })),
  ]
}

function houseNotices(root: Root): Notice[] {
  // `said` is part of the id, so the same book with a different `said` counts as another notice.
  return houseWaitingOf(root).map((item) => ({
    id: `house:${item.bookId}${item.said ? `:${item.said}` : ''}`,
    text: houseBookNotice(item),
    action: `Go to ${item.houseName}`,
    run: (root) => showHouseBook(root, item.bookId, item.house),
  }))
}

function clubNotices(root: Root): Notice[] {
  const month = newClubMonth(root)
  if (!month) return []
  const text = `A new month of ${CLUB_NAME}: ${month.woman}.`
  return [{ id: `club:${month.month}`, text, action: 'Open the Club', run: (root) => chooseRow(root, 'club', 'month') }]
}
