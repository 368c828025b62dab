import type { EditingRequest, EditingService, ReviewBookState } from '../orders/editingRequests'
import type { Verdict } from '../orders/findings'
import type { BookVersion } from '../orders/orderBooks'
import type { OrderPreviewEvent, OrderRequest } from '../orders/preview'
import type { OrderBookState, PrintOrder } from '../orders/printOrders'
import type { PrintQuote } from '../orders/printPrice'
import type { ShipTo } from '../orders/shipTo'
import { bookChange, event, request } from './kinds'

export const requests = {
  /** Without `pages`, for the count of the book's last layout, or 0. */
  printOrderQuote:
    request<
      (
        pages?: number,
        quantity?: number,
      ) => { pages: number; price: PrintQuote; problems: string[]; shipTo: ShipTo | null }
    >(),
  /** Of the open book, for `printOrderMake`. */
  printOrderVersion: request<() => BookVersion>(),
  /** Returns once the preview is open. The files go to the server after that. */
  printOrderMake: request<(request: OrderRequest) => Verdict>(),
  printOrderCancel: request<(orderId: string) => void>(),
  /** Removes the open book's unfinished orders, except the one that is being made. Returns the one that waits for payment. */
  printOrderTidy: request<() => PrintOrder | null>(),
  printOrderPay: request<(orderId: string) => 'opened'>(),
  printOrderBookState: request<(orderId: string) => OrderBookState>(),
  printOrders: request<() => PrintOrder[]>(),
  printOrderPending: request<() => { orderId: string; since: number } | null>(),
  printOrderOpenTracking: request<(url: string) => void>(),
  reviewServices: request<() => EditingService[]>(),
  /** A change, since a book without an id is given one. */
  reviewRequestSend:
    bookChange<(form: { serviceId: string; wants: string; deadline?: string | null }) => { requestId: string }>(),
  reviewRequests: request<() => EditingRequest[]>(),
  reviewRequestAccept: request<(request: string, version: number) => void>(),
  reviewRequestPay: request<(request: string) => { opened: true }>(),
  reviewBookState: request<() => ReviewBookState>(),
}

export const events = {
  onPrintOrderPreviewEvent: event<OrderPreviewEvent>(),
}
