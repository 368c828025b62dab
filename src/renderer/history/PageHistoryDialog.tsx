/*
 * Lists the kept copies of the current page and puts one back on request. The dialog loads the
 * list and guards the buttons; `restorePageCopy` does the work in a fixed order: leave the page,
 * replace its file, close the dialog, open the page again, then bring its name and review marks
 * into line.
 */
import { Button } from '../design/Button'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { namesOf } from '../pages/state'
import { reviewsOf } from '../reviews/state'
import { shownNameOf } from '../root/book'
import { latest, type Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'

const TAKEN = new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' })

/**
 * Below 1024 the bytes are given as they are; above, 1536 becomes “2 KB”.
 */
const sizeSaid = (bytes: number) => (bytes < 1024 ? `${bytes} B` : `${Math.round(bytes / 1024)} KB`)

async function restorePageCopy(root: Root, file: string, id: string): Promise<void> {
  const { bookSession, pageSession } = root
  const { api } = bookSession
  await pageSession.shown
  // Leaving saves what was typed, so those words reach the history before the old text replaces
  // them. If the page cannot be saved, the step does not run and the file stays as it is.
  await root.leavePage(async () => {
    await api.restoreSnapshot(file, id)
    // Tells the page session that the file was changed outside the editor. It must follow the
    // restore, as there is nothing new to tell before it.
    await pageSession.rewritten(file)
  })
  root.closeDialog()
  // Returns to the text, and opens a page that could not be read before.
  await root.selectPage(file)
  // The restored text may have another heading.
  await namesOf(root).syncNameToHeading()
  // The awaited steps above have changed the state, so the reviews are looked up in the latest
  // root. Their module is loaded only when there are changes to place again.
  const now = latest(root)
  if (reviewsOf(now).changes.size > 0) await (await import('../reviews/openPage')).placeAgain(now)
}

export default function PageHistoryDialog({ onClose }: { onClose: () => void }) {
  const root = useGetRoot()
  const file = useRoot((root) => root.current)
  const name = useRoot((root) => shownNameOf(root, file))
  // `copies` has no value until the list arrives, so “No earlier versions yet.” waits for a list
  // that is truly empty.
  const { value: copies, problem } = useAwaited(() => (file ? root().api.listSnapshots(file) : []), [file])
  const { busy, problem: failure, attempt } = useAttempt()
  // Stands after the hooks, which React needs to run in the same order on every render.
  if (!file) return null

  return (
    <ModalDialog
      title={`History: ${name}`}
      width={460}
      footer={<Button onClick={onClose}>Close</Button>}
      onClose={onClose}
    >
      <p className="note">
        Copies are kept automatically while you write. Restoring one keeps a copy of the current version too, so nothing
        is lost.
      </p>
      <Problem says={failure ?? problem} />
      {copies?.length === 0 && <p>No earlier versions yet.</p>}
      {!!copies?.length && (
        <ul className="entries">
          {copies.map(({ id, takenAt, size }) => (
            <li key={id}>
              <span className="say num" id={id}>
                {TAKEN.format(takenAt)}
              </span>
              <span className="count">{sizeSaid(size)}</span>
              <Button
                aria-describedby={id}
                disabled={busy}
                onClick={() => attempt(() => restorePageCopy(root(), file, id))}
              >
                Restore
              </Button>
            </li>
          ))}
        </ul>
      )}
    </ModalDialog>
  )
}
