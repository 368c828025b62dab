import type { OrderPreviewJob, OrderPreviewStatus } from '../orders/preview'
import { makeApi, type Transport } from './api'
import { event, message } from './kinds'

/** Every channel between the page of an order's preview and the main process. It fetches the interior in pieces. */
export const ORDER_PREVIEW_CHANNELS = {
  requests: {},
  messages: {
    orderPreviewApprove: message<() => void>(),
    orderPreviewCheckAgain: message<() => void>(),
    orderPreviewExit: message<() => void>(),
  },
  events: {
    onOrderPreviewJob: event<OrderPreviewJob>(),
    onOrderPreviewStatus: event<OrderPreviewStatus>(),
  },
}

export function makeOrderPreviewApi(transport: Transport) {
  const api = makeApi(ORDER_PREVIEW_CHANNELS, transport)
  return {
    onJob: api.onOrderPreviewJob,
    onStatus: api.onOrderPreviewStatus,
    approve: api.orderPreviewApprove,
    checkAgain: api.orderPreviewCheckAgain,
    exit: api.orderPreviewExit,
  }
}

export type OrderPreviewApi = ReturnType<typeof makeOrderPreviewApi>
