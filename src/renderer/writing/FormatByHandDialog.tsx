import { useState } from 'react'
import { Button } from '../design/Button'
import { Check } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { useGetRoot } from '../root/useRoot'
import { openSettingsAt } from '../style/state'

interface Props {
  /** The formatting that is about to be set, such as "Size: 14 pt". */
  what: string
  onAnswer(answer: { dontAsk: boolean } | null): void
}

export function FormatByHandDialog({ what, onAnswer }: Props) {
  const root = useGetRoot()
  const [dontAsk, setDontAsk] = useState(false)

  function answer(ok: boolean): void {
    root().editor.view.focus()
    onAnswer(ok ? { dontAsk } : null)
  }

  function openStyles(): void {
    answer(false)
    openSettingsAt(root(), 'styles')
  }

  return (
    <ModalDialog
      title="Format by hand?"
      width={460}
      onClose={() => answer(false)}
      footer={
        <>
          <Button look="quiet" onClick={openStyles}>
            Open Styles…
          </Button>
          <span className="spacer" />
          <Button onClick={() => answer(false)}>Cancel</Button>
          <Button look="primary" autoFocus onClick={() => answer(true)}>
            Apply Anyway
          </Button>
        </>
      }
    >
      <p>
        <b>{what}</b> would be set on these words by hand, over the book’s Styles. Words formatted by hand keep it
        whatever the Styles say later, so the book can stop matching itself from page to page.
      </p>
      <p>
        To change how every paragraph, heading or quote of a kind looks, change its Style instead: Book Settings &gt;
        Styles. A letter or a code listing in a font of its own is a good reason to apply it here.
      </p>
      <Check checked={dontAsk} onChange={setDontAsk}>
        Don’t ask again on this computer (Book Settings &gt; Styles can turn it back on)
      </Check>
    </ModalDialog>
  )
}
