/*
 * Asks before the copies of a received book go to the Trash, and then moves them there. The
 * figures come from a summary that the opener fetched; the dialog itself holds only the tick about
 * unreturned changes and the state of the attempt. The removal goes through leaveBook, after which
 * the lists are read again. Success closes the dialog, while a failure keeps it open and shows the
 * problem.
 */
import { useState } from 'react'
import { type CopiesSummary, formatBytes, versionsPhrase } from '../../../shared/exchange/copies'
import type { ExchangeBook } from '../../../shared/exchange/dashboard'
import { capitalized } from '../../../shared/values'
import { Button } from '../../design/Button'
import { Check } from '../../design/fields'
import { ModalDialog } from '../../design/ModalDialog'
import { Problem } from '../../design/Problem'
import { useAttempt } from '../../design/useAttempt'
import { shelfListOf } from '../../root/shelf'
import { useGetRoot } from '../../root/useRoot'
import { copiesHereOf } from './loads'

interface Props {
  book: ExchangeBook
  copies: CopiesSummary
  onClose(): void
}

export function RemoveCopiesDialog({ book, copies, onClose }: Props) {
  const { count, bytes, versions, unreturned, where } = copies
  const root = useGetRoot()
  // Agreement to lose unreturned changes. It unlocks the button when there are such changes, and
  // it also goes along with the removal call.
  const [ticked, setTicked] = useState(false)
  const { busy, problem, attempt } = useAttempt()

  async function remove(): Promise<void> {
    const { api, bookSession, leaveBook } = root()
    try {
      // The open book may be one of the copies. The main process closes it first, and the Trash may then refuse.
      await leaveBook(() => api.exchangeCopiesRemove(book.id, ticked).finally(() => bookSession.followClose()))
    } finally {
      // Runs after a failure too, since the removal may have got part of the way. The root is
      // fetched again because the wait may have changed it.
      await Promise.all([copiesHereOf(root()).reload(), shelfListOf(root()).reload()])
    }
    // Not reached after an error, so the dialog stays open with the problem in it.
    onClose()
  }

  // Cancel has the focus at first, so pressing Enter straight away removes nothing.
  const footer = (
    <>
      <Button autoFocus disabled={busy} onClick={onClose}>
        Cancel
      </Button>
      <Button
        look="danger primary"
        disabled={busy || (unreturned.length > 0 && !ticked)}
        onClick={() => attempt(remove)}
      >
        {busy ? 'Moving Them…' : 'Move to Trash'}
      </Button>
    </>
  )
  // Follows the number of versions with unreturned changes, not the number of copies: one gives
  // “has … it”, two give “have … them”.
  const [has, them] = unreturned.length === 1 ? ['has', 'it'] : ['have', 'them']
  // Closing is ignored while the move runs, because a later problem would have nowhere to appear.
  // The versions are sorted as numbers, so 10 comes after 9 (the default sort compares text and
  // would put it first), and toSorted leaves the summary's own array as it was.
  return (
    <ModalDialog
      title={`Remove “${book.title}” from this computer?`}
      width={460}
      footer={footer}
      onClose={() => busy || onClose()}
    >
      <p>
        {count === 1 ? 'The copy' : `All ${count} copies`} of <b>“{book.title}”</b> you were sent
        {versions.length > 0 && ` (${versionsPhrase(versions.toSorted((a, b) => a - b))})`}, {formatBytes(bytes)}, go to
        the Trash. You can take them back out until you empty it.
      </p>
      <p>
        The author’s book is not touched, and nothing is said to them. While they still share it with you, <b>Open</b>{' '}
        fetches the newest versions again.
      </p>
      {where && <p className="note copies-folder">{where}</p>}
      {unreturned.length > 0 && (
        <Check checked={ticked} disabled={busy} onChange={setTicked}>
          {capitalized(versionsPhrase(unreturned))} {has} changes you never returned to the author. Move {them} to the
          Trash as well.
        </Check>
      )}
      <Problem says={problem} />
    </ModalDialog>
  )
}
