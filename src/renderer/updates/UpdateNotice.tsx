import { type ReactNode, useEffect, useState } from 'react'
import { refuse } from '../../shared/errors'
import type { IconName } from '../../shared/icons'
import type { Release } from '../../shared/news/news'
import { hostOf } from '../../shared/shell/site'
import { updateNoticeMessage } from '../../shared/updates/state'
import { Button } from '../design/Button'
import { Bar } from '../design/messages'
import { OutsideLink } from '../design/OutsideLink'
import { useAttempt } from '../design/useAttempt'
import { useCheckNow, useRoot } from '../root/useRoot'
import { useUpdatesState } from './useUpdatesState'

/** One line about a newer version, or nothing. */
export function UpdateNotice() {
  const state = useUpdatesState()
  const release = useManualRelease()
  const message = state && updateNoticeMessage(state)
  if (message?.offer === 'move') return <MoveLine text={message.text} />
  if (message?.offer === 'restart') return <RestartLine text={message.text} />
  if (message) return <Line icon="download" says={message.text} />
  // After Later, what is already downloaded is not offered again.
  if (!release || (state?.phase === 'ready' && state.version === release.version)) return null
  return <ReleaseLine release={release} />
}

/** A newer version that the news announces, to be downloaded by hand. */
function useManualRelease(): Release | null {
  const api = useRoot((root) => root.api)
  const [release, setRelease] = useState<Release | null>(null)
  const ask = () => api.appUpdate().then(setRelease, () => {})
  useEffect(() => void ask(), [api])
  useCheckNow(ask)
  return release
}

function Line({ icon, says, children }: { icon: IconName; says: ReactNode; children?: ReactNode }) {
  return (
    <Bar tone={icon === 'warning' ? icon : undefined} icon={icon} says={says} role="status" data-notice="update">
      {children}
    </Bar>
  )
}

function MoveLine({ text }: { text: string }) {
  const api = useRoot((root) => root.api)
  const { busy, problem, attempt } = useAttempt()
  async function move() {
    const notMoved = await api.updatesMove()
    if (notMoved) refuse(notMoved)
  }
  return (
    <Line icon="warning" says={problem ?? text}>
      <Button
        title="Puts Folvane in your Applications folder and opens it from there, so updates can go in (your books stay where they are)"
        disabled={busy}
        aria-busy={busy}
        onClick={() => attempt(move)}
      >
        {busy ? 'Moving…' : 'Move to Applications'}
      </Button>
    </Line>
  )
}

function RestartLine({ text }: { text: string }) {
  const api = useRoot((root) => root.api)
  const { busy, problem, attempt } = useAttempt()
  return (
    <Line icon="download" says={problem ?? text}>
      <Button
        title="Saves your open page, puts the update in and opens Folvane again"
        disabled={busy}
        aria-busy={busy}
        onClick={() => attempt(api.updatesInstall)}
      >
        {busy ? 'Restarting…' : 'Restart Now'}
      </Button>
      <Button
        look="quiet"
        title="The update goes in when you quit Folvane"
        disabled={busy}
        onClick={() => api.updatesLater()}
      >
        Later
      </Button>
    </Line>
  )
}

function ReleaseLine({ release: { version, url } }: { release: Release }) {
  const link = (
    <OutsideLink href={url} title={`Opens in your web browser: ${hostOf(url)}`}>
      Download it
    </OutsideLink>
  )
  return (
    <Line
      icon="download"
      says={
        <>
          Folvane {version} is available. {link}
        </>
      }
    />
  )
}
