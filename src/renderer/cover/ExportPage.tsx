/*
 * Draws the step of the cover designer where the cover becomes files: a choice of format, the
 * warnings for it, the printer's figures, the naming and folder settings, and the export buttons.
 * The format is read from the designer's state, and together with the design it yields a print
 * target. ExportPage joins design and target into `print` and passes it down; where `print` is
 * undefined, the parts below treat the export as the eBook. Changes go back through the designer,
 * which separates passing state (`set`) from the design itself (`update`), and the page then
 * redraws from what the hooks read.
 */
import { useState } from 'react'
import { clearOfBarcode } from '../../shared/cover/barcode'
import { barcodeCheck } from '../../shared/cover/checks'
import { type CoverSpec, targetOf } from '../../shared/cover/geometry'
import { COVER_EXPORT_KINDS, coverNameParts, KINDLE_EXPORT_NOTE, printerOf } from '../../shared/cover/printedCover'
import { exportName, fileAuthor } from '../../shared/exportName'
import { isReadOnly } from '../../shared/house/houseCopy'
import {
  type CustomPrinter,
  cleanCustom,
  cleanTarget,
  PRINT_TARGET_SPECS,
  type PrintTarget,
  SPINE_TEXT_MIN_PAGES,
} from '../../shared/print/targets'
import { Button, IconButton, LinkButton } from '../design/Button'
import { Check, Input } from '../design/fields'
import { Choices } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { forPlatform } from '../design/platform'
import { SettingsRow } from '../design/SettingsRow'
import { Stepper } from '../design/Stepper'
import { useAwaited } from '../design/useAwaited'
import { sendOpenBookToEditor } from '../exchange/sending'
import { useGetRoot, useRoot } from '../root/useRoot'
import { inEditorView } from '../root/view'
import { cannotChange, designOf, type Format, hasWrap, isLocked, printedDesign, sizeOf, viewOf } from './designer'
import { exportCover, formatOf, formatWarnings } from './fileCommands'
import { NO_WRAP, NoticeLine } from './parts'
import { useBusy, useCover, useDesigner } from './useDesigner'

/**
 * A format that no group carries falls back to the first group, so callers can read `kinds` and
 * `label` without handling a miss.
 */
const groupOf = (format: Format) => COVER_EXPORT_KINDS.find(({ id }) => id === format) ?? COVER_EXPORT_KINDS[0]

/**
 * The kinds of a group mix 'kindle' with print targets. Mapping 'kindle' to an empty array drops
 * it and also narrows the type to PrintTarget, which a plain filter on the union would not
 * promise. An empty result means that the format has nothing to print.
 */
function targetsOf(format: Format): PrintTarget[] {
  return groupOf(format).kinds.flatMap((kind) => (kind === 'kindle' ? [] : kind))
}

/** The design's printer, unless the lock or an undo has left it one of the other format. None for the eBook. */
function targetFor(format: Format, design: CoverSpec): PrintTarget | undefined {
  const targets = targetsOf(format)
  // With no targets at all, `targets[0]` is undefined, and that is how the eBook ends up without a
  // printer.
  return targets.find((target) => target === cleanTarget(design.target)) ?? targets[0]
}

export function ExportPage() {
  const designer = useDesigner()
  const isAuthor = !useRoot(inEditorView)
  const design = useCover(printedDesign)
  const format = useCover(formatOf)
  const target = targetFor(format, design)
  // The target here can differ from the one stored in the design, so it is laid over a copy. The
  // settings, file names and buttons then agree with the printer on show, even while the design
  // itself cannot be changed.
  const print = target && { ...design, target }

  function chooseFormat(chosenFormat: Format): void {
    // This local target belongs to the format just pressed; the outer one still belongs to the
    // format of the current render.
    const target = targetFor(chosenFormat, design)
    // The view follows the format: back, spine and front for print, the front alone for the eBook.
    designer.set({ chosenFormat, view: target ? 'wrap' : 'front' })
    // The design is written only when its printer does not fit the new format and no lock holds
    // it. Under a lock the format still switches, because it lives outside the design, and
    // targetFor supplies a fitting printer at each render.
    if (target && target !== cleanTarget(design.target) && !isLocked(designer.state)) designer.update({ target })
  }

  return (
    <div className="stack">
      <h2 className="heading">{isAuthor ? 'When the cover is ready' : 'Make the files'}</h2>
      <Choices
        label="Format"
        options={COVER_EXPORT_KINDS.map(({ id, label }) => ({ value: id, children: label }))}
        value={format}
        onChange={chooseFormat}
      />
      <Warnings />
      {isAuthor && <SendForReview />}
      {print && (
        <PrinterSettings
          spec={print}
          offered={targetsOf(format).filter((id) => !isAuthor || id !== 'lulu-paperback')}
        />
      )}
      <SaveSettings print={print} />
      <ExportButtons label={groupOf(format).label} print={print} />
      <NoticeLine at="files" />
    </div>
  )
}

const COVER_IS_READY = 'The cover is ready for your review and approval: Cover, at the top of the window.'

/** Only for a book that has an editor. */
function SendForReview() {
  const root = useGetRoot()
  const busy = useBusy()
  // A notice takes the place of the standing hint below the button.
  const hasNotice = useCover(({ notice }) => !!notice)
  const [signedIn, sentVersion] = useRoot(({ account, project }) => [account.signedIn, project?.sentVersion])
  // Asks again when the sign-in or the sent version changes. Signed out, it settles for an empty
  // list without a call.
  const people = useAwaited(() => (signedIn ? root().api.exchangePeople() : []), [signedIn, sentVersion]).value
  // `people` can be undefined while there is no answer, and that hides the button just as a list
  // without an editor does.
  if (!people?.some(({ role }) => role === 'editor')) return null
  return (
    <>
      <div className="inline">
        <Button disabled={busy} onClick={() => sendOpenBookToEditor(root(), COVER_IS_READY)}>
          Send for Review
        </Button>
        <span className="note">to your editor, for approval</span>
      </div>
      {!hasNotice && <p className="note">Your editor checks the cover. You can also make the files yourself below.</p>}
    </>
  )
}

function Warnings() {
  const designer = useDesigner()
  const warnings = useCover(formatWarnings)
  // Kept as the warning's own text, so that the list below can tell by comparison which of its
  // warnings is the barcode's and put the link beside that one.
  const barcode = useCover((state) => barcodeCheck(printedDesign(state), state.meta, sizeOf(state)))
  // Words that hang into the corner from above stay: a narrower box would only be longer.
  const canClear = useCover((state) => clearOfBarcode(designOf(state), sizeOf(state)) !== designOf(state).layers)
  const disabled = useCover(cannotChange)
  // Matters only while the whole cover is in view. The note it controls appears just when there
  // are no warnings, as it belongs to the early return.
  const spineIsBare = useCover((state) => viewOf(state) === 'wrap' && designOf(state).pages < SPINE_TEXT_MIN_PAGES)
  if (!warnings.length)
    return spineIsBare && <p className="note">Under 79 pages, Amazon prints no words on the spine.</p>
  // Offered only when `canClear` holds. That test compares arrays by identity, so it relies on
  // clearOfBarcode handing back the very same `layers` when there is nothing to move; an equal
  // copy would make the link show for no effect. The click works the layers out afresh from the
  // designer's current design.
  const clearCorner = (
    <LinkButton
      title="Cuts short the boxes that reach into the corner, or moves them beside it. Their words stay"
      disabled={disabled}
      onClick={() => designer.update({ layers: clearOfBarcode(designer.design, sizeOf(designer.state)) })}
    >
      Clear the corner for me
    </LinkButton>
  )
  // The text serves as the key, so two warnings must not read the same.
  return warnings.map((warning) => (
    <Problem
      key={warning}
      tone="warning"
      says={
        <>
          {warning} {warning === barcode && canClear && clearCorner}
        </>
      }
    />
  ))
}

/**
 * A spec whose target is known to be a printer's, so the code below can look up its figures
 * without an eBook case.
 */
type PrintSpec = CoverSpec & { target: PrintTarget }

/**
 * Gives the figures of the chosen printer in one shape, so the same fields can show a built-in
 * printer and the author's own. The author's figures come from the design, passed through
 * cleanCustom; a built-in printer's are worked out from its target.
 */
function figuresOf(spec: PrintSpec): CustomPrinter {
  const { printer, bleed, spine, barcode } = targetOf(spec)
  if (printer === 'Other') return cleanCustom(spec.custom)
  // A spine of no pages leaves just the fixed extra.
  const spineExtra = spine(0, spec.paper)
  // Pages per inch is recovered from the spine function: the width of 1000 pages, less the extra,
  // is paper alone. If 0 pages gave 0.06 in and 1000 pages 2.31 in, the paper would take 2.25 in,
  // and 1000 / 2.25 rounds to 444.
  const ppi = Math.round(1000 / (spine(1000, spec.paper) - spineExtra))
  return { label: printer, bleed, ppi, spineExtra, barcode: barcode !== null }
}

function PrinterSettings({ spec, offered }: { spec: PrintSpec; offered: PrintTarget[] }) {
  const designer = useDesigner()
  const busy = useBusy()
  // The spec carries a number of pages even before a count, so the spine's width is shown only
  // once `pageCount` is there.
  const counted = useCover((state) => state.pageCount !== null)
  // The stored name is trimmed and never empty, so the field could take neither a space nor a fresh start.
  const [typedName, setTypedName] = useState<string | null>(null)
  const { printer, binding, spine } = targetOf(spec)
  const isOwn = printer === 'Other'
  const figures = figuresOf(spec)
  // Writes the full set of figures, not just the changed one, so a first edit also stores the
  // others as shown. The result of the update is returned because the name field keeps the typed
  // text only when it is truthy.
  const change = (changes: Partial<CustomPrinter>) =>
    designer.update({ custom: cleanCustom({ ...figures, ...changes }) })
  // Builds one row for a numeric figure. For a built-in printer the stepper is disabled and merely
  // displays the value; `field` is both the key read and the key written.
  const figure = (field: 'bleed' | 'ppi' | 'spineExtra', label: string, min: number, max: number, step: number) => (
    <SettingsRow label={label}>
      <Stepper
        bare
        {...{ label, min, max, step }}
        disabled={!isOwn}
        value={figures[field]}
        onChange={(value) => change({ [field]: value })}
      />
    </SettingsRow>
  )

  return (
    <section className="stack cover-printer" aria-label="Export settings">
      <h3 className="strong">Export settings</h3>
      <Choices
        label="Printer"
        options={offered.map((value) => ({ value, disabled: busy, children: PRINT_TARGET_SPECS[value].printer }))}
        value={spec.target}
        onChange={(target) => designer.update({ target })}
      />
      {isOwn && (
        <SettingsRow label="Printer">
          <Input
            label="The printer’s name"
            placeholder="OnPress"
            maxLength={60}
            value={typedName ?? figures.label}
            onChange={(label) => change({ label }) && setTypedName(label)}
            onBlur={() => setTypedName(null)}
          />
        </SettingsRow>
      )}
      {figure('bleed', binding === 'hardcover' ? 'Wrap (in)' : 'Bleed (in)', 0, 1, 0.005)}
      {figure('ppi', 'Pages per inch', 100, 1200, 1)}
      {figure('spineExtra', 'Spine extra (in)', 0, 0.5, 0.005)}
      <Check checked={figures.barcode} disabled={!isOwn} onChange={(barcode) => change({ barcode })}>
        The printer puts its own barcode on the back
      </Check>
      <p className="note">
        {isOwn
          ? 'From the printer’s template: the spine is the page count over the pages per inch, plus the extra.'
          : `${printer}’s figures, as published${printer === 'Lulu' ? ' and proofed' : ''}.`}{' '}
        For this book:{' '}
        {counted
          ? `${spine(spec.pages, spec.paper).toFixed(3)} in spine`
          : 'press Count Pages, above the cover, for the page count'}
        .
      </p>
    </section>
  )
}

/**
 * Shows where the files go and what they will be called. The folder link prefers the file last
 * made, then the chosen folder, then the book's own cover folder. Unticking the author's name
 * stores undefined instead of false, so the setting is absent when off.
 */
function SaveSettings({ print }: { print?: PrintSpec }) {
  const designer = useDesigner()
  const busy = useBusy()
  const { meta, project, exportFolder, made } = useCover(({ meta, project, exportFolder, notice }) => ({
    meta,
    project,
    exportFolder,
    made: notice?.made,
  }))
  const coverFolder = `${project.folder}/${project.folders.cover}`
  // The eBook has no printer to name, so a single fixed part stands in its place.
  const parts = print ? coverNameParts(print) : ['ebook']
  // A sample built from today's date and the current details, so ticking the box changes it at
  // once. An empty title reads 'Untitled'.
  const example = exportName(meta.title || 'Untitled', parts, new Date(), fileAuthor(meta))

  const chooseFolder = () =>
    designer.runTask('folder', async () => {
      // A null or undefined answer from the folder picker keeps the folder that was set before.
      designer.set({ exportFolder: (await designer.api.chooseFolder('Where the cover files go')) ?? exportFolder })
    })

  return (
    <>
      <h3 className="strong">Save settings</h3>
      <Check
        checked={!!meta.fileNamesWithAuthor}
        disabled={isReadOnly(project, 'details')}
        note={example + (print ? '.pdf' : '.jpg')}
        onChange={(on) => designer.updateDetails({ fileNamesWithAuthor: on || undefined })}
      >
        Name the files with the author too
      </Check>
      <p className="note">
        Saved to <code>{exportFolder ?? coverFolder}</code>
        <br />
        <LinkButton disabled={busy} onClick={chooseFolder}>
          Change…
        </LinkButton>
        {exportFolder && (
          <>
            {' · '}
            <LinkButton onClick={() => designer.set({ exportFolder: null })}>
              Back to the book’s Cover folder
            </LinkButton>
          </>
        )}
        {' · '}
        <LinkButton onClick={() => designer.api.showInFolder(made?.path ?? exportFolder ?? coverFolder)}>
          {forPlatform('Open in Finder')}
        </LinkButton>
      </p>
    </>
  )
}

function ExportButtons({ label, print }: { label: string; print?: PrintSpec }) {
  const designer = useDesigner()
  const isAuthor = !useRoot(inEditorView)
  // Holds the name of the running task, or null. The name is needed, not just a yes or no, because
  // the main button says 'Exporting…' only while its own kind is running.
  const busy = useCover((state) => state.busy)
  // The first reason why a printed cover cannot be exported yet, or undefined. The eBook has none,
  // as it needs neither spine nor page count. The reason disables the buttons and replaces their
  // titles.
  const obstacle = useCover((state) => {
    if (!print) return undefined
    if (!hasWrap(state)) return NO_WRAP
    // A count of 0 is refused like a missing one.
    if (state.pageCount) return undefined
    return 'Count the pages first (Count Pages, in the bar above the cover): the spine’s width needs the page count'
  })
  const kind = print?.target ?? 'kindle'
  const action = { disabled: busy !== null || !!obstacle, onClick: () => exportCover(designer, kind, true) }
  const saveTitle = print
    ? `The ${targetOf(print).binding} cover for ${printerOf(print)} (back, spine and front in one PDF), saved where you choose. The design itself saves as you work.`
    : 'The eBook cover (the front alone, a JPEG), saved where you choose'

  return (
    <div className="actions">
      <Button look="primary" title={obstacle ?? (print ? targetOf(print).note : KINDLE_EXPORT_NOTE)} {...action}>
        {busy === kind ? 'Exporting…' : `Export (${label})`}
      </Button>
      {isAuthor && (
        <IconButton
          icon="download"
          label="Save the cover file where you choose"
          title={obstacle ?? saveTitle}
          {...action}
        />
      )}
    </div>
  )
}
