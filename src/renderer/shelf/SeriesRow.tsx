// The cards of the series page: a series, and the draft of a new one.

import { useState } from 'react'
import { flushSync } from 'react-dom'
import { MAX_META_LINE } from '../../shared/book/details/cleanMeta'
import { seriesLookKey } from '../../shared/cover/lookName'
import { compareInSeries } from '../../shared/shelf/orders'
import { booksToJoin, nextSeriesNumber, sameSeriesName } from '../../shared/shelf/series'
import type { ShelfBook } from '../../shared/shelf/shelf'
import { countText, squeeze } from '../../shared/values'
import { IconButton, LinkButton } from '../design/Button'
import { Input } from '../design/fields'
import { Icon } from '../design/Icon'
import { Menu } from '../design/Popover'
import type { Root } from '../root/store'
import { addToSeries, mergeSeries, renameSeries, type Series } from './seriesChanges'
import { AddForm, MergeForm, RenameForm } from './seriesForms'

/**
 * The first three are drawn inside the row. The row draws nothing for 'delete', which the page
 * answers with a dialog.
 */
export type SeriesForm = 'rename' | 'merge' | 'add' | 'delete'

interface PageProps {
  shelf: ShelfBook[]
  all: Series[]
  busy: boolean
  /** Runs a change, after which the focus goes to the series of this name. */
  change(name: string, step: (root: Root) => Promise<string>): void
}

interface RowProps extends PageProps {
  series: Series
  form: SeriesForm | undefined
  onForm(form: SeriesForm): void
  onCancel(): void
  /** Undefined in the cards view, where the books always show. */
  unfolded: boolean | undefined
  onFold(): void
  onArchive(): void
  onEditBook(book: ShelfBook): void
}

const ADD_SAYS = 'Put another of the shelf’s books in this series, at a number'

/**
 * Draws one series and holds no state of its own: the page says which form is open and whether the
 * books are unfolded. The rename form takes the place of the header, and so of the menu too, while
 * the add and merge forms stand below the books.
 */
export function SeriesRow(props: RowProps) {
  const { series, shelf, all, busy, change, form, onForm, onCancel, unfolded, onFold, onEditBook } = props
  const { key, name, books, templates, archived } = series
  // Compares by object, which works because the series passed in is itself an element of all.
  // Archived series stay in, so they can be chosen as the target of a merge.
  const others = all.filter((other) => other !== series)
  // The hint to merge is given only between two series that are both in use; an archived one
  // neither shows it nor causes it.
  const alike = archived ? undefined : others.find((other) => !other.archived && sameSeriesName(name, other.name))
  // Empty for an archived series, which takes away both the add button and the menu's add item
  // without a further check.
  const offered = archived ? [] : booksToJoin(shelf, series)
  // Undefined is the cards view and counts as open, hence the comparison with false. The add form
  // opens a folded row so that the numbers already taken can be seen.
  const showsBooks = unfolded !== false || form === 'add'
  // The focus follows the name that remains. The hint below moves the series with fewer books into
  // the larger: with 2 books here and 5 there, this one goes into the other; with 5 here and 2
  // there, the other comes into this one. On equal counts this one moves.
  const merge = (from: Series, into: string) => change(into, (root) => mergeSeries(root, from, into))
  const formProps = { busy, onCancel }

  return (
    <li data-series={key}>
      {form === 'rename' ? (
        <RenameForm
          {...formProps}
          name={name}
          onRename={(to) => change(to, (root) => renameSeries(root, series, to))}
        />
      ) : (
        <header>
          <h2 className="heading">
            {unfolded === undefined ? (
              name
            ) : (
              <button
                type="button"
                title={showsBooks ? 'Hide its books' : 'Show its books'}
                aria-expanded={showsBooks}
                onClick={onFold}
              >
                <Icon name={showsBooks ? 'chevron-down' : 'chevron-right'} />
                {name}
              </button>
            )}
          </h2>
          <SeriesMenu {...props} canMerge={others.length > 0} canAdd={offered.length > 0} />
        </header>
      )}
      <p className="note">
        {countText(books.length, 'book')}
        {templates > 0 && ` · ${countText(templates, 'cover template')}`}
      </p>
      {showsBooks && (
        <ol aria-label={`The books in “${name}”`}>
          {books.toSorted(compareInSeries).map((book) => (
            <li key={book.folder}>
              <span className="quiet num">{book.seriesNumber ? `${book.seriesNumber}.` : '–'}</span>{' '}
              <span className="cut">{book.title}</span>
              {book.found && !archived && (
                <IconButton
                  icon="pencil"
                  label={`Change “${book.title}”: its number, or out of the series`}
                  title="Change its number, or take it out of the series"
                  disabled={busy}
                  onClick={() => onEditBook(book)}
                />
              )}
            </li>
          ))}
        </ol>
      )}
      {showsBooks && offered.length > 0 && form !== 'add' && (
        <button
          type="button"
          className="add"
          aria-label={`Add another book to “${name}”`}
          title={ADD_SAYS}
          disabled={busy}
          onClick={() => onForm('add')}
        >
          <Icon name="plus" />
          add another book
        </button>
      )}
      {form === 'add' && (
        <AddForm
          {...formProps}
          prompt="Add a book…"
          called={`“${name}”`}
          books={offered}
          firstNumber={nextSeriesNumber(books)}
          onAdd={(book, number) => change(name, (root) => addToSeries(root, book, name, number))}
        />
      )}
      {form === 'merge' && <MergeForm {...formProps} others={others} onMerge={(into) => merge(series, into)} />}
      {alike && (
        <p className="note">
          Likely the same series as “{alike.name}”.{' '}
          <LinkButton
            disabled={busy}
            onClick={() => (books.length <= alike.books.length ? merge(series, alike.name) : merge(alike, name))}
          >
            Merge them
          </LinkButton>
        </p>
      )}
    </li>
  )
}

/**
 * An archived series can only be brought back or deleted here. Merge and add give false in place
 * of an item when there is no other series, or no book to offer.
 */
function SeriesMenu(props: RowProps & { canMerge: boolean; canAdd: boolean }) {
  const { series, busy, onForm, onArchive, canMerge, canAdd } = props
  // Choosing such an item changes nothing yet; it asks the page to open the form of that name.
  const item = (form: SeriesForm, label: string, title: string) => ({ label, title, run: () => onForm(form) })
  // Made once because both versions of the menu end with it.
  const remove = {
    ...item('delete', 'Delete…', 'Take the series off its books: the books stay, in no series'),
    danger: true,
  }
  return (
    <Menu
      icon="pencil"
      align="end"
      label={`Edit “${series.name}”`}
      title={
        series.archived
          ? 'Bring it back, or delete it'
          : 'Edit the series: rename, merge, add a book, archive or delete'
      }
      disabled={busy}
      onKeyDown={(event) => {
        // A button answers Enter and Space by itself but not the down arrow, so the arrow is
        // turned into a click. Preventing the default keeps the page from scrolling at the same
        // time.
        if (event.key !== 'ArrowDown') return
        event.preventDefault()
        event.currentTarget.click()
      }}
      items={
        series.archived
          ? [{ label: 'Bring Back', title: 'Back with the other series', run: onArchive }, 'separator', remove]
          : [
              item('rename', 'Rename…', 'A new name, on every book in the series'),
              canMerge && item('merge', 'Merge into…', 'Move its books into another series, each at its number'),
              canAdd && item('add', 'Add a Book…', ADD_SAYS),
              'separator',
              { label: 'Archive', title: 'Hide it here; its books stay as they are', run: onArchive },
              remove,
            ]
      }
    />
  )
}

/**
 * A draft that lives only in this component. Nothing is saved until a first book is added, because
 * a series exists only as a name on its books; discarding it therefore has nothing to undo.
 */
export function NewSeriesRow({ shelf, all, busy, change, onDiscard }: PageProps & { onDiscard(): void }) {
  // Held in state through a callback ref, and used to find the add button again after the form
  // closes.
  const [card, setCard] = useState<HTMLElement | null>(null)
  const [typed, setTyped] = useState('')
  const [adding, setAdding] = useState(false)
  // Looked up by key and not by exact spelling, and among the archived series too.
  const existing = all.find(({ key }) => key === seriesLookKey(typed))
  // When the series exists, its own spelling wins over the typed one, so the book joins that
  // series and does not start a second under a variant of the name.
  const name = existing?.name ?? squeeze(typed)
  // An empty name does nothing. The add button is marked with aria-disabled only, so it still
  // receives clicks and this check is what stops them.
  const startAdding = () => name && setAdding(true)

  function stopAdding(): void {
    // The add button comes back only when the form is gone. Without the forced render the query on
    // the next line would run too early and find nothing to focus.
    flushSync(() => setAdding(false))
    card?.querySelector<HTMLElement>('.add')?.focus()
  }

  return (
    <li ref={setCard} className="new-series" aria-label="A new series">
      <header>
        <Input
          autoFocus
          label="The new series’ name"
          placeholder="Name the series"
          maxLength={MAX_META_LINE}
          value={typed}
          onChange={setTyped}
          onKeyDown={(event) => {
            // While an input method is composing, Enter and Escape accept or cancel its text, and
            // must not start the form or throw the draft away.
            if (event.nativeEvent.isComposing) return
            if (event.key === 'Escape') onDiscard()
            if (event.key === 'Enter') startAdding()
          }}
        />
        <IconButton icon="close" label="Discard the new series" title="Discard it (Esc)" onClick={onDiscard} />
      </header>
      {adding ? (
        <AddForm
          prompt="Its first book…"
          called="the new series"
          books={booksToJoin(shelf, existing)}
          firstNumber="1"
          busy={busy}
          onAdd={name ? (book, number) => change(name, (root) => addToSeries(root, book, name, number)) : undefined}
          onCancel={stopAdding}
        />
      ) : (
        <>
          <button
            type="button"
            className="add"
            aria-label="Add the new series’ first book"
            aria-disabled={!name}
            title={name ? 'Its first book: the series is kept once a book is in it' : 'Name the series first'}
            onClick={startAdding}
          >
            <Icon name="plus" />
            add a book
          </button>
          <p className="note">A series is kept on its books: this one is kept once its first book is in it.</p>
        </>
      )}
      {existing && (
        <p className="note">
          There is a series by that name already{existing.archived && ' (archived)'}: the book goes in it.
        </p>
      )}
    </li>
  )
}
