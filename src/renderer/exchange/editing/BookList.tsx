// What the list of the account's own shared books and the list of other people's books have in common.

import { type ReactNode, useEffect, useState } from 'react'
import {
  isArchivedSend,
  type ListFilter,
  passesFilter,
  SHARED_SORTS,
  type SharedSort,
  sortSharedBooks,
} from '../../../shared/exchange/bookLists'
import { BOOK_STAGES, type ExchangeBook, STAGE_LABELS } from '../../../shared/exchange/dashboard'
import { foldCase } from '../../../shared/foldCase'
import { Button, IconButton } from '../../design/Button'
import { SearchInput, Select } from '../../design/fields'
import { Icon } from '../../design/Icon'
import { useLocal } from '../../design/localStorage'
import { Empty } from '../../design/messages'
import { Choices } from '../../design/OneOf'
import { SortHead } from '../../design/SortHead'
import { useGetRoot, useRoot } from '../../root/useRoot'
import { reloadExchange } from '../state'
import { useActions } from './actions'
import { archiveOf } from './state'

/** By the prefix of each list's keys in local storage. */
const LISTS = {
  shared: {
    firstSort: 'sent',
    filters: { all: 'All', new: 'Not opened', opened: 'Opened', returned: 'Review back' },
    searchFor: 'Find a book or a person',
    searchLabel: 'Find a book or a person it is shared with',
    sortLabel: 'Sort by',
    viewLabel: 'Show the books as',
    who: <th className="when-wide">Shared with</th>,
  },
  editing: {
    firstSort: 'needs',
    filters: { all: 'All', new: 'New', opened: 'Opened', returned: 'Returned' },
    searchFor: 'Find a book or an author',
    searchLabel: 'Find an author or a book',
    sortLabel: 'Order the books sent to you by',
    viewLabel: 'Show the books sent to you as',
    who: <th>From</th>,
  },
} as const

/**
 * Object.keys is typed as returning plain strings, hence the cast. The key order of SHARED_SORTS
 * is also the order of the sort menu.
 */
const SORTS = Object.keys(SHARED_SORTS) as SharedSort[]
/**
 * “archived” is a filter too, but it has a button of its own that shows up only when something is
 * archived.
 */
const FILTERS = ['all', 'new', 'opened', 'returned'] as const

/**
 * Generic so that “list” and “cards” keep their literal types and the options fit the type of the
 * view they set.
 */
const viewOption = <Value extends string>(value: Value, icon: 'list' | 'covers', label: string) => ({
  value,
  children: (
    <>
      <Icon name={icon} />
      {label}
    </>
  ),
})
const VIEWS = [viewOption('list', 'list', 'List'), viewOption('cards', 'covers', 'Cards')]

export type ListChoices = ReturnType<typeof useListChoices>

/**
 * Kept apart from BookList so that a component above the list can own the state: it then outlasts
 * the list being taken off the screen. Search and filter last as long as that owner; sort and view
 * go through useLocal under keys such as `shared.sort`, so the two lists do not overwrite each
 * other.
 */
export function useListChoices(list: keyof typeof LISTS) {
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<ListFilter>('all')
  // The list's own first sort leads the array: “sent” for the account's books, “needs” for other
  // people's.
  const [sort, setSort] = useLocal<SharedSort>(`${list}.sort`, [LISTS[list].firstSort, ...SORTS])
  const [view, setView] = useLocal(`${list}.view`, ['list', 'cards'])
  return { list, search, setSearch, filter, setFilter, sort, setSort, view, setView }
}

interface Props {
  books: ExchangeBook[]
  choices: ListChoices
  /** What the search looks through besides the title. */
  namesOf(book: ExchangeBook): string[]
  /** Both return an element with a key. */
  rows(book: ExchangeBook): ReactNode
  card(book: ExchangeBook): ReactNode
  /** Between the tools and the books. */
  children?: ReactNode
}

/**
 * Narrows the books in steps: filter, then search, then sort. The two callbacks draw the result,
 * one for the table and one for the cards, so the same tools serve both lists whatever their rows
 * contain.
 */
export function BookList({ books, choices, namesOf, rows, card, children }: Props) {
  const { archived } = useRoot(archiveOf)
  const { list, search, filter, setFilter, sort, view } = choices
  const texts = LISTS[list]
  // Also gives the counts beside the filters, which therefore take no notice of the search: if two
  // books pass “New”, it stays “New 2” while a search shows just one of them.
  const passing = (filter: ListFilter) => books.filter((book) => passesFilter(book, filter, archived))
  const archivedCount = passing('archived').length
  // The Archived button disappears once nothing is archived. Without this step, unarchiving the
  // last book would leave an empty list and no pressed button to leave it by. The effect runs
  // after the render, so “Nothing is archived.” can still be drawn for a moment.
  useEffect(() => {
    if (filter === 'archived' && archivedCount === 0) setFilter('all')
  }, [filter, archivedCount, setFilter])

  // Folded once here and compared with texts folded the same way. An empty search lets each book
  // through, since every string includes the empty one.
  const wanted = foldCase(search.trim())
  // Each text is tested on its own, so a search cannot match the end of a title together with the
  // start of a name.
  const matches = (book: ExchangeBook) => [book.title, ...namesOf(book)].some((text) => foldCase(text).includes(wanted))
  const shown = sortSharedBooks(passing(filter).filter(matches), sort)

  // Called when no book is left to show. A search is blamed first, because clearing it may bring
  // books back. With 3 books and all 3 archived, the text points to the archive; with 2 of 3
  // archived, an empty “Returned” just says that nothing matches.
  function emptySays(): string {
    if (wanted) return 'Nothing matches.'
    if (filter === 'archived') return 'Nothing is archived.'
    return archivedCount === books.length
      ? 'Every book here is archived. Archived, above, shows them.'
      : 'Nothing matches.'
  }

  // The direction is fixed by the column: descending for “sent”, ascending for the others.
  // Clicking a head picks its column, and clicking it again does not turn the order round.
  const head = (by: SharedSort, label: string) => (
    <SortHead
      label={label}
      sorted={sort === by && (by === 'sent' ? 'descending' : 'ascending')}
      onSort={() => choices.setSort(by)}
    />
  )

  // The table head has nine columns, and what `rows` returns has to fill them in the same order; a
  // row with less to say needs a colSpan to stay aligned.
  return (
    <>
      <div className="finder">
        <Choices
          label="Show"
          options={FILTERS.map((value) => ({ value, children: `${texts.filters[value]} ${passing(value).length}` }))}
          value={filter}
          onChange={setFilter}
        />
        {archivedCount > 0 && (
          <Button
            look="quiet"
            title="Books you put away: hidden from the other lists on this computer"
            aria-pressed={filter === 'archived'}
            onClick={() => setFilter(filter === 'archived' ? 'all' : 'archived')}
          >
            Archived {archivedCount}
          </Button>
        )}
        <span className="spacer" />
        <div className="inline">
          <SearchInput
            label={texts.searchLabel}
            placeholder={texts.searchFor}
            value={search}
            onChange={choices.setSearch}
          />
          <Select
            label={texts.sortLabel}
            title="Sort by"
            options={SORTS.map((value) => ({ value, label: SHARED_SORTS[value] }))}
            value={sort}
            onChange={choices.setSort}
          />
          <Choices label={texts.viewLabel} options={VIEWS} value={view} onChange={choices.setView} />
        </div>
      </div>
      {children}
      {shown.length === 0 && <Empty says={emptySays()} />}
      {shown.length > 0 && view === 'cards' && <div className="cards">{shown.map(card)}</div>}
      {shown.length > 0 && view === 'list' && (
        <table className="table">
          <thead>
            <tr>
              <td className="unfold" />
              {head('title', 'Book')}
              {texts.who}
              <th className="num when-wide">Version</th>
              <th className="num when-wide">Words</th>
              {head('sent', 'Last sent')}
              {head('needs', 'Status')}
              {head('stage', 'Stands at')}
              <td />
            </tr>
          </thead>
          <tbody>{shown.map(rows)}</tbody>
        </table>
      )}
    </>
  )
}

/**
 * The tag and the button both ask here, so they cannot disagree about a book.
 */
const useArchived = (book: ExchangeBook) => useRoot((root) => isArchivedSend(book, archiveOf(root).archived))

export function ArchivedTag({ book }: { book: ExchangeBook }) {
  // React draws nothing for false, so a book that is not archived needs no other branch.
  return useArchived(book) && <span className="tag">Archived</span>
}

export function ArchiveButton({ book }: { book: ExchangeBook }) {
  const root = useGetRoot()
  const isArchived = useArchived(book)
  // The root is fetched at the click, while the direction comes from the last render: the button
  // does what its label says.
  const toggle = () => archiveOf(root()).setArchived(book, !isArchived)
  if (isArchived)
    return (
      <Button aria-label={`Unarchive “${book.title}”`} title="Bring it back to the list" onClick={toggle}>
        Unarchive
      </Button>
    )
  // The button serves both lists, so the wording follows `mine`: an own book returns to the list
  // with the next send, another author's with the next version that arrives.
  const [who, when] = book.mine
    ? ['your editor', 'when you send a new version']
    : ['its author', 'if a new version arrives']
  return (
    <IconButton
      icon="folder"
      label={`Archive “${book.title}”`}
      title={`Archive: put this book away. It is hidden on this computer only (nothing is deleted, and ${who} is not told), and comes back ${when}. Archived, above the list, shows it again, with Unarchive.`}
      onClick={toggle}
    />
  )
}

/** A publisher chooses the stage. Everyone else only reads it. */
export function Stage({ book: { id, title, stage } }: { book: ExchangeBook }) {
  const { busy, run } = useActions()
  const label = STAGE_LABELS[stage]
  // This hook sits in a condition but still runs on every render, ahead of either return, so the
  // order of hooks stays the same.
  if (useRoot(({ account }) => account.kind !== 'publisher'))
    return <span title={`${label}. Where the book stands is set by the publisher`}>{label}</span>
  // The value shown comes from the book and not from local state. A newly chosen stage therefore
  // appears once reloadExchange has brought the new dashboard; without that reload the old stage
  // would stay selected.
  return (
    <Select
      label={`Where “${title}” stands`}
      options={BOOK_STAGES.map((value) => ({ value, label: STAGE_LABELS[value] }))}
      value={stage}
      disabled={busy}
      onChange={(stage) => run(id, (root) => root.api.exchangeSetStage(id, stage).then(() => reloadExchange(root)))}
    />
  )
}

/**
 * The frame that cards have in common; the children hold what differs from one list to the other.
 */
export function BookCard({ book, children }: { book: ExchangeBook; children: ReactNode }) {
  return (
    <article className="card" aria-label={book.title}>
      <header className="inline">
        <h3 className="heading">
          {book.title} <ArchivedTag book={book} />
        </h3>
        <span className="note">Stands at</span>
        <Stage book={book} />
        <ArchiveButton book={book} />
      </header>
      {children}
    </article>
  )
}
