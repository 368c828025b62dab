import { type FormEvent, useId, useState } from 'react'
import { defaultPageChoice, pageChoiceFiles, pageChoiceLabel } from '../../shared/book/pages/pageScope'
import type { PageEntry } from '../../shared/book/pages/pages'
import { type PageSizeId, sizeName } from '../../shared/book/paper/pageSizes'
import { isNarrowTrim, PRINTER_PAPER } from '../../shared/book/paper/printLimits'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import { asRecord, keyOf, parseJson } from '../../shared/values'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Check, Select } from '../design/fields'
import { readLocal, writeLocal } from '../design/localStorage'
import { ModalDialog } from '../design/ModalDialog'
import { OneOf } from '../design/OneOf'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { pageShown, shownNameOf } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'
import { type HomePrintChoice, makeHomeJob } from './jobs'
import { PrintScopeChooser } from './PrintScopeChooser'
import './publish.css'

const CHOICE_KEY = 'print.choice'
const PAPERS = (['letter', 'a4'] as const).map((value) => ({ value, label: PRINTER_PAPER[value].label }))

/** How to print. It is remembered on this computer. */
type How = Omit<HomePrintChoice, 'files' | 'what'>

function readPrintChoice(size: PageSizeId): How {
  const last = asRecord(parseJson(readLocal(CHOICE_KEY) ?? ''))
  return {
    layout: last.layout === 'two-up' && isNarrowTrim(size) ? 'two-up' : 'reading',
    paper: keyOf(PRINTER_PAPER, last.paper) ?? (size === 'a4' ? 'a4' : 'letter'),
    includeNotes: last.includeNotes !== false,
    notesMargin: last.notesMargin !== false,
    twoSided: last.twoSided === true,
  }
}

/** An option of a `OneOf` that needs a sentence or two. */
function layoutCard<const Value>(value: Value, title: string, description: string, disabled = false) {
  const children = (
    <>
      <span className="strong">{title}</span>
      <span className="note">{description}</span>
    </>
  )
  return { value, className: 'card', disabled, children }
}

interface Props {
  onClose: () => void
}

export default function PrintDialog({ onClose }: Props) {
  const project = useRoot((root) => root.project)
  const shown = useRoot((root) => pageShown(root) && root.current)
  if (!project) return null
  return (
    <Print project={project} current={allPages(project).find(({ file }) => file === shown) ?? null} onClose={onClose} />
  )
}

function Print({ project, current, onClose }: Props & { project: ProjectRecord; current: PageEntry | null }) {
  const root = useGetRoot()
  const { chapters: pages, pageSetup } = project
  const form = useId()
  const [scope, onScope] = useState(defaultPageChoice(current))
  const [chosen, onChosen] = useState<ReadonlySet<string>>(new Set(current ? [current.file] : []))
  const [how, setHow] = useState(() => readPrintChoice(pageSetup.size))
  const { busy, problem, attempt } = useAttempt()
  const files = pageChoiceFiles(scope, pages, current, chosen)

  async function printAtHome(): Promise<void> {
    writeLocal(CHOICE_KEY, JSON.stringify(how))
    const what = pageChoiceLabel(scope, files, (file) => shownNameOf(root(), file))
    const asInTheBook = how.layout === 'two-up' && { includeNotes: false, notesMargin: true }
    const job = await makeHomeJob(root(), project, { ...how, ...asInTheBook, files, what })
    // It may have been cancelled meanwhile.
    if (root().dialog !== 'print') return
    root().api.openLocalPrint(job)
    onClose()
  }

  function submit(event: FormEvent): void {
    event.preventDefault()
    void attempt(printAtHome)
  }

  const footer = (
    <>
      <span className="spacer" />
      <Button onClick={onClose}>Cancel</Button>
      <Button type="submit" form={form} look="primary" disabled={busy || files.length === 0}>
        {busy ? 'Laying out…' : 'Preview and Print…'}
      </Button>
    </>
  )
  return (
    <ModalDialog title="Print" width={500} tall onClose={onClose} footer={footer}>
      <p className="note">
        For reading with a pen in hand. The book itself, for Amazon or a copy shop, is made with Publish.
      </p>
      <form id={form} className="stack" onSubmit={submit}>
        <section className="stack publish-targets">
          <h3 className="strong">What</h3>
          <PrintScopeChooser
            label="What to print"
            name="prn-scope"
            {...{ pages, current, scope, onScope, chosen, onChosen }}
          />
        </section>
        <HowToPrint how={how} size={pageSetup.size} onChange={(change) => setHow({ ...how, ...change })} />
      </form>
      <Problem says={problem && `Could not lay out the pages: ${problem}`} ref={bringIntoView} />
    </ModalDialog>
  )
}

function HowToPrint({ how, size, onChange }: { how: How; size: PageSizeId; onChange(change: Partial<How>): void }) {
  const { layout, paper, notesMargin } = how
  const narrow = isNarrowTrim(size)
  const layouts = [
    layoutCard(
      'reading',
      `Reading copy ${paper === 'a4' ? '(A4)' : '(standard 8.5 × 11 in)'}`,
      `For your home or office printer. The text fills the sheet, with open lines to write between${notesMargin ? ' and a wide margin for notes' : ''}. No paper is wasted. The page breaks are not the book’s.`,
    ),
    layoutCard(
      'two-up',
      'Book pages, two to a sheet',
      narrow
        ? `The real ${sizeName(size)} pages side by side on a sheet turned sideways, a little smaller than life: how each page will look, on half the paper. Blank pages are left out, so two pages side by side are not always the two that face each other in the book.`
        : `This book’s pages (${sizeName(size)}) are too wide to sit two to a sheet. Proof Book shows them as they are.`,
      !narrow,
    ),
  ]
  const box = (key: 'includeNotes' | 'notesMargin' | 'twoSided', label: string, title: string) => (
    <Check title={title} checked={how[key]} onChange={(on) => onChange({ [key]: on })}>
      {label}
    </Check>
  )
  return (
    <section className="stack publish-targets">
      <h3 className="strong">How</h3>
      <OneOf
        className="stack publish-targets"
        label="How to print"
        options={layouts}
        value={layout}
        onChange={(layout) => onChange({ layout })}
      />
      <div className="publish-paper">
        {/* biome-ignore lint/a11y/noLabelWithoutControl: Select is the control */}
        <label className="inline">
          Paper <Select options={PAPERS} value={paper} onChange={(paper) => onChange({ paper })} />
        </label>
        <div>
          {layout === 'reading' && (
            <>
              {box('includeNotes', 'Print my Notes too', 'Your Notes are never part of the published book')}
              {box(
                'notesMargin',
                'Leave a wide margin for notes',
                'Off: the text sits in the middle of the sheet, with even margins and the same lines',
              )}
            </>
          )}
          {box(
            'twoSided',
            'Print on both sides of the sheet',
            layout === 'two-up'
              ? 'The sheet is turned sideways, so the app asks the printer to flip it on its short edge; flipped on the long edge, the back would come out upside down'
              : 'The app asks the printer to flip the sheet on its long edge, as a book page turns',
          )}
        </div>
      </div>
    </section>
  )
}
