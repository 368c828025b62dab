import type { ComponentType } from 'react'
import { EditingRequestsList } from '../orders/EditingRequestsList'
import { PrintOrdersList } from '../orders/PrintOrdersList'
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
  const Panel = PANELS[row] ?? TodayCards
  return (
    <section className="screen dashboard" aria-label="Dashboard" data-area="dashboard" data-row={row}>
      <UpdateNotice />
      <div className="pad">
        <Panel />
      </div>
    </section>
  )
}
