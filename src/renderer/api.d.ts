import type { Api } from '../shared/channels/mainWindow'
import type {
  FOCUS_BACK,
  FOCUS_LEAVES,
  KEY_BEFORE_FOCUS,
  MENU_SHORTCUT,
  MenuShortcut,
  PAGE_COVERED,
} from '../shared/shell/keys'
import type { MenuCommand } from '../shared/shell/menu'

declare global {
  /** Published by the bridge before the main window's own scripts run. */
  var api: Api

  interface WindowEventMap {
    [FOCUS_BACK]: Event
    [FOCUS_LEAVES]: Event
    [PAGE_COVERED]: Event
    [KEY_BEFORE_FOCUS]: KeyboardEvent
    [MENU_SHORTCUT]: CustomEvent<MenuShortcut<MenuCommand>>
  }
}
