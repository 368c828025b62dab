import { CLUB_NAME } from '../../shared/club/prompts'
import { newClubMonth } from '../club/state'
import { Button } from '../design/Button'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { chooseRow } from '../root/navigation'
import type { Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'

interface Notice {
  id: string
  text: string
  /** The words of its button. */
  action: string
  run(root: Root): Promise<unknown>
}

/** What waits for the author. A notice goes when its cause does. */
function noticesOf(root: Root): Notice[] {
  const month = newClubMonth(root)
  if (!month) return []
  const text = `A new month of ${CLUB_NAME}: ${month.woman}.`
  return [{ id: `club:${month.month}`, text, action: 'Open the Club', run: (root) => chooseRow(root, 'club', 'month') }]
}

export function NoticesList() {
  const root = useGetRoot()
  const notices = noticesOf(useRoot((root) => root))
  const { busy, running, problem, attempt } = useAttempt()
  return (
    <>
      <h2 className="heading">Notices</h2>
      <p className="note">what changed since you last looked</p>
      <Problem says={problem} />
      {notices.length > 0 ? (
        <ul className="entries">
          {notices.map(({ id, text, action, run }) => (
            <li key={id}>
              <p className="say">{text}</p>
              <Button disabled={busy} onClick={() => attempt(() => run(root()), id)}>
                {running === id ? 'Opening…' : action}
              </Button>
            </li>
          ))}
        </ul>
      ) : (
        <p className="quiet">
          Nothing waiting. Reviews that come back, books and invitations sent to you, house books you are put on, and a
          new month of the club show here.
        </p>
      )}
    </>
  )
}
