// The events on a page's window by which the shell tells the page what comes before the next key.

/** The `detail` is the id of the menu's item whose shortcut was pressed. A page that cancels it has taken the command. */
export const MENU_SHORTCUT = 'menu-shortcut'
