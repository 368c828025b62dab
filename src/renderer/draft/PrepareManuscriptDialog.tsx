/*
 * Shows a two-step dialog that changes a book's look and runs the clean-up rules over its pages.
 * The look choices start as the book's own and the rules come from a scan, so the dialog knows at
 * every moment what would change. Pressing Prepare puts exactly that into a question, and only a
 * yes starts the work: settings first, then the clean-up, then a new scan. The result lines gather
 * in state and appear under the steps once all of it has settled.
 */
import './draft.css'
import { useState } from 'react'
import { bindingOf, sizeChoices } from '../../shared/book/paper/bindings'
import { sizeName } from '../../shared/book/paper/pageSizes'
import type { ProjectRecord } from '../../shared/book/project'
import { themeList } from '../../shared/bookStyle/themes'
import type { CleanupRuleId } from '../../shared/draft/cleanupRules'
import { countText } from '../../shared/values'
import { Button, LinkButton } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Check, Field, Select } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Picks } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { ConfirmQuestion } from '../design/questions'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { applyBookSettings } from '../pages/actions'
import { useGetRoot, useRoot } from '../root/useRoot'
import { editionOf } from '../root/view'
import {
  chosenLook,
  cleanUpBook,
  cleanupDone,
  cleanupSummary,
  type FoundRule,
  type LookChoices,
  lookChanges,
  lookChoicesOf,
  rulesFound,
} from './prepare'

const SAMPLES_SHOWN = 3

export default function PrepareManuscriptDialog({ onClose }: { onClose: () => void }) {
  const book = useRoot((root) => root.project)
  // Renders nothing while no book is open. The folder as key makes React start afresh for another
  // book, so the choices, unticked rules and result lines of one book can't carry over to the
  // next.
  return book && <PrepareBook key={book.folder} book={book} onClose={onClose} />
}

function PrepareBook({ book, onClose }: { book: ProjectRecord; onClose: () => void }) {
  const root = useGetRoot()
  const [look, setLook] = useState(() => lookChoicesOf(book))
  const scan = useAwaited(() => root().api.prepareScan(), [])
  // Holds the rules that were refused, not those accepted, so whatever a scan finds starts out
  // ticked without any copying from the scan into state.
  const [unticked, setUnticked] = useState<CleanupRuleId[]>([])
  const [working, setWorking] = useState('')
  const [done, setDone] = useState<string[]>([])
  const { busy, problem, attempt } = useAttempt()

  const changes = lookChanges(book, look)
  const found = rulesFound(scan.value)
  // Filters the very objects in found, which is why the boxes below can test asked.includes(rule)
  // by identity.
  const asked = found.filter(({ id }) => !unticked.includes(id))
  // True only after a run, when neither the work nor the new scan is still going. A failure counts
  // as an end too, even with no line in done.
  const ended = !busy && !scan.waiting && (problem !== null || done.length > 0)

  // Works with the values of the render in which Prepare was pressed, the same ones that the
  // question listed. A failing look step throws before the clean-up begins. A failing clean-up
  // leaves the line about the look in place, so the author sees both what was done and what went
  // wrong.
  async function goAhead(): Promise<void> {
    // Appends through the updater form because done in this closure stays as it was when the run
    // began; with the plain value, the second line would replace the first.
    const tell = (line: string) => setDone((lines) => [...lines, line])
    setDone([])
    if (changes) {
      setWorking('Applying the look…')
      const { setup, style } = chosenLook(book, look)
      await applyBookSettings(root(), setup, style)
      tell(`Look: ${changes}.`)
    }
    if (asked.length > 0) {
      setWorking('Cleaning up…')
      const rules = asked.map(({ id }) => id)
      // The scan is repeated after a failure as well, since some pages may have been rewritten by
      // then. The result line is added only on success.
      tell(cleanupDone(await cleanUpBook(root(), rules).finally(scan.reload)))
      // Reached only when the clean-up succeeded. Rules that were left out and still find
      // something come back ticked.
      setUnticked([])
    }
  }

  async function confirm(): Promise<void> {
    const says = <WhatWillBeDone changes={changes} rules={asked} />
    const agreed = await root().ask(ConfirmQuestion, { title: 'Prepare this book?', says, yes: 'Go Ahead' })
    // Another book may have been opened from the menu while the question stood.
    if (agreed && root().project?.folder === book.folder) await attempt(goAhead)
  }

  // The key changes when ended flips, so React mounts a new close button; autoFocus acts only on
  // mounting and would do nothing on the old one. Prepare needs a finished scan and at least one
  // change or ticked rule.
  const footer = (
    <>
      <span className="note spacer">Nothing changes until you press Prepare; it shows what will be done first.</span>
      {/* Prepare is usually disabled once it has run, and would drop the focus. */}
      <Button key={String(ended)} autoFocus={ended} disabled={busy} onClick={onClose}>
        {done.length > 0 ? 'Done' : 'Cancel'}
      </Button>
      <Button look="primary" disabled={busy || scan.waiting || (!changes && asked.length === 0)} onClick={confirm}>
        {busy ? working : 'Prepare…'}
      </Button>
    </>
  )

  // Closing is ignored while the work runs. The rule boxes are hidden during a scan, so nobody
  // ticks findings that are about to be replaced. The result lines can serve as their own keys, as
  // a run adds at most one for the look and one for the clean-up.
  return (
    <ModalDialog title="Prepare Manuscript" width={720} tall footer={footer} onClose={() => busy || onClose()}>
      <div className="prepare">
        <p>
          A manuscript as it came in, made ready for the press: its look and the mechanical clean-up. Choose in each
          step; Prepare does them together. For a manuscript not yet in the app,{' '}
          <LinkButton disabled={busy} onClick={() => root().openNewBook()}>
            New Book…
          </LinkButton>{' '}
          offers the same clean-up before it is brought in.
        </p>
        <LookStep book={book} look={look} changes={changes} onChange={(change) => setLook({ ...look, ...change })} />
        <section>
          <h3 className="heading">2. Clean-up</h3>
          <p className="note">
            Rules, applied to every page in a moment, for nothing. Each says what it found; untick what you want left.
            Every changed page’s original goes to History first.
          </p>
          <Problem says={scan.problem} />
          {scan.waiting && <p role="status">Reading the book…</p>}
          {!scan.waiting && scan.value && found.length === 0 && (
            <p>Nothing to clean in {countText(scan.value.pages, 'page')}: the text is clean.</p>
          )}
          {!scan.waiting &&
            found.map((rule) => (
              <RuleBox
                key={rule.id}
                rule={rule}
                ticked={asked.includes(rule)}
                onChange={(ticked) =>
                  setUnticked(ticked ? unticked.filter((id) => id !== rule.id) : [...unticked, rule.id])
                }
              />
            ))}
        </section>
        {ended && (
          <section ref={bringIntoView} role="status">
            <Problem says={problem} />
            {done.length > 0 && <b>Done.</b>}
            {done.map((line) => (
              <p key={line}>{line}</p>
            ))}
          </section>
        )}
      </div>
    </ModalDialog>
  )
}

/**
 * The changes text is empty when nothing differs from the book. Each control reports just its own
 * field, which PrepareBook merges into the rest of the look.
 */
interface LookProps {
  book: ProjectRecord
  look: LookChoices
  changes: string
  onChange(change: Partial<LookChoices>): void
}

function LookStep({ book: { pageSetup }, look, changes, onChange }: LookProps) {
  const view = useRoot(editionOf)
  const kinds = themeList(view).map(({ id, tab, note }) => ({ value: id, children: tab, title: note }))
  // Built from the book's saved binding and size, not from the size being chosen, so picking
  // another size doesn't alter the list.
  const sizes = sizeChoices(bindingOf(pageSetup), view, pageSetup.size)
  return (
    <section>
      <h3 className="heading">1. Look</h3>
      <p className="note">
        Settings, not text: they change how the words are shown, never the words, and every choice is in Book Settings
        to change back.
      </p>
      <Picks label="Kind of book" options={kinds} value={look.kind} onChange={(kind) => onChange({ kind })} />
      <div className="page-choices">
        <Field label="Page size">
          <Select
            options={sizes.map((value) => ({ value, label: sizeName(value) }))}
            value={look.size}
            onChange={(size) => onChange({ size })}
          />
        </Field>
        <Check checked={look.justify} onChange={(justify) => onChange({ justify })}>
          Justified
        </Check>
        <Check checked={look.hyphenate} onChange={(hyphenate) => onChange({ hyphenate })}>
          Hyphenate
        </Check>
      </div>
      {changes && <p className="note">To apply: {changes}</p>}
    </section>
  )
}

/**
 * Shows the first few samples of a rule, each cut to fit, with the full text in its tooltip. The
 * position serves as key because a sample has no id.
 */
function RuleBox({ rule, ticked, onChange }: { rule: FoundRule; ticked: boolean; onChange(ticked: boolean): void }) {
  return (
    <div>
      <Check checked={ticked} note={rule.help} onChange={onChange}>
        <b>{rule.label}</b> <em>{`${rule.count} in ${countText(rule.pages, 'page')}`}</em>
      </Check>
      <ul className="samples">
        {rule.samples.slice(0, SAMPLES_SHOWN).map(({ page, text }, at) => (
          <li key={at} className="cut" title={text}>
            <span className="tag">{page}</span> {text}
          </li>
        ))}
      </ul>
    </div>
  )
}

/**
 * The body of the question. A step without work gets no entry, and the list can't be empty, since
 * Prepare is disabled when there is neither a change nor a ticked rule.
 */
function WhatWillBeDone({ changes, rules }: { changes: string; rules: FoundRule[] }) {
  return (
    <ol className="prepare-steps">
      {changes && (
        <li>
          <b>Look:</b> {changes}. Settings only; Book Settings can change them back.
        </li>
      )}
      {rules.length > 0 && (
        <li>
          <b>Clean-up:</b> {cleanupSummary(rules)}. Every changed page’s original goes to History first.
        </li>
      )}
    </ol>
  )
}
