// The browser that shows the visible windows. An app window (no tabs, no address bar) can only be opened by command
// line.

import { spawn } from 'node:child_process'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Protocol } from 'devtools-protocol'
import { refuse } from '../../shared/errors'
import { makeQueue } from '../../shared/queue'
import type { Size, WindowLook } from '../port'
import { FRAME_ADDRESS } from './addresses'
import { type Browser, browserEnvironment, browserFlags, launchBrowser } from './browser'
import { findBrowser } from './findBrowser'
import { nextEvent, type Session } from './pipe'
import { PRINT_DIALOG } from './printDialog'
import { windowPlace } from './windowPlace'

const OPEN_WAIT = 30_000
const TARGET_EVENTS = ['Target.targetCreated', 'Target.targetInfoChanged'] as const
const START_PAGE = 'pages/start.html'
/** What a window of ours shows later on. */
const OWN_ADDRESSES = ['about:blank', FRAME_ADDRESS, 'devtools:', PRINT_DIALOG]

/** A window of the browser, with the start page in it. */
export interface BrowserWindow {
  browser: Session
  targetId: string
}

interface Options {
  outFolder: string
  profile: string
  headless: boolean
  debugPort?: number
  /** The browser has crashed or was killed, and all its windows have gone with it. */
  onDied(): void
}

export interface WindowBrowser {
  open(look: WindowLook): Promise<BrowserWindow>
  close(): Promise<void>
  /** The browser opened a window of its own accord, as it does for a click on its Dock icon. It has been closed. */
  onStray(listener: () => void): void
}

export function windowBrowser({ outFolder, profile, headless, debugPort, onDied }: Options): WindowBrowser {
  const inTurn = makeQueue()
  let running: Browser | undefined
  let opened = 0
  let onStray = () => {}
  const flags = headless ? ['--headless', '--screen-info={1920x1200}'] : ['--class=folvane-penmark']

  /** On the disk, since nothing serves requests yet. The token identifies the window that we asked for. */
  const startAddress = ({ title, theme = 'system', background: { light, dark } }: WindowLook, token: string) =>
    `${pathToFileURL(join(outFolder, START_PAGE))}?${new URLSearchParams({ title, theme, light, dark })}${token}`

  const windowFlags = (look: WindowLook, token: string) => [
    `--app=${startAddress(look, token)}`,
    `--window-size=${look.size.width},${look.size.height}`,
  ]

  async function launch(look: WindowLook, token: string): Promise<Browser> {
    await running?.close()
    const portFlags = debugPort ? [`--remote-debugging-port=${await freePort(debugPort)}`] : []
    return launchBrowser(profile, [...flags, ...portFlags, ...windowFlags(look, token)], look.theme)
  }

  const isOwn = (url: string) =>
    url === '' || url.includes(`${START_PAGE}?`) || OWN_ADDRESSES.some((own) => url.startsWith(own))

  function closeStrays(browser: Session) {
    for (const event of TARGET_EVENTS)
      browser.on(event, ({ targetInfo: { type, url, targetId } }) => {
        if (type !== 'page' || isOwn(url)) return
        browser.tell('Target.closeTarget', { targetId })
        onStray()
      })
  }

  async function openFirst(look: WindowLook, token: string): Promise<BrowserWindow> {
    running = await launch(look, token)
    void running.died.then((died) => died && onDied())
    const found = targetWith(running.session, token)
    closeStrays(running.session)
    running.session.tell('Target.setDiscoverTargets', { discover: true })
    return { browser: running.session, targetId: await found }
  }

  async function openFurther(browser: Session, look: WindowLook, token: string): Promise<BrowserWindow> {
    const found = targetWith(browser, token)
    // A second start hands its command line to the running browser and ends. A headless browser takes none.
    if (headless) browser.tell('Target.createTarget', { url: startAddress(look, token), newWindow: true })
    else
      spawn(findBrowser(), [...browserFlags(profile), ...windowFlags(look, token)], {
        stdio: 'ignore',
        env: browserEnvironment(profile),
      }).on('error', () => {})
    const window = { browser, targetId: await found }
    // The size on the command line counts only for the first window.
    await ((await isTooLarge(window, look.size))
      ? windowPlace(window).toggle('maximized')
      : windowPlace(window).setSize(look.size))
    return window
  }

  function open(look: WindowLook): Promise<BrowserWindow> {
    const token = `#${++opened}`
    return running?.session.ended.aborted === false ? openFurther(running.session, look, token) : openFirst(look, token)
  }

  return {
    open: (look: WindowLook) => inTurn(() => open(look)),
    close: () => inTurn(async () => running?.close()),
    onStray(listener) {
      onStray = listener
    },
  }
}

/** The browser would let its title bar and its edges leave the screen. */
async function isTooLarge({ browser, targetId }: BrowserWindow, { width, height }: Size): Promise<boolean> {
  const { sessionId } = await browser.ask('Target.attachToTarget', { targetId, flatten: true })
  const expression = `screen.availWidth < ${width} || screen.availHeight < ${height}`
  const { result } = await browser.child(sessionId).ask('Runtime.evaluate', { expression })
  browser.tell('Target.detachFromTarget', { sessionId })
  return result.value
}

function targetWith(browser: Session, token: string): Promise<string> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error('The browser did not open a window.'))
    const test = ({ targetInfo }: Protocol.Target.TargetCreatedEvent) => targetInfo.url.endsWith(token)
    for (const event of TARGET_EVENTS)
      nextEvent(browser, event, test).then(({ targetInfo }) => resolve(targetInfo.targetId), fail)
    setTimeout(fail, OPEN_WAIT).unref()
  })
}

/** The browser would start without its port and say nothing. */
async function freePort(port: number): Promise<number> {
  const free = await new Promise((resolve) => {
    const server = createServer().on('error', () => resolve(false))
    server.listen(port, '127.0.0.1', () => server.close(() => resolve(true)))
  })
  return free ? port : refuse(`Port ${port} is taken: close the program that uses it, or name another port.`)
}
