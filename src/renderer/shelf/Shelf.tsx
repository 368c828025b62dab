// One part of the Bookshelf that lists books: its bar, its groups, and what the author does with a book.

import { Fragment, useEffect, useRef, useState } from 'react'
import { isBookShelf, shelfOf } from '../../shared/book/shelves'
import { mayGoInHouse } from '../../shared/house/wording'
import { authorFilter, bookMatches, ownerFilter, type ShelfFilter, typeFilter } from '../../shared/shelf/filters'
import {
  groupShelfBooks,
  groupTranslations,
  SHELF_SORTS,
  type ShelfGroup,
  sortShelfBooks,
  TRANSLATION_SORTS,
} from '../../shared/shelf/orders'
import {
  booksIn,
  duplicateTitleFolders,
  isReceivedCopy,
  type ShelfPart,
  standsOnOwnShelf,
} from '../../shared/shelf/placement'
import type { ShelfBook } from '../../shared/shelf/shelf'
import { isOwnStanding, type ShelfStanding } from '../../shared/shelf/standing'
import { dotted } from '../../shared/values'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { optionsOf, SearchInput, Select } from '../design/fields'
import { Icon } from '../design/Icon'
import { useLocal } from '../design/localStorage'
import { Empty, NotLoaded, Waiting } from '../design/messages'
import { Choices } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { sharingOf } from '../exchange/editing/state'
import { openServerReview } from '../exchange/receiving'
import { shareWithAuthor } from '../exchange/sending'
import { exchangeDashboardOf } from '../exchange/state'
import { managesHere, putInHouse } from '../house/state'
import { editingOffered, openRequestEditing } from '../orders/editingRequests'
import { houseAccessOf } from '../root/houseAccess'
import { openBook, shelfListOf } from '../root/shelf'
import { useGetRoot, useRoot } from '../root/useRoot'
import { RemoveDialog, SeriesDialog } from './bookDialogs'
import { BookTable, Covers, type ShelfContext } from './books'
import { shelfViewOf } from './state'

/**
 * Typed as a full record, so a new shelf part does not compile until it has its text here. The
 * empty text is for a part with no books at all; when filters hide them, another message is shown.
 */
const PARTS: Record<ShelfPart, { note?: string; empty: string }> = {
  draft: { empty: 'No drafts yet. Start one with New Book at the top, or open one with File > Open Book….' },
  proof: { note: 'books you are proofing', empty: 'No books here yet. Put one here from the ⋯ menu on its cover.' },
  completed: {
    note: 'books you have published',
    empty: 'No published books yet. Put one here from the ⋯ menu on its cover.',
  },
  archived: {
    note: 'books put away',
    empty:
      'Nothing archived. To put a book away, choose Archived from the ⋯ menu on its cover; it comes back the same way.',
  },
  shared: {
    note: 'yours are also on their own shelves',
    empty:
      'Nothing shared yet. A book of yours appears here once you invite someone to it or send it to an editor (Editing); it stays on its own shelf too. A book someone sends you to review is here alone, under Shared with you.',
  },
  translations: {
    note: 'each with its language and stage',
    empty:
      'No translations yet. Open a book and choose File > Make a Translation; the translation is kept here, apart from your other shelves.',
  },
}

/**
 * The values must stay among those given to useLocal in Shelf, where 'list' picks the table and
 * anything else the covers.
 */
const VIEWS = [
  {
    value: 'covers',
    children: (
      <>
        <Icon name="covers" />
        Covers
      </>
    ),
  },
  {
    value: 'list',
    children: (
      <>
        <Icon name="list" />
        List
      </>
    ),
  },
] as const

/**
 * Covers both views, of which one is on the page at a time: the button on a cover, or the one in a
 * table row's last cell. They come in document order, so a position here can be matched with a
 * book's position in the groups.
 */
const optionsButtons = (page: HTMLElement | null) => [
  ...(page?.querySelectorAll<HTMLElement>('.slot > .more, tbody td:last-child > button') ?? []),
]

/**
 * Keeps the order it is given within each half. Empty halves are dropped, so no heading stands
 * over nothing and the first book's folder can serve as the group's key.
 */
function groupShared(books: ShelfBook[]): ShelfGroup[] {
  return [
    { label: 'Shared by you', books: books.filter((book) => !isReceivedCopy(book)) },
    { label: 'Shared with you', books: books.filter(isReceivedCopy) },
  ].filter((group) => group.books.length > 0)
}

/**
 * One component serves every part of the Bookshelf. The whole shelf is narrowed to the part, then
 * by search and filters, then sorted into groups. Search text and open dialogs are local state,
 * while filters and sort orders come from the shared shelf view.
 */
export function Shelf({ part, name, standings }: { part: ShelfPart; name: string; standings: ShelfStanding }) {
  const root = useGetRoot()
  const list = useRoot(shelfListOf)
  const choices = useRoot(shelfViewOf)
  const sharing = useRoot(sharingOf)
  const handedBack = useRoot((root) => houseAccessOf(root).closed)
  const exchange = useRoot(exchangeDashboardOf)
  const { signedIn } = useRoot((root) => root.account)
  const [view, setView] = useLocal('shelf.view', ['covers', 'list'])
  const [search, setSearch] = useState('')
  // The dialog that a menu choice called for, with its book. While it is set, the focus effect
  // below waits.
  const [asked, setAsked] = useState<{ for: 'series' | 'remove'; book: ShelfBook }>()
  const { busy, running, problem, attempt } = useAttempt()
  const page = useRef<HTMLDivElement>(null)
  // The position of the book whose menu was last used, counted across all groups. Undefined means
  // no focus needs restoring.
  const [menuPlace, setMenuPlace] = useState<number>()

  // A book that leaves the part takes its focused button along, so the focus goes to the book in its place.
  useEffect(() => {
    // The book may leave only when the change ends or the dialog closes, so the position is kept
    // until both are over.
    if (menuPlace === undefined || busy || asked) return
    const buttons = optionsButtons(page.current)
    // The browser moves the focus to the body when the focused element is removed; if it is
    // anywhere else, it is left alone. Say the last of three books leaves: the place is 2, only
    // buttons 0 and 1 remain, and the last of them gets the focus.
    if (document.activeElement === document.body) (buttons[menuPlace] ?? buttons.at(-1))?.focus()
    setMenuPlace(undefined)
  }, [menuPlace, busy, asked])

  const isLoaded = list.value !== undefined
  // An author who comes back from a book far down looks for the next one there.
  useEffect(() => {
    // Depends on whether there is a list, not on the list itself, so a reload that replaces the
    // books does not scroll the page again.
    if (isLoaded) bringIntoView(page.current?.querySelector<HTMLElement>('[aria-current]') ?? null)
  }, [isLoaded])

  const shelf = list.value ?? []
  // The options are worked out from the whole shelf, not from this part, so they do not change
  // from one part to the next. Each filter carries its options, its value, its test and the words
  // for the empty message.
  const filters = {
    whose: ownerFilter(shelf, standings, choices.whose),
    type: typeFilter(shelf, choices.type),
    author: authorFilter(shelf, choices.author),
  }
  const held = booksIn(part, shelf, sharing)
  // A book must pass the search and all three filters. The books before this step are kept apart,
  // because the empty message differs between a part with nothing in it and one where nothing
  // matches.
  const shown = held.filter(
    (book) => bookMatches(book, search) && Object.values(filters).every(({ passes }) => passes(book)),
  )
  // Which of the author's books are shared, only the server knows.
  const unanswered = part === 'shared' && held.length === 0 && signedIn && !exchange.value
  // The search term and each filter's words, joined for the empty message. A blank search gives an
  // empty entry.
  const narrowedBy = [search.trim() && `“${search.trim()}”`, ...Object.values(filters).map(({ says }) => says)]

  // Called for drawing and again when a menu opens, so both count books in the same order.
  // Translations have an order of their own and are given the whole shelf as well as the shown
  // books.
  function groups(): ShelfGroup[] {
    if (shown.length === 0) return []
    if (part === 'translations') return groupTranslations(shown, choices.translationsOrder, shelf)
    if (part === 'shared') return groupShared(sortShelfBooks(shown, choices.order))
    return groupShelfBooks(shown, choices.order)
  }

  // Success leaves the bookshelf, so the area tells whether the opening worked. After a failure
  // the list is read again, so that a book whose folder has gone does not linger.
  async function open({ folder }: ShelfBook): Promise<void> {
    await attempt(() => openBook(root(), folder))
    // Still here, so it failed. The book's folder may have gone.
    if (root().area === 'bookshelf') await list.reload()
  }

  // Opens a book's menu and carries out the choice. What the menu may offer is settled here from
  // the book, its standing and the account, and is passed along as flags.
  async function openBookMenu(book: ShelfBook): Promise<void> {
    const { api, bookSession, account } = root()
    // Taken before the menu opens, because the choice may take the book off this part and its old
    // position could no longer be found.
    const place = groups()
      .flatMap(({ books }) => books)
      .indexOf(book)
    const standing = standings[book.bookId ?? '']
    // A house's copy may stand among the author's books, and is still not theirs to send anywhere.
    const maySend = book.found && !isReceivedCopy(book)
    // A book whose words are null cannot be moved to another shelf. Review asks for more than
    // sharing: the author's own standing as well as editing being on offer. Sharing is only for a
    // signed-in publisher account. A received copy gets no owner, whatever its standing says.
    const choice = await api.shelfBookMenu(book.folder, {
      shelf: shelfOf(book.shelf),
      canMove: book.words !== null,
      copy: isReceivedCopy(book) && !standsOnOwnShelf(book, shelf),
      review: maySend && editingOffered(root()) && isOwnStanding(standing),
      toHouse: managesHere(root()) && mayGoInHouse(book),
      share: maySend && account.signedIn && account.kind === 'publisher',
      owner: isReceivedCopy(book) ? undefined : standing?.ownerEmail,
    })
    // Series and remove only open a dialog, which does the work. The others run through attempt,
    // which shows them as busy and reports a failure. A choice that is the name of a shelf moves
    // the book there, and the list is reloaded only after the move has succeeded.
    if (choice === 'series' || choice === 'remove') setAsked({ for: choice, book })
    else if (choice === 'review') await attempt(() => openRequestEditing(root(), book.folder))
    else if (choice === 'share') await attempt(() => shareWithAuthor(root(), book.folder))
    else if (choice === 'house') await attempt(() => putInHouse(root(), book.folder))
    else if (isBookShelf(choice)) await attempt(() => bookSession.setBookShelf(book.folder, choice).then(list.reload))
    // Set for dialogs too, where the effect waits until they close. A menu closed without a choice
    // moves no book and needs no focus restored.
    if (choice) setMenuPlace(place)
  }

  // What both views need beyond their own books. Duplicates are looked for on the whole shelf, so
  // a title shared with a book in another part still counts, and the remove dialog is told of it
  // as well.
  const context: ShelfContext = {
    shelf,
    standings,
    duplicates: duplicateTitleFolders(shelf),
    handedBack,
    sharing,
    busy,
    running,
    onOpen: open,
    onOpenReview: ({ title }, id) => attempt(() => openServerReview(root(), id, title), id),
    onMenu: openBookMenu,
  }
  // Both views take the same props, so the rest of the page does not depend on which one is
  // chosen.
  const Books = view === 'list' ? BookTable : Covers
  const close = () => setAsked(undefined)

  return (
    <>
      <div className="finder">
        <SearchInput
          label="Find a book by its title, author or series"
          placeholder="Find a book"
          value={search}
          onChange={setSearch}
        />
        <Filters {...filters} />
        <SortBy translations={part === 'translations'} />
        <span className="spacer" />
        <Choices label="Show the books as" options={VIEWS} value={view} onChange={setView} />
      </div>
      <div ref={page} className="pad">
        <Problem says={problem ?? list.problem} ref={bringIntoView} />
        {!problem && !list.problem && !unanswered && <Problem says={exchange.problem} />}
        {!list.value && !list.problem && <Waiting says="Reading the shelf…" />}
        {list.value && PARTS[part].note && <p className="note">{PARTS[part].note}</p>}
        {groups().map(({ label, books }) => (
          <Fragment key={books[0]?.folder}>
            {label && <h2 className="heading">{label}</h2>}
            <Books name={label ?? name} books={books} context={context} />
          </Fragment>
        ))}
        {list.value && unanswered && <NotLoaded says="Asking the server…" {...exchange} />}
        {list.value && shown.length === 0 && !unanswered && (
          <Empty says={held.length > 0 ? `No book here matches ${dotted(...narrowedBy)}.` : PARTS[part].empty}>
            {part === 'draft' && held.length === 0 && <Button onClick={() => root().openNewBook()}>New Book…</Button>}
          </Empty>
        )}
      </div>
      {asked?.for === 'series' && <SeriesDialog book={asked.book} shelf={shelf} onClose={close} />}
      {asked?.for === 'remove' && (
        <RemoveDialog book={asked.book} isDuplicate={context.duplicates.has(asked.book.folder)} onClose={close} />
      )}
    </>
  )
}

/**
 * Its props are the three filters themselves, so they can be read by key, and the same key tells
 * the shared state which choice to change.
 */
function Filters(filters: Record<'whose' | 'type' | 'author', ShelfFilter>) {
  const { choose } = useRoot(shelfViewOf)
  const { says, value } = filters.author
  // A filter without options is left out altogether; an empty select would offer nothing to pick.
  const select = (key: keyof typeof filters, label: string, title: string) =>
    filters[key].options.length > 0 && (
      <Select
        label={label}
        title={title}
        options={filters[key].options}
        value={filters[key].value}
        onChange={(value) => choose(key, value)}
      />
    )
  return (
    <>
      {select(
        'whose',
        'Whose books to show',
        'Show: whose books. Your own, the House Library’s, public-domain books (Book Details’ Public domain box), others’ books (your editor’s copies), or all',
      )}
      {select('type', 'Which kind of book to show', 'Type: the type of book, as Book Details has it (Type of book)')}
      {select(
        'author',
        'Author: the books by one author',
        `Author: the books by one author${says === value ? ` (${value})` : ''}. Names spelled alike are one; File > Merge Author Names… makes them one on the books.`,
      )}
    </>
  )
}

/**
 * The two orders are stored apart, so sorting the translations leaves the order of the other
 * shelves as it was. Both are kept in the shared view state, and Shelf reads them there when it
 * builds its groups.
 */
function SortBy({ translations }: { translations: boolean }) {
  const { order, translationsOrder, choose } = useRoot(shelfViewOf)
  return translations ? (
    <Select
      label="Sort translations by"
      title="Sort by: the book each was translated from, or language"
      options={optionsOf(TRANSLATION_SORTS)}
      value={translationsOrder}
      onChange={(value) => choose('translationsOrder', value)}
    />
  ) : (
    <Select
      label="Sort by"
      title="Sort by"
      options={optionsOf(SHELF_SORTS)}
      value={order}
      onChange={(value) => choose('order', value)}
    />
  )
}
