// An order of printed copies as the server reports it, and what the screens say about its state.

import { DAY_MS } from '../days'
import { SUPPORT_EMAIL } from '../shell/site'
import { asDateText, asList, asRecord, asText, isRecord, keyOf } from '../values'

/**
 * The keys are also the list of statuses accepted from the server: `cleanOrder` drops a row whose
 * status is missing here. A new status therefore needs a label before its orders can show. The key
 * `canceled` has one l, though its label has two.
 */
export const ORDER_STATUS_LABELS = {
  draft: 'Preparing',
  validated: 'Files checked',
  awaiting_payment: 'Waiting for payment',
  paid: 'Paid',
  submitted: 'Sent to the printer',
  printing: 'Printing',
  shipped: 'Shipped',
  delivered: 'Delivered',
  rejected: 'Rejected by the printer',
  canceled: 'Cancelled',
  refunded: 'Refunded',
}

export type OrderStatus = keyof typeof ORDER_STATUS_LABELS

/**
 * Drafts and finished orders are both left out, so `splitOrders` files drafts under `past`.
 */
const CURRENT_ORDER_STATUSES: OrderStatus[] = ['awaiting_payment', 'paid', 'submitted', 'printing', 'shipped']
/**
 * The limit itself still counts as current: only more than thirty days moves a parcel to the past.
 */
const PAST_AFTER_DAYS = 30
const MAX_ROWS = 500

export interface PrintOrder {
  id: string
  bookId: string
  title: string
  quantity: number
  pages: number
  status: OrderStatus
  luluStatus: string
  luluMessage: string
  /**
   * Null unless there is a tracking id or at least one https link.
   */
  tracking: { carrier: string; id: string; urls: string[] } | null
  totalCents: number
  /** Empty when the server gave no date. */
  createdAt: string
  paidAt: string | null
  submittedAt: string | null
  shippedAt: string | null
  deliveredAt: string | null
}

/** Whether an order was made from the open book as it is now. */
export interface OrderBookState {
  state: 'current' | 'changed' | 'unknown'
  madeAt: number | null
}

/**
 * Takes a single record or a list of them; of a list only the first entry counts.
 */
function cleanTracking(value: unknown): PrintOrder['tracking'] {
  const tracking = asRecord(Array.isArray(value) ? value[0] : value)
  const urls = asList(tracking.urls)
    .map((url) => asText(url))
    .filter((url) => url.startsWith('https://'))
  const id = asText(tracking.id, 120)
  // A carrier's name alone tells nobody where the parcel is, so it gives null. One https link is
  // enough, even with an empty id.
  return id || urls.length > 0 ? { carrier: asText(tracking.carrier, 60), id, urls: urls.slice(0, 5) } : null
}

/**
 * Returns an empty list for a row without an id or a known status, which `flatMap` in
 * `cleanOrders` then drops. Other bad fields don't cost the row: a quantity of '3' becomes 3, a
 * total of 'much' becomes 0.
 */
function cleanOrder(row: Record<string, unknown>): PrintOrder | [] {
  const id = asText(row.id, 64)
  const status = keyOf(ORDER_STATUS_LABELS, row.status)
  if (!id || !status) return []
  return {
    id,
    bookId: asText(row.book_id, 64),
    title: asText(row.title, 300),
    quantity: Number(row.quantity) || 0,
    pages: Number(row.page_count) || 0,
    status,
    luluStatus: asText(row.lulu_status, 40),
    luluMessage: asText(row.lulu_message, 1000),
    tracking: cleanTracking(row.tracking),
    totalCents: Number(row.total_cents) || 0,
    createdAt: asDateText(row.created_at) ?? '',
    paidAt: asDateText(row.paid_at),
    submittedAt: asDateText(row.submitted_at),
    shippedAt: asDateText(row.shipped_at),
    deliveredAt: asDateText(row.delivered_at),
  }
}

/** From rows of the table `print_orders`. */
export function cleanOrders(rows: unknown): PrintOrder[] {
  // The cut comes before the filter, so unusable rows use up the limit too.
  return asList(rows).slice(0, MAX_ROWS).filter(isRecord).flatMap(cleanOrder)
}

/** No payment page was opened for it yet. */
export function isDraft({ status }: PrintOrder): boolean {
  return status === 'draft' || status === 'validated'
}

/** The server may still move it on. */
export function isUnderWay({ status }: PrintOrder): boolean {
  return CURRENT_ORDER_STATUSES.includes(status)
}

/** Not every carrier reports a delivery, so a parcel would be on its way for ever. */
function shippedLongAgo({ status, shippedAt }: PrintOrder): boolean {
  // Without a shipping date, or with one that can't be parsed, the comparison never holds and the
  // parcel stays current.
  return status === 'shipped' && !!shippedAt && Date.now() - Date.parse(shippedAt) > PAST_AFTER_DAYS * DAY_MS
}

/** Both newest first. */
export function splitOrders(orders: PrintOrder[]): { current: PrintOrder[]; past: PrintOrder[] } {
  // An empty date parses to NaN, which would upset the sort. As 0 it puts the order last.
  const time = ({ createdAt }: PrintOrder) => Date.parse(createdAt) || 0
  // `toSorted` copies, so the caller's list keeps its order.
  const sorted = orders.toSorted((a, b) => time(b) - time(a))
  const isCurrent = (order: PrintOrder) => isUnderWay(order) && !shippedLongAgo(order)
  // Both lists use the same test, once negated, so an order lands in exactly one of them.
  return { current: sorted.filter(isCurrent), past: sorted.filter((order) => !isCurrent(order)) }
}

/**
 * Undefined for drafts and for delivered or canceled orders, which have nothing to expect.
 */
export function orderExpectation(order: PrintOrder): string | undefined {
  switch (order.status) {
    case 'awaiting_payment':
      return 'By mail. The payment page says when to expect it.'
    case 'paid':
    case 'submitted':
    case 'printing':
      return 'Being printed. Your order email says when to expect it; the tracking number comes by email when it ships.'
    case 'shipped':
      return shippedLongAgo(order)
        ? `Shipped over a month ago. If it never arrived, write to ${SUPPORT_EMAIL}.`
        : 'On its way by mail: the tracking page has the day it is expected.'
    case 'rejected':
      return 'This order could not be printed. We will write to you about it; nothing more is needed from you.'
    case 'refunded':
      return 'The payment was refunded.'
  }
}
