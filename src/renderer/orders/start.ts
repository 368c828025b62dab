// Keeps the list of orders fresh, and hears of the preview's window.
import { isUnderWay } from '../../shared/orders/printOrders'
import { keepLoaded } from '../root/keepLoaded'
import type { Root, RootStore } from '../root/store'
import { placedOrdersOf } from './state'

const REFRESH_MS = { listShown: 30_000, elsewhere: 60_000 }

/** Polled only while the server has an order to move on. */
function everyMs(root: Root): number | false {
  const listShown = root.area === 'dashboard' && root.rowsByArea.dashboard === 'orders'
  return !!placedOrdersOf(root).value?.some(isUnderWay) && (listShown ? REFRESH_MS.listShown : REFRESH_MS.elsewhere)
}

export function startPrintOrders(store: RootStore) {
  const root = store.getState
  return [
    keepLoaded(store, placedOrdersOf, { when: ({ account }) => account.signedIn, everyMs, onFocusAfterMs: 0 }),
    root().api.onPrintOrderPreviewEvent(async (event) => {
      const { orderingOf } = await import('./ordering')
      orderingOf(root()).onPreview(event)
    }),
  ]
}
