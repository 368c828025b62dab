/*
 * Asks which version to open when an earlier copy of the book still holds changes that never went
 * back to the author. It opens nothing and keeps no state: each button, and closing the dialog,
 * ends in the one onAnswer callback, and the caller acts on the answer.
 */
import { baseName } from '../../shared/book/folders'
import type { VersionCopy } from '../../shared/exchange/copies'
import { Button } from '../design/Button'
import { ModalDialog } from '../design/ModalDialog'

interface Props extends VersionCopy {
  /** Which version to open. */
  onAnswer(choice: 'old' | 'new' | null): void
}

export default function UnreturnedQuestion({ version, folder, onAnswer }: Props) {
  // Cancel and closing the dialog both answer null, so the caller hears of a dismissal too and can
  // tell it from a choice of version.
  const cancel = () => onAnswer(null)
  const footer = (
    <>
      <Button onClick={cancel}>Cancel</Button>
      <Button onClick={() => onAnswer('old')}>Open Version {version} Instead</Button>
      <Button look="primary" onClick={() => onAnswer('new')}>
        Open the New Version Anyway
      </Button>
    </>
  )
  return (
    <ModalDialog title={`Version ${version} has edits you never returned`} width={480} footer={footer} onClose={cancel}>
      <p>
        Your copy of version {version}, in <b>{baseName(folder)}</b>, has changes that were never returned to the
        author. The new version is a fresh copy from the author’s side: those changes are not in it, and nothing carries
        them over. Return version {version} first if you want the author to have them, or open the new version and make
        them again where they still apply.
      </p>
    </ModalDialog>
  )
}
