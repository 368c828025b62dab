/*
 * Edits the physical page: binding, paper size, margins and bleed. Every control hands a whole new
 * page setup to `setSetup`, built from the current one, so the fields it does not touch are
 * carried along. A new binding may force other changes on the page, so `BindingRow` asks first
 * when there are any, and the page from before is kept in local storage for the way back.
 * `SizeChangeNote` compares the setup being edited with the one stored in the project, and tells
 * what a new size brings with it.
 */
import { useState } from 'react'
import {
  type Binding,
  bindingOf,
  isOneSidedSpiral,
  isSpiral,
  pageCapacityNote,
  sizeChoices,
  switchBinding,
  withTrimSize,
} from '../../shared/book/paper/bindings'
import {
  cleanPageSetup,
  DEFAULT_PAGE_SETUP,
  hasBleed,
  MAX_MARGIN,
  type PageSetup,
} from '../../shared/book/paper/pageSetup'
import { PAGE_SIZES, sizeName } from '../../shared/book/paper/pageSizes'
import { isLargeTrim } from '../../shared/book/paper/printLimits'
import { isRecord, parseJson } from '../../shared/values'
import { Button } from '../design/Button'
import { Check, Select } from '../design/fields'
import { useLocalText, writeLocal } from '../design/localStorage'
import { Problem } from '../design/Problem'
import { SettingsRow } from '../design/SettingsRow'
import { Stepper } from '../design/Stepper'
import { useRoot } from '../root/useRoot'
import { useBookSettings } from './BookSettings'
import { ChoiceButtons } from './controls'
import { BindingIcon } from './figures'

/**
 * Keyed by binding, since `BindingRow` looks its note up by what `bindingOf` returns. A new
 * binding needs an entry here.
 */
const BINDING_NOTES = {
  paperback: 'A glued-spine book from Amazon KDP, in any of the sizes Amazon prints.',
  hardcover: 'A casebound book from Amazon KDP: 75 to 550 pages, in five sizes.',
  spiral:
    'Printed locally, not by Amazon: workbooks, manuals and binders on full-size sheets that lie flat. Publish makes a PDF to print at home or take to a copy shop.',
}

/**
 * Each entry holds the stored side, its label for a glued or cased book and its label for a spiral
 * one. Only the words differ: `left` is the binding side in both.
 */
const MARGIN_SIDES = [
  ['top', 'Top', 'Top'],
  ['bottom', 'Bottom', 'Bottom'],
  ['left', 'Inside (left)', 'Binding edge (left)'],
  ['right', 'Outside (right)', 'Outer edge (right)'],
] as const

/** Only the Editor view has this tab. */
export function PageTab() {
  // A cleared bleed box stores undefined, not false, so the setup holds a bleed value only when it
  // is on.
  const { setup, edition, setSetup } = useBookSettings()
  const spiral = isSpiral(setup)
  // The choices depend on the binding and the edition. The present size is passed in as well.
  const sizes = sizeChoices(bindingOf(setup), edition, setup.size)
  return (
    <>
      <h2 className="heading">Printed as</h2>
      <BindingRow />
      <h2 className="heading">Page</h2>
      <SettingsRow label={spiral ? 'Paper size' : 'Trim size'}>
        <Select
          label="Paper size"
          value={setup.size}
          options={sizes.map((value) => ({ value, label: PAGE_SIZES[value].label }))}
          onChange={(size) => setSetup(withTrimSize(setup, size))}
        />
        {!spiral && isLargeTrim(setup.size) && (
          <p className="note">A large size: Amazon charges a little more to print it.</p>
        )}
        <SizeChangeNote />
      </SettingsRow>
      <SettingsRow label="Margins" hint="inches">
        <div className="margin-fields">
          {MARGIN_SIDES.map(([side, boundLabel, spiralLabel]) => {
            const label = spiral ? spiralLabel : boundLabel
            return (
              <div key={side} className="field">
                <span className="note">{label}</span>
                <Stepper
                  label={label}
                  value={setup.margins[side]}
                  min={0}
                  max={MAX_MARGIN}
                  step={0.05}
                  blank={0}
                  onChange={(inches) => setSetup({ ...setup, margins: { ...setup.margins, [side]: inches } })}
                />
              </div>
            )
          })}
        </div>
      </SettingsRow>
      <SettingsRow label="Bleed" hidden={spiral}>
        <Check
          checked={hasBleed(setup)}
          note="For a picture book. A picture set to Fill the page (the toolbar’s Picture group) then prints past the edge of the page, where Amazon trims it, so no white shows. Choose “Bleed” when you upload to KDP, and keep words at least 0.375 in from the top, bottom and outside edges. Proof Book draws the cut as a dashed line."
          onChange={(bleed) => setSetup({ ...setup, bleed: bleed || undefined })}
        >
          Pictures run to the page’s edge
        </Check>
      </SettingsRow>
      {spiral ? (
        <p className="note">
          The holes for a coil or rings need about {DEFAULT_PAGE_SETUP.margins.left} in on the binding edge; 1 in is
          comfortable.{' '}
          {isOneSidedSpiral(setup)
            ? 'Printed on one side, the binding edge is the left of every page.'
            : 'Printed on both sides, the binding edge is the left of right-hand pages and the right of left-hand pages.'}
        </p>
      ) : (
        <p className="note">
          In the printed book the left margin is the inside (the binding side) on every page. KDP needs at least 0.375
          in inside for books up to 150 pages, more for longer books; Proof Book checks this for the real page count.
        </p>
      )}
    </>
  )
}

/** The page from before a binding forced another size on it, which may be weeks ago. */
function useSetupBefore(setup: PageSetup): [PageSetup | null, (kept: PageSetup | null) => void] {
  // One entry for each project folder, so books do not share a remembered page.
  const key = `page.before-binding:${useRoot(({ project }) => project?.folder)}`
  const stored = parseJson(useLocalText(key) ?? '')
  // What was stored may be old or damaged: anything but a record counts as nothing kept, and a
  // record goes through `cleanPageSetup` before use.
  const before = isRecord(stored) ? cleanPageSetup(stored) : null
  // Of the binding that the book has, it is of no more use, unless the change back to it is cancelled.
  const current = before && bindingOf(before) !== bindingOf(setup) ? before : null
  // Passing null while a kept page is still current writes nothing. After paperback to spiral the
  // paperback page is kept. Going back to paperback leaves the entry in storage, but it no longer
  // counts, as its binding equals the book's. If that change is then cancelled, the book is spiral
  // again and the entry counts once more.
  return [current, (kept) => (kept || !current) && writeLocal(key, kept ? JSON.stringify(kept) : '')]
}

function BindingRow() {
  const { setup, setSetup } = useBookSettings()
  const [keptSetup, setKeptSetup] = useSetupBefore(setup)
  // Only the binding is held, not its outcome: the page may be edited while the question stands.
  const [asked, setAsked] = useState<Binding | null>(null)
  // Only works out the outcome: the page after the switch, what to keep for later, and a text of
  // what else would change. Nothing is stored until `bind`.
  const switchTo = (binding: Binding) => switchBinding(setup, binding, keptSetup)
  // Worked out again on each render, so the warning follows edits to the page made while it is
  // shown, and goes away if nothing would change any longer.
  const changes = asked && switchTo(asked).changes

  function bind(binding: Binding): void {
    // This `setup` is the page after the switch and hides the outer one. It is worked out at the
    // click, so edits made since the question appeared are included.
    const { setup, kept } = switchTo(binding)
    setAsked(null)
    setKeptSetup(kept)
    setSetup(setup)
  }

  // A binding that changes nothing else on the page is applied at once, while one that does only
  // raises the question. Until it is answered the buttons go on showing the present binding, as
  // `value` comes from the setup. Printing on both sides is stored as undefined, and only `one` is
  // written out.
  return (
    <SettingsRow label="Binding">
      <div className="inline">
        <ChoiceButtons
          label="Binding"
          value={bindingOf(setup)}
          options={[
            ['paperback', <BindingIcon binding="paperback" />, 'Paperback'],
            ['hardcover', <BindingIcon binding="hardcover" />, 'Hardcover'],
            ['spiral', <BindingIcon binding="spiral" />, 'Spiral or ring-bound'],
          ]}
          onChange={(binding) => (switchTo(binding).changes ? setAsked(binding) : bind(binding))}
        />
        {isSpiral(setup) && (
          <ChoiceButtons
            label="Printed on"
            value={setup.sides ?? 'both'}
            options={[
              ['both', 'Both sides of the sheet'],
              ['one', 'One side'],
            ]}
            onChange={(sides) => setSetup({ ...setup, sides: sides === 'one' ? sides : undefined })}
          />
        )}
      </div>
      {asked && changes && (
        <div className="stack" role="alert">
          <Problem tone="warning" says={changes} />
          <div className="actions">
            <Button look="primary" onClick={() => bind(asked)}>
              Change the Binding and the Page
            </Button>
            <Button onClick={() => setAsked(null)}>Leave It As It Is</Button>
          </div>
        </div>
      )}
      <p className="note">{BINDING_NOTES[bindingOf(setup)]}</p>
    </SettingsRow>
  )
}

function SizeChangeNote() {
  const { setup } = useBookSettings()
  // The project's own setup, against which the edited one is compared.
  const stored = useRoot((root) => root.project?.pageSetup)
  // Says nothing without a project, or when the size is the stored one again, even if margins or
  // text size differ.
  if (!stored || stored.size === setup.size) return null
  // The text size is named only when it differs from the stored one. With an empty size stored and
  // 12pt now, the sentence reads “Margins and text size (12pt) were set”. With the same size in
  // both it speaks of margins alone. An empty size now is shown as 11pt.
  const textSize = setup.fontSize === stored.fontSize ? '' : ` and text size (${setup.fontSize || '11pt'})`
  return (
    <p className="note" role="status">
      <b>
        {sizeName(stored.size)} → {sizeName(setup.size)}.
      </b>{' '}
      {pageCapacityNote(stored, setup)} Margins{textSize} were set to suit the new size; adjust them below. The page you
      write on, Proof Book and Publish all follow. The cover must be remade for the new size, and Amazon fixes some
      print details once a book is published, so check your KDP Bookshelf before resizing a book that is already on
      sale.
    </p>
  )
}
