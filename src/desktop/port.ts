// The desktop shell as the main process sees it. `chromium/` is the adapter that ships; tests use one in memory.

import type { Platform } from '../shared/platformWords'
import type { MenuItem } from './menu'
import type { Updater } from './updater'

export type ThemeSource = 'system' | 'light' | 'dark'

export type PaperName = 'letter' | 'a4'

export interface Size {
  width: number
  height: number
}

export interface About {
  name: string
  version: string
  copyright: string
  credits: string
}

export interface Box {
  kind: 'info' | 'question' | 'warning' | 'error'
  message: string
  detail?: string
  buttons: string[]
  defaultButton?: number
  /** The answer to Escape, and when the window goes away under the box. */
  cancelButton?: number
  checkbox?: { label: string; checked?: boolean }
}

export interface BoxAnswer {
  button: number
  checked: boolean
}

export interface FileFilter {
  name: string
  /** Without the dot. */
  extensions: string[]
}

export interface OpenDialog {
  title: string
  message?: string
  buttonLabel?: string
  startAt?: string
  pick: 'file' | 'folder' | 'either'
  many?: boolean
  filters?: FileFilter[]
}

export interface SaveDialog {
  title: string
  message?: string
  buttonLabel?: string
  /** The folder to start in, with the name to suggest. */
  path: string
  filters?: FileFilter[]
}

/** What the page says of the place that was right-clicked. */
export interface ContextMenuRequest {
  editable: boolean
  selected: boolean
  canCut: boolean
  canCopy: boolean
  canPaste: boolean
  misspelled?: { word: string; suggestions: string[] }
}

/** In bytes: what still fits into one message of the browser's pipe. A larger file is not served. */
export const LARGEST_RESOURCE = 95_000_000

export type Resource = { status: number; type?: string; body?: Uint8Array } | { file: string }

/**
 * Serves a URL of one of our schemes, such as `book-asset://book/Cover/front.png`. Scripts fetch it under their own
 * origin instead: `/book-asset/book/Cover/front.png`.
 */
export type SchemeHandler = (address: string) => Resource | Promise<Resource>

export type PageName = 'main' | 'proof' | 'orderPreview' | 'layout' | 'cover'

/** A page reaches nothing but the application's own files and what is handed to it here. */
export interface PageOptions {
  page: PageName
  schemes: Record<string, SchemeHandler>
}

/** A window before there is a page in it. */
export interface WindowLook {
  title: string
  size: Size
  /** By default the one that `setThemeSource` was given. */
  theme?: ThemeSource
  /** Shown until the page has painted. */
  background: { light: string; dark: string }
}

export interface WindowOptions extends PageOptions, WindowLook {
  leastSize?: Size
  /** Without it `printPdf` fails. */
  prints?: boolean
  /** Read by the page's bridge. */
  arguments?: string[]
  /** Requests and messages of this window's page, and of no other. */
  onRequest(channel: string, args: unknown[]): unknown
  onMessage(channel: string, args: unknown[]): void
  /** The page asked for a new window with this address, and was refused. */
  onLink?(address: string): void
  /** Resolves when the menu has closed. */
  onContextMenu?(request: ContextMenuRequest): Promise<void>
  /** After the first load and after every reload. */
  onLoaded?(): void
  /** The page's process crashed or was killed. */
  onPageGone?(): void
  /** Asked before every close, whoever wants it. */
  mayClose?(): boolean
  /** `responsive`: the page still answered when the window was asked to close. Not so after a hang or a crash. */
  onClosed?(responsive: boolean): void
}

export interface ShellWindow {
  readonly closed: boolean
  /** Resolves when the page has loaded. */
  load(): Promise<void>
  reload(): void
  /** Events reach the page in the order they were sent. While it loads, they wait until its scripts have run. */
  send(channel: string, payload?: unknown): void
  show(how?: 'focused' | 'unseen'): void
  /** Like the user's own close: `mayClose` is asked. */
  close(): void
  setTitle(title: string): void
  setRepresentedFile(path: string): void
  setEdited(edited: boolean): void
  setZoom(factor: number): void
  size(): Promise<Size>
  setSize(size: Size): Promise<void>
  setLeastSize(size: Size): void
  /** The usable area of the display that the window is on. */
  workArea(): Promise<Size>
  /**
   * Pops up at the pointer's last position. Runs the chosen item and resolves to its id, or to undefined when
   * dismissed.
   */
  popUpMenu(items: MenuItem[]): Promise<string | undefined>
  /** Opens the print dialog. It takes the orientation and the duplex mode from the PDF. */
  printPdf(pdf: Uint8Array, paper: PaperName): Promise<void>
  replaceMisspelling(word: string): void
  learnSpelling(word: string): void
}

/** A page that nobody sees: for laying out, counting and printing. */
export interface HiddenPage {
  /** Calls a function that the page has put on its global scope. Fails at once when the page is gone. */
  call<T>(name: string, ...args: unknown[]): Promise<T>
  /** With the page size that the page's own stylesheet gives, and with backgrounds. */
  printToPdf(): Promise<Uint8Array>
  /** The page's top left corner, one pixel to each CSS pixel. The quality runs from 0 to 100. */
  captureJpeg(size: Size, quality: number): Promise<Uint8Array>
  close(): Promise<void>
}

export interface SecretStore {
  /** False where the system has no store of its own, or only one with a built-in key. */
  canEncrypt(): Promise<boolean>
  encrypt(text: string): Promise<Uint8Array>
  decrypt(bytes: Uint8Array): Promise<string>
}

/** Its bytes, or the path of its file. */
export type Picture = Uint8Array | string

export interface Pictures {
  /** Nothing when it is not a picture that can be read. */
  size(picture: Picture): Promise<Size | undefined>
  /**
   * Crops, then scales. The quality runs from 0 to 100. What one can see through gets a white ground, or with `ifOpaque`
   * gives no bytes at all.
   */
  toJpeg(
    picture: Picture,
    to: { crop?: Size & { x: number; y: number }; size: Size; quality: number; ifOpaque?: boolean },
  ): Promise<Uint8Array>
}

export interface Shell {
  readonly platform: Platform
  readonly secrets: SecretStore
  readonly pictures: Pictures
  /** Without one, this copy learns of a new version only from the news. */
  readonly updater?: Updater

  openWindow(options: WindowOptions): Promise<ShellWindow>
  openHiddenPage(options: PageOptions): Promise<HiddenPage>
  /** A hint that `openHiddenPage` will be called soon, so that its browser can start early. */
  expectHiddenPage?(): void

  setMenu(menus: MenuItem[]): void
  setThemeSource(source: ThemeSource): void
  showAbout(about: About): void

  /** Boxes and dialogs stand over the given window, else over the one that has the focus. Without one they cancel. */
  showBox(box: Box, over?: ShellWindow): Promise<BoxAnswer>
  /** Nothing chosen is the empty list. */
  showOpenDialog(dialog: OpenDialog, over?: ShellWindow): Promise<string[]>
  showSaveDialog(dialog: SaveDialog, over?: ShellWindow): Promise<string | undefined>

  /** With the system's default program. These fail when nothing opened. */
  openAddress(address: string): Promise<void>
  openPath(path: string): Promise<void>
  showInFolder(path: string): Promise<void>
  trash(path: string): Promise<void>
  copyText(text: string): Promise<void>

  /** Asks `mayQuit`, then closes every window, and ends the process unless one of them stays. */
  quit(): void
  setLifecycle(lifecycle: {
    mayQuit(): boolean
    onActivate(): void
    onLastWindowClosed(): void
    /** The process ends when this has resolved, once every window has closed. */
    beforeEnd(): Promise<unknown>
  }): void
}
