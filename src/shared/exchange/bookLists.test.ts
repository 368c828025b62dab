/*
 * Checks how shared books are filtered, sorted and shown as steps. The helper turns a list of
 * version states into a book, and the tables give the expected outcome for such books. A withdrawn
 * version is the recurring edge case: the newest version that still stands speaks for the book.
 */
import { expect, test } from 'vitest'
import {
  cleanArchivedSends,
  type ListFilter,
  passesFilter,
  reviewBackOf,
  type SharedSort,
  sortSharedBooks,
  stageSteps,
} from './bookLists'
import type { ExchangeBook, SentVersionState } from './dashboard'

/** The states of its versions, newest first. */
function book(title: string, states: SentVersionState[], more: Partial<ExchangeBook> = {}, sentAt = 1): ExchangeBook {
  // Numbers run down from the count while ids follow the index: of three states the last is
  // version 1, with the id "version 2".
  const versions = states.map((state, index) => {
    const counts = { changes: 1, remarks: 0, byHand: 0, returnedAt: 2 }
    const review = { id: `review ${index}`, editor: 'Ed', ...counts, openedAt: state === 'read' ? 3 : null }
    // The fields are set so that sentVersionState gives back the state asked for. A withdrawn
    // version also gets an unopened review, which the code has to pass over.
    return {
      ...{ id: `version ${index}`, version: states.length - index, words: 9, note: '', sentAt, fileKept: true },
      openedAt: state === 'new' ? null : 1,
      withdrawn: state === 'withdrawn',
      reviews: state === 'new' || state === 'opened' ? [] : [review],
    }
  })
  return { id: title, title, author: '', owner: '', mine: true, stage: 'writing', versions, ...more }
}

// The text '2' is no number, so that entry is dropped and the book stays unarchived. A stored 0
// archives a book without versions; a stored 2 holds for two versions, and a third brings the book
// back.
test.each<[SentVersionState[], unknown, ListFilter[]]>([
  [[], null, ['all']],
  [['withdrawn', 'opened'], {}, ['all', 'opened']],
  [['read', 'new'], { Tides: '2' }, ['all', 'returned']],
  [['new', 'returned'], {}, ['all', 'new', 'returned']],
  [[], { Tides: 0 }, ['archived']],
  [['new', 'read'], { Tides: 2 }, ['archived']],
  [['new', 'new', 'read'], { Tides: 2 }, ['all', 'new']],
])('versions %j with the archive %j pass %j', (states, stored, passed) => {
  const filters = ['all', 'new', 'opened', 'returned', 'archived'] as const
  const archived = cleanArchivedSends(stored)
  expect(filters.filter((filter) => passesFilter(book('Tides', states), filter, archived))).toEqual(passed)
})

// Book 10 and book 9 were sent at the same time, so natural title order puts 9 before 10. For own
// books a returned review ranks first; for others' books a new version does. The withdrawn one has
// no state and ranks last.
test.each<[SharedSort, boolean, string]>([
  ['sent', true, 'Gone, book 9, Book 10, Éclair'],
  ['title', true, 'book 9, Book 10, Éclair, Gone'],
  ['stage', true, 'Book 10, Gone, Éclair, book 9'],
  ['needs', true, 'Éclair, Book 10, book 9, Gone'],
  ['needs', false, 'Book 10, book 9, Éclair, Gone'],
])('sorted by %s (own books: %s): %s', (sort, mine, order) => {
  const books = [
    book('Gone', ['withdrawn'], { mine }, 9),
    book('Éclair', ['returned'], { mine, stage: 'revisions' }, 1),
    book('Book 10', ['new'], { mine }, 5),
    book('book 9', ['opened'], { mine, stage: 'published' }, 5),
  ]
  const titles = sortSharedBooks(books, sort).map(({ title }) => title)
  expect(titles.join(', ')).toBe(order)
})

test('a withdrawn version counts neither for the steps nor as a review that is back', () => {
  const tides = book('Tides', ['withdrawn', 'new', 'returned'], { stage: 'revisions' })
  // The state comes from the middle version, which is new: sent, but neither opened nor reviewed,
  // although an older review is back. The stage revisions lies past the proof and before
  // published.
  const done = stageSteps(tides).flatMap(({ label, done }) => (done ? label : []))
  expect(done).toEqual(['Sent', 'Book Details', 'Proof submitted'])
  expect(reviewBackOf({ books: [tides], at: 0 }, 'Tides')).toEqual({ reviewId: 'review 2', editor: 'Ed', version: 1 })
})
