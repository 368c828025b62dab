/*
 * Draws the cards of the Today panel. The settings give the list of widget ids to show, and a card
 * is drawn when its id is in it; the card for orders on the way stands outside those settings and
 * depends on the orders alone. When the list is empty, a message offers the way back, which
 * differs with and without an open book.
 */
import { CLUB_NAME } from '../../shared/club/prompts'
import { shownWidgets } from '../../shared/settings/dashboardWidgets'
import { ClubCard } from '../club/months'
import { clubPromptsOf, noMonthSays } from '../club/state'
import { Button } from '../design/Button'
import { Empty } from '../design/messages'
import { OrdersOnTheWayCard } from '../orders/PrintOrdersList'
import { outstandingOrders } from '../orders/state'
import { WritingChallengeSection } from '../progress/ChallengePage'
import { chooseRow } from '../root/navigation'
import { useGetRoot, useRoot } from '../root/useRoot'
import { openSettingsWindow } from '../style/state'
import { WordsWrittenCard } from './WordsWrittenCard'

export function TodayCards() {
  const shown = useRoot(({ settings }) => shownWidgets(settings))
  const orders = useRoot(outstandingOrders)
  // The challenge is drawn below the grid, not in it. With only the challenge shown and no orders,
  // the grid would be an empty box, so it is left out. With orders and all widgets hidden, the
  // orders card still shows, above the message.
  return (
    <>
      {(orders.length > 0 || shown.some((id) => id !== 'challenge')) && (
        <div className="cards">
          {shown.includes('words-written') && <WordsWrittenCard />}
          {orders.length > 0 && <OrdersOnTheWayCard orders={orders} />}
          {shown.includes('club-snippet') && <ClubSnippet />}
          {shown.includes('guided-pick') && <GuidedCard tall={orders.length === 0} />}
        </div>
      )}
      {shown.includes('challenge') && <WritingChallengeSection />}
      {shown.length === 0 && <AllHidden />}
    </>
  )
}

function ClubSnippet() {
  // Undefined until the prompts have loaded, and also when there are none. The card then shows
  // what `noMonthSays` gives, or “Loading…” when it gives nothing.
  const newest = useRoot((root) => clubPromptsOf(root).value?.prompts[0])
  const says = useRoot(noMonthSays)
  if (newest) return <ClubCard prompt={newest} compact />
  return (
    <article className="card">
      <h2 className="heading">{CLUB_NAME}</h2>
      <p className="note">{says ?? 'Loading…'}</p>
    </article>
  )
}

/**
 * `tall` is set when there is no orders card in the grid.
 */
function GuidedCard({ tall }: { tall: boolean }) {
  // A function, called when the button is pressed and not while drawing.
  const root = useGetRoot()
  return (
    <article className={tall ? 'card tall' : 'card'}>
      <h2 className="heading">A guided book for you</h2>
      <p className="note">
        A gratitude journal, a memoir in prompts, a year of letters: each guided book becomes a book of your own to
        write in and print. One to try is chosen here once there are some to choose from.
      </p>
      <Button onClick={() => chooseRow(root(), 'bookshelf', 'guided')}>See the guided books</Button>
    </article>
  )
}

/** The Settings window opens only over a book. */
function AllHidden() {
  const root = useGetRoot()
  // Decides between the two ways back: the Settings page to choose single cards, or, without a
  // book, emptying `dashboardHidden`, which hides nothing and so brings back all the cards.
  const hasBook = useRoot(({ project }) => project !== null)
  return hasBook ? (
    <Empty
      icon="dashboard"
      says="You have hidden this page’s cards. Choose which to show in Settings > App Settings > Dashboard."
    >
      <Button onClick={() => openSettingsWindow(root(), 'dashboard')}>Choose What to Show…</Button>
    </Empty>
  ) : (
    <Empty
      icon="dashboard"
      says="You have hidden this page’s cards. Show them all again here; to choose which, open a book and go to Settings > App Settings > Dashboard."
    >
      <Button onClick={() => root().storeLayout({ dashboardHidden: [] })}>Show All Cards</Button>
    </Empty>
  )
}
