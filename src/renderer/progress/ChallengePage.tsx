/*
 * Shows the open book's challenge with its charts, or an invitation in their place. The section
 * reads everything from the root store through the selectors in `./state`, and its buttons only
 * ask for the challenge dialog, where the changes are made. It is separate from the page's own
 * frame so that it can be placed elsewhere.
 */
import { Button } from '../design/Button'
import { Empty } from '../design/messages'
import { Problem } from '../design/Problem'
import { bookTitle } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'
import { ChallengeCharts } from './ChallengeCharts'
import {
  CHALLENGE_NEEDS_BOOK,
  challengeOf,
  mayHaveChallenge,
  openChallenge,
  progressOf,
  useChallengeStats,
} from './state'
import './progress.css'

const INVITATION =
  'A book gets written a day at a time. Set a goal in words and a number of days (90 is usual), and this is where the countdown and your pace are drawn.'

export default function ChallengePage() {
  return (
    <section className="screen" aria-label="The writing challenge">
      <div className="pad">
        <WritingChallengeSection />
      </div>
    </section>
  )
}

/** The Dashboard shows it too, with or without a book. */
export function WritingChallengeSection() {
  const root = useGetRoot()
  // False when the open book may not have a challenge, or none is open. So the title also decides
  // between the invitation and the request to open a book.
  const title = useRoot((root) => mayHaveChallenge(root) && bookTitle(root))
  const challenge = useRoot(challengeOf)
  const problem = useRoot((root) => progressOf(root).problem)
  // Still undefined while the book is being counted. The start button therefore tests `challenge`
  // itself, so that it is not offered for a book that already has one.
  const stats = useChallengeStats()
  return (
    <section className="stack challenge">
      <header>
        <h2 className="heading">The writing challenge</h2>
        {title && (
          <>
            <span className="note">“{title}” · kept on this computer, not shared</span>
            {challenge && <Button onClick={() => openChallenge(root())}>Calendar and Settings…</Button>}
          </>
        )}
      </header>
      <Problem says={challenge && problem} />
      {challenge && stats ? (
        <ChallengeCharts challenge={challenge} stats={stats} />
      ) : (
        <Empty icon="calendar" says={title ? INVITATION : CHALLENGE_NEEDS_BOOK}>
          {title && !challenge && <Button onClick={() => openChallenge(root())}>Start a Challenge…</Button>}
        </Empty>
      )}
    </section>
  )
}
