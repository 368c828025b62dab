// Whole books that editors give to authors, from both sides.

import { localShortDate } from '../../../shared/days'
import { groupSentBooks, type SentBook, type SentBookGroup } from '../../../shared/exchange/dashboard'
import { Empty } from '../../design/messages'
import { takeSentBook } from '../receiving'
import { ActionButton } from './actions'
import { Section, SendersNote, Status } from './parts'

/**
 * Disappears entirely without books, so it can sit on a page beside other lists. A missing opening
 * time decides three things at once: the "New" status, the primary button and its label.
 */
export function BooksGivenToMe({ books }: { books: SentBook[] }) {
  if (books.length === 0) return null
  return (
    <Section
      title="Books sent to you"
      says="by an editor: a book they set up for you, or a whole revised copy of yours"
    >
      <table className="table">
        <thead>
          <tr>
            <Heads who="From" />
            <td />
          </tr>
        </thead>
        <tbody>
          {books.map((book) => (
            <tr key={book.id}>
              <BookCells who={book.from || 'Your editor'} book={book} />
              <td className="day">{localShortDate(book.sentAt)}</td>
              <td>
                <Status waiting={!book.openedAt}>{book.openedAt ? 'Opened' : 'New'}</Status>
              </td>
              <td className="end">
                <ActionButton
                  look={book.openedAt ? undefined : 'primary'}
                  actionId={book.id}
                  action={(root) => takeSentBook(root, book.id)}
                  working="Opening…"
                >
                  {book.openedAt ? 'Open Again' : 'Open'}
                </ActionButton>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </Section>
  )
}

/**
 * Unlike the receiving side, an empty list gets a message of its own. Repeated sendings are merged
 * by groupSentBooks, so a row stands for a group and is keyed by its latest sending.
 */
export function BooksIGave({ books }: { books: SentBook[] }) {
  if (books.length === 0) return <Empty icon="send" says="You have not given a book to an author yet." />
  return (
    <Section title="Books you sent to authors">
      <table className="table">
        <thead>
          <tr>
            <Heads who="To" />
          </tr>
        </thead>
        <tbody>
          {groupSentBooks(books).map((group) => (
            <GivenRow key={group.latest.id} {...group} />
          ))}
        </tbody>
      </table>
    </Section>
  )
}

/**
 * Shows the latest sending of a group and adds what it would otherwise hide: how often the book
 * was sent, and whether an earlier sending was opened.
 */
function GivenRow({ latest, times, firstAt, openedEarlier }: SentBookGroup) {
  // Compares the days as printed, not the moments. Sendings at nine and at noon of one day read
  // "Sent 2 times that day"; if the first was on another day, that day is named instead.
  const [day, firstDay] = [localShortDate(latest.sentAt), localShortDate(firstAt)]
  return (
    <tr>
      <BookCells who={latest.toEmail} book={latest} />
      <td className="day">
        {day}{' '}
        {times > 1 && (
          <span className="note">
            {day === firstDay ? `Sent ${times} times that day` : `Sent ${times} times, first on ${firstDay}`}
          </span>
        )}
      </td>
      <td>
        {latest.openedAt ? `Opened ${localShortDate(latest.openedAt)}` : 'Not opened yet'}{' '}
        {openedEarlier && <span className="note">An earlier one was opened {localShortDate(openedEarlier)}</span>}
      </td>
    </tr>
  )
}

/**
 * Five headings for both tables. The receiving table adds an empty sixth for its button, and rows
 * must fill the columns in this order.
 */
function Heads({ who }: { who: string }) {
  return (
    <>
      <th>{who}</th>
      <th>Book</th>
      <th className="num when-wide">Words</th>
      <th>Sent</th>
      <th>Status</th>
    </>
  )
}

/**
 * Fills the first three columns of Heads: who, book and words. The caller adds the sent and status
 * cells itself, because the two sides word them differently.
 */
function BookCells({ who, book }: { who: string; book: SentBook }) {
  return (
    <>
      <td className="who">{who}</td>
      <td className="book">
        <b>{book.title}</b> <SendersNote note={book.note} />
      </td>
      <td className="num when-wide">{book.words.toLocaleString()}</td>
    </>
  )
}
