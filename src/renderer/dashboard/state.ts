/*
 * Loads the writing logs for the dashboard and describes its tab and rows to the navigation. The
 * logs are kept per account, and startDashboard ties their loading to the state of the root.
 */
import { forPlatform } from '../design/platform'
import { editingRequestsRow } from '../orders/editingRequests'
import { ordersRow } from '../orders/state'
import { progressOf } from '../progress/state'
import { perAccount } from '../root/areaState'
import { bookTitle } from '../root/book'
import { keepLoaded, loadedState } from '../root/keepLoaded'
import type { AreaNav } from '../root/navigation'
import type { RootStore } from '../root/store'

export const writingLogsOf = loadedState(({ api }) => api.writingLogs(), perAccount)

export function startDashboard(store: RootStore) {
  return [
    keepLoaded(store, writingLogsOf, {
      // Gives false in other areas. On the dashboard it gives the values that the logs hang on:
      // the day, the open project's folder, its title and its total.
      when: (root) =>
        root.area === 'dashboard' && [root.today, root.project?.folder, bookTitle(root), progressOf(root).value?.total],
    }),
  ]
}

const TAB = {
  label: 'Dashboard',
  title: forPlatform(
    'How you are doing: the writing challenge, printed copies on their way, what is coming up, and notices (⌘⇧D)',
  ),
}

export const dashboardNav: AreaNav = {
  tab: () => TAB,
  offered: ({ account }) => account.on,
  rows: (root) => [
    { id: 'today', label: 'Today' },
    { id: 'week', label: 'This Week' },
    ordersRow(root),
    ...editingRequestsRow(root),
    { id: 'notices', label: 'Notices' },
  ],
}
