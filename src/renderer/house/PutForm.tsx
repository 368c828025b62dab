// Puts a book of the shelf in the House Library.

import { useEffect, useRef, useState } from 'react'
import { cleanEmail } from '../../shared/account/profile'
import { titleOf } from '../../shared/book/project'
import type { AuthorMode } from '../../shared/house/vocabulary'
import { houseBookChoiceLabel, mayGoInHouse } from '../../shared/house/wording'
import { Button } from '../design/Button'
import { Field, Input, Select } from '../design/fields'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot, useRoot } from '../root/useRoot'
import { openHouseBook } from './openCopy'
import { AuthorModeChoice, CHECK_THE_ADDRESS, EXAMPLE_EMAIL, Form } from './parts'
import { libraryErrandOf } from './state'
import { useArea } from './useArea'

/**
 * Lets the account choose a book from its shelf, say whose it is, and send a copy to the house.
 * The parent holds `open`, while the choices live here and outlast a closed form. The book can be
 * chosen by hand, be the one already open, or come from an errand left in the shared state, which
 * also opens the form. Submitting imports the book, announces it, resets the form and reloads the
 * library, in that order.
 */
interface Props {
  /** While it is closed the form keeps what was chosen and typed. */
  open: boolean
  setOpen(open: boolean): void
  reload(): Promise<void>
}

export function PutForm({ open, setOpen, reload }: Props) {
  const root = useGetRoot()
  const { house, run } = useArea()
  const openFolder = useRoot(({ project }) => project?.folder)
  const errand = useRoot(libraryErrandOf)
  // The shelf is read again when another book is opened.
  const shelf = useAwaited(() => root().api.shelfList(), [openFolder])
  // Undefined means that nothing has been chosen yet, which is not the same as the empty string of
  // the “Choose a book…” option.
  const [chosen, setChosen] = useState<string>()
  const [whose, setWhose] = useState<'house' | 'author'>('house')
  const [email, setEmail] = useState('')
  const [mode, setMode] = useState<AuthorMode>('suggest')
  const whoseChoice = useRef<HTMLSelectElement>(null)
  const emailField = useRef<HTMLInputElement>(null)

  // Empty until the shelf has been read, so no book is selected and the submit button stays
  // disabled.
  const books = shelf.value?.filter(mayGoInHouse) ?? []
  // Without a choice the open book is proposed. Going back to the empty option gives `''`, which
  // `??` keeps, so the open book does not return by itself. A folder that is not among the allowed
  // books selects nothing.
  const book = books.find(({ folder }) => folder === (chosen ?? openFolder))
  // Serves the line under the form, where the person can check the address before submitting.
  const address = cleanEmail(email)

  // Stays undefined until the shelf has arrived and contains the wanted folder. The errand
  // therefore waits for the reading instead of being lost.
  const picked = books.find(({ folder }) => folder === errand.pick)?.folder
  useEffect(() => {
    if (!picked) return
    setChosen(picked)
    setOpen(true)
    // The errand is used up here. Left in place, it would choose the book and open the form again
    // on a later mount.
    errand.set({ pick: undefined })
    // The fields do not exist while the form is closed, so the focus waits for the next frame. The
    // email field is drawn only for an author's book; otherwise the focus goes to the choice of
    // whose book it is.
    requestAnimationFrame(() => (emailField.current ?? whoseChoice.current)?.focus())
  }, [picked, errand, setOpen])

  function put(): void {
    // The button is disabled without a book; this check also answers a submit that arrives in
    // another way, and lets the code below rely on `book`.
    if (!book) {
      root().showRefusal(
        'Choose the book to put in the House Library (a manuscript imported from Word is a book of your own, on your Bookshelf).',
      )
      return
    }
    run('import', async (root) => {
      // An address typed before switching back to the house's own book stays in the field but is
      // not sent.
      const author = whose === 'author' ? email : ''
      const copy = await openHouseBook(root, () => root.api.houseImport(author, mode, house.id, book.folder))
      const own = whose === 'house' ? `, as ${house.name}’s own book, with no author` : ''
      root.showGoodNews(
        `“${titleOf(copy)}” is in ${house.name}’s House Library${own}: its text, look, cover and details are version 1 on the server. The book on your shelf is still yours, apart from it.`,
      )
      // Reached only after a successful import, so a failure keeps the form open with what was
      // entered. The author's mode is left as it was.
      setEmail('')
      setChosen(undefined)
      setWhose('house')
      setOpen(false)
      await reload()
    })
  }

  // Must stay below the hooks, which have to run in the same order on every render. The effect
  // above also has to work while the form is closed, since it is what opens it.
  if (!open) return null
  const step = book ? `Put “${book.title || 'Untitled'}” in the House Library` : 'Put in the House Library'
  const noChoice = books.length > 0 ? 'Choose a book…' : 'No book of your own on the Bookshelf yet'
  return (
    <Form className="card stack house-put" aria-label="Put a book in the House Library" onSubmit={put}>
      <p>
        Put a book in <b>{house.name}</b>’s House Library. The book on your shelf stays yours; {house.name} gets a copy
        of its own.
      </p>
      <div className="two">
        <Field label="Book">
          <Select
            label="The book to put in the House Library"
            required
            value={book?.folder ?? ''}
            options={[
              { value: '', label: shelf.waiting ? 'Reading your Bookshelf…' : noChoice },
              ...books.map((book) => ({
                value: book.folder,
                label: houseBookChoiceLabel(book, book.folder === openFolder),
              })),
            ]}
            onChange={setChosen}
          />
        </Field>
        <Field label="Whose book">
          <Select
            ref={whoseChoice}
            label="Whose book it is"
            value={whose}
            options={[
              { value: 'house', label: `${house.name}’s own (no author)` },
              { value: 'author', label: 'An author’s (give their email)' },
            ]}
            onChange={setWhose}
          />
        </Field>
        {whose === 'author' && (
          <>
            <Field label="Author’s email">
              <Input
                ref={emailField}
                type="email"
                label="The author’s email"
                placeholder={EXAMPLE_EMAIL}
                required
                value={email}
                onChange={setEmail}
              />
            </Field>
            <Field label="The author">
              <AuthorModeChoice label="What the author may do" value={mode} onChange={setMode} />
            </Field>
          </>
        )}
      </div>
      <div className="inline">
        <Button type="submit" look="primary" disabled={!book} title={book ? step : 'Choose a book first'}>
          <span className="cut">{step}</span>
        </Button>
        <p className="note">
          {whose === 'author' && address && (
            <>
              The book’s author will be <b>{address}</b>.{' '}
            </>
          )}
          {whose === 'author'
            ? CHECK_THE_ADDRESS
            : 'No author: nothing is sent to anyone, and you can give it an author later.'}
        </p>
      </div>
    </Form>
  )
}
