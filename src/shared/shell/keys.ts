// The events on a page's window by which the shell tells the page what comes before the next key.

/** The `detail` is the id of the menu's item whose shortcut was pressed. A page that cancels it has taken the command. */
export const MENU_SHORTCUT = 'menu-shortcut'

/** A `KeyboardEvent`: the frame had this key, which was pressed before the focus had come back to the page. */
export const KEY_BEFORE_FOCUS = 'key-before-focus'

/** A file dialog has come in the frame, and has taken the keyboard from the page. */
export const PAGE_COVERED = 'page-covered'

/** The focus has come back to the page, and before this event what was chosen in the frame's menu or dialog. */
export const FOCUS_BACK = 'focus-back'
