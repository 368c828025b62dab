import type { Api } from '../shared/channels/mainWindow'
import type { MENU_SHORTCUT } from '../shared/shell/keys'
import type { MenuCommand } from '../shared/shell/menu'

declare global {
  /** Published by the bridge before the main window's own scripts run. */
  var api: Api

  interface WindowEventMap {
    [MENU_SHORTCUT]: CustomEvent<MenuCommand | ''>
  }
}
