// How the shell and a window's page settle who gets the next key: by these events on the page's window.

/** Keys that only change what the next one does, so they are never held or handed on. */
export const MODIFIER_KEYS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta', 'CapsLock']

/** The shell runs an editing command, such as Paste, as a key without a name, once the focus is where it belongs. */
export const isEditingCommand = ({ key }: { key: string }) => !key || key === 'Unidentified'

/** The shortcut of a menu's item was pressed. A page that cancels this event has taken the command. */
export const MENU_SHORTCUT = 'menu-shortcut'

/** A key that waits in the page. */
export interface WaitingKey {
  /** When it was pressed, on the clock of the page's own events. */
  at: number
  /** Of the event by which the guard knows the key. */
  timeStamp: number
}

/** The `detail` of a `MENU_SHORTCUT`. */
export interface MenuShortcut<Id = string> {
  /** Of the menu's item, or '' where it has none. */
  id: Id | ''
  key: WaitingKey
}

/**
 * A `KeyboardEvent`: the frame had this key, which was pressed before the focus had come back to the page. The `detail`
 * is when, on the clock of the page's own events.
 */
export const KEY_BEFORE_FOCUS = 'key-before-focus'

/** A menu of the frame or an editing command was asked for, and keys wait from now on until `FOCUS_BACK`. */
export const FOCUS_LEAVES = 'focus-leaves'

/** A menu, box or file dialog has come in the frame. The page gives it the keys that wait, each as a `WAITING_KEY`. */
export const PAGE_COVERED = 'page-covered'

/** The page's answer to `PAGE_COVERED`. The `detail` is the `timeStamp` by which the guard knows the key. */
export const WAITING_KEY = 'waiting-key'

/** The focus has come back to the page, and before this event what was chosen in the frame's menu or dialog. */
export const FOCUS_BACK = 'focus-back'

/** An input method loses its word when the focus moves, so that waits until no key has come for this long. */
export const WORD_PAUSE_MS = 150

/** When a menu of the frame takes the focus, the window's own `blur` comes so much later than the element's. */
export const WINDOW_BLUR_MS = 100
