// A group of books, as covers on a shelf or as a table.

import { bothLanguageNames, ownLanguageName } from '../../shared/book/languages'
import { BOOK_SHELVES, shelfOf } from '../../shared/book/shelves'
import { localShortDate } from '../../shared/days'
import { reviewBackTitle } from '../../shared/exchange/bookLists'
import { handedBackNoOutputSays, houseBadge } from '../../shared/house/houseName'
import {
  isReceivedCopy,
  originalTitleOf,
  ownTranslation,
  reviewBackOn,
  type Sharing,
  tellingFolder,
} from '../../shared/shelf/placement'
import type { ShelfBook } from '../../shared/shelf/shelf'
import type { ShelfStanding } from '../../shared/shelf/standing'
import { countText, dotted } from '../../shared/values'
import { BookCover } from '../design/BookCover'
import { Button, IconButton } from '../design/Button'

/**
 * Everything the covers and the table need beyond the books themselves, passed down whole. `shelf`
 * is the full list and not the group on show, because titles of originals and telling folders are
 * worked out by comparing with the other books.
 */
export interface ShelfContext {
  shelf: ShelfBook[]
  /**
   * Looked up by book id, while `duplicates` holds folders: two copies of one book can share an id
   * but not a folder.
   */
  standings: ShelfStanding
  /** The folders of books that share a title. */
  duplicates: Set<string>
  /** The ids of the books that a house has handed back. */
  handedBack: string[]
  /**
   * Decides, together with the book, whether `ReviewBackButton` has anything to show.
   */
  sharing: Sharing
  busy: boolean
  /** The id of the review that is being opened. */
  running?: string
  /**
   * The callbacks return nothing to wait for; progress comes back through `busy` and `running`.
   */
  onOpen(book: ShelfBook): void
  onOpenReview(book: ShelfBook, reviewId: string): void
  onMenu(book: ShelfBook): void
}

interface GroupProps {
  name: string
  books: ShelfBook[]
  context: ShelfContext
}

/**
 * Keys are folders, since titles and ids can repeat on a shelf. The options button stays enabled
 * for a book whose folder is missing, unlike the button that opens it, so such a book can still be
 * handled from its menu.
 */
export function Covers({ name, books, context }: GroupProps) {
  return (
    <ul className="covers" aria-label={name}>
      {books.map((book) => {
        // The caption is worked out once per book, because its short text and its tooltip have to
        // describe the same state.
        const { says, title } = stateLine(book, context.handedBack.includes(book.bookId ?? ''))
        return (
          <li
            key={book.folder}
            className={book.found ? 'slot' : 'slot is-missing'}
            aria-current={book.open || undefined}
          >
            <button type="button" className="open" {...opening(book, context)}>
              <BookCover {...book} />
              <span className="words">
                <span className="strong">{book.title}</span> <Tags book={book} context={context} />{' '}
                <span className="note cut" title={title}>
                  {says}
                </span>
              </span>
            </button>
            <ReviewBackButton book={book} context={context} />
            <IconButton
              icon="dots"
              look="more"
              label={`Options for ${book.title}`}
              disabled={context.busy}
              onClick={() => context.onMenu(book)}
            />
          </li>
        )
      })}
    </ul>
  )
}

/**
 * Shows the same books and actions as `Covers`, but spells out “open” and “folder not found”
 * beside the title, as it has no caption line from `stateLine`. A word count of null or undefined
 * leaves its cell empty, while 0 is shown as 0.
 */
export function BookTable({ name, books, context }: GroupProps) {
  return (
    <table className="table" aria-label={name}>
      <thead>
        <tr>
          <th>Title</th>
          <th>Author</th>
          <th>Series</th>
          <th className="num length">Words</th>
          <th className="num">Last Edited</th>
          <td />
        </tr>
      </thead>
      <tbody>
        {books.map((book) => (
          <tr key={book.folder} aria-current={book.open || undefined}>
            <td>
              <button type="button" className="strong" {...opening(book, context)}>
                {book.title}
              </button>
              {book.open && <span className="quiet"> · open</span>} <ReviewBackButton book={book} context={context} />{' '}
              <Tags book={book} context={context} />
              {!book.found && <span className="quiet"> · folder not found</span>}
            </td>
            <td>{book.author}</td>
            <td>{book.series && `${book.series} ${book.seriesNumber}`}</td>
            <td className="num length">{book.words?.toLocaleString()}</td>
            <td className="num">{book.changed && localShortDate(book.changed)}</td>
            <td>
              <IconButton
                icon="dots"
                label={`Options for ${book.title}`}
                disabled={context.busy}
                onClick={() => context.onMenu(book)}
              />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}

/**
 * Undefined when the book has no translation link of its own, which lets `opening` drop the
 * sentence.
 */
function translationSays(book: ShelfBook, shelf: ShelfBook[]): string | undefined {
  const link = ownTranslation(book)
  return link && `${bothLanguageNames(link.language)} translation of “${originalTitleOf(book, shelf)}”`
}

/** The props of the button that opens a book. */
function opening(book: ShelfBook, { shelf, duplicates, busy, onOpen }: ShelfContext) {
  // A missing folder disables the button and puts the old path in its tooltip. Otherwise the
  // tooltip joins the action and the translation sentence with “. ”, skipping the latter when
  // there is none: a plain book called Salt gets just “Open “Salt””.
  const { title, folder, found, open } = book
  const does = [open ? `“${title}” is open: back to its pages` : `Open “${title}”`, translationSays(book, shelf)]
  // Added only for a shared title, where the name alone would not tell which copy the button
  // opens.
  const which = duplicates.has(folder) ? ` (the one in ${folder})` : ''
  return {
    title: found ? does.filter(Boolean).join('. ') + which : `The folder is not where it was: ${folder}`,
    disabled: busy || !found,
    // An already open book goes through the same callback; only the wording of the tooltip
    // differs.
    onClick: () => onOpen(book),
  }
}

/**
 * Renders nothing when no review has come back for this book. The running label is matched by
 * review id, so among several such buttons just the one being opened says “Opening…”.
 */
function ReviewBackButton({ book, context }: { book: ShelfBook; context: ShelfContext }) {
  const review = reviewBackOn(book, context.sharing)
  if (!review) return null
  const title = reviewBackTitle(review, book.title)
  return (
    <Button
      title={title}
      aria-label={`Review back: ${title}`}
      disabled={context.busy || !book.found}
      onClick={() => context.onOpenReview(book, review.reviewId)}
    >
      {context.running === review.reviewId ? 'Opening…' : 'Review back'}
    </Button>
  )
}

/**
 * Each of the three helpers gives a caption or undefined, and undefined renders nothing, so the
 * order here is the order on screen. The caption text serves as the key.
 */
function Tags({ book, context }: { book: ShelfBook; context: ShelfContext }) {
  const tags = [translationTag(book, context.shelf), ownerTag(book, context.standings), folderTag(book, context.shelf)]
  return tags.map(
    (tag) =>
      tag && (
        <span key={tag.says} className="tag" title={tag.title}>
          {tag.says}
        </span>
      ),
  )
}

interface Caption {
  says: string
  title?: string
}

/**
 * Translations are listed together whatever their stage, so the tag carries the stage. Both a
 * translation link and a known stage are needed; without either there is no tag.
 */
function translationTag(book: ShelfBook, shelf: ShelfBook[]): Caption | undefined {
  const link = ownTranslation(book)
  const stage = BOOK_SHELVES.find(({ id }) => id === shelfOf(book.shelf))
  if (!link || !stage) return undefined
  // The completed label is used bare, while any other label X reads “the X stage” within the
  // sentence.
  const where = stage.id === 'completed' ? stage.label : `the ${stage.label} stage`
  return {
    says: `${ownLanguageName(link.language)} · ${stage.label}`,
    title: `${translationSays(book, shelf)}, on ${where}. Its ⋯ menu moves it to another stage; it stays under Translations.`,
  }
}

/**
 * Appears only when `tellingFolder` finds a folder name worth showing. The tag has that short name
 * and the tooltip the full path.
 */
function folderTag(book: ShelfBook, shelf: ShelfBook[]): Caption | undefined {
  const folder = tellingFolder(book, shelf)
  if (!folder) return undefined
  return { says: `In ${folder}`, title: `This one is in ${book.folder}. Your shelf has another that looks the same.` }
}

/**
 * Tells whose the book is on the server. A book without a known standing gets no tag, and neither
 * does a received copy.
 */
function ownerTag(book: ShelfBook, standings: ShelfStanding): Caption | undefined {
  const known = standings[book.bookId ?? '']
  if (!known || isReceivedCopy(book)) return undefined
  const { standing, ownerEmail } = known
  const { title } = book
  if (standing === 'house')
    return { says: 'House book', title: `On Pellow Press’s server, a publishing house manages “${title}”.` }
  if (standing === 'other')
    return {
      says: 'Someone else’s book',
      title: `On Pellow Press’s server, “${title}” belongs to another account. This folder is a copy on this computer.`,
    }
  // Any standing not handled above ends here without a tag, so a new kind stays silent until it
  // gets its own branch.
  if (standing !== 'editor') return undefined
  return {
    says: ownerEmail ? `Owned by ${ownerEmail.split('@')[0]}` : 'Someone else’s book',
    title: `Your copy. On Pellow Press’s server, “${title}” belongs to ${ownerEmail || 'another account'}, and you are on it (as its editor or its publisher): their own copy is theirs to share, order, publish and submit for review.`,
  }
}

/**
 * Cases are tried in order: a missing folder wins over all else, then a review copy, then house
 * books and one's own. `versions` defaults to 1, so a book without that count mentions no other
 * versions.
 */
function stateLine(book: ShelfBook, handedBack: boolean): Caption {
  const { found, open, author, words, version, versions = 1, house, houseName } = book
  if (!found) return { says: 'Folder not found' }
  // Adds the version and the open mark after the given parts. A closed copy of version 2 by Cy
  // reads “From Cy · v2”.
  const line = (...parts: (string | false | undefined)[]) => dotted(...parts, version && `v${version}`, open && 'open')
  // Null means that no count is known yet, which is different from a book of 0 words.
  const length = words === null ? 'not opened yet' : countText(words, 'word')

  // A version without a house marks a copy sent for review. House books can have a version too, so
  // they must be kept out of this branch.
  if (version && !house) {
    // `versions` includes this copy, hence the subtraction: 3 versions give 2 others and “are”, 2
    // give 1 other and “is”, and 1 adds nothing.
    const others =
      versions > 1
        ? `. ${countText(versions - 1, 'other version')} ${versions > 2 ? 'are' : 'is'} in a folder of its own, off the shelf; the Dashboard’s Books you are editing opens any of them.`
        : ''
    return {
      says: line(author ? `From ${author}` : 'Review copy'),
      title: `Sent to you to review${author && ` by ${author}`}: your copy of version ${version}, ${length}${others}`,
    }
  }
  // Falsy for a book without a house, which leaves the tooltip empty further down.
  const badge = house && houseBadge(houseName, handedBack)
  // An uncounted book can't show a length, so it says “Open now” or its author instead. In the
  // tooltip a handed-back book is tested first, since its wording replaces the promise that
  // changes go back to the house.
  return {
    says: words === null ? (open ? 'Open now' : author) : line(badge, length),
    title:
      badge && handedBack
        ? handedBackNoOutputSays(houseName)
        : badge &&
          `${badge}: your copy of version ${version ?? 1}. What you change goes back to the house as suggestions.`,
  }
}
