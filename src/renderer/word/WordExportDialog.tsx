import { type FormEvent, useId, useState } from 'react'
import { defaultPageChoice, pageChoiceFiles } from '../../shared/book/pages/pageScope'
import type { PageEntry } from '../../shared/book/pages/pages'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { PrintScopeChooser } from '../publish/PrintScopeChooser'
import { pageShown } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'
import { exportAsWord } from './wordFiles'

const NO_PAGES: PageEntry[] = []

export default function WordExportDialog({ onClose }: { onClose: () => void }) {
  const root = useGetRoot()
  const form = useId()
  const pages = useRoot((root) => root.project?.chapters ?? NO_PAGES)
  const shown = useRoot((root) => pageShown(root) && root.current)
  const current = pages.find(({ file }) => file === shown) ?? null
  const [scope, onScope] = useState(defaultPageChoice(current))
  const [chosen, onChosen] = useState<ReadonlySet<string>>(new Set(current ? [current.file] : []))
  const { busy, problem, attempt } = useAttempt()
  const files = pageChoiceFiles(scope, pages, current, chosen)

  async function exportPages(): Promise<void> {
    const isOpen = () => root().dialog === 'word-export'
    const saved = await exportAsWord(root(), { files, wholeBook: scope === 'book' }, isOpen)
    if (saved && isOpen()) onClose()
  }

  function submit(event: FormEvent): void {
    event.preventDefault()
    void attempt(exportPages)
  }

  const footer = (
    <>
      <span className="spacer" />
      <Button onClick={onClose}>Cancel</Button>
      <Button type="submit" form={form} look="primary" disabled={busy || files.length === 0}>
        {busy ? 'Exporting…' : 'Export…'}
      </Button>
    </>
  )
  return (
    <ModalDialog title="Export as Word" width={500} onClose={onClose} footer={footer}>
      <p className="note">
        A manuscript for an editor who does not use Folvane, to open in Word, Pages or Google Docs. Your Notes and
        journal are not in it.
      </p>
      <form id={form} className="stack publish-targets" onSubmit={submit}>
        <h3 className="strong">What</h3>
        <PrintScopeChooser
          label="What to export"
          name="docx-scope"
          {...{ pages, current, scope, onScope, chosen, onChosen }}
        />
      </form>
      <Problem says={problem && `Could not export: ${problem}`} ref={bringIntoView} />
    </ModalDialog>
  )
}
