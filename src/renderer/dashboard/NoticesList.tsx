/*
 * Lists the waiting notices, each with a button that follows it. The notices are derived from the
 * root, while the exchange's own state decides what an empty list means and which problem is
 * shown. One attempt serves the whole list, so its busy state disables all the buttons and the
 * pressed one reads “Opening…”.
 */
import { Button } from '../design/Button'
import { NotLoaded } from '../design/messages'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { exchangeDashboardOf } from '../exchange/state'
import { useGetRoot, useRoot, useRootData } from '../root/useRoot'
import { followNotice, noticesOf } from './notices'

export function NoticesList() {
  const root = useGetRoot()
  const notices = useRootData(noticesOf)
  const exchange = useRoot(exchangeDashboardOf)
  const { signedIn } = useRoot((root) => root.account)
  const { busy, running, problem, attempt } = useAttempt()
  // An empty list means “nothing waiting” only once the exchange has a value, or when nobody is
  // signed in. While this holds, `NotLoaded` receives the exchange's problem, so the line at the
  // top leaves it out.
  const unanswered = notices.length === 0 && signedIn && !exchange.value
  return (
    <>
      <Problem says={problem ?? (unanswered ? null : exchange.problem)} />
      <h2 className="heading">Notices</h2>
      <p className="note">what changed since you last looked</p>
      {notices.length > 0 ? (
        <ul className="entries">
          {notices.map(({ id, text, action }) => (
            <li key={id}>
              <p className="say">{text}</p>
              <Button disabled={busy} onClick={() => attempt(() => followNotice(root(), id), id)}>
                {running === id ? 'Opening…' : action}
              </Button>
            </li>
          ))}
        </ul>
      ) : unanswered ? (
        <NotLoaded says="Asking the server…" {...exchange} />
      ) : (
        <p className="quiet">
          Nothing waiting. Reviews that come back, books and invitations sent to you, house books you are put on, and a
          new month of the club show here.
        </p>
      )}
    </>
  )
}
