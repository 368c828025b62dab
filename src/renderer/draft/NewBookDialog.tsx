/*
 * Leads the author through the New Book dialog: a first question, then either the import of a
 * draft or a few questions about the book, then the finishing step that creates it. `NewBookSteps`
 * holds the step and the one form that the steps read and change, so going back loses no answers.
 * Reading a draft and creating the book are separate attempts, each with its own problem text, and
 * while either runs the author can move neither on nor back. Settings, shelf and default location
 * arrive in the background and are merged in as they come.
 */
import './draft.css'
import { type FormEvent, useCallback, useEffect, useId, useState } from 'react'
import { bookFilesOfPlan } from '../../shared/draft/importPlan'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import type { NewBookStart } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { AboutStep, SameTitleWarning } from './AboutStep'
import { createNewBook } from './createNewBook'
import { DraftStep } from './DraftStep'
import { FinishStep } from './FinishStep'
import {
  answersOf,
  type FormChange,
  firstForm,
  type NewBookForm,
  needsLocation,
  sameTitleOf,
  withDraft,
  withoutDraft,
} from './newBookForm'

type Step = 'start' | 'draft' | 'about' | 'finish'

/** Why the draft step cannot be left yet. Its fields may be scrolled out of sight, so the footer says it. */
function missingForDraft({ importPlan, title, typeChosen }: NewBookForm): string | null {
  // The first thing missing is the only one reported: with no file and no title, the author hears
  // about the file, and about the title once that is put right.
  if (bookFilesOfPlan(importPlan).length === 0) return 'The book needs at least one file.'
  if (!title.trim()) return 'The book needs a title.'
  return typeChosen ? null : 'The type of book is still to choose.'
}

function canGoOn(form: NewBookForm, step: Step): boolean {
  // A location of null means that none is known yet, for instance while the default is still being
  // fetched. It holds up creation only if the form needs a location.
  if (step === 'finish') return !needsLocation(form) || form.location !== null
  return step === 'draft' ? !missingForDraft(form) : form.title.trim() !== ''
}

/** Each step is read from its top. The focus leaves Next too, or a second Enter would create the book. */
function enterStep(step: HTMLFormElement | null): void {
  // React calls a ref with null when the form goes away. The form is keyed by step, so this runs
  // once for each step entered; being defined outside the component keeps it from running at every
  // render, which would scroll the author back to the top while typing. A field that took the
  // focus itself keeps it.
  if (!step?.parentElement) return
  step.parentElement.scrollTop = 0
  if (!step.contains(document.activeElement)) step.focus({ preventScroll: true })
}

export default function NewBookDialog({ onClose }: { onClose: () => void }) {
  // A new key makes React discard the steps and their form and begin again from the new start.
  const start = useRoot((root) => root.newBookStart)
  // Open Book can bring another draft while the dialog is open. A Word draft has new paths each time it is read.
  return <NewBookSteps key={start.draft?.files[0] ?? start.draft?.folder} start={start} onClose={onClose} />
}

function NewBookSteps({ start, onClose }: { start: NewBookStart; onClose: () => void }) {
  const root = useGetRoot()
  const formId = useId()
  const [step, setStep] = useState<Step>(start.draft ? 'draft' : 'start')
  const [form, setForm] = useState(() => firstForm(start, root().profile.name))
  // Works on the newest form, so answers that arrive late do not undo what was typed meanwhile. It
  // is kept stable because the effect below depends on it and would otherwise fetch everything
  // again at each render.
  const change = useCallback(
    (change: FormChange) => setForm((form) => ({ ...form, ...(typeof change === 'function' ? change(form) : change) })),
    [],
  )
  const choosing = useAttempt()
  const creating = useAttempt()

  useEffect(() => {
    const { api } = root()
    // A book can be made without either.
    api.getSettings().then(
      ({ lastBookFont = '' }) => change({ lastBookFont }),
      () => {},
    )
    api.shelfList().then(
      (shelf) => change({ shelf }),
      () => {},
    )
    // A book with a preset folder needs no default place, so none is asked for.
    if (!start.presetFolder) void api.defaultBookLocation().then((location) => change({ location }))
  }, [root, change, start.presetFolder])

  async function chooseDraft(): Promise<void> {
    const { api, profile } = root()
    // Nothing chosen leaves the form alone, and so does a failed read, as the error passes to the
    // attempt before the form is touched.
    const draft = await api.chooseDraft()
    if (draft) setForm((form) => withDraft(form, draft, profile.name))
  }

  function startFresh(): void {
    setForm(withoutDraft)
    setStep('about')
  }

  function goBack(): void {
    // The message of a failed creation would otherwise still stand under the earlier step.
    creating.clearProblem()
    setStep(step !== 'finish' ? 'start' : form.draft ? 'draft' : 'about')
  }

  const busy = creating.busy || choosing.busy
  const ready = !busy && canGoOn(form, step)
  const create = sameTitleOf(form) ? 'Create a Second Book' : 'Create Book'
  const importing = step === 'draft' && form.draft !== null

  function goOn(event: FormEvent): void {
    event.preventDefault()
    // Checked here as well as on the button, so that no submit gets past an unfinished step or
    // starts a second creation.
    if (!ready) return
    if (step === 'finish') void creating.attempt(() => createNewBook(root(), answersOf(form), form.presetFolder))
    else setStep('finish')
  }

  // The buttons lie outside the form, so the primary one is tied to it by `formId`; that is how a
  // click on it reaches `goOn`. Cancel stays usable while a draft is being read and is blocked
  // only during creation.
  const footer = (
    <>
      {step !== 'start' && (
        <Button look="quiet" disabled={busy} onClick={goBack}>
          Back
        </Button>
      )}
      <span className="spacer" />
      {importing && <span className="note">{missingForDraft(form)}</span>}
      <Button disabled={creating.busy} onClick={onClose}>
        Cancel
      </Button>
      {step !== 'start' && (
        <Button type="submit" form={formId} look="primary" disabled={!ready}>
          {step !== 'finish' ? 'Next' : creating.busy ? 'Creating…' : create}
        </Button>
      )}
    </>
  )

  return (
    <ModalDialog
      title={importing ? 'New Book: Import' : 'New Book'}
      label="New Book"
      width={importing ? 1120 : 600}
      tall
      footer={footer}
      onClose={() => creating.busy || onClose()}
      begun={form.draft !== null}
    >
      <form key={step} ref={enterStep} id={formId} className="new-book" tabIndex={-1} noValidate onSubmit={goOn}>
        {step === 'start' && <StartStep onDraft={() => setStep('draft')} onFresh={startFresh} />}
        {step === 'draft' && (
          <DraftStep
            form={form}
            change={change}
            reading={choosing.busy}
            problem={choosing.problem}
            onChoose={() => choosing.attempt(chooseDraft)}
          />
        )}
        {step === 'about' && <AboutStep form={form} change={change} />}
        {step === 'finish' && <FinishStep form={form} change={change} />}
        {step === 'finish' && <SameTitleWarning form={form} busy={busy} />}
        <Problem says={creating.problem} ref={bringIntoView} />
      </form>
    </ModalDialog>
  )
}

/**
 * Both cards need `type="button"`. They sit inside the form, where a plain button would submit it
 * and, with a title already filled in, jump straight to the last step.
 */
function StartStep({ onDraft, onFresh }: { onDraft: () => void; onFresh: () => void }) {
  return (
    <>
      <p>Is there already a draft of this book?</p>
      <div className="two">
        <button type="button" className="card" onClick={onDraft}>
          <span className="heading">Yes, I have a draft</span>
          <span className="note">Chapters in Markdown (.md), plain text (.txt) or Word (.docx) files</span>
        </button>
        <button type="button" className="card" onClick={onFresh}>
          <span className="heading">No, I’m starting fresh</span>
          <span className="note">A few questions, then the book is set up for you</span>
        </button>
      </div>
    </>
  )
}
