// The desktop shell in memory: it records what the main process asks of it, and answers as the test has scripted.

import { rm } from 'node:fs/promises'
import type { MenuEntry, MenuItem } from '../../src/desktop/menu'
import type {
  About,
  Box,
  BoxAnswer,
  HiddenPage,
  OpenDialog,
  PageOptions,
  PaperName,
  Pictures,
  SaveDialog,
  SecretStore,
  Shell,
  ShellWindow,
  Size,
  ThemeSource,
  WindowOptions,
} from '../../src/desktop/port'
import type { Updater } from '../../src/desktop/updater'
import type { Transport } from '../../src/shared/channels/api'
import { errorText } from '../../src/shared/errors'
import type { Platform } from '../../src/shared/platformWords'

/**
 * Walks depth first, so a parent comes directly before the entries of its submenu, and separators
 * drop out. File with Open, a separator and Quit under it, followed by Edit, gives File, Open,
 * Quit, Edit.
 */
export function menuEntries(items: MenuItem[]): MenuEntry[] {
  return items.flatMap((item) => (item === 'separator' ? [] : [item, ...menuEntries(item.submenu ?? [])]))
}

/** The item with this label, id or role, at any depth. */
export function findItem(items: MenuItem[], name: string): MenuEntry | undefined {
  // The name must equal one of the three exactly. Where several entries match, the first in menu
  // order wins, so a parent wins over an entry in its own submenu.
  return menuEntries(items).find((item) => [item.label, item.id, item.role].includes(name))
}

/**
 * Throws for a missing or disabled item, so that a test cannot go on as if its choice had worked.
 * Whatever `run` returns is dropped, and an item without an id gives undefined even though it was
 * chosen.
 */
function choose(items: MenuItem[], name: string, from?: ShellWindow): string | undefined {
  const item = findItem(items, name)
  if (!item || item.disabled) throw new Error(`The menu item "${name}" cannot be chosen.`)
  item.run?.(from)
  return item.id
}

/**
 * A window without a browser. Calls from the main process end up in plain fields and lists for the
 * test to read, while `transport` lets the test act as the page. What the page sends goes straight
 * to the handlers in `options`.
 */
export class MemoryWindow implements ShellWindow {
  closed = false
  shown?: 'focused' | 'unseen'
  loads = 0
  title: string
  representedFile = ''
  edited = false
  zoom = 1
  bounds: Size
  leastSize?: Size
  screen: Size = { width: 1920, height: 1080 }
  /** Every event that went to the page. */
  readonly sent: { channel: string; payload: unknown }[] = []
  readonly popUps: MenuItem[][] = []
  /** Script: the label or id to choose in each of the next pop-up menus. Without one the menu is dismissed. */
  readonly popUpChoices: string[] = []
  readonly printed: { pdf: Uint8Array; paper: PaperName }[] = []
  readonly replaced: string[] = []
  readonly learned: string[] = []
  private readonly listeners = new Set<{ channel: string; listener: (payload: unknown) => void }>()

  /** The page's side. As over the real bridge, only plain data and a failure's message cross. */
  readonly transport: Transport = {
    request: async (channel, args) => {
      try {
        // Cloned in both directions, so neither side can change an object the other holds.
        // Something that cannot be cloned, such as a function, throws inside the `try` and reaches
        // the page as a failed request.
        return structuredClone(await this.options.onRequest(channel, structuredClone(args)))
      } catch (failure) {
        // The page gets a new Error with just the text. The original stays attached as the cause,
        // so its stack is not lost to the test.
        throw new Error(errorText(failure), { cause: failure })
      }
    },
    send: (channel, args) => this.options.onMessage(channel, structuredClone(args)),
    listen: (channel, listener) => {
      // A new object for every call, so a listener that is added twice is called twice, and each
      // returned function removes just its own registration.
      const entry = { channel, listener }
      this.listeners.add(entry)
      return () => this.listeners.delete(entry)
    },
  }

  constructor(
    readonly options: WindowOptions,
    private readonly afterClose: () => void,
  ) {
    this.title = options.title
    this.bounds = options.size
    this.leastSize = options.leastSize
  }

  /** The payloads of one event, in the order they were sent. */
  events(channel: string): unknown[] {
    return this.sent.filter((event) => event.channel === channel).map((event) => event.payload)
  }

  async load() {
    this.loads++
    // Reset before `onLoaded`, so that a zoom set by that handler stays.
    this.zoom = 1
    await this.options.onLoaded?.()
  }

  reload() {
    void this.load()
  }

  send(channel: string, given?: unknown) {
    // Copied at once, so the record shows the payload as it was when sent, even if the sender
    // changes its object afterwards.
    const payload = structuredClone(given)
    this.sent.push({ channel, payload })
    // Listeners run after the sender's synchronous code has finished, not inside `send`. They are
    // looked up at that moment, so one added right after the call still hears the event.
    queueMicrotask(() => {
      for (const entry of this.listeners) if (entry.channel === channel) entry.listener(payload)
    })
  }

  close() {
    // Just an explicit false from `mayClose` keeps the window open; a missing handler or an
    // undefined answer lets it close. A second close does nothing, so `onClosed` is not called
    // twice.
    if (this.closed || this.options.mayClose?.() === false) return
    // Set before the callbacks, because `afterClose` makes the shell check whether all its windows
    // are closed.
    this.closed = true
    this.options.onClosed?.(true)
    this.afterClose()
  }

  async popUpMenu(items: MenuItem[]) {
    // Recorded before the choice, so a dismissed menu, or one whose choice throws, is still in the
    // list.
    this.popUps.push(items)
    const name = this.popUpChoices.shift()
    return name === undefined ? undefined : choose(items, name)
  }

  async printPdf(pdf: Uint8Array, paper: PaperName) {
    this.printed.push({ pdf, paper })
  }

  show(how: 'focused' | 'unseen' = 'focused') {
    this.shown = how
  }

  setTitle(title: string) {
    this.title = title
  }

  setRepresentedFile(representedFile: string) {
    this.representedFile = representedFile
  }

  setEdited(edited: boolean) {
    this.edited = edited
  }

  setZoom(zoom: number) {
    this.zoom = zoom
  }

  setLeastSize(leastSize: Size) {
    this.leastSize = leastSize
  }

  async setSize(bounds: Size) {
    this.bounds = bounds
  }

  size = async () => this.bounds
  workArea = async () => this.screen
  replaceMisspelling = (word: string) => void this.replaced.push(word)
  learnSpelling = (word: string) => void this.learned.push(word)
}

/** A button's label, or one with the check box ticked. A promise keeps the box up until the test settles it. */
type BoxScript = string | { button: string; checked: boolean } | Promise<string>

/**
 * Returning `never` lets it stand in for any result. Called inside async functions, it reaches the
 * caller as a rejected promise.
 */
function unscripted(what: string): never {
  throw new Error(`This test has not scripted ${what}.`)
}

export class MemoryShell implements Shell {
  readonly windows: MemoryWindow[] = []
  menus: MenuItem[] = []
  themeSource: ThemeSource = 'system'
  about?: About
  updater?: Updater
  readonly boxes: Box[] = []
  readonly openDialogs: OpenDialog[] = []
  readonly saveDialogs: SaveDialog[] = []
  readonly openedAddresses: string[] = []
  readonly openedPaths: string[] = []
  readonly shownInFolder: string[] = []
  readonly trashed: string[] = []
  clipboard = ''
  /** The process would have ended. */
  ended = false
  lifecycle?: Parameters<Shell['setLifecycle']>[0]

  /** Scripts, taken from the front. A box or dialog that finds none is cancelled. */
  readonly boxAnswers: BoxScript[] = []
  readonly openAnswers: string[][] = []
  readonly saveAnswers: string[] = []

  secrets: SecretStore = {
    canEncrypt: async () => true,
    // Reversed so that the stored bytes normally differ from the text. It is the bytes that are
    // turned, not the characters, so "ab" becomes 62 61 in hex and characters of several bytes
    // survive the way back.
    encrypt: async (text) => Buffer.from(text).reverse(),
    decrypt: async (bytes) => Buffer.from(bytes).reverse().toString(),
  }

  /** These need a browser. A test that uses them puts its own in their place. */
  pictures: Pictures = { size: async () => unscripted('pictures'), toJpeg: async () => unscripted('pictures') }
  openHiddenPage = async (_options: PageOptions): Promise<HiddenPage> => unscripted('hidden pages')

  constructor(readonly platform: Platform = 'linux') {}

  menuItem(name: string): MenuEntry | undefined {
    return findItem(this.menus, name)
  }

  chooseMenuItem(name: string, from?: ShellWindow): void {
    choose(this.menus, name, from)
  }

  async openWindow(options: WindowOptions) {
    // The lifecycle is read when a window closes, not when it opens, so one that is set later
    // still counts.
    const window = new MemoryWindow(options, () => this.allClosed() && this.lifecycle?.onLastWindowClosed())
    this.windows.push(window)
    return window
  }

  async showBox(box: Box): Promise<BoxAnswer> {
    this.boxes.push(box)
    // Awaiting passes a plain script straight on, but holds the box open on a promise until the
    // test settles it.
    const script = await this.boxAnswers.shift()
    if (script === undefined) return { button: box.cancelButton ?? 0, checked: false }
    const { button, checked } = typeof script === 'string' ? { button: script, checked: false } : script
    // A label that the box does not have fails the test. With the buttons Save and Cancel, the
    // script "Cancel" answers 1.
    if (!box.buttons.includes(button)) throw new Error(`The box "${box.message}" has no button "${button}".`)
    return { button: box.buttons.indexOf(button), checked }
  }

  async showOpenDialog(dialog: OpenDialog) {
    this.openDialogs.push(dialog)
    return this.openAnswers.shift() ?? []
  }

  async showSaveDialog(dialog: SaveDialog) {
    this.saveDialogs.push(dialog)
    return this.saveAnswers.shift()
  }

  async trash(path: string) {
    // This really deletes the file or folder from the disk. A missing path rejects, and is then
    // not recorded as trashed.
    await rm(path, { recursive: true })
    this.trashed.push(path)
  }

  quit() {
    // Without a lifecycle nothing objects, and quitting goes on. A window that refuses to close
    // does not stop the later ones from closing, but it keeps `ended` false.
    if (this.lifecycle?.mayQuit() === false) return
    for (const window of this.windows) window.close()
    this.ended = this.allClosed()
  }

  setLifecycle(lifecycle: MemoryShell['lifecycle']) {
    this.lifecycle = lifecycle
  }

  setMenu(menus: MenuItem[]) {
    this.menus = menus
  }

  setThemeSource(themeSource: ThemeSource) {
    this.themeSource = themeSource
  }

  showAbout(about: About) {
    this.about = about
  }

  async copyText(clipboard: string) {
    this.clipboard = clipboard
  }

  openAddress = async (address: string) => void this.openedAddresses.push(address)
  openPath = async (path: string) => void this.openedPaths.push(path)
  showInFolder = async (path: string) => void this.shownInFolder.push(path)

  private allClosed(): boolean {
    // Also true when no window was ever opened, so quitting then ends the application at once.
    return this.windows.every((window) => window.closed)
  }
}
