import { type ChildProcess, spawn } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser } from 'playwright-core'
import { onTestFailed, onTestFinished, vi } from 'vitest'
import { pageAddress } from '../../src/desktop/chromium/addresses'
import type { PageName } from '../../src/desktop/port'
import { OUT_FOLDER } from './builtApp'
import { attachDriver, type DrivenWindow, driveWindow, freePort, PATIENCE } from './drivenWindow'
import { tempFolder, writeFiles } from './tempFolder'

export interface LaunchOptions {
  /** The folder of the book that was open last, which the application opens again. */
  book?: string
  /** What `settings.json` holds at the start. */
  settings?: Record<string, unknown>
  env?: Record<string, string>
  /** The user's home folder, with the data folder in it. By default a new one. */
  home?: string
  outFolder?: string
}

export interface AppProcess {
  readonly process: ChildProcess
  readonly home: string
  readonly dataFolder: string
  /** All that it has printed so far. */
  output(): string
  /** Its exit code. */
  readonly exited: Promise<number | null>
}

/** The running application, driven through its main window. */
export interface App extends AppProcess, DrivenWindow {
  readonly debugPort: number
  /** The id of the browser's own process. */
  readonly browserPid: number
  /** Waits for a further window. */
  window(page: PageName): Promise<DrivenWindow>
  /** Opens a folded section of the sidebar. On a new computer Chapters is folded too. */
  unfold(section: string): Promise<void>
  /** Closes the main window, waits for the end, and starts again on the same data folder. */
  restart(): Promise<App>
}

/** Starts the built application without a display and in a home of its own. It is ended with the test. */
export function spawnApp(args: string[], options: LaunchOptions = {}): AppProcess {
  const { book, settings, home = tempFolder(), outFolder = OUT_FOLDER } = options
  const dataFolder = join(home, 'data')
  const temp = tempFolder()
  mkdirSync(join(home, 'Documents'), { recursive: true })
  const lastBook = book && { accounts: { local: { lastFolder: book } } }
  if (book || settings) writeFiles(dataFolder, { 'settings.json': JSON.stringify({ ...lastBook, ...settings }) })

  // Node reads a machine's extra certificates at every start, which would count as 40 ms of a launch.
  const foreign = /^(MRVA_|XDG_|DBUS_|NODE_EXTRA_CA_CERTS)|DISPLAY$/
  const inherited = Object.entries(process.env).filter(([name]) => !foreign.test(name))
  const env = {
    ...Object.fromEntries(inherited),
    HOME: home,
    TMPDIR: temp,
    MRVA_USER_DATA: dataFolder,
    MRVA_JOURNALS_DIR: join(home, 'Journals'),
    ...options.env,
  }
  const child = spawn(process.execPath, [join(outFolder, 'main.cjs'), ...args], { env })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text))
  const exited = new Promise<number | null>((resolve) => child.on('close', resolve))

  onTestFailed(() => console.error(`The application printed:\n${output}`))
  onTestFinished(async () => {
    child.kill('SIGKILL')
    await exited
  })
  return { process: child, home, dataFolder, output: () => output, exited }
}

/** Starts the built application, and ends when its main window's page has loaded. */
export async function launchApp(options: LaunchOptions = {}): Promise<App> {
  const port = await freePort()
  const started = spawnApp(['--debug-port', String(port)], options)
  const endedEarly = started.exited.then(() => Promise.reject(new Error(`It ended: ${started.output()}`)))
  const driver = await Promise.race([pageHasBegun(port).then(() => attachDriver(port)), endedEarly])
  const browser = await browserProcess(driver)
  // Left to end by itself, it would still be writing to the folders that are about to be removed.
  onTestFinished(() => {
    if (driver.isConnected()) endGroup(browser)
  })
  const main = await driveWindow(driver, 'main')

  return Object.assign(main, started, {
    debugPort: port,
    browserPid: browser,
    window: (page: PageName) => driveWindow(driver, page),
    async unfold(section: string) {
      const head = main.page.locator('.sidebar .fold-head > :first-child', { hasText: section }).first()
      if ((await head.getAttribute('aria-expanded')) === 'false') await head.dispatchEvent('click')
    },
    async restart() {
      await main.close()
      await started.exited
      return launchApp({ env: options.env, outFolder: options.outFolder, home: started.home })
    },
  })
}

/** A driver that attaches between a page's response and its commit makes Chromium detach the page from the shell. */
async function pageHasBegun(port: number): Promise<void> {
  await vi.waitFor(async () => {
    const targets = (await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()) as { url: string }[]
    if (!targets.some(({ url }) => url === pageAddress('main'))) throw new Error('The page has not begun.')
  }, PATIENCE)
}

async function browserProcess(driver: Browser): Promise<number> {
  const session = await driver.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  return processInfo.find(({ type }) => type === 'browser')!.id
}

function endGroup(leader: number): void {
  try {
    process.kill(-leader, 'SIGKILL')
  } catch {
    // It has just ended by itself.
  }
}
