import { randomInt } from 'node:crypto'
import { createServer, type Server } from 'node:net'
import { type Browser, chromium, type Frame, type Locator, type Page } from 'playwright-core'
import { vi } from 'vitest'
import { pageAddress } from '../../src/desktop/chromium/addresses'
import type { PageName } from '../../src/desktop/port'

export const PATIENCE = { timeout: 30_000, interval: 25 }

/** One real window, used as a person would use it. */
export interface DrivenWindow {
  /** The shell's frame, with the menu bar, boxes and file dialogs. Its `keyboard` and `mouse` are the window's. */
  readonly frame: Page
  /** The application's page; another one after a reload. At a text size above Standard clicks miss: use keys. */
  readonly page: Frame
  /** The message box that is up. */
  readonly box: Locator
  /** An item of the open menu or pop-up menu. */
  menuItem(label: string): Locator
  /** Opens a menu of the bar and its submenus, and chooses the last: `chooseMenu('View', 'Theme', 'Dark')`. */
  chooseMenu(title: string, ...labels: string[]): Promise<void>
  /** Waits for a pop-up menu and chooses this item. */
  choosePopUp(label: string): Promise<void>
  /** Waits for a box and presses this button. Returns the box's text. */
  answerBox(button: string): Promise<string>
  /** Waits for a dialog to open or save, and picks this path. */
  answerFileDialog(path: string): Promise<void>
  /** Presses the window's close button. The window may stay. */
  close(): Promise<void>
  /** Resolves when the page has this size in the window's pixels. */
  resize(width: number, height: number): Promise<void>
  /** Waits for the page that takes the present one's place through this step. */
  reloading(step: () => Promise<unknown>): Promise<void>
  /** Waits for the window to close through this step. */
  closing(step: () => Promise<unknown>): Promise<void>
  screenshot(path: string): Promise<void>
}

function listenOn(port: number): Promise<Server | undefined> {
  return new Promise((resolve) => {
    const server = createServer().unref()
    server.on('error', () => resolve(undefined)).listen(port, '127.0.0.1', () => resolve(server))
  })
}

/**
 * A port that nobody else gets before this process ends. Of two browsers that start at once on the same port, the second
 * goes without, and its test would drive the first one's window.
 */
export async function freePort(): Promise<number> {
  // Below the ports that the system gives out by itself. The odd one above is held, to keep other tests away.
  const port = 20_000 + 2 * randomInt(6000)
  const free = (await listenOn(port + 1)) && (await listenOn(port))
  if (!free) return freePort()
  await new Promise((closed) => free.close(closed))
  return port
}

export async function attachDriver(port: number): Promise<Browser> {
  const connect = () => chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true })
  const driver = await vi.waitFor(connect, PATIENCE)
  const [context] = driver.contexts()
  context!.setDefaultTimeout(PATIENCE.timeout)
  // Without a listener the driver would itself answer the question by which a close is held.
  context!.on('dialog', () => {})
  return driver
}

/** Until the browser has drawn a menu or a box, the pointer goes through it to the page below. */
async function pointAt(item: Locator): Promise<void> {
  await vi.waitUntil(async () => {
    await item.hover()
    return item.evaluate((element) => element.matches(':hover'))
  }, PATIENCE)
}

/** Waits for a window with this page, and for the page to have loaded. */
export async function driveWindow(driver: Browser, name: PageName): Promise<DrivenWindow> {
  const pageIn = (frame: Page) => frame.frames().find((page) => page.url().startsWith(pageAddress(name)))
  const frame = await vi.waitUntil(() => driver.contexts()[0]!.pages().find(pageIn), PATIENCE)
  await pageIn(frame)!.waitForLoadState()

  const box = frame.getByRole('alertdialog')
  const itemIn = (menu: Locator, label: string) =>
    menu.locator('button', { has: frame.getByText(label, { exact: true }) })
  const menuItem = (label: string) => itemIn(frame.getByRole('menu').last(), label)

  return {
    frame,
    get page() {
      return pageIn(frame)!
    },
    box,
    menuItem,
    async chooseMenu(title, ...labels) {
      await frame.getByRole('menubar').getByRole('menuitem', { name: title, exact: true }).click()
      for (const [depth, label] of labels.entries()) {
        // Not the last menu: the resting pointer may open the item's submenu before the click.
        const item = itemIn(frame.getByRole('menu').nth(depth), label)
        await pointAt(item)
        await item.click().catch((failure) => (frame.isClosed() ? undefined : Promise.reject(failure)))
      }
    },
    choosePopUp: (label) => pointAt(menuItem(label)).then(() => menuItem(label).click()),
    async answerBox(button) {
      const text = await box.innerText()
      const target = box.getByRole('button', { name: button, exact: true })
      await pointAt(target)
      await target.click().catch((failure) => (frame.isClosed() ? undefined : Promise.reject(failure)))
      return text
    },
    async answerFileDialog(path) {
      const field = frame.getByRole('dialog').getByLabel('Name', { exact: true })
      await field.fill(path)
      await field.press('Enter')
    },
    async close() {
      const session = await frame.context().newCDPSession(frame)
      await session.send('Page.close')
    },
    async resize(width, height) {
      const session = await frame.context().newCDPSession(frame)
      const { windowId } = await session.send('Browser.getWindowForTarget')
      const bar = await frame.getByRole('menubar').evaluate((element: HTMLElement) => element.offsetHeight)
      await session.send('Browser.setContentsSize', { windowId, width, height: height + bar })
      await frame.waitForFunction(([w, h]) => innerWidth === w && innerHeight === h, [width, height + bar])
      await pageIn(frame)!.evaluate(() => new Promise((drawn) => requestAnimationFrame(drawn)))
    },
    async reloading(step) {
      const before = pageIn(frame)
      const replaced = vi.waitUntil(() => pageIn(frame) !== before && pageIn(frame), PATIENCE)
      // The old page never acknowledges a key that it was still handling when it went.
      await Promise.race([step(), replaced])
      await (await replaced).waitForLoadState()
    },
    async closing(step) {
      // The driver fails a step whose page goes before it has answered, and hears of the window's end only later.
      const [done, closed] = await Promise.allSettled([step(), frame.waitForEvent('close')])
      if (closed.status === 'rejected') throw done.status === 'rejected' ? done.reason : closed.reason
    },
    screenshot: async (path) => void (await frame.screenshot({ path })),
  }
}
