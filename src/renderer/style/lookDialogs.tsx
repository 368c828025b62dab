// The dialogs about saved styles and own themes. Each is a question for `root.ask`, and answers null when cancelled.
import { useId, useState } from 'react'
import type { PageSizeId } from '../../shared/book/paper/pageSizes'
import type { RoleId } from '../../shared/bookStyle/roles'
import { type BookLook, MAX_NAME, MAX_THEME_LABEL } from '../../shared/bookStyle/savedLooks'
import type { SlotView } from '../../shared/bookStyle/slots'
import { squeeze } from '../../shared/values'
import { Button } from '../design/Button'
import { Check, Field, Input } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { FontSelect, TextSizeSelect } from './controls'
import { RoleStylesEditor } from './RoleStylesEditor'
import { SampleSheet, samplePageOf } from './samples'

interface OwnThemeProps {
  /** The theme's name. A new theme has none. */
  label?: string
  /** Why the theme cannot be made. */
  refusal?: string
  /**
   * The name to save, the wish to remove the theme, or null for no change. The dialog stores
   * nothing itself; the caller acts on the answer.
   */
  onAnswer(answer: { label: string } | 'remove' | null): void
}

/**
 * Having a `label` is what makes this the dialog of an existing theme: it changes the title, the
 * note and the main button, and adds Remove Theme. A `refusal` is shown at the name and also
 * disables the main button.
 */
export function OwnThemeDialog({ label, refusal, onAnswer }: OwnThemeProps) {
  const [typed, setTyped] = useState(label ?? '')
  // The submit button stands in the footer, outside the form, and is tied to it by this id. Enter
  // in the field and a press on the button then take the same path, and a disabled button stops
  // both.
  const form = useId()
  // The squeezed name is both what is checked and what is answered, while the field keeps showing
  // the text as typed.
  const name = squeeze(typed)
  const footer = (
    <>
      {label && (
        <Button
          look="danger"
          title="This theme and its five styles go; books set in it keep their settings"
          onClick={() => onAnswer('remove')}
        >
          Remove Theme
        </Button>
      )}
      <span className="spacer" />
      <Button onClick={() => onAnswer(null)}>Cancel</Button>
      <Button look="primary" type="submit" form={form} disabled={!name || !!refusal}>
        {label ? 'Save' : 'Make Theme'}
      </Button>
    </>
  )
  return (
    <ModalDialog
      title={label ? `Theme: ${label}` : 'New Theme'}
      width={440}
      footer={footer}
      onClose={() => onAnswer(null)}
    >
      <p className="note">
        {label
          ? 'Its five styles stay as they are.'
          : 'A kind of book of your own, beside the app’s, with five styles of its own. This book’s settings become its #1. Kept on this computer, for every book.'}
      </p>
      <form id={form} action={() => onAnswer({ label: name })}>
        <Field label="Name" problem={refusal}>
          <Input
            autoFocus
            value={typed}
            placeholder="Poetry, Children’s, Cookbook…"
            maxLength={MAX_THEME_LABEL}
            onChange={setTyped}
          />
        </Field>
      </form>
    </ModalDialog>
  )
}

interface SaveStyleProps {
  views: SlotView[]
  /** The book's slot. */
  current?: SlotView
  /**
   * `n` is the number of the place as the slot carries it, not an index into `views`.
   */
  onAnswer(answer: { n: number; name: string } | null): void
}

export function SaveStyleDialog({ views, current, onAnswer }: SaveStyleProps) {
  // Starts at the book's own slot, else at the first empty place, else at the first that holds no
  // style of the user's own, else at the first of all. With #1 and #2 filled and #3 empty, a book
  // without a slot starts at #3, so that a quick save replaces as little as possible.
  const start = current ?? views.find(({ look }) => !look) ?? views.find(({ own }) => !own) ?? views[0]
  // Holds the place and the name together. Choosing another place therefore also puts that place's
  // name in the field, over anything typed; typing keeps the place and changes only the name. The
  // defaults serve when `views` is empty.
  const [{ n = 1, name = '', label }, setChosen] = useState<Partial<SlotView>>(start ?? {})
  const form = useId()
  // Tells what a save would cost. The book's own slot named Saga reads “Saga, this book’s: saving
  // replaces it”; a filled place without a name says whether it is the user's own or as shipped.
  const hint = (view: SlotView) =>
    view.look
      ? `${view.name || (view.own ? 'your own' : 'as shipped')}${view.n === current?.n ? ', this book’s' : ''}: saving replaces it`
      : 'empty'
  const footer = (
    <>
      <Button onClick={() => onAnswer(null)}>Cancel</Button>
      <Button look="primary" type="submit" form={form}>
        Save as {label}
      </Button>
    </>
  )
  return (
    <ModalDialog title="Save Style" width={440} footer={footer} onClose={() => onAnswer(null)}>
      <p className="note">
        This book’s settings (its fonts, Text, Titles, Output and every paragraph’s Style) kept as a numbered style, on
        this computer, for the next book of this kind.
      </p>
      <form id={form} className="stack" action={() => onAnswer({ n, name: squeeze(name) })}>
        <div role="radiogroup" aria-label="Where it goes">
          {views.map((view) => (
            <Check key={view.n} kind="radio" name="slot" checked={view.n === n} onChange={() => setChosen(view)}>
              <b className="strong">{view.label}</b> <span className="note">{hint(view)}</span>
            </Check>
          ))}
        </div>
        <Field label="Name (optional)">
          <Input
            value={name}
            placeholder="The series’ name"
            maxLength={MAX_NAME}
            onChange={(name) => setChosen({ n, label, name })}
          />
        </Field>
      </form>
    </ModalDialog>
  )
}

interface SlotEditorProps {
  view: SlotView
  /** What an empty slot starts from. */
  bookLook: BookLook
  size: PageSizeId
  /**
   * An edited name and look to save, or a wish for the slot as a whole. “restore” is offered only
   * for an own style over a shipped one, “empty” only for an own style with nothing shipped
   * beneath it.
   */
  onAnswer(answer: { name: string; look: BookLook } | 'restore' | 'empty' | null): void
}

/**
 * Works on a draft: nothing leaves the dialog before Save. The draft is taken from the props on
 * the first render only, so another `view` needs the dialog to be mounted afresh.
 */
export function StyleSlotEditor({ view, bookLook, size, onAnswer }: SlotEditorProps) {
  const { label, base } = view
  const [name, setName] = useState(view.name)
  // An empty slot begins with the book's present look. Each edit spreads the old look into a new
  // object, so neither the slot's look nor the book's is changed by a draft that is cancelled.
  const [look, setLook] = useState(view.look ?? bookLook)
  // Shared by the two halves of the dialog: the editor shows and changes this role, and the sample
  // turns to the page that `samplePageOf` gives for it.
  const [role, setRole] = useState<RoleId>('paragraph')
  const footer = (
    <>
      {view.own && base && (
        <Button title={`${label} as it was shipped: ${base.label}`} onClick={() => onAnswer('restore')}>
          Restore Original
        </Button>
      )}
      {view.own && !base && (
        <Button look="danger" onClick={() => onAnswer('empty')}>
          Empty This Place
        </Button>
      )}
      <span className="spacer" />
      <Button onClick={() => onAnswer(null)}>Cancel</Button>
      <Button look="primary" onClick={() => onAnswer({ name: squeeze(name), look })}>
        Save {label}
      </Button>
    </>
  )
  return (
    <ModalDialog title={label} width={980} tall columns footer={footer} onClose={() => onAnswer(null)}>
      <div className="slot-editor stack">
        <p className="note">
          Kept on this computer for every book of this kind. Saving sets this book in it; a book set in it before keeps
          its settings until you bring it up to date under Theme.
        </p>
        <div className="slot-fields">
          <Field label="Name">
            <Input value={name} placeholder="Optional: the series’ name" maxLength={MAX_NAME} onChange={setName} />
          </Field>
          <Field label="Book font">
            <FontSelect value={look.fontFamily} onChange={(fontFamily) => setLook({ ...look, fontFamily })} />
          </Field>
          <Field label="Text size">
            <TextSizeSelect value={look.fontSize} onChange={(fontSize) => setLook({ ...look, fontSize })} />
          </Field>
        </div>
        <RoleStylesEditor
          look={look}
          selected={role}
          onSelect={setRole}
          onChange={(styles) => setLook({ ...look, style: { ...look.style, styles } })}
        />
      </div>
      <figure className="sample" aria-label="Sample">
        <SampleSheet look={look} page={samplePageOf(role)} size={size} />
      </figure>
    </ModalDialog>
  )
}
