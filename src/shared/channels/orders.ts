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
  'print-order-quote':
    request<
      (
        pages?: number,
        quantity?: number,
      ) => { pages: number; price: PrintQuote; problems: string[]; shipTo: ShipTo | null }
    >(),
  /** Of the open book, for `print-order-make`. */
  'print-order-version': request<() => BookVersion>(),
  /** Returns once the preview is open. The files go to the server after that. */
  'print-order-make': request<(request: OrderRequest) => Verdict>(),
  'print-order-cancel': request<(orderId: string) => void>(),
  /** Removes the open book's unfinished orders, except the one that is being made. Returns the one that waits for payment. */
  'print-order-tidy': request<() => PrintOrder | null>(),
  'print-order-pay': request<(orderId: string) => 'opened'>(),
  'print-order-book-state': request<(orderId: string) => OrderBookState>(),
  'print-orders': request<() => PrintOrder[]>(),
  'print-order-pending': request<() => { orderId: string; since: number } | null>(),
  'print-order-open-tracking': request<(url: string) => void>(),
  'review-services': request<() => EditingService[]>(),
  /** A change, since a book without an id is given one. */
  'review-request-send':
    bookChange<(form: { serviceId: string; wants: string; deadline?: string | null }) => { requestId: string }>(),
  'review-requests': request<() => EditingRequest[]>(),
  'review-request-accept': request<(request: string, version: number) => void>(),
  'review-request-pay': request<(request: string) => { opened: true }>(),
  'review-book-state': request<() => ReviewBookState>(),
}

export const events = {
  'print-order-preview-event': event<OrderPreviewEvent>(),
}
