// The account's orders of printed copies: one list for the Dashboard's row, its card and its page.
import { isDraft, isUnderWay, type PrintOrder, splitOrders } from '../../shared/orders/printOrders'
import { perAccount } from '../root/areaState'
import { keepLoaded, loadedState } from '../root/keepLoaded'
import type { NavRow } from '../root/navigation'
import type { Root, RootStore } from '../root/store'

const REFRESH_MS = { listShown: 30_000, elsewhere: 60_000 }

export const placedOrdersOf = loadedState(
  async ({ api }) => (await api.printOrders()).filter((order) => !isDraft(order)),
  perAccount,
)

export function outstandingOrders(root: Root): PrintOrder[] {
  return splitOrders(placedOrdersOf(root).value ?? []).current
}

export function ordersRow(root: Root): NavRow {
  const count = outstandingOrders(root).length
  const mark = count === 1 ? 'one order on the way' : `${count} orders on the way`
  return { id: 'orders', label: 'Orders', count, mark: count > 0 ? mark : undefined }
}

/** Polled only while the server has an order to move on. */
function everyMs(root: Root): number | false {
  const listShown = root.area === 'dashboard' && root.rowsByArea.dashboard === 'orders'
  return !!placedOrdersOf(root).value?.some(isUnderWay) && (listShown ? REFRESH_MS.listShown : REFRESH_MS.elsewhere)
}

export function startPrintOrders(store: RootStore) {
  return [keepLoaded(store, placedOrdersOf, { when: ({ account }) => account.signedIn, everyMs, onFocusAfterMs: 0 })]
}
