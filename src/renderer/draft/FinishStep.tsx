/*
 * Draws the last step of setting up a new book: size and binding, pages, font, cover, tagline and,
 * when one is needed, the place to save it. Nothing is stored here: the controls read `form` and
 * report partial answers through `change`, so the parent keeps the one copy and an answer survives
 * going back a step. `SizeAndBinding` works on `pageSetup` alone, while `FrontPages` compares the
 * import plan with the pages the app would add. Nothing is written to disk from here either; the
 * answers take effect when the parent creates the book.
 */
import { baseName } from '../../shared/book/folders'
import { FRONT_MATTER_LABELS } from '../../shared/book/pages/pageLabels'
import type { FrontKind } from '../../shared/book/pages/pages'
import {
  type Binding,
  bindingOf,
  setupForBinding,
  sizeChoices,
  sizesForBinding,
  withTrimSize,
} from '../../shared/book/paper/bindings'
import type { PageSetup } from '../../shared/book/paper/pageSetup'
import { PAGE_SIZES, type PageSizeId, sizeName } from '../../shared/book/paper/pageSizes'
import { isLargeTrim } from '../../shared/book/paper/printLimits'
import { bookFilesOfPlan } from '../../shared/draft/importPlan'
import { fontLabel } from '../../shared/fonts/fontGroups'
import { Button } from '../design/Button'
import { Check, Field, Input, Select } from '../design/fields'
import { Choices, OneOf, type Option } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { useRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { FontSelect } from '../style/controls'
import { BookPlace } from './BookPlace'
import { bookFontOf, type FormProps, fixesOf, fontOf, modeOf, needsLocation } from './newBookForm'

const BINDINGS: Option<Binding>[] = [
  { value: 'paperback', children: 'Paperback', title: 'printed by Amazon' },
  { value: 'hardcover', children: 'Hardcover', title: 'printed by Amazon' },
  { value: 'spiral', children: 'Spiral-bound', title: 'you print it, or a copy shop does' },
]

/**
 * Scale of the page outlines on the size cards: a 5 × 8 page is drawn 25 pixels wide and 40 high,
 * so the cards can be compared with each other by eye.
 */
const PIXELS_PER_INCH = 5

export function FinishStep({ form, change }: FormProps) {
  const api = useRoot((root) => root.api)

  // Only the path goes into the form. The image has to be there still when the book is created, or
  // creation fails with a message. Closing the file dialog without a choice leaves an earlier
  // cover in place.
  async function chooseCover(): Promise<void> {
    const coverSource = await api.chooseImageFile()
    if (coverSource) change({ coverSource })
  }

  // The empty font option has to name the font the look would give, even after another was picked,
  // so `bookFontOf` is asked about a copy of the form with `fontFamily` emptied. The sample beside
  // it uses the form as it stands and shows the font really chosen.
  return (
    <>
      <SizeAndBinding form={form} change={change} />
      <FrontPages form={form} change={change} />
      <Field label="Book font">
        <div className="two">
          <FontSelect
            options={[{ value: '', label: `The look’s own (${fontLabel(bookFontOf({ ...form, fontFamily: '' }))})` }]}
            value={fontOf(form)}
            onChange={(fontFamily) => change({ fontFamily })}
          />
          <span className="font-sample cut" style={{ fontFamily: bookFontOf(form) }}>
            The quick brown fox
          </span>
        </div>
      </Field>
      <div className="field">
        <span className="name">Cover</span>
        <div className="inline">
          <Button onClick={chooseCover}>{form.coverSource ? 'Change Image…' : 'Choose Cover Image…'}</Button>
          {form.coverSource ? (
            <span>{baseName(form.coverSource)}</span>
          ) : (
            <span className="quiet">optional; you can add it later in Book Details</span>
          )}
        </div>
      </div>
      <Field label="Tagline">
        <Input
          placeholder="optional; a line for the cover"
          value={form.tagline}
          onChange={(tagline) => change({ tagline })}
        />
      </Field>
      {needsLocation(form) && (
        <div className="field">
          <span className="name">Where to save it</span>
          <BookPlace form={form} change={change} />
        </div>
      )}
      {modeOf(form) === 'in-place' && (
        <p>
          The book will be set up in <b>{baseName(form.draft?.folder ?? '')}</b>. Your chapter files stay exactly as
          they are{fixesOf(form) && ', apart from the fixes you ticked; each file’s original goes to History first'}.
        </p>
      )}
      <Problem tone="warning" says={form.draft?.notBroughtIn} />
    </>
  )
}

/**
 * The card's small note is the text between the parentheses of the size's label. A label without
 * parentheses matches nothing, and the optional chaining then leaves the note empty instead of
 * throwing.
 */
function sizeCard(id: PageSizeId): Option<PageSizeId> {
  const { width, height, label } = PAGE_SIZES[id]
  const children = (
    <>
      <i style={{ width: width * PIXELS_PER_INCH, height: height * PIXELS_PER_INCH }} />
      <b>{sizeName(id)}</b> <span className="note">{/\((.*)\)/.exec(label)?.[1]}</span>
    </>
  )
  return { value: id, className: 'card', children }
}

function sizesNote({ binding, size }: PageSetup): string {
  // Spiral returns before the size is looked at, since the notes on large sizes and hardcovers
  // concern the printer's own range.
  if (binding === 'spiral')
    return 'Amazon does not print spiral-bound books. The app makes a PDF to print at home or take to a copy shop.'
  // This fragment and the next bring their own leading space and are empty when they do not apply,
  // so the sentence below closes up without stray spaces.
  const hardcovers = binding === 'hardcover' ? ' as hardcovers (75 to 550 pages)' : ''
  const large = isLargeTrim(size) ? ' This is one of the large sizes, which cost a little more to print.' : ''
  return `These are the sizes Amazon prints${hardcovers}.${large}`
}

function SizeAndBinding({ form: { pageSetup }, change }: FormProps) {
  const isEditor = useRoot(inEditorView)
  const binding = bindingOf(pageSetup)
  // `sizeTouched` records that the size was picked by hand. Both the cards and the longer list go
  // through here; a change of binding does not set it.
  const setSize = (size: PageSizeId) => change({ pageSetup: withTrimSize(pageSetup, size), sizeTouched: true })
  // The sizes not marked `common`, for the extra list that only Editor view shows. That list keeps
  // its value at '', so it returns to its prompt after each choice, and picking the prompt itself
  // changes nothing.
  const moreSizes = sizesForBinding(binding)
    .filter((size) => !PAGE_SIZES[size].common)
    .map((size) => ({ value: size, label: PAGE_SIZES[size].label }))
  return (
    <div className="field size-and-binding">
      <span className="name">Size and binding</span>
      <div className="inline">
        <Choices
          label="Binding"
          options={BINDINGS}
          value={binding}
          onChange={(binding) => change({ pageSetup: setupForBinding(pageSetup, binding) })}
        />
      </div>
      <OneOf
        label="Book size"
        className="sizes"
        options={sizeChoices(binding, 'author', pageSetup.size).map(sizeCard)}
        value={pageSetup.size}
        onChange={setSize}
      />
      {isEditor && binding !== 'spiral' && (
        <Select<PageSizeId | ''>
          label="More sizes…"
          options={[{ value: '', label: 'More sizes…' }, ...moreSizes]}
          value=""
          onChange={(size) => size && setSize(size)}
        />
      )}
      <span className="note">
        {sizesNote(pageSetup)}{' '}
        {isEditor
          ? 'The size can be changed later in Book Settings, before the book is published.'
          : 'Your editor or publisher can change the size later, before the book is published.'}
      </span>
    </div>
  )
}

function pagesNote(brought: ReadonlySet<FrontKind | undefined>): string {
  // With `inDraft` true this keeps the kinds the draft brings, with false the ones it lacks. The
  // order is that of `kinds`, not of the files in the draft.
  const labels = (kinds: FrontKind[], inDraft: boolean) =>
    kinds.filter((kind) => brought.has(kind) === inDraft).map((kind) => FRONT_MATTER_LABELS[kind])
  const own = labels(['title', 'copyright', 'dedication', 'epigraph', 'contents'], true)
  if (own.length === 0)
    return 'Every book gets a Title Page, Copyright page and Contents, plus a Journal with your answers as a Book Plan.'
  const added = [...labels(['title', 'copyright', 'contents'], false), 'a Journal with your answers as a Book Plan']
  return `From your draft: ${own.join(', ')}. The app adds ${added.join(', ')}, and nothing that is already there.`
}

function FrontPages({ form, change }: FormProps) {
  // Ordinary chapters put `undefined` in the set. That does no harm, as the lookups ask for named
  // kinds only. A kind found here also takes away its checkbox below.
  const brought = new Set(bookFilesOfPlan(form.importPlan).map(({ frontKind }) => frontKind))
  return (
    <div className="field">
      <span className="name">Pages</span>
      <span className="note">{pagesNote(brought)}</span>
      <div className="two">
        {!brought.has('dedication') && (
          <Check checked={form.dedication} onChange={(dedication) => change({ dedication })}>
            Dedication page
          </Check>
        )}
        {!brought.has('epigraph') && (
          <Check checked={form.epigraph} onChange={(epigraph) => change({ epigraph })}>
            Epigraph page (an opening quotation)
          </Check>
        )}
      </div>
    </div>
  )
}
