// The toolbar's groups for the page as a whole, and for the book.

import { PAGE_START_CHOICES } from '../../../shared/book/pages/pageLabels'
import type { PageEntry } from '../../../shared/book/pages/pages'
import { bindingOf, sizesForBinding, withTrimSize } from '../../../shared/book/paper/bindings'
import type { PageSetup } from '../../../shared/book/paper/pageSetup'
import { type PageSizeId, sizeName } from '../../../shared/book/paper/pageSizes'
import { returnLabel } from '../../../shared/exchange/reviewCopy'
import { Button, IconButton } from '../../design/Button'
import { Select } from '../../design/fields'
import { Icon } from '../../design/Icon'
import { Choices } from '../../design/OneOf'
import { forPlatform } from '../../design/platform'
import { startReturnToAuthor } from '../../exchange/returning'
import { sendOpenBookToEditor } from '../../exchange/sending'
import { canPrint, outputRefusal, publishingOf } from '../../publish/state'
import { comparing } from '../../root/compare'
import { copyClosed } from '../../root/houseAccess'
import { useGetRoot, useRoot } from '../../root/useRoot'
import { openSettingsAt } from '../../style/state'
import { ToolbarSelect } from './controls'

function whereTextBegins(start: number | undefined): string {
  if (start === undefined) return 'a third of the way down the page, where the title page begins'
  if (start === 0) return 'at the top margin, like a chapter’s text (room for a long epigraph)'
  return `${start} in from the page’s top edge, measured like Start of chapter in Settings`
}

export function TextBeginsBox({ page }: { page: PageEntry }) {
  const bookSession = useRoot((root) => root.bookSession)
  return (
    <>
      <span className="note">Text begins</span>
      <ToolbarSelect
        label="Text begins"
        title={`Where this page’s text begins: ${whereTextBegins(page.start)}. Kept with this page; the printed book and the proof follow.`}
        width={150}
        value={String(page.start ?? '')}
        options={PAGE_START_CHOICES.map(({ start, label }) => ({ value: String(start ?? ''), label }))}
        command={(_, start) => bookSession.setPageStart(page.file, start ? Number(start) : null)}
      />
    </>
  )
}

const MODES = [
  { value: 'writing', children: 'Writing', title: 'Writing: the page as one long sheet' },
  {
    value: 'layout',
    children: 'Layout',
    title:
      'Layout: about where the printed pages break, drawn on the page. The printed book keeps the last lines of a paragraph together, so a break can move by a line or two; Proof Book is exact.',
  },
] as const

export function ModeSwitch() {
  const root = useGetRoot()
  const mode = useRoot(({ settings }) => (settings.layoutMode ? 'layout' : 'writing'))
  const setMode = (chosen: typeof mode) => root().storeLayout({ layoutMode: chosen === 'layout' })
  return <Choices label="Writing or layout" options={MODES} value={mode} onChange={setMode} />
}

const CUSTOMIZE_CHOICE = '--customize--'
const USUAL_SIZES: PageSizeId[] = ['novel5x8', 'trade6x9', 'letter']

export function BookSizeBox({ setup }: { setup: PageSetup }) {
  const root = useGetRoot()
  const binding = bindingOf(setup)
  const sizes = new Set([...USUAL_SIZES.filter((size) => sizesForBinding(binding).includes(size)), setup.size])
  const bookSize = `${sizeName(setup.size)} ${binding === 'spiral' ? 'spiral-bound' : binding}`

  async function setSize(size: PageSizeId): Promise<void> {
    await root().bookSession.setPageSetup(withTrimSize(setup, size))
    root().showGoodNews(
      `The book is now ${sizeName(size)}. Its margins were set to suit the size; Book Settings > Page has them, and Proof Book shows the new pages.`,
    )
  }

  return (
    <Select<PageSizeId | typeof CUSTOMIZE_CHOICE>
      label="Book size"
      title={`The book’s size and binding (${bookSize}). Choose another of the usual three, or Customize… for every size, the binding and the margins`}
      width={168}
      value={setup.size}
      options={[
        ...[...sizes].map((size) => ({ value: size, label: `${sizeName(size)} ${binding}` })),
        { value: CUSTOMIZE_CHOICE, label: 'Customize…' },
      ]}
      onChange={(size) => (size === CUSTOMIZE_CHOICE ? openSettingsAt(root(), 'page') : setSize(size))}
    />
  )
}

const FITS = [
  { value: 'page', children: 'Fit Page', title: 'The whole page in the window' },
  { value: 'width', children: 'Fit Width', title: 'The page as wide as the window' },
  { value: 'full', children: '100%', title: 'The page at its own size (the status bar’s − and + step from here)' },
] as const

export function FitChoice() {
  const root = useGetRoot()
  const chosen = useRoot(({ pageFit, zoom }) => (pageFit !== 'none' ? pageFit : zoom === 1 ? 'full' : undefined))
  return (
    <Choices
      label="Page size on screen"
      options={FITS}
      value={chosen}
      onChange={(fit) => (fit === 'full' ? root().zoomStep('reset') : root().setPageFit(fit))}
    />
  )
}

export function CompareTool() {
  const [on, setComparing] = useRoot((root) => [comparing(root), root.setComparing] as const)
  return (
    <Button
      look="quiet"
      aria-label="Compare with Original"
      aria-pressed={on}
      title={`${on ? 'Hide the original' : 'Show the original beside this page'} (View › Compare with Original)`}
      onClick={() => setComparing(!on)}
    >
      <Icon name="sidebar" />
      Compare
    </Button>
  )
}

export function OutputTools() {
  const root = useGetRoot()
  const disabled = useRoot((root) => !root.project?.chapters.length || !!outputRefusal(root))
  const printable = useRoot(canPrint)
  return (
    <>
      <IconButton
        icon="print"
        label="Print"
        title={forPlatform('Print this chapter on ordinary paper, to read and mark up (⌘P)')}
        disabled={!printable}
        onClick={() => publishingOf(root()).openPrint()}
      />
      <IconButton
        icon="proof"
        label="Proof Book"
        title={forPlatform('Proof Book: see the whole book as printed pages (⌘⌥P)')}
        disabled={disabled}
        onClick={() => publishingOf(root()).openProof()}
      />
      <IconButton
        icon="publish"
        label="Publish"
        title="Publish: create the files to upload to Amazon KDP (the Kindle eBook and the print-ready PDF)"
        disabled={disabled}
        onClick={() => publishingOf(root()).openPublish()}
      />
      <SendTool />
    </>
  )
}

function SendTool() {
  const root = useGetRoot()
  const disabled = useRoot((root) => !root.project || !!root.project.journalOnly || copyClosed(root))
  const handoff = useRoot(({ project }) => project?.handoff)
  return handoff ? (
    <IconButton
      icon="send"
      label={returnLabel(handoff)}
      title={`${returnLabel(handoff)}: send your changes and Notes back${handoff.house ? '' : ' to the book’s author'}`}
      disabled={disabled}
      onClick={() => startReturnToAuthor(root())}
    />
  ) : (
    <IconButton
      icon="send"
      label="Send to Editor"
      title="Send to Editor: choose who this book goes to, and what each may do with it"
      disabled={disabled}
      onClick={() => sendOpenBookToEditor(root())}
    />
  )
}
