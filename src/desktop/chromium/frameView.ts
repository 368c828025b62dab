// What the frame page is given to draw: plain data, since it crosses the pipe.

export interface MenuEntryView {
  /** Names the item when it is chosen. */
  key: string
  /** As it is shown: ampersands are already single. */
  label: string
  /** As it is shown, such as "Ctrl+Shift+N". */
  shortcut?: string
  /** The same for `aria-keyshortcuts`, such as "Control+Shift+N". */
  ariaShortcut?: string
  disabled?: boolean
  mark?: 'radio' | 'check'
  checked?: boolean
  submenu?: MenuView[]
}

export type MenuView = MenuEntryView | 'separator'

export interface FolderEntry {
  name: string
  path: string
  isFolder: boolean
  /** In milliseconds since 1970. */
  modified: number
  bytes: number
}

export interface FolderListing {
  /** The folder that was listed, with every folder above it first. */
  trail: { name: string; path: string }[]
  /** Without hidden entries, in any order. */
  entries: FolderEntry[]
}

/** How the file dialogs see the disk. Failures carry a sentence to show. */
export interface Disk {
  /** Home, Documents and the like, as far as they exist. */
  places(): Promise<{ name: string; path: string }[]>
  list(folder: string): Promise<FolderListing>
  /** What a typed name or path means, seen from a folder. "~" is the home folder. */
  find(
    folder: string,
    typed: string,
  ): Promise<{ path: string; parent: string; name: string; is: 'file' | 'folder' | 'nothing' }>
  /** Returns the new folder's path. */
  makeFolder(parent: string, name: string): Promise<string>
}
