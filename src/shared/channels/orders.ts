import { event, request, type Unbuilt } from './kinds'

export const requests = {
  'print-order-quote': request<Unbuilt>(),
  'print-order-make': request<Unbuilt>(),
  'print-order-cancel': request<Unbuilt>(),
  'print-order-pay': request<Unbuilt>(),
  'print-order-book-state': request<Unbuilt>(),
  'print-orders': request<Unbuilt>(),
  'print-order-pending': request<Unbuilt>(),
  'print-order-open-tracking': request<Unbuilt>(),
  'review-services': request<Unbuilt>(),
  'review-request-send': request<Unbuilt>(),
  'review-requests': request<Unbuilt>(),
  'review-request-accept': request<Unbuilt>(),
  'review-request-pay': request<Unbuilt>(),
  'review-book-state': request<Unbuilt>(),
}

export const events = {
  'print-order-preview-event': event<unknown>(),
}
