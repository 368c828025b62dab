import type { Verdict } from '../orders/findings'
import type { OrderPreviewEvent, OrderRequest } from '../orders/preview'
import type { OrderBookState, PrintOrder } from '../orders/printOrders'
import type { PrintQuote } from '../orders/printPrice'
import type { ShipTo } from '../orders/shipTo'
import { event, request, type Unbuilt } from './kinds'

export const requests = {
  /** Without `pages`, for the count of the book's last layout, or 0. */
  'print-order-quote':
    request<
      (
        pages?: number,
        quantity?: number,
      ) => { pages: number; price: PrintQuote; problems: string[]; shipTo: ShipTo | null }
    >(),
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
  'review-services': request<Unbuilt>(),
  'review-request-send': request<Unbuilt>(),
  'review-requests': request<Unbuilt>(),
  'review-request-accept': request<Unbuilt>(),
  'review-request-pay': request<Unbuilt>(),
  'review-book-state': request<Unbuilt>(),
}

export const events = {
  'print-order-preview-event': event<OrderPreviewEvent>(),
}
