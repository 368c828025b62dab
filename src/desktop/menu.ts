/** The shell's standard items, which bring their own label, shortcut and behaviour. */
export type MenuRole =
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'selectAll'
  | 'toggleFullScreen'
  | 'toggleDevTools'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'close'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'showAll'
  | 'quit'

export interface MenuEntry {
  id?: string
  /** An ampersand is written twice; a single one marks the next letter as the item's key. */
  label?: string
  role?: MenuRole
  /** Such as "Mod+Shift+N" or "F1". Mod is Command on macOS and Control elsewhere. */
  shortcut?: string
  disabled?: boolean
  mark?: 'radio' | 'check'
  checked?: boolean
  submenu?: MenuItem[]
  /** `from` is the window that was in front, if any. Only its identity is meant. */
  run?(from?: object): void
}

export type MenuItem = MenuEntry | 'separator'
