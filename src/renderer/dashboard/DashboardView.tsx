/*
 * Draws the dashboard panel that belongs to the given row, inside a frame that is the same for
 * each row: the update notice on top, then a problem of the exchange, then the panel. The panels
 * take no props and read what they need from the root themselves.
 */
import type { ComponentType } from 'react'
import { Problem } from '../design/Problem'
import { exchangeDashboardOf } from '../exchange/state'
import { EditingRequestsList } from '../orders/EditingRequestsList'
import { PrintOrdersList } from '../orders/PrintOrdersList'
import { useRoot } from '../root/useRoot'
import { UpdateNotice } from '../updates/UpdateNotice'
import { ComingUp } from './ComingUp'
import { NoticesList } from './NoticesList'
import { TodayCards } from './TodayCards'
import './dashboard.css'

/** By the ids of `dashboardNav`'s rows. */
const PANELS: Record<string, ComponentType> = {
  today: TodayCards,
  week: ComingUp,
  orders: PrintOrdersList,
  'my-requests': EditingRequestsList,
  notices: NoticesList,
}

export default function DashboardView({ row }: { row: string }) {
  // A row id that is not in the table falls back to Today's cards, so the screen is never without
  // a panel.
  const Panel = PANELS[row] ?? TodayCards
  const problem = useRoot((root) => exchangeDashboardOf(root).problem)
  return (
    <section className="screen dashboard" aria-label="Dashboard" data-area="dashboard" data-row={row}>
      <UpdateNotice />
      <div className="pad">
        {/* The notices have this line themselves, and an action's failure takes its place. */}
        {Panel !== NoticesList && <Problem says={problem} />}
        <Panel />
      </div>
    </section>
  )
}
