/*
 * Lets the user pick one of their own books to be edited. The shelf is read when the dialog opens,
 * narrowed and sorted on render, and the chosen book's folder goes to openRequestEditing after the
 * dialog has been told to close.
 */
import { isReceivedCopy } from '../../shared/shelf/placement'
import { dotted } from '../../shared/values'
import { Button } from '../design/Button'
import { ModalDialog } from '../design/ModalDialog'
import { Empty, Waiting } from '../design/messages'
import { Problem } from '../design/Problem'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot } from '../root/useRoot'
import { openRequestEditing } from './editingRequests'
import { usNumber } from './editingRequestTexts'

export default function ChooseBookForEditingDialog({ onClose }: { onClose(): void }) {
  const root = useGetRoot()
  const { value, waiting, problem } = useAwaited(() => root().api.shelfList(), [])
  // Stays undefined until the shelf has arrived, so neither the list nor the empty message shows
  // early. Filtering makes a new array, which lets the in-place sort leave value alone. Open books
  // come first: with a open and b closed, 0 - 1 is -1, so a leads; equal ones fall back to the
  // title.
  const books = value
    ?.filter((book) => book.found && !isReceivedCopy(book))
    .sort((a, b) => Number(b.open) - Number(a.open) || a.title.localeCompare(b.title))

  // Closing comes first and does not wait for the returned promise, which settles only when
  // openRequestEditing does.
  function choose(folder: string): Promise<void> {
    onClose()
    return openRequestEditing(root(), folder)
  }

  return (
    <ModalDialog
      title="Request Editing"
      width={520}
      onClose={onClose}
      footer={<Button onClick={onClose}>Cancel</Button>}
    >
      <p className="note">
        Which book would you like Pellow Press’s editors to work on? It opens, and the services offered for it follow.
      </p>
      {waiting && <Waiting says="Looking at your Bookshelf…" />}
      <Problem says={problem} />
      {books?.length === 0 && <Empty says="No books of your own on your Bookshelf yet." />}
      {!!books?.length && (
        <ul className="entries">
          {books.map(({ folder, title, author, words, open }) => (
            <li key={folder}>
              <div className="say">
                <p className="cut" title={title}>
                  <b>{title || 'Untitled'}</b>
                </p>
                <p className="note cut">
                  {dotted(author, words !== null && `${usNumber(words)} words`, open && 'open now')}
                </p>
              </div>
              <Button aria-description={title} onClick={() => choose(folder)}>
                Choose
              </Button>
            </li>
          ))}
        </ul>
      )}
    </ModalDialog>
  )
}
