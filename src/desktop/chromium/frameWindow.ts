// A window of the browser with the frame page in it, which draws the menu bar, the boxes and the file dialogs.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Refusal } from '../../shared/errors'
import { FRAME_ADDRESS, FRAME_ORIGIN } from './addresses'
import type { FrameCalls, FrameRequests, FrameState } from './calls'
import { disk } from './disk'
import type { Disk } from './frameView'
import { openLine } from './line'
import { type Remote, remote, serving } from './peer'
import { nextEvent, type Session, whenEnded } from './pipe'
import { serveRequests } from './serve'
import type { BrowserWindow } from './windowBrowser'
import { type WindowPlace, windowPlace } from './windowPlace'

interface FrameOptions {
  outFolder: string
  state: FrameState
  /** The address of the one page that the frame may hold. */
  page: string
  prints?: boolean
  requests: Omit<FrameRequests, keyof Disk | 'resized'>
  /** The page's target is attached and paused, waiting to be resumed. */
  onPage?(session: Session, targetId: string): void
  /** The user asked to close the window, and the close was cancelled for now. */
  onCloseAsked(): void
  onClosed(): void
}

export interface FrameWindow extends Remote<FrameCalls> {
  readonly state: FrameState
  readonly place: WindowPlace
  update(changes: Partial<FrameState>): void
  /** Loads the page, in the place of the one that was there. */
  showPage(): void
  /** Runs an editing command, such as "Paste", where the focus is. Resolves when it has had its effect. */
  edit(command: string): Promise<void>
  bringToFront(): void
  toggleDevTools(): Promise<void>
  screenshot(): Promise<Uint8Array>
  /** Closes without asking `mayClose`. */
  destroy(): void
}

export async function openFrame({ browser, targetId }: BrowserWindow, options: FrameOptions): Promise<FrameWindow> {
  const { state, onClosed } = options
  const place = windowPlace({ browser, targetId })
  let session: Session
  let frame: Remote<FrameCalls>
  let letPageIn: () => void

  const fillIn = (html: string) =>
    // The theme too, or the first paint would be light until `update` arrives.
    html.replaceAll('{origin}', FRAME_ORIGIN).replace('{page}', options.page).replace('{theme}', state.theme)

  const goToFrame = () => session.tell('Page.navigate', { url: FRAME_ADDRESS })

  /** Writes the frame into the start page: going to an address of its own would cost another process. */
  async function writeFrame() {
    const html = fillIn(readFileSync(join(options.outFolder, 'pages', new URL(FRAME_ADDRESS).pathname), 'utf8'))
    // The browser takes a window's icon from a page that has loaded, which the frame has only with the application's page.
    const expression = `!isSecureContext ? location.href : new Promise((done) => {
      const write = () => { document.write(${JSON.stringify(html)}); document.close(); done('written') }
      if (document.readyState === 'complete') write()
      else addEventListener('load', () => setTimeout(write))
    })`
    const outcome = async () => (await session.ask('Runtime.evaluate', { expression, awaitPromise: true })).result.value
    const arrived = nextEvent(session, 'Page.frameNavigated')
    arrived.catch(() => {})
    let page = await outcome()
    // The start page is still on its way.
    if (page === 'about:blank') page = await arrived.then(outcome)
    // A browser that may not read our files shows an error page instead.
    if (page !== 'written') goToFrame()
  }

  async function load(showFrame: () => unknown) {
    const { sessionId } = await browser.ask('Target.attachToTarget', { targetId, flatten: true })
    session = browser.child(sessionId)
    // The frame requests its page at once, but the response is held until the application is ready.
    const pageWanted = new Promise<boolean>((resolve) => (letPageIn = () => resolve(true)))
    serveRequests(session, {
      outFolder: options.outFolder,
      origin: FRAME_ORIGIN,
      mayShow: (address) => address === FRAME_ADDRESS || (address === options.page && pageWanted),
      fillIn,
      anyOrigin: true,
    })
    holdClose(session, options.onCloseAsked)
    watchForPage(session, targetId, options.onPage)
    await new Promise<void>((onOpen, reject) => {
      whenEnded(session, () => reject(new Refusal('The window closed before it was ready.')))
      const requests: FrameRequests = { ...disk, ...options.requests, resized: place.keepLeastSize }
      frame = remote(openLine(session, { name: 'toShell', frameId: targetId, asUser: true, onOpen }, serving(requests)))
      Promise.resolve(showFrame()).catch(reject)
    })
    frame.tell('update', state)
    // Or the mouse's back button would lead to the start page.
    session.tell('Page.resetNavigationHistory')
    // The page has gone with the frame; a new frame offers to load it again.
    session.on('Inspector.targetCrashed', () =>
      revive(sessionId)
        .then(() => load(goToFrame))
        .then(takeKeys)
        .catch(destroy),
    )
  }

  /** After a crash the browser has the keyboard, and would treat the Reload shortcut as a close. */
  const takeKeys = () => session.tell('Page.bringToFront')

  /** A crashed target accepts only `Page.navigate`, which gives it a new process. */
  async function revive(crashed: string) {
    browser.tell('Target.detachFromTarget', { sessionId: crashed })
    const revived = nextEvent(
      browser,
      'Target.targetInfoChanged',
      ({ targetInfo }) => targetInfo.targetId === targetId && targetInfo.url === 'about:blank',
    )
    const { sessionId } = await browser.ask('Target.attachToTarget', { targetId, flatten: true })
    browser.child(sessionId).tell('Page.navigate', { url: 'about:blank' })
    await revived
    browser.tell('Target.detachFromTarget', { sessionId })
  }

  const destroy = () => browser.tell('Target.closeTarget', { targetId })

  // The start page is a file, and the browser lets none print the PDF in its iframe.
  await load(options.prints ? goToFrame : writeFrame)
  nextEvent(browser, 'Target.targetDestroyed', (event) => event.targetId === targetId).then(onClosed, onClosed)

  return {
    state,
    place,
    ask: (name, ...args) => frame.ask(name, ...args),
    tell: (name, ...args) => frame.tell(name, ...args),
    update(changes) {
      Object.assign(state, changes)
      frame.tell('update', changes)
    },
    showPage() {
      letPageIn()
      frame.tell('showPage')
    },
    async edit(command) {
      await session.ask('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] }).catch(() => {})
    },
    bringToFront: () => session.tell('Page.bringToFront'),
    async toggleDevTools() {
      const { targetInfos } = await browser.ask('Target.getTargets')
      const tools = targetInfos.find(({ url }) => url.startsWith('devtools:'))
      if (tools) await browser.ask('Target.closeTarget', { targetId: tools.targetId })
      else await browser.ask('Target.openDevTools', { targetId })
    },
    screenshot: async () => Buffer.from((await session.ask('Page.captureScreenshot')).data, 'base64'),
    destroy,
  }
}

/**
 * The frame's `beforeunload` always objects and we always answer "stay", so that the application decides about closing.
 */
function holdClose(session: Session, onCloseAsked: () => void): void {
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    session.ask('Page.handleJavaScriptDialog', { accept: false }).then(
      () => type === 'beforeunload' && onCloseAsked(),
      () => {},
    )
  })
  session.tell('Page.enable')
}

function watchForPage(session: Session, frameId: string, onPage: FrameOptions['onPage']): void {
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const child = session.child(sessionId)
    // Any other is the browser's PDF viewer, inside the iframe of `printPdf`. Older versions name no parent.
    const { parentFrameId = frameId, url } = targetInfo
    if (parentFrameId === frameId && !url.startsWith('chrome-extension:')) onPage?.(child, targetInfo.targetId)
    else child.tell('Runtime.runIfWaitingForDebugger')
  })
  session.tell('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter: [{ type: 'iframe' }],
  })
}
