// The desktop shell made of an installed Chromium-family browser, driven over its debugging pipe.

import { writeFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { errorText, refuse } from '../../shared/errors'
import { platform, userFolder } from '../paths'
import type { Box, OpenDialog, SaveDialog, Shell, ShellWindow, ThemeSource, WindowLook, WindowOptions } from '../port'
import { openAddress, openPath, showInFolder } from '../system/open'
import { systemSecrets } from '../system/secrets'
import { trash } from '../system/trash'
import { nearestFolder } from './disk'
import type { FrameWindow } from './frameWindow'
import { hiddenPages } from './hiddenPages'
import { drawMenu } from './menus'
import { spellChecker } from './spelling'
import { type ChromiumWindow, makeWindow } from './window'
import type { BrowserWindow, WindowBrowser } from './windowBrowser'
import { workUnderWay } from './workUnderWay'

export interface ChromiumOptions {
  /** The browser's profile, with the pages' local storage, is kept in here. */
  dataFolder: string
  /** The build's output, which holds `pages`, `bridge` and `inject`. */
  outFolder: string
  /** The look of the first window that will be asked for. The browser is started with it at once. */
  firstWindow?: WindowLook
  /** By default, where there is no display. */
  headless?: boolean
  /** Lets a browser driver attach on loopback. */
  debugPort?: number
  /** Writes what the first window shows to this file, once it is ready, and quits. */
  screenshot?: string
  /** The last step of a quit. By default it ends the process. */
  exit?(): void
}

const SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP']
/** How long the end of the process waits for requests that are still being answered. */
const LAST_WORK_WAIT = 3000
/** A page that has made no request for this long counts as fully drawn. */
const SCREENSHOT_REST = 700

/** The browser's window may have been opened before. */
export function makeShell(
  browser: WindowBrowser,
  opened: Promise<BrowserWindow> | undefined,
  options: ChromiumOptions,
): Shell {
  const { dataFolder, outFolder, exit = process.exit } = options
  let { screenshot } = options
  let lifecycle: Parameters<Shell['setLifecycle']>[0] | undefined
  let quitting = false
  /** Every window has closed, and the quit can no longer be cancelled. */
  let ending = false
  /** In the order of their making. */
  const windows = new Set<ChromiumWindow>()
  let focused: ChromiumWindow | undefined
  /** The questions whose dialogs are up. */
  const asked = new Set<string>()

  const requests = workUnderWay()
  const openings = workUnderWay()
  const hidden = hiddenPages(outFolder)
  let first = opened
  const desk = {
    outFolder,
    menu: drawMenu([], platform === 'mac'),
    theme: 'system' as ThemeSource,
    spelling: spellChecker(outFolder, dataFolder),
    quit: () => void quit(),
    onFocus: (window: ChromiumWindow) => (focused = window),
  }

  async function openWindow(given: WindowOptions): Promise<ShellWindow> {
    const place = first ?? browser.open({ theme: desk.theme, ...given })
    first = undefined
    const window = await makeWindow(
      await place,
      {
        ...given,
        onRequest: (channel, args) => requests.track(() => given.onRequest(channel, args)),
        onLoaded() {
          given.onLoaded?.()
          if (screenshot) void photograph(window.frame, screenshot)
          screenshot = undefined
        },
        onClosed(responsive) {
          windows.delete(window)
          given.onClosed?.(responsive)
          if (windows.size === 0) lifecycle?.onLastWindowClosed()
        },
      },
      desk,
    )
    windows.add(window)
    window.followDesk()
    return window
  }

  async function photograph(frame: FrameWindow, file: string) {
    await requests.rest(SCREENSHOT_REST)
    try {
      await writeFile(file, await frame.screenshot())
    } catch (failure) {
      console.error(`The screenshot could not be written: ${errorText(failure)}`)
      process.exitCode = 1
    }
    await quit()
  }

  async function quit() {
    if (quitting || lifecycle?.mayQuit() === false) return
    quitting = true
    await openings.rest(0)
    for (const window of windows) {
      if (await window.tryClose()) continue
      quitting = false
      return
    }
    ending = true
    const lastRequests = Promise.race([requests.rest(0), sleep(LAST_WORK_WAIT)])
    await Promise.all([browser.close(), hidden.close(), lastRequests.then(() => lifecycle?.beforeEnd())])
    for (const signal of SIGNALS) process.off(signal, desk.quit)
    exit()
  }

  /** Without a parent window, or when it closes meanwhile, the dialog counts as cancelled. */
  async function over<T>(wanted: ShellWindow | undefined, show: (frame: FrameWindow) => Promise<T>, unanswered: T) {
    const open = [...windows].filter((window) => !window.closed)
    const window = wanted ? open.find((one) => one === wanted) : (open.find((one) => one === focused) ?? open[0])
    if (!window) return unanswered
    if (focused && window !== focused) window.frame.bringToFront()
    return show(window.frame).catch(() => unanswered)
  }

  /** Cancelled while the same is up: a double click asks twice before the first dialog covers the button. */
  async function ask<T>(
    question: Box | OpenDialog | SaveDialog,
    wanted: ShellWindow | undefined,
    show: (frame: FrameWindow) => Promise<T>,
    cancelled: T,
  ) {
    const key = JSON.stringify(question)
    if (asked.has(key)) return cancelled
    asked.add(key)
    return over(wanted, show, cancelled).finally(() => asked.delete(key))
  }

  function changeDesk(changes: Partial<typeof desk>) {
    Object.assign(desk, changes)
    for (const window of windows) window.followDesk()
  }

  browser.onStray(() => lifecycle?.onActivate())
  for (const signal of SIGNALS) process.on(signal, desk.quit)

  return {
    platform,
    secrets: systemSecrets(dataFolder),
    pictures: hidden.pictures,
    // A quit during start-up is not an error: a late call just waits until the process ends.
    openWindow: (given) => (ending ? new Promise(() => {}) : openings.track(() => openWindow(given))),
    openHiddenPage: hidden.open,
    expectHiddenPage: hidden.startEarly,
    setMenu: (menus) => changeDesk({ menu: drawMenu(menus, platform === 'mac') }),
    setThemeSource: (theme) => changeDesk({ theme }),
    showAbout: (about) => void over(undefined, (frame) => frame.ask('showAbout', about), undefined),
    showBox: (box, window) =>
      ask(box, window, (frame) => frame.ask('showBox', box), { button: box.cancelButton ?? -1, checked: false }),
    showOpenDialog(dialog, window) {
      const startAt = nearestFolder(dialog.startAt ?? userFolder('Documents'))
      return ask(dialog, window, (frame) => frame.ask('showOpenDialog', { ...dialog, startAt }), [])
    },
    showSaveDialog: (dialog, window) => ask(dialog, window, (frame) => frame.ask('showSaveDialog', dialog), undefined),
    openAddress,
    openPath,
    showInFolder,
    trash,
    async copyText(text) {
      const copied = await over(undefined, (frame) => frame.ask('copyText', text), false)
      if (!copied) refuse('The text could not be put on the clipboard.')
    },
    quit: desk.quit,
    setLifecycle: (given) => (lifecycle = given),
  }
}
