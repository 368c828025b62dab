/*
 * Lists the copies kept of versions sent earlier and opens one as a book of its own. The list is
 * loaded when the dialog appears, and each button runs `open` through `attempt`, which holds the
 * other buttons back meanwhile. `open` deals with its own failures, so success and failure both
 * end in a message from the root.
 */
import { formatDateTime } from '../../shared/days'
import { errorText } from '../../shared/errors'
import { fileSizeSaid } from '../../shared/values'
import { Button } from '../design/Button'
import { ModalDialog } from '../design/ModalDialog'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { bookTitle } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'

export default function SentVersionsDialog({ onAnswer }: { onAnswer(answer: null): void }) {
  const root = useGetRoot()
  const { api, bookSession, leaveArea, showGoodNews, showRefusal } = root()
  const title = useRoot(bookTitle)
  const copies = useAwaited(() => api.sentCopies().catch(() => []), [api]).value
  const { busy, running, attempt } = useAttempt()
  const close = () => onAnswer(null)

  // The request is handed to the session as a function, so the session decides when it starts.
  // Leaving the area comes after the copy has opened; if opening fails, the user stays where they
  // were and sees the refusal.
  async function open(file: string): Promise<void> {
    try {
      // This `title` hides the outer one: the message names the copy that was opened, not the book
      // the dialog belongs to.
      const { title } = await bookSession.open(() => api.openSentCopy(file))
      leaveArea()
      showGoodNews(
        `This is “${title}”, a book of its own: the manuscript as you sent it then. Your book is just as you left it, on your shelf.`,
      )
    } catch (failure) {
      showRefusal(errorText(failure))
    }
  }

  // While the list is loading, `copies` is undefined and neither the empty message nor the list is
  // drawn. The file name given to `attempt` comes back as `running`, so just the pressed row says
  // “Opening…”.
  return (
    <ModalDialog title="Versions You Sent" width={520} footer={<Button onClick={close}>Close</Button>} onClose={close}>
      <p>
        Each time “{title}” goes to an editor or a fellow author, the whole book as it was that day is kept here: every
        page, the production notes, the pictures and the cover. Open a Copy makes it a book of its own beside this one,
        to read, compare or start again from. This book is not changed.
      </p>
      {copies?.length === 0 && (
        <p className="quiet">
          Nothing has been sent yet. The first time you use Send to Editor, that version is kept here.
        </p>
      )}
      {!!copies?.length && (
        <ul className="entries">
          {copies.map(({ file, version, sentAt, bytes }) => (
            <li key={file}>
              <p className="say">
                <b>Version {version}</b> · {formatDateTime(sentAt)}
              </p>
              <span className="quiet">{fileSizeSaid(bytes)}</span>
              <Button disabled={busy} onClick={() => attempt(() => open(file), file)}>
                {running === file ? 'Opening…' : 'Open a Copy'}
              </Button>
            </li>
          ))}
        </ul>
      )}
    </ModalDialog>
  )
}
