/*
 * Tells the reader that a house has handed a book back and offers to fetch it as a book of their
 * own. Later just closes the dialog, while the primary button runs the fetch and closes after it
 * succeeds.
 */
import type { HandedBackBook } from '../../shared/house/access'
import { Button } from '../design/Button'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useGetRoot } from '../root/useRoot'
import { takeHandBack } from './openCopy'

export default function HandedBackDialog({ book, onClose }: { book: HandedBackBook; onClose(): void }) {
  const root = useGetRoot()
  const { title, houseName } = book
  // While busy is set, both buttons are disabled and the frame's own close does nothing, so the
  // dialog cannot go away under a running fetch.
  const { busy, problem, attempt } = useAttempt()

  // A rejected fetch skips onClose, so the dialog stays open and the book can be tried again.
  const take = () => takeHandBack(root(), book).then(onClose)

  return (
    <ModalDialog
      title={`“${title}” is yours again`}
      width={480}
      onClose={() => busy || onClose()}
      footer={
        <>
          <Button disabled={busy} onClick={onClose}>
            Later
          </Button>
          <span className="spacer" />
          <Button look="primary" disabled={busy} onClick={() => attempt(take)}>
            {busy ? 'Fetching the book…' : 'Add to My Bookshelf'}
          </Button>
        </>
      }
    >
      <p>
        <b>{houseName}</b> has handed <b>“{title}”</b> back to you.
      </p>
      <p className="quiet">
        It becomes an ordinary book of your own, with the newest text, look, cover and details the house had, edits
        included. You can change, print and publish it as you see fit; {houseName} no longer manages it, and nothing you
        do to it goes back to them.
      </p>
      <Problem says={problem} />
    </ModalDialog>
  )
}
