import type { MenuCommand, MenuView } from '../shell/menu'
import { event, message } from './kinds'

export const messages = {
  'set-dirty': message<(dirty: boolean) => void>(),
  /** The answer to `flush-and-close`. Only false is a failure. */
  'close-ready': message<(ok?: boolean, error?: string) => void>(),
  'menu-view': message<(view: Partial<MenuView>) => void>(),
  'open-site': message<(address: string) => void>(),
}

export const events = {
  menu: event<MenuCommand>(),
  /** The window is about to close or reload: save everything, then say `close-ready`. It may stay after all. */
  'flush-and-close': event<void>(),
}
