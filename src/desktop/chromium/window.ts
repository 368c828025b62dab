// One window of the application: a frame, the page inside it, and what passes between the two.

import { setTimeout as sleep } from 'node:timers/promises'
import type { MenuEntry } from '../menu'
import { platform } from '../paths'
import type { ShellWindow, ThemeSource, WindowOptions } from '../port'
import { pageAddress } from './addresses'
import type { GuardRequests, Point } from './calls'
import { type FrameWindow, openFrame } from './frameWindow'
import { keysForFrame } from './keysForFrame'
import { type DrawnMenu, drawMenu, ROLES } from './menus'
import { pageInFrame } from './pageInFrame'
import type { Remote } from './peer'
import { presetPaper } from './printDialog'
import type { SpellingCalls } from './spelling'
import type { BrowserWindow } from './windowBrowser'

/** How long a busy page is given to catch up with the keys before a close, or with an editing command. */
const CATCH_UP = 1000
/** How long a file dialog waits for the end of a word. */
const WORD_WAIT = 1000

/** What all windows share. */
export interface Desk {
  readonly outFolder: string
  readonly menu: DrawnMenu
  readonly theme: ThemeSource
  readonly spelling: Remote<SpellingCalls>
  quit(): void
  onFocus(window: ChromiumWindow): void
}

export interface ChromiumWindow extends ShellWindow {
  readonly frame: FrameWindow
  /** Resolves when the window has closed, or at once to false when it may not close. */
  tryClose(): Promise<boolean>
  /** The menu or the theme has changed. */
  followDesk(): void
}

export async function makeWindow(place: BrowserWindow, options: WindowOptions, desk: Desk): Promise<ChromiumWindow> {
  let pointer: Point = { x: 0, y: 0 }
  let closed = false
  let responsive = false
  let markGone: () => void
  const gone = new Promise<void>((resolve) => (markGone = resolve))

  const deskState = () => ({
    theme: desk.theme,
    menus: desk.menu.views,
    shortcuts: Object.fromEntries([...desk.menu.byChord].map(([chord, { id = '' }]) => [chord, id])),
  })
  const focusPage = () => page.guard?.ask('focus').catch(() => {})
  const keys = keysForFrame(() => page.guard)
  const shortcut = (chord: string) => void choose(desk.menu.byChord.get(chord))
  /** Resolves when the page has been told of the last item chosen in the menu bar. */
  let chosen: Promise<void> | undefined
  /** Resolves when the last editing command has had its effect. */
  let edited: Promise<unknown> | undefined
  const edit = (command: string) => (edited = Promise.race([frame.edit(command), sleep(CATCH_UP)]))
  async function focused() {
    desk.onFocus(window)
    // Keys and choices that the frame has sent already may still be under way.
    await frame.ask('ping').catch(() => {})
    await Promise.all([chosen, edited, keys.taken()])
  }

  async function chooseFromBar(key: string) {
    const entry = desk.menu.byKey.get(key)
    // A command for the page finds the focus where the author left it. All others must work while the page hangs.
    if (entry?.id) await focusPage()
    void choose(entry)
  }

  async function choose(entry: MenuEntry | undefined) {
    try {
      await (entry?.role ? runRole(entry.role) : entry?.run?.(window))
    } catch (failure) {
      console.error(failure)
    }
  }

  async function runRole(role: NonNullable<MenuEntry['role']>) {
    const command = ROLES[role]?.command
    if (command) {
      await focusPage()
      await edit(command)
    } else if (role === 'toggleFullScreen') await frame.place.toggle('fullscreen')
    else if (role === 'minimize') await frame.place.toggle('minimized')
    else if (role === 'zoom') await frame.place.toggle('maximized')
    else if (role === 'toggleDevTools') await frame.toggleDevTools()
    else if (role === 'front') frame.bringToFront()
    else if (role === 'close') await tryClose()
    else if (role === 'quit') desk.quit()
  }

  const requests: GuardRequests = {
    shortcut,
    edit,
    focused,
    focusMenuBar: (letter) => frame.ask('focusMenuBar', letter),
    pointed: (at) => (pointer = at),
    link: (link) => options.onLink?.(link),
    schemeChanged: (scheme) => frame.update({ scheme }),
    misspelled: (words) => desk.spelling.ask('misspelled', words),
    async contextMenu({ editable, selected, secret, word }) {
      const misspelled = word ? await desk.spelling.ask('judge', word).catch(() => undefined) : undefined
      const canCopy = selected && !secret
      await options.onContextMenu?.({
        editable,
        selected,
        canCut: canCopy && editable,
        canCopy,
        canPaste: editable,
        misspelled,
      })
    },
  }

  const page = pageInFrame(options, { frame: () => frame, isClosed: () => closed, desk, requests })

  function close() {
    if (closed || options.mayClose?.() === false) return
    closed = true
    frame.destroy()
  }

  async function tryClose() {
    // Wait for the page's pending messages: it may not have reported its unsaved changes yet.
    const pong = page.guard?.ask('ping').then(
      () => true,
      () => false,
    )
    responsive = (await Promise.race([pong, sleep(CATCH_UP)])) === true
    close()
    if (closed) await gone
    return closed
  }

  const frame = await openFrame(place, {
    outFolder: desk.outFolder,
    page: pageAddress(options.page),
    prints: options.prints,
    state: {
      title: options.title,
      background: options.background,
      edited: false,
      zoom: 1,
      gone: false,
      ...deskState(),
    },
    requests: {
      choose(key) {
        chosen = chooseFromBar(key)
      },
      shortcut,
      focusPage(until) {
        keys.frameLeft(until)
        void focusPage()
      },
      focused,
      takeKeys: keys.take,
      wordEnded: () => Promise.race([page.guard?.ask('wordEnded').catch(() => {}), sleep(WORD_WAIT)]),
      passKey: keys.pass,
      edit,
      reload: page.reload,
    },
    onPage: page.onPage,
    onCloseAsked: tryClose,
    onClosed() {
      const wasAsked = closed
      closed = true
      page.onClosed()
      options.onClosed?.(wasAsked && responsive)
      markGone()
    },
  })
  if (options.leastSize) frame.place.setLeastSize(options.leastSize)

  const window: ChromiumWindow = {
    frame,
    get closed() {
      return closed
    },
    load: page.load,
    reload: page.reload,
    send: page.send,
    // The browser shows a window as soon as it is made, and knows no way to hide one.
    show(how) {
      if (how === 'unseen') return
      frame.bringToFront()
      // Otherwise a page that has only just loaded may be left without the keys.
      void focusPage()
    },
    close,
    tryClose,
    setTitle: (title) => frame.update({ title }),
    // The browser's title bar has no place for a file's icon.
    setRepresentedFile() {},
    setEdited: (edited) => frame.update({ edited }),
    setZoom: (zoom) => frame.update({ zoom }),
    size: frame.place.size,
    setSize: frame.place.setSize,
    setLeastSize: frame.place.setLeastSize,
    workArea: () => frame.ask('workArea'),
    async popUpMenu(items) {
      const { views, byKey } = drawMenu(items, platform === 'mac')
      const key = await frame.ask('popUpMenu', views, pointer).catch(() => undefined)
      const entry = key === undefined ? undefined : byKey.get(key)
      void choose(entry)
      return entry?.id
    },
    printPdf(pdf, paper) {
      presetPaper(place.browser, paper).catch(() => {})
      return frame.ask('printPdf', pdf)
    },
    replaceMisspelling: (word) => page.guard?.tell('replaceWord', word),
    learnSpelling(word) {
      desk.spelling.ask('learn', word).catch(console.error)
      page.guard?.tell('checkSpellingAnew')
    },
    followDesk() {
      frame.update(deskState())
      page.followDesk()
    },
  }
  return window
}
