import { Check } from '../design/fields'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useRoot } from '../root/useRoot'
import { useUpdatesState } from './useUpdatesState'

/** The Updates group of App Settings. */
export function UpdatesSettings() {
  const api = useRoot((root) => root.api)
  const state = useUpdatesState()
  const { busy, problem, attempt } = useAttempt()
  if (!state) return null
  return (
    <>
      <h3 className="heading">Updates</h3>
      {state.can ? (
        <>
          <Check checked={state.auto} disabled={busy} onChange={(auto) => attempt(() => api.updatesSetAuto(auto))}>
            Check for updates automatically
          </Check>
          <Problem says={problem} />
          <p className="note">
            Folvane looks for a new version once a night, between 1 and 5 am by your computer's clock (or soon after it
            opens, if a night went by without a look), and downloads it in the background. It never restarts by itself:
            you choose Restart Now, or it is put in when you quit. Your books are not touched. Turned off, the app still
            tells you when a new version is out, with a link to download it.
            {!state.auto && state.phase === 'ready' && ' The update already downloaded is still put in when you quit.'}
          </p>
        </>
      ) : (
        <p className="note">
          This copy is updated by hand: when a new version is out, the Dashboard says so, with a link to download it.
        </p>
      )}
    </>
  )
}
