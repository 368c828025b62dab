// The account's orders of printed copies: one list for the Dashboard's row, its card and its page.
import { isDraft, type PrintOrder, splitOrders } from '../../shared/orders/printOrders'
import { perAccount } from '../root/areaState'
import { loadedState } from '../root/keepLoaded'
import type { NavRow } from '../root/navigation'
import type { Root } from '../root/store'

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
