import type { MenuCommand, MenuView } from '../shell/menu'
import { event, message } from './kinds'

export const messages = {
  setDirty: message<(dirty: boolean) => void>(),
  /** The answer to `onFlushAndClose`. Only false is a failure. */
  closeReady: message<(ok?: boolean, error?: string) => void>(),
  setMenuView: message<(view: Partial<MenuView>) => void>(),
  openSite: message<(address: string) => void>(),
}

export const events = {
  onMenu: event<MenuCommand>(),
  /** The window is about to close or reload: save everything, then say `closeReady`. It may stay after all. */
  onFlushAndClose: event<void>(),
}
