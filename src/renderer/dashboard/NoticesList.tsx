import { Button } from '../design/Button'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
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
function noticesOf(_root: Root): Notice[] {
  return []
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
