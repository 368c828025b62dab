// The dialogs of a book's menu.

import { useId, useState } from 'react'
import { MAX_META_LINE, MAX_SERIES_NUMBER } from '../../shared/book/details/cleanMeta'
import type { ShelfBook } from '../../shared/shelf/shelf'
import { Button } from '../design/Button'
import { Check, Field, Input, Select } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { removeBook, shelfListOf } from '../root/shelf'
import { useGetRoot, useRoot } from '../root/useRoot'

/**
 * Both dialogs take the book as a snapshot of its shelf entry and leave it to their owner to
 * unmount them when `onClose` runs.
 */
interface Props {
  book: ShelfBook
  onClose(): void
}

/**
 * The checkbox picks between two forms of one `removeBook` call: unlisting the book, or unlisting
 * it and sending its folder to the Trash. The dialog closes once that promise resolves. On a
 * rejection `onClose` is not reached, so the dialog stays up and the button can be pressed again.
 */
export function RemoveDialog({ book, isDuplicate, onClose }: Props & { isDuplicate: boolean }) {
  const root = useGetRoot()
  const { title, folder, found } = book
  // With no project open the optional chain gives undefined, which equals no folder, so the
  // sentence about closing the book is left out.
  const isOpen = useRoot(({ project }) => project?.folder === folder)
  const [trash, setTrash] = useState(false)
  const { busy, problem, attempt } = useAttempt()
  // One condition picks both the resting label and the busy label, so the two can't describe
  // different actions.
  const [yes, working] = trash ? ['Move to Trash', 'Moving It…'] : ['Take It Off the Shelf', 'Taking It Off…']

  // Both buttons are disabled while busy, and the dialog's own close handler does nothing then, so
  // a removal under way can't be dismissed or started twice.
  const footer = (
    <>
      <Button disabled={busy} onClick={onClose}>
        Keep It
      </Button>
      <Button
        look={trash ? 'danger primary' : 'primary'}
        disabled={busy}
        onClick={() => attempt(() => removeBook(root(), folder, trash).then(onClose))}
      >
        {busy ? working : yes}
      </Button>
    </>
  )
  return (
    <ModalDialog
      title={trash ? 'Move this book to the Trash?' : 'Take this book off the shelf?'}
      width={460}
      footer={footer}
      onClose={() => busy || onClose()}
    >
      <p>
        {trash
          ? `“${title}” comes off the shelf and its folder goes to the Trash, with everything in it: its pages, pictures, cover and journal. You can take it back out of the Trash until you empty it.`
          : `Take “${title}” off the shelf? Only the shelf changes: the book’s folder, and everything in it, stays exactly where it is${found ? '' : ' (wherever that now is)'}, and you can add it again at any time.`}
        {isOpen && ' It is the book that is open, so it will be closed.'}
      </p>
      {found && (
        <Check
          checked={trash}
          disabled={busy}
          onChange={setTrash}
          note={
            <>
              <span className="shelf-path">{folder}</span>{' '}
              {isDuplicate
                ? 'Another book on your shelf has this title: check this is the copy you mean.'
                : 'No other book on your shelf has this title: this may be your only copy.'}
            </>
          }
        >
          Also move its folder to the Trash
        </Check>
      )}
      <Problem says={problem} />
    </ModalDialog>
  )
}

/**
 * Shares one string state with the real series names, so it has to be a text that no series is
 * called.
 */
const NEW_SERIES = '--new-series--'

export function SeriesDialog({ book, shelf, onClose }: Props & { shelf: ShelfBook[] }) {
  const root = useGetRoot()
  const form = useId()
  // Books without a series give an empty array, which `flatMap` drops. Series “Sea”, none and
  // “Sea” become one option, “Sea”. The set compares exact text, so “Sea” and “sea” would be two.
  const known = [...new Set(shelf.flatMap(({ series }) => series || []))].sort((a, b) => a.localeCompare(b))
  // `||` lets an empty series name fall through as well. A book in no series starts at the first
  // known name, and when the shelf has no series at all it starts at the new-series option, which
  // shows the name input at once.
  const [choice, setChoice] = useState(book.series || (known[0] ?? NEW_SERIES))
  const [typed, setTyped] = useState('')
  const [number, setNumber] = useState(book.seriesNumber)
  const { busy, problem, attempt } = useAttempt()
  // A name of blanks trims to an empty one, which disables Save. Only the quiet button may pass an
  // empty name on.
  const name = choice === NEW_SERIES ? typed.trim() : choice

  // The parameter hides the outer `name` on purpose of use: Save passes the chosen name, while
  // taking the book out passes an empty one.
  const save = (name: string) =>
    attempt(async () => {
      await root().bookSession.setBookSeries(book.folder, name, number)
      // The reload comes after the write and before closing, so the list is read with the new
      // series in it. If either step fails, the dialog stays open with what was entered.
      await shelfListOf(root()).reload()
      onClose()
    })

  // The footer is rendered apart from the form, so the submit button is tied to it by id. A click
  // and the Enter key then both go through `onSubmit`.
  const footer = (
    <>
      {book.series && (
        <Button look="quiet" disabled={busy} onClick={() => save('')}>
          Take Out of the Series
        </Button>
      )}
      <span className="spacer" />
      <Button disabled={busy} onClick={onClose}>
        Cancel
      </Button>
      <Button type="submit" form={form} look="primary" disabled={busy || !name}>
        {busy ? 'Saving…' : 'Save'}
      </Button>
    </>
  )
  return (
    <ModalDialog title="Series" footer={footer} onClose={() => busy || onClose()}>
      <p>
        Put “{book.title}” in a series. This sets the series in its Book Details too: the copyright page and the Kindle
        details follow it, and the cover templates suggested for the series are listed first on its cover.
      </p>
      <form
        id={form}
        className="stack"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and navigate the window away.
          event.preventDefault()
          void save(name)
        }}
      >
        <Field label="Series">
          <Select
            options={[...known.map((value) => ({ value, label: value })), { value: NEW_SERIES, label: 'New series…' }]}
            value={choice}
            disabled={busy}
            onChange={setChoice}
          />
        </Field>
        {choice === NEW_SERIES && (
          <Input
            autoFocus
            label="The new series’ name"
            placeholder="The series’ name"
            maxLength={MAX_META_LINE}
            value={typed}
            disabled={busy}
            onChange={setTyped}
          />
        )}
        <Field label="Number in the series">
          <Input
            style={{ width: '10ch' }}
            placeholder="1"
            maxLength={MAX_SERIES_NUMBER}
            value={number}
            disabled={busy}
            onChange={setNumber}
          />
        </Field>
        <Problem says={problem} />
      </form>
    </ModalDialog>
  )
}
