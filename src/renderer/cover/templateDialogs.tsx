// The dialogs that save a cover as a template and change a saved one.
import { type FormEvent, useId, useState } from 'react'
import { lookName, seriesLookKey } from '../../shared/cover/lookName'
import { COVER_SCHEMES, schemeOfDesign } from '../../shared/cover/schemes'
import { COVER_THEMES } from '../../shared/cover/themes'
import { Button, LinkButton } from '../design/Button'
import { Check, Field, Input } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Choices } from '../design/OneOf'
import { cannotChange, type Look } from './designer'
import {
  chooseScheme,
  hasLookNamed,
  layOutAgain,
  removeLook,
  renameLook,
  replaceLook,
  saveLook,
  suggestLook,
  themeNumber,
} from './layoutCommands'
import { ProblemLine } from './parts'
import { useBusy, useCover, useDesigner } from './useDesigner'

const MAX_NAME = 300
const NO_SERIES =
  'Give the book a series under Book Details, and the template can be suggested for every book of that series.'

interface DialogProps {
  onClose(): void
}

/**
 * Trimmed, so a series name of only spaces reads as the empty string, which both dialogs take as
 * having no series: the checkbox then gives way to a note.
 */
export const useSeriesName = () => useCover(({ meta }) => meta.seriesName.trim())

/**
 * Compares by text alone: the look's `from` must equal the book's trimmed title, or the project's
 * title when that is blank. After the book is retitled, a look saved under the old title no longer
 * counts as its own, and the edit dialog then names the old title instead of “this book”.
 */
export function useIsFromThisBook(look: Look | undefined): boolean {
  return useCover(({ meta, project }) => look?.from === (meta.title.trim() || project.title))
}

export function SchemeChoice() {
  const designer = useDesigner()
  const disabled = useCover(cannotChange)
  // Once there is a design, the checked scheme is worked out from the design itself, and
  // `chosenScheme` counts only while there is none. When neither gives a scheme, the null becomes
  // undefined below and no option is marked.
  const checked = useCover(({ design, chosenScheme }) => (design ? schemeOfDesign(design) : chosenScheme))
  const options = COVER_SCHEMES.map(({ id, label, note, palette }) => ({
    value: id,
    title: note,
    disabled,
    children: (
      <>
        <svg width="16" height="16" aria-hidden="true">
          <rect width="16" height="16" rx="2" fill={palette.background} />
          <circle cx="5.5" cy="8" r="2" fill={palette.ink} />
          <circle cx="10.5" cy="8" r="2" fill={palette.accent} />
        </svg>
        {label}
      </>
    ),
  }))
  return (
    <Choices
      label="Color scheme"
      options={options}
      value={checked ?? undefined}
      onChange={(id) => chooseScheme(designer, id)}
    />
  )
}

/**
 * `initial` only seeds the name field when the dialog mounts. Submitting does not call `onClose`,
 * and a problem from the designer shows in the line under the form.
 */
export function SaveLookDialog({ initial, onClose }: DialogProps & { initial: string }) {
  const designer = useDesigner()
  const form = useId()
  const busy = useBusy()
  const series = useSeriesName()
  const [name, setName] = useState(initial)
  // Starts checked, but matters only when the book has a series. Without one the checkbox is not
  // drawn and `submit` passes an empty series whichever way this stands.
  const [suggested, setSuggested] = useState(true)
  // Asked again for each name typed, so the button says that a template will be replaced before it
  // is pressed.
  const replaces = useCover((state) => hasLookNamed(state, name))

  function submit(event: FormEvent): void {
    event.preventDefault()
    // A name of only spaces is refused here as well as by the disabled button. An empty third
    // argument saves the look without suggesting it for a series.
    if (name.trim()) void saveLook(designer, name, suggested ? series : '')
  }

  // The submit button is not a child of the form, so it is tied to it by the form's id. Without
  // that, pressing it would submit nothing.
  const footer = (
    <>
      <Button onClick={onClose}>Cancel</Button>
      <Button type="submit" form={form} look="primary" disabled={busy || !name.trim()}>
        {replaces ? 'Replace Template' : 'Save as Template'}
      </Button>
    </>
  )
  return (
    <ModalDialog title="This cover as a template" width={440} footer={footer} onClose={onClose}>
      <p>
        The cover as it is now, boxes moved and restyled, becomes a template of your own: its colors, fonts, places,
        borders, lines and pictures, with this book’s words left out so each book shows its own. It is listed under
        Cover templates for any book, and first for the books of a series it is suggested for.
      </p>
      <form id={form} className="stack" onSubmit={submit}>
        <Field label="Name">
          <Input autoFocus placeholder="The template’s name" maxLength={MAX_NAME} value={name} onChange={setName} />
        </Field>
        {series ? (
          <Check checked={suggested} onChange={setSuggested}>
            Suggest it for the series “{series}”
          </Check>
        ) : (
          <p className="note">{NO_SERIES}</p>
        )}
        <p className="note">To start over from the template as the app has it, press its card again.</p>
      </form>
      <ProblemLine />
    </ModalDialog>
  )
}

/**
 * Holds only the key and looks the template up in the designer's state, so a rename or a changed
 * suggestion shows at once in the open dialog.
 */
export function EditLookDialog({ lookKey, onClose }: DialogProps & { lookKey: string }) {
  const designer = useDesigner()
  const busy = useBusy()
  const series = useSeriesName()
  const look = useCover(({ looks }) => looks.find(({ key }) => key === lookKey))
  const isOwn = useIsFromThisBook(look)
  // Read once, at the first render. What is typed afterwards stays in the field even when the look
  // itself changes.
  const [name, setName] = useState(look?.name ?? '')
  // A look that is no longer in the list, as after Remove, draws nothing. This return has to stay
  // below the hooks, since React needs the same hooks in the same order at each render.
  if (!look) return null
  const { forSeries } = look
  // Theme numbers count from 1: number 3 is `COVER_THEMES[2]`. A number that fits no theme gives
  // undefined, and the note about the app's template is left out.
  const themeAt = themeNumber(look.design?.template)
  const theme = COVER_THEMES[themeAt - 1]

  const footer = (
    <Button look="primary" onClick={onClose}>
      Done
    </Button>
  )
  return (
    <ModalDialog title={`Template “${look.name}”`} width={460} footer={footer} onClose={onClose}>
      <p>
        Saved from {isOwn ? 'this book' : `“${look.from}”`} on{' '}
        {new Date(look.at).toLocaleDateString(undefined, { dateStyle: 'medium' })}
        {forSeries && `, suggested for the series “${forSeries}”`}. Kept on this computer.
      </p>
      <form
        className="inline"
        onSubmit={(event) => {
          event.preventDefault()
          // The button is disabled when `lookName` turns the typed text into nothing or into the
          // present name, so a rename that would change nothing cannot be sent with it.
          void renameLook(designer, look, name)
        }}
      >
        <Input label="The template’s name" maxLength={MAX_NAME} value={name} onChange={setName} />
        <Button type="submit" disabled={busy || ['', look.name].includes(lookName(name))}>
          Rename
        </Button>
      </form>
      {series ? (
        <Check
          checked={seriesLookKey(forSeries) === seriesLookKey(series)}
          disabled={busy}
          onChange={(on) => suggestLook(designer, look, on ? series : '')}
        >
          Suggest it for the series “{series}”
        </Check>
      ) : (
        <p className="note">
          {forSeries
            ? `Suggested for “${forSeries}”. Give this book that series under Book Details to change the suggestion from here.`
            : NO_SERIES}
        </p>
      )}
      {theme && (
        <p className="note">
          Saved from Template {themeAt}, whose place it takes in the row.{' '}
          <LinkButton
            disabled={busy}
            onClick={() => {
              // Closes first and does not wait for the new layout. The command needs only the
              // designer and the theme, which this handler already holds, so it can run on without
              // the dialog.
              onClose()
              void layOutAgain(designer, theme)
            }}
          >
            Lay the cover out from the app’s template instead
          </LinkButton>
        </p>
      )}
      <div className="actions">
        <Button
          title="This template takes the design of the cover as it is now (the books that came from it keep their covers)"
          disabled={busy}
          onClick={() => replaceLook(designer, look)}
        >
          Replace with This Cover
        </Button>
        <Button look="danger" disabled={busy} onClick={() => removeLook(designer, look)}>
          Remove
        </Button>
      </div>
      <ProblemLine />
    </ModalDialog>
  )
}
