// The questions about the book: for one that starts fresh, and for one that comes from a draft.

import { useId } from 'react'
import { GENRE_DEFAULTS, MAX_PLANNED_CHAPTERS } from '../../shared/book/bookPlan'
import { BOOK_TYPES } from '../../shared/book/details/details'
import type { DraftInspection } from '../../shared/draft/draft'
import { Button } from '../design/Button'
import { Check, Field, Input, Select, TextArea } from '../design/fields'
import { Picks } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { openBook } from '../root/shelf'
import { useGetRoot } from '../root/useRoot'
import { draftFront, type FormProps, type NewBookForm, sameTitleOf, withType } from './newBookForm'

/**
 * Suggestions shown through a `datalist`. The Genre box takes free text, so a genre that is not
 * listed here is kept as typed.
 */
const GENRES = [
  'Literary',
  'Mystery',
  'Thriller',
  'Romance',
  'Fantasy',
  'Science fiction',
  'Historical',
  'Horror',
  'Young adult',
  'Humor',
]
const AUDIENCES = ['Adult', 'Young adult', 'Middle grade', 'Children']

/**
 * The empty value stands first, so a form with no audience yet shows “Choose…”, and picking it
 * again clears the answer.
 */
const READERS = [{ value: '', label: 'Choose…' }, ...AUDIENCES.map((value) => ({ value, label: value }))]
const TYPES = BOOK_TYPES.map(({ id, label }) => ({ value: id, children: label }))

/**
 * Holds no answers itself: a field shows its part of `form` and hands `change` just that part. The
 * chapter count is asked for only while the outline is blank, and an outline of nothing but spaces
 * or line breaks counts as blank because it is trimmed first.
 */
export function AboutStep({ form, change }: FormProps) {
  return (
    <>
      <p className="quiet">About the book</p>
      <TitleAndType form={form} change={change} />
      <Field label="In a few sentences, what is this book about?">
        <TextArea rows={4} value={form.summary} onChange={(summary) => change({ summary })} />
      </Field>
      <QuestionsOfType form={form} change={change} />
      <Field label="Chapter outline" hint="optional; one chapter title per line">
        <TextArea rows={4} value={form.outline} onChange={(outline) => change({ outline })} />
      </Field>
      {!form.outline.trim() && (
        // biome-ignore lint/a11y/noLabelWithoutControl: `Input` is the control
        <label className="inline chapter-count">
          Or start with{' '}
          <Input
            type="number"
            min={1}
            max={MAX_PLANNED_CHAPTERS}
            value={form.chapterCount}
            onChange={(chapterCount) => change({ chapterCount })}
          />{' '}
          empty {pagesCalled(GENRE_DEFAULTS[form.type].word)}
        </label>
      )}
    </>
  )
}

/**
 * Makes a plural for the middle of a sentence: “Story” becomes “story”, then “storie”, then
 * “stories”, while “Chapter” has no final y and just gains its s.
 */
const pagesCalled = (word: string) => `${word.toLowerCase().replace(/y$/, 'ie')}s`

/**
 * Warns without blocking: nothing here stops a second book of the same title from being made.
 * `busy` only disables the button that would leave for the existing one.
 */
export function SameTitleWarning({ form, busy }: { form: NewBookForm; busy?: boolean }) {
  const root = useGetRoot()
  const book = sameTitleOf(form)
  if (!book) return null

  // The dialog is closed before the book opens. The folder comes in as an argument because
  // TypeScript does not carry the check for a missing `book` into a function declaration; in the
  // arrow function on the button it still holds.
  function openExisting(folder: string): Promise<void> {
    root().closeDialog()
    return openBook(root(), folder)
  }

  const says = (
    <>
      <strong>You already have a book called “{book.title}”.</strong> This would be a second, separate book: nothing
      links the two, and each is sent and edited on its own.
    </>
  )
  return (
    <div className="inline" role="status">
      <Problem tone="warning" says={says} />
      <Button disabled={busy} onClick={() => openExisting(book.folder)}>
        Open the One You Have
      </Button>
    </div>
  )
}

/**
 * Used on both paths, with a draft and without. `form.type` has a value even before the author
 * picks one, so the picker shows it only once `typeChosen` is set; otherwise a default would pass
 * for an answer. A pick goes through `withType`, which is given the whole form, instead of setting
 * `type` alone.
 */
function TitleAndType({ form, change }: FormProps) {
  return (
    <>
      <Field label="Book title">
        <Input autoFocus={!form.draft} value={form.title} onChange={(title) => change({ title })} />
      </Field>
      <SameTitleWarning form={form} />
      <div className="two">
        <Field label="Subtitle">
          <Input placeholder="optional" value={form.subtitle} onChange={(subtitle) => change({ subtitle })} />
        </Field>
        <Field label="Author">
          <Input
            placeholder="As it should appear on the book"
            value={form.author}
            onChange={(author) => change({ author })}
          />
        </Field>
      </div>
      <div className="field">
        <span className="name">Type of book</span>
        <Picks
          label="Type of book"
          options={TYPES}
          value={form.typeChosen ? form.type : undefined}
          onChange={(type) => change(withType(form, type))}
        />
        {!form.typeChosen && (
          <span className="note">
            Choose one to go on. The type sets the book’s look, its category, and the notice on its copyright page.
          </span>
        )}
      </div>
    </>
  )
}

/**
 * The three branches that ask about readers write the same `audience` field, whether through a
 * list or a free text box.
 */
function QuestionsOfType({ form, change }: FormProps) {
  // Ties the Genre box to its `datalist`. Hooks must run in the same order at every render, so
  // this one is called ahead of the `switch`, even for types that have no Genre box.
  const genres = useId()
  const forWhom = (
    <Field label="Who is it for?">
      <Input value={form.audience} onChange={(audience) => change({ audience })} />
    </Field>
  )
  switch (form.type) {
    case 'fiction':
    case 'short-stories':
    case 'romantasy':
      return (
        <div className="two">
          <Field label="Genre">
            <Input list={genres} value={form.genre} onChange={(genre) => change({ genre })} />
            <datalist id={genres}>
              {GENRES.map((genre) => (
                <option key={genre} value={genre} />
              ))}
            </datalist>
          </Field>
          <Field label="Readers">
            <Select options={READERS} value={form.audience} onChange={(audience) => change({ audience })} />
          </Field>
        </div>
      )
    case 'memoir':
      return (
        <Field label="Period it covers">
          <Input
            placeholder="e.g. my years in the Navy, 1998–2006"
            value={form.period}
            onChange={(period) => change({ period })}
          />
        </Field>
      )
    case 'nonfiction':
    case 'self-help':
      return (
        <>
          {forWhom}
          <Field label="What will readers get from it?">
            <TextArea rows={2} value={form.promise} onChange={(promise) => change({ promise })} />
          </Field>
        </>
      )
    // A type with no case of its own, including one added to `BOOK_TYPES` later, lands here and
    // gets the audience question alone, without a compiler error.
    default:
      return forWhom
  }
}

export function AboutTheDraft({ form, change, draft }: FormProps & { draft: DraftInspection }) {
  const front = draftFront(draft)
  const { author, bookType, publicDomain, firstPublished } = draft.details ?? {}
  const whyPublic = publicDomain
    ? ', as the draft’s own Book Details do'
    : draft.cleanup.gutenberg
      ? '. Ticked because the text came from Project Gutenberg: check the first edition’s date before you publish'
      : ''
  return (
    <section>
      <h3 className="heading">About the book</h3>
      <TakenFrom
        source="From the draft’s own front matter"
        facts={[
          front.subtitle && `subtitle “${front.subtitle}”`,
          front.author && `author “${front.author}”`,
          front.dedication && `dedication “${front.dedication}” (on the Dedication page)`,
          front.epigraph && 'epigraph (on the Epigraph page)',
        ]}
      />
      {(author || bookType || publicDomain) && (
        <TakenFrom
          source="From the draft’s own Book Details"
          facts={[
            author && `author “${author}”`,
            BOOK_TYPES.find(({ id }) => id === bookType)?.label.toLowerCase(),
            publicDomain && 'public domain',
            firstPublished && `first published ${firstPublished}`,
          ]}
        />
      )}
      <TitleAndType form={form} change={change} />
      <Check
        checked={form.publicDomain}
        note={form.publicDomain && `The copyright page and Book Details say so${whyPublic}.`}
        onChange={(publicDomain) => change({ publicDomain })}
      >
        Public domain: its copyright has run out (a reprint)
      </Check>
      <Field label="Summary" hint="optional; becomes the back cover description in Book Details">
        <TextArea rows={3} value={form.summary} onChange={(summary) => change({ summary })} />
      </Field>
    </section>
  )
}

/**
 * Absent facts arrive as undefined or an empty string and are dropped before joining, so no stray
 * “; ” appears. With none left, the empty string is returned and React draws nothing.
 */
function TakenFrom({ source, facts }: { source: string; facts: (string | undefined)[] }) {
  const said = facts.filter(Boolean).join('; ')
  return said && <p className="note">{`${source}: ${said}. Change anything below.`}</p>
}
