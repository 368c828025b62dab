import { useEffect } from 'react'
import { type ClubPrompt, clubMonthLabel } from '../../shared/club/prompts'
import { Button } from '../design/Button'
import { Empty, TryAgain, Waiting } from '../design/messages'
import { useGetRoot, useRoot } from '../root/useRoot'
import { tourRuns } from '../tour/state'
import { ClubArchive, ClubCard } from './months'
import { clubPromptsOf, newClubMonth, noMonthSays, shownPrompts } from './state'

export default function ClubArea({ row }: { row: string }) {
  const root = useGetRoot()
  const [newest, ...earlier] = useRoot(shownPrompts)
  const unseen = useRoot((root) => !tourRuns(root) && newClubMonth(root)?.month)

  useEffect(() => {
    if (unseen) void root().storeLayout({ clubSeen: unseen })
  }, [root, unseen])

  function panel() {
    if (row === 'meetings') return <Meetings prompt={newest} />
    if (!newest) return <ClubNote />
    if (row === 'month') return <ClubCard prompt={newest} />
    if (earlier.length === 0) return <Empty icon="club" says="No earlier months yet: this is the club’s first." />
    return <ClubArchive prompts={earlier} />
  }

  return (
    <section className="screen" aria-label="Club" data-area="club" data-row={row}>
      <div className="pad">{panel()}</div>
    </section>
  )
}

function ClubNote() {
  const root = useGetRoot()
  const hidden = useRoot(({ settings }) => settings.clubHidden)
  const { value, problem, reload } = useRoot(clubPromptsOf)
  const says = useRoot(noMonthSays)

  function show(): void {
    // It may still say that the prompt is hidden.
    root().showGoodNews(null)
    void root().storeLayout({ clubHidden: false })
  }

  if (hidden)
    return (
      <Empty
        icon="club"
        says="The club's monthly prompt is hidden. Settings > App Settings shows it again, and so does this:"
      >
        <Button onClick={show}>Show the Monthly Prompt</Button>
      </Empty>
    )
  if (!says) return <Waiting says="Loading the club’s months…" />
  return (
    <Empty icon="club" says={says}>
      {(value?.offline || problem) && <TryAgain reload={reload} />}
    </Empty>
  )
}

function Meetings({ prompt }: { prompt?: ClubPrompt }) {
  const api = useRoot((root) => root.api)
  if (!prompt?.meeting)
    return <Empty icon="club" says="The club's meetings, when and where, come here with each month that has one." />
  const { month, woman, meeting, meetingUrl } = prompt
  return (
    <>
      <h2 className="heading">Meetings</h2>
      <p className="note">when and where the club talks the month over</p>
      <ul className="entries club-meetings">
        <li>
          <span className="when">{clubMonthLabel(month)}</span>
          <p className="say">
            <span className="strong">{woman}.</span> {meeting}
          </p>
          {meetingUrl && <Button onClick={() => api.openClubLink(meetingUrl)}>Open the link</Button>}
        </li>
      </ul>
    </>
  )
}
