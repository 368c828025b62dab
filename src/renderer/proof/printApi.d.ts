import type { PrintApi } from '../../shared/channels/proofWindow'

declare global {
  /** Published by the bridge before the proof window's own scripts run. */
  var printApi: PrintApi
}
