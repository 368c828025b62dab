// The calls between the main process and the shell's own scripts in the browser.

import type { About, Box, BoxAnswer, OpenDialog, Pictures, SaveDialog, Size, ThemeSource } from '../port'
import type { KeyPress } from './chords'
import type { Disk, MenuView } from './frameView'

/** A line is a pair of global functions: the page posts through one, and receives through `receiverOf` it. */
export type Line = 'toShell' | 'toApplication'

export function receiverOf(line: Line): string {
  return `${line}Receiver`
}

/** The event by which the bridge passes the guard their private DOM node, and the two events sent on that node. */
export const HAND_OVER = 'bridge-hand-over'
export const FROM_PAGE = 'from-page'
export const TO_PAGE = 'to-page'

export interface Point {
  x: number
  y: number
}

/** A key on its way from one page to another. */
export interface SentKey extends KeyPress {
  /**
   * When it was pressed: the page's `timeOrigin` and its own time. `Date.now` runs ahead of those while the computer
   * sleeps.
   */
  at: number
}

/** The shortcuts that the menu takes, each with the id of its item, or '' where it has none. */
export type Shortcuts = Record<string, string>

export interface FrameState {
  title: string
  edited: boolean
  zoom: number
  theme: ThemeSource
  scheme?: string
  background?: { light: string; dark: string }
  menus: MenuView[]
  shortcuts: Shortcuts
  /** Set while the page's process is gone. */
  gone: boolean
}

export interface FrameCalls {
  update(changes: Partial<FrameState>): void
  /** Takes the place of the page that was there. */
  showPage(): void
  /** Returns whether a menu has opened. */
  focusMenuBar(letter?: string): boolean
  /** The place is in the page's own pixels. */
  popUpMenu(items: MenuView[], at: Point): Promise<string | undefined>
  showBox(box: Box): Promise<BoxAnswer>
  showAbout(about: About): Promise<void>
  showOpenDialog(dialog: OpenDialog): Promise<string[]>
  showSaveDialog(dialog: SaveDialog): Promise<string | undefined>
  printPdf(pdf: Uint8Array): Promise<void>
  copyText(text: string): boolean
  workArea(): Size
  /** Resolves after everything that the frame sent before it has arrived. */
  ping(): void
}

export interface FrameRequests extends Disk {
  choose(key: string): void
  shortcut(chord: string): void
  /** The frame gives the keyboard back, and has had it until now. */
  focusPage(until: number): void
  focused(): void
  /** For what has opened over the page: the keys that were pressed before. */
  takeKeys(): Promise<SentKey[]>
  /** Resolves when the author is not in the middle of a word. */
  wordEnded(): void
  passKey(key: SentKey): void
  /** As `FrameWindow.edit` */
  edit(command: string): void
  resized(): void
  reload(): void
}

/** The guard is the shell's script in an application page. It runs in an isolated world, out of the page's reach. */
export interface GuardCalls {
  setShortcuts(shortcuts: Shortcuts): void
  /** Gives the focus back to where it was in the page. */
  focus(): void
  takeKeys(): SentKey[]
  wordEnded(): Promise<void>
  passKey(key: SentKey): void
  replaceWord(word: string): void
  checkSpellingAnew(): void
  /** Resolves after everything that the page sent before it has arrived. */
  ping(): void
}

export interface GuardRequests {
  shortcut(chord: string): void
  /** As `FrameWindow.edit` */
  edit(command: string): void
  /** Resolves to whether a menu has opened. */
  focusMenuBar(letter?: string): Promise<boolean>
  /** Resolves once the page has been told what was chosen in the frame. */
  focused(): void
  pointed(at: Point): void
  link(address: string): void
  schemeChanged(scheme: string | undefined): void
  misspelled(words: string[]): Promise<string[]>
  /** Resolves when the menu has closed. `word` is the one under the pointer, where spelling is checked. */
  contextMenu(place: { editable: boolean; selected: boolean; secret: boolean; word?: string }): void
}

/** As `Pictures`, for the picture in the page's file input. */
export interface PictureCalls {
  pictureSize(): ReturnType<Pictures['size']>
  /** In base64. */
  pictureToJpeg(to: Parameters<Pictures['toJpeg']>[1]): Promise<string>
}
