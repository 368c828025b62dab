/*
 * Lays out the step where a draft is chosen, sorted into a plan and checked before it becomes a
 * book. The form is owned by the caller, and the sections read it and send their changes back
 * through `change`. Choosing files comes first; once a draft is there, its summary and fixes
 * appear. Placement, preview and the questions about the book wait until the plan sends at least
 * one file into the book. The fixes offered and the preview are worked out from the current plan,
 * so moving a file updates them.
 */
import { useCallback, useId } from 'react'
import { type DraftInspection, filesOf, unitOf } from '../../shared/draft/draft'
import { fixesOffer } from '../../shared/draft/fixesOffer'
import { bookFilesOfPlan, type ImportPlan, isSection, plannedPages } from '../../shared/draft/importPlan'
import { countText } from '../../shared/values'
import { Button } from '../design/Button'
import { Check } from '../design/fields'
import { Problem } from '../design/Problem'
import { AboutTheDraft } from './AboutStep'
import { BookPlace } from './BookPlace'
import { DraftFixesOffer } from './DraftFixesOffer'
import { DraftLinesPreview } from './DraftLinesPreview'
import { ImportPlanEditor } from './ImportPlanEditor'
import { bookFontOf, type FormProps, fixesOf, inPlacePossible, modeOf } from './newBookForm'

interface Props extends FormProps {
  /** The file dialog is open, or the chosen files are being read. */
  reading: boolean
  problem: string | null
  onChoose(): void
}

export function DraftStep({ form, change, reading, problem, onChoose }: Props) {
  const { draft, importPlan } = form
  // Passes `change` a function, so the edit applies to the plan in the form it is given, not to
  // the one seen at this render; two edits in quick succession then build on each other.
  // `useCallback` keeps the same function for as long as `change` stays the same.
  const editPlan = useCallback(
    (edit: (plan: ImportPlan) => ImportPlan) => change((form) => ({ importPlan: edit(form.importPlan) })),
    [change],
  )
  const hasBookFiles = bookFilesOfPlan(importPlan).length > 0
  // The `!!` before the number of groups matters: React would draw a bare 0 on the page, while it
  // draws nothing for false.
  return (
    <div className="draft-step">
      <div>
        <section>
          <div className="inline">
            <h3 className="heading spacer">Where is your draft?</h3>
            {reading && <progress aria-label="Reading the draft…" />}
            <Button autoFocus={!draft} disabled={reading} onClick={onChoose}>
              {draft ? 'Choose Again…' : 'Choose Folder or Files…'}
            </Button>
          </div>
          <Problem says={problem} />
          {draft && <DraftSummary draft={draft} plan={importPlan} />}
          <Problem tone="warning" says={draft?.notBroughtIn} />
          {!!draft?.groups.length && <ImportPlanEditor groups={draft.groups} plan={importPlan} onChange={editPlan} />}
        </section>
        {draft && hasBookFiles && <Placement form={form} change={change} draft={draft} />}
        {draft && (
          <DraftFixesOffer
            offer={fixesOffer(draft, importPlan)}
            unit={unitOf(filesOf(draft.groups))}
            choices={form.fixChoices}
            onChange={(fixChoices) => change({ fixChoices })}
          />
        )}
      </div>
      {draft && hasBookFiles && (
        <div>
          <DraftLinesPreview draft={draft} plan={importPlan} fixes={fixesOf(form)} fontFamily={bookFontOf(form)} />
          <AboutTheDraft form={form} change={change} draft={draft} />
        </div>
      )}
    </div>
  )
}

/**
 * With 12 pages in a folder called Novel and no sections, this reads “In Novel: 12 pages for the
 * book. Check that each folder…”. A draft without a folder starts straight at the number.
 */
function DraftSummary({ draft, plan }: { draft: DraftInspection; plan: ImportPlan }) {
  const pages = plannedPages(plan, draft.groups)
  const sections = plan.groups.filter(isSection).length
  return (
    <p>
      {draft.folder && (
        <>
          In <b>{draft.folder}</b>:{' '}
        </>
      )}
      {pages > 0 ? (
        <>
          <b>{pages}</b> {pages === 1 ? 'page' : 'pages'} for the book
          {sections > 0 && `, in ${countText(sections, 'section')}`}
        </>
      ) : (
        'no chapter files chosen yet'
      )}
      {draft.format === 'classic' && ' (one paragraph per line, the earlier Lettrow’s format)'}. Check that each folder
      and file is in the right place.
    </p>
  )
}

/**
 * When in place is ruled out, `draft.inPlace` tells the two reasons apart: the draft would allow
 * it but the plan now rearranges files, or the draft was not of the right kind to begin with.
 */
function inPlaceNote(possible: boolean, draft: DraftInspection): string {
  if (possible)
    return 'Your files stay where they are; the app adds its pages and a journal beside them. The other folders stay as they are.'
  return draft.inPlace
    ? 'Not with sections, a file made into chapters, or files sent elsewhere: those are built as a copy, so your files are never rearranged.'
    : 'Only for one folder of .md chapter files.'
}

function Placement({ form, change, draft }: FormProps & { draft: DraftInspection }) {
  // Serves both as the heading’s id, which labels the group, and as the `name` shared by the two
  // radio buttons, which makes them exclude each other.
  const name = useId()
  const possible = inPlacePossible(form)
  // The radio buttons write `form.placement`, but what they show comes from `modeOf`, as does the
  // choice between the draft’s folder and `BookPlace` below. Copying stays open to the author even
  // when in place is disabled.
  const inPlace = modeOf(form) === 'in-place'
  return (
    <section>
      <h3 className="heading" id={name}>
        Where the book goes
      </h3>
      <div role="radiogroup" aria-labelledby={name}>
        <Check
          kind="radio"
          name={name}
          checked={inPlace}
          disabled={!possible}
          note={inPlaceNote(possible, draft)}
          onChange={() => change({ placement: 'in-place' })}
        >
          Set up the book right there
        </Check>
        <Check
          kind="radio"
          name={name}
          checked={!inPlace}
          note="Your originals are left untouched."
          onChange={() => change({ placement: 'copy' })}
        >
          Copy into a new book folder
        </Check>
      </div>
      {inPlace ? (
        <p>
          The book’s folder: <b>{draft.folder}</b>
        </p>
      ) : (
        <>
          <BookPlace form={form} change={change} />
          <p className="note">
            Inside it, the book’s pages are saved in “Chapters”, journal pages in “Journal” and notes in “Production
            Notes”.
            {!form.presetFolder &&
              ' If a folder of that name is already there, the new one gets a number after its name.'}
          </p>
        </>
      )}
    </section>
  )
}
