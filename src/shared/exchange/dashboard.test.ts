/*
 * Checks how given books are grouped by book and address, and how unopened items are counted for
 * each row.
 */
import { expect, test } from 'vitest'
import { type ExchangeDashboard, exchangeBadgeCounts, groupSentBooks, type SentBook } from './dashboard'

/**
 * With an empty bookId the title serves as the key of the group.
 */
const given = (sentAt: number, more: Partial<SentBook> = {}) =>
  ({ bookId: '', title: 'Tides', toEmail: 'ada@books.example', sentAt, openedAt: null, ...more }) as SentBook

test('books given to one address are one group, which knows when an earlier one was opened', () => {
  const books = [
    given(1, { openedAt: 8 }),
    given(4, { toEmail: ' Ada@Books.example' }),
    given(2, { openedAt: 3 }),
    given(5, { bookId: 'other', openedAt: 6 }),
    given(3, { bookId: 'other', openedAt: 4 }),
  ]
  // The address matches despite its space and capitals. Tides was opened at 8 and at 3 in earlier
  // sendings, and the later time wins. The other book's latest sending is itself opened, so its
  // earlier opening is not told.
  expect(groupSentBooks(books)).toEqual([
    { latest: books[3], times: 2, firstAt: 3, openedEarlier: null },
    { latest: books[1], times: 3, firstAt: 1, openedEarlier: 8 },
  ])
})

test('each row counts what is new in it', () => {
  const versions = [
    { reviews: [{ openedAt: null }], fileKept: true },
    { reviews: [{ openedAt: 1 }], fileKept: true },
    { reviews: [{ openedAt: 1 }, { openedAt: null }, { openedAt: null }], fileKept: true },
    { reviews: [], fileKept: true },
    { reviews: [], fileKept: false },
  ]
  const dashboard = {
    books: [true, false].map((mine) => ({ mine, versions })),
    sentBooks: [given(1), given(1, { mine: true }), given(1, { openedAt: 2 })],
    invites: [{ state: 'invited' }, { state: 'accepted' }],
    toConfirm: [{}, {}],
  } as ExchangeDashboard
  // The first and third versions of the own book have unopened reviews, which makes 2: versions
  // count, not reviews. One new version with its file and one unopened gift make 2, and one open
  // invitation with two people to confirm makes 3.
  expect(exchangeBadgeCounts(dashboard, false)).toEqual({ 'sent-to-editor': 2, 'sent-to-me': 2, invitations: 3 })
  // The editor's row adds the 3 invitations to the 2 items and leaves out returned reviews.
  expect(exchangeBadgeCounts(dashboard, true)).toEqual({ 'sent-to-me': 5 })
})
