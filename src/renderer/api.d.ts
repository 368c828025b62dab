import type { Api } from '../shared/channels/mainWindow'

declare global {
  /** Published by the bridge before the main window's own scripts run. */
  var api: Api
}
