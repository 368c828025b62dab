/*
 * Gives several spellings of an author's name one form across the books on the shelf. The dialog
 * leads from ticking names to checking the books, changing them and reporting, and Back returns
 * from the check with the ticks intact. The spelling to keep and the books to change are not
 * stored: each render works them out from the list, the ticks and the choice. The outcome for each
 * book is recorded by folder, and the list of books reads both progress and refusals from it.
 */
import './shelf.css'
import { type ReactNode, useState } from 'react'
import { MAX_META_LINE } from '../../shared/book/details/cleanMeta'
import { errorText } from '../../shared/errors'
import { authorSpellings, booksToRename, mostUsedSpelling, type Spelling } from '../../shared/shelf/authorNames'
import { isReceivedCopy } from '../../shared/shelf/placement'
import type { ShelfBook } from '../../shared/shelf/shelf'
import { countText, squeeze } from '../../shared/values'
import { Button } from '../design/Button'
import { Check, Field, Input, Select } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Waiting } from '../design/messages'
import { Problem } from '../design/Problem'
import { useAwaited } from '../design/useAwaited'
import { shelfListOf } from '../root/shelf'
import type { Root } from '../root/store'
import { useGetRoot } from '../root/useRoot'

/** The author's own choice of the spelling to keep: a ticked name, or the text in the field. */
type Chosen = { name: string } | 'typed'

/** By folder: why the book was refused, or null once it is changed. */
type Results = Map<string, string | null>

/**
 * Renames one book and hands the result to the session. The open book, known by its folder, is
 * changed through leaveBook; others are changed directly. A refusal is passed on as a rejection
 * for changeAll to record.
 */
function changeAuthor(
  { api, bookSession, leaveBook }: Root,
  { folder, author }: ShelfBook,
  name: string,
): Promise<void> {
  const change = async () => bookSession.adoptProject(await api.setBookAuthorName(folder, author, name))
  // A pending save of Book Details would write the old spelling back.
  return folder === bookSession.state.project?.folder ? leaveBook(change) : change()
}

/**
 * Text in the results is a refusal and null a success. Of three results with one text, one has
 * failed and 3 - 1 = 2 have changed, so both sentences appear. With no results at all the last
 * sentence is used.
 */
function mergeNamesSaid(results: Results, spelling: string): string {
  const failed = [...results.values()].filter(Boolean).length
  const changed = results.size - failed
  const said = [
    changed > 0 && `${countText(changed, 'book')} now ${changed === 1 ? 'says' : 'say'} “${spelling}”.`,
    failed > 0 && `${failed} could not be changed: each says why, below.`,
  ]
  return said.filter(Boolean).join(' ') || 'Nothing needed changing.'
}

export default function MergeAuthors({ onClose }: { onClose(): void }) {
  const root = useGetRoot()
  // Read once for this dialog, apart from the shelf's own list that changeAll reloads. Because it
  // is not read again after the changes, the books and their order stay put while they are renamed
  // and in the report.
  const list = useAwaited(() => root().api.shelfList(), [])
  const [step, setStep] = useState<'names' | 'check' | 'changing' | 'done'>('names')
  const [names, setNames] = useState<string[]>([])
  const [chosen, setChosen] = useState<Chosen>()
  const [typed, setTyped] = useState('')
  const [results, setResults] = useState<Results>(new Map())

  // Books whose `words` is null and received copies are left out before the names are gathered, so
  // they are neither offered nor renamed.
  const books = (list.value ?? []).filter((book) => book.words !== null && !isReceivedCopy(book))
  const spellings = authorSpellings(books)
  // Filtered from the full list, so the ticked names keep its order and their counts, whatever the
  // order of ticking.
  const ticked = spellings.filter(({ name }) => names.includes(name))
  // Until the user chooses, the most used of the ticked names is kept. An empty spelling gives no
  // books to change, and that disables Next.
  const keep = chosen === 'typed' ? squeeze(typed) : (chosen?.name ?? mostUsedSpelling(ticked))
  const changing = keep ? booksToRename(books, names, keep) : []
  const busy = step === 'changing'

  function tick(name: string, on: boolean): void {
    setNames(on ? [...names, name] : names.filter((other) => other !== name))
    // Unticking the very name chosen to be kept drops the choice, and the most used of the rest
    // takes over. A typed spelling does not depend on the ticks and stays.
    if (!on && chosen !== 'typed' && chosen?.name === name) setChosen(undefined)
  }

  // Changes the books one after another, each starting when the one before is done or refused.
  // BookList relies on this order to mark the book in progress. The books and the spelling are
  // those of the render in which the button was pressed.
  async function changeAll(): Promise<void> {
    setStep('changing')
    for (const book of changing) {
      // A refusal becomes text and the loop goes on, so one refused book does not stop the rest.
      const refusal = await changeAuthor(root(), book, keep).then(() => null, errorText)
      // A new Map each time, as React would not redraw for the same one with an entry added.
      setResults((results) => new Map(results).set(book.folder, refusal))
    }
    setStep('done')
    // The report is already on the screen while the shelf reads its list again.
    await shelfListOf(root()).reload()
  }

  // The frame shared by every step. It ignores a request to close while books are being changed.
  const dialog = (footer: ReactNode, body: ReactNode) => (
    <ModalDialog title="Merge Author Names" width={600} tall footer={footer} onClose={() => busy || onClose()}>
      <div className="stack merge-authors">{body}</div>
    </ModalDialog>
  )

  if (step === 'names')
    return dialog(
      <>
        <Button onClick={onClose}>Cancel</Button>
        <Button look="primary" disabled={changing.length === 0} onClick={() => setStep('check')}>
          Next…
        </Button>
      </>,
      list.waiting ? (
        <Waiting says="Reading your books…" />
      ) : list.problem ? (
        <Problem says={list.problem} />
      ) : spellings.length < 2 ? (
        <p>Your books have only one author’s name on them, so there is nothing to merge.</p>
      ) : (
        <>
          <Names spellings={spellings} names={names} onTick={tick} />
          {ticked.length > 0 && (
            <SpellingToKeep
              spellings={ticked}
              keep={chosen === 'typed' ? null : keep}
              typed={typed}
              onChoose={setChosen}
              onType={setTyped}
            />
          )}
        </>
      ),
    )

  const bookList = <BookList books={changing} results={results} busy={busy} />
  if (step === 'done')
    return dialog(
      <Button key="done" autoFocus look="primary" onClick={onClose}>
        Done
      </Button>,
      <>
        <p role="status">{mergeNamesSaid(results, keep)}</p>
        {bookList}
      </>,
    )

  // A set, because the spelling to keep is often one of the ticked names and must be listed once.
  // With A and B ticked and C typed, the choices are A, B and C; picking A then leaves only A and
  // B.
  const offered = new Set([...ticked.map(({ name }) => name), keep])
  // Can fall to zero here: with only A ticked and B typed, picking A in this step leaves nothing
  // to change, and the button is disabled.
  const count = changing.length
  return dialog(
    <>
      <Button disabled={busy} onClick={() => setStep('names')}>
        Back
      </Button>
      <Button look="primary" disabled={busy || count === 0} onClick={changeAll}>
        {busy ? 'Changing…' : `Change ${countText(count, 'Book')}`}
      </Button>
    </>,
    <>
      <Field label="The spelling to keep">
        <Select
          autoFocus
          options={[...offered].map((value) => ({ value, label: value }))}
          value={keep}
          disabled={busy}
          onChange={(name) => setChosen({ name })}
        />
      </Field>
      <p>
        {count > 0
          ? `${count === 1 ? 'This' : 'These'} ${countText(count, 'book')} will say “${keep}”.`
          : `Every book ticked already says “${keep}”: nothing needs changing.`}{' '}
        Every other detail of each stays as it is. There is no undo: to change a name back, merge it again, or edit it
        in Book Details.
      </p>
      {bookList}
    </>,
  )
}

function Names(props: { spellings: Spelling[]; names: string[]; onTick(name: string, on: boolean): void }) {
  const { spellings, names, onTick } = props
  // Names with the same key are marked as a hint; none is ticked for the user. The empty key is
  // left out, or names without a usable key would count as twins of each other.
  const hasTwin = (key: string) => key !== '' && spellings.filter((other) => other.key === key).length > 1
  return (
    <>
      <p>
        Tick the names that are one author’s, spelled more than one way. Then, below them, choose the spelling to keep:
        one of those, or another you type. Nothing changes until you have seen the books and said yes.
      </p>
      <fieldset>
        <legend className="label">The author names on your books</legend>
        {spellings.map(({ name, books, key }) => (
          <Check key={name} checked={names.includes(name)} onChange={(on) => onTick(name, on)}>
            {name}{' '}
            <span className="count">
              {countText(books, 'book')}
              {hasTwin(key) && ' · spelled alike'}
            </span>
          </Check>
        ))}
      </fieldset>
    </>
  )
}

interface KeepProps {
  spellings: Spelling[]
  /** Null for the typed one. */
  keep: string | null
  /**
   * Kept apart from the choice, so the text stays in the field while one of the ticked names is
   * selected.
   */
  typed: string
  onChoose(chosen: Chosen): void
  onType(text: string): void
}

function SpellingToKeep({ spellings, keep, typed, onChoose, onType }: KeepProps) {
  // Used by the radio button, by a click in the field and by typing, so working in the field also
  // selects it.
  const chooseTyped = () => onChoose('typed')
  return (
    <fieldset>
      <legend className="label">The spelling to keep</legend>
      {spellings.map(({ name, books }) => (
        <Check key={name} kind="radio" name="spelling" checked={name === keep} onChange={() => onChoose({ name })}>
          {name} <span className="count">{countText(books, 'book')}</span>
        </Check>
      ))}
      <div className="inline">
        <Check kind="radio" name="spelling" checked={keep === null} onChange={chooseTyped}>
          Another spelling:
        </Check>
        <Input
          label="Another spelling to keep"
          placeholder="As it should appear on the books"
          maxLength={MAX_META_LINE}
          value={typed}
          onClick={chooseTyped}
          onChange={(text) => {
            onType(text)
            chooseTyped()
          }}
        />
      </div>
    </fieldset>
  )
}

/**
 * For each folder, no entry means not tried yet, null means changed, and text is the refusal. As
 * books are changed in list order, two results mean that place 2, the third book, is in progress.
 * The author shown is the one read when the dialog opened, so it stays the old spelling after the
 * change.
 */
function BookList({ books, results, busy }: { books: ShelfBook[]; results: Results; busy: boolean }) {
  return (
    <ul className="entries">
      {books.map(({ folder, title, author }, place) => (
        <li key={folder}>
          <div className="say">
            <span className="strong">{title}</span> <span className="note">Bookshelf · “{author}”</span>
            <Problem says={results.get(folder)} />
          </div>
          {results.get(folder) === null && <Problem says="Changed" tone="good" />}
          {busy && place === results.size && <span className="note">Changing…</span>}
        </li>
      ))}
    </ul>
  )
}
