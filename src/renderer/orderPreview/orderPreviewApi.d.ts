import type { OrderPreviewApi } from '../../shared/channels/orderPreviewWindow'

declare global {
  /** Published by the bridge before the preview window's own scripts run. */
  var orderPreviewApi: OrderPreviewApi
}
