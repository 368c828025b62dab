// The account's own books that are shared, with their versions and the reviews that came back.

import { useState } from 'react'
import { formatDateTime } from '../../../shared/days'
import { latestVersion, reviewBackTitle } from '../../../shared/exchange/bookLists'
import {
  type ExchangeBook,
  type ExchangeReview,
  type ExchangeVersion,
  reviewsBack,
} from '../../../shared/exchange/dashboard'
import { type ExchangePerson, sharedPeople } from '../../../shared/exchange/people'
import { countText } from '../../../shared/values'
import { IconButton, LinkButton } from '../../design/Button'
import { Empty } from '../../design/messages'
import { SharedWithList } from '../../details/SharedWithList'
import { openServerReview } from '../receiving'
import { ActionButton } from './actions'
import { ArchiveButton, ArchivedTag, BookCard, BookList, type ListChoices, Stage } from './BookList'
import { Section, SendersNote, StageSteps, VersionCells, VersionStatus } from './parts'

/**
 * How many entries from the front of a book's version list stay in sight before the rest are
 * folded away. The texts under the list say "two newest" in words, so they must change together
 * with this number.
 */
const VERSIONS_SHOWN = 2

interface Props {
  books: ExchangeBook[]
  /**
   * Keyed by book id. A book without an entry here is one whose people have not been read yet,
   * which is not the same as an empty list.
   */
  people: Record<string, ExchangePerson[]>
  choices: ListChoices
}

/**
 * Hands the same books to BookList in two forms, as table rows and as cards, and both end in
 * Details. Names and addresses both go into namesOf, and a book whose people are not read yet
 * contributes none.
 */
export function WithYourEditorSection({ books, people, choices }: Props) {
  return (
    <Section title="With your editor" says="books you have shared, with an editor or a fellow author">
      {books.length > 0 ? (
        <BookList
          books={books}
          choices={choices}
          namesOf={({ id }) => sharedPeople(people[id] ?? []).flatMap(({ name, email }) => [name, email])}
          rows={(book) => <SharedBookRow key={book.id} book={book} people={people[book.id]} />}
          card={(book) => (
            <BookCard key={book.id} book={book}>
              <Details book={book} people={people[book.id]} />
            </BookCard>
          )}
        />
      ) : (
        <Empty
          icon="send"
          says="You have not sent a book through the app yet. Open your book and choose Editing > Send to Editor."
        />
      )}
    </Section>
  )
}

interface BookProps {
  book: ExchangeBook
  /** Undefined while they are being read. */
  people: ExchangePerson[] | undefined
}

/**
 * A table row that unfolds into a second row with the same Details a card shows. Its cells speak
 * of one version and at most one returned review; the others are reached by unfolding.
 */
function SharedBookRow({ book, people }: BookProps) {
  // Details is mounted only while this is true, so folding the row also forgets whether all
  // versions were being shown.
  const [unfolded, setUnfolded] = useState(false)
  const latest = latestVersion(book)
  // When latestVersion finds nothing, the first entry of the list stands in, so the row can still
  // report on it. With an empty list this is undefined, and the cells fall back to "Nothing sent
  // yet".
  const version = latest ?? book.versions[0]
  // Only the first review that reviewsBack gives gets a button in the row; it is undefined when
  // none is back, and then no button is drawn.
  const review = reviewsBack(book)[0]
  const addresses = sharedPeople(people ?? []).map(({ email }) => email)
  // Only the first address is printed and the rest are counted: three addresses show as the first
  // one and "+2", with all three in the cell's title. With no address, people tells "Nobody yet"
  // (read, but empty) from "…" (still being read).
  const [first, ...others] = addresses
  return (
    <>
      <tr>
        <td>
          <IconButton
            icon={unfolded ? 'chevron-down' : 'chevron-right'}
            label={`${unfolded ? 'Hide' : 'Show'} the details of “${book.title}”`}
            title={unfolded ? 'Hide the details' : 'Show its versions, reviews and who it is shared with'}
            aria-expanded={unfolded}
            onClick={() => setUnfolded(!unfolded)}
          />
        </td>
        <td className="book">
          <b>{book.title}</b> <ArchivedTag book={book} />
          <SendersNote note={version?.note} />
        </td>
        <td className="when-wide" title={addresses.join(', ')}>
          <span className="addresses">
            {first ? (
              <span className="cut">{first}</span>
            ) : (
              <span className="quiet">{people ? 'Nobody yet' : '…'}</span>
            )}
            {others.length > 0 && ` +${others.length}`}
          </span>
        </td>
        <VersionCells version={version} />
        <td className="day">{version && formatDateTime(version.sentAt)}</td>
        <td>{version ? <VersionStatus version={version} reader="author" /> : 'Nothing sent yet'}</td>
        <td>
          <Stage book={book} />
        </td>
        <td className="end">
          {review && <ReviewButton review={review} book={book} title={reviewBackTitle(review, book.title)} />}
          <ArchiveButton book={book} />
        </td>
      </tr>
      {unfolded && (
        <tr className="under">
          <td />
          <td colSpan={8}>
            <Details book={book} people={people} />
          </td>
        </tr>
      )}
    </>
  )
}

/**
 * Used by both the unfolded row and the card. An undefined people list is passed on as an empty
 * one, so the empty text has to say whether the server has answered.
 */
function Details({ book, people }: BookProps) {
  return (
    <div className="stack details">
      <StageSteps book={book} />
      {book.versions.length > 0 ? <Versions book={book} /> : <p className="quiet">Nothing has been sent yet.</p>}
      <div>
        <h3 className="heading">Shared with</h3>
        <SharedWithList people={people ?? []} empty={people ? 'Nobody yet.' : 'Asking the server…'} />
      </div>
    </div>
  )
}

/**
 * Lists the versions with the older ones folded, except those whose review still waits, so that
 * folding cannot hide a review the author has not dealt with.
 */
function Versions({ book }: { book: ExchangeBook }) {
  const { versions } = book
  const [showAll, setShowAll] = useState(false)
  // Holds version numbers, not ids, because that is what a returned review is matched by in the
  // filter below.
  const waiting = new Set(reviewsBack(book).map(({ version }) => version))
  // The index test relies on the newest version coming first. With versions 4, 3, 2, 1 and a
  // review waiting on 1, the list keeps 4, 3 and 1 and folds only 2; when nothing waits, it folds
  // 2 and 1.
  const inSight = versions.filter(({ version }, index) => index < VERSIONS_SHOWN || waiting.has(version))
  // Counted against the folded list even while everything is shown, so the link stays in place and
  // can fold the list again. Zero means there is nothing to fold, and neither link nor explanation
  // appears.
  const folded = versions.length - inSight.length
  return (
    <ul className="entries">
      {(showAll ? versions : inSight).map((version) => (
        <VersionEntry key={version.id} version={version} book={book} />
      ))}
      {folded > 0 && (
        <li>
          <p className="say">
            <LinkButton onClick={() => setShowAll(!showAll)}>
              {showAll ? 'Show the two newest only' : `Show ${countText(folded, 'earlier version')}`}
            </LinkButton>{' '}
            <span className="quiet">
              · the two newest versions’ files are kept on the server; earlier ones keep their record and their reviews
            </span>
          </p>
        </li>
      )}
    </ul>
  )
}

/**
 * One version with the reviews that came back for it, each with its own button, so an older review
 * can be opened even when the table row offers another.
 */
function VersionEntry({ version, book }: { version: ExchangeVersion; book: ExchangeBook }) {
  // A withdrawn version does not also get the "file no longer kept" remark; that is only for files
  // that are gone without a withdrawal.
  const { words, sentAt, fileKept, withdrawn, note, reviews } = version
  return (
    <li>
      <div className="say">
        <b>Version {version.version}</b>{' '}
        <span className="quiet">
          {countText(words, 'word')} · sent {formatDateTime(sentAt)}
          {!fileKept && !withdrawn && ' · file no longer kept'}
        </span>{' '}
        · <VersionStatus version={version} reader="author" />
        <SendersNote note={note} />
        {reviews.map((review) => (
          <div key={review.id} className="inline review">
            <p>
              Review from <b>{review.editor || 'your editor'}</b>, {formatDateTime(review.returnedAt)}:{' '}
              {countText(review.changes, 'change')}
              {review.remarks > 0 && `, ${countText(review.remarks, 'remark')}`}
              {review.byHand > 0 && `, ${review.byHand} to do by hand`}
            </p>
            <ReviewButton review={review} book={book} />
          </div>
        ))}
      </div>
    </li>
  )
}

/**
 * The review's id is also the action id, so when a row is unfolded and shows the same review
 * twice, both buttons read "Opening…" together. The title is left out in the version list, where
 * the sentence beside the button already says whose review it is.
 */
function ReviewButton({ review, book, title }: { review: ExchangeReview; book: ExchangeBook; title?: string }) {
  // A review without an opening time gets the primary look and "Open Review"; after that the
  // button turns plain and reads "Open Again".
  const { id, openedAt } = review
  return (
    <ActionButton
      title={title}
      look={openedAt ? undefined : 'primary'}
      actionId={id}
      action={(root) => openServerReview(root, id, book.title)}
      working="Opening…"
    >
      {openedAt ? 'Open Again' : 'Open Review'}
    </ActionButton>
  )
}
