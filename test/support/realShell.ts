// The real desktop adapter inside the test's own process. Needs the build, so its tests belong to the journeys.

import { onTestFinished } from 'vitest'
import { type HiddenPages, hiddenPages } from '../../src/desktop/chromium/hiddenPages'
import { startChromiumShell } from '../../src/desktop/chromium/start'
import type { PageName, Shell, WindowOptions } from '../../src/desktop/port'
import type { Renderer } from '../../src/main/print/hiddenPage'
import { OUT_FOLDER } from './builtApp'
import { attachDriver, driveWindow, freePort } from './drivenWindow'
import { tempFolder } from './tempFolder'

/** A host that lays out and draws on this shell, and has no added fonts. */
export function rendererOn(shell: Renderer['shell']): Renderer {
  return { shell, env: { dataFolder: tempFolder(), outFolder: OUT_FOLDER } }
}

/** `open` is the shell's `openHiddenPage`. The browser starts at first use and ends with the test. */
export function realHiddenPages(outFolder = OUT_FOLDER): HiddenPages {
  const pages = hiddenPages(outFolder)
  onTestFinished(pages.close)
  return pages
}

/** A headless shell that is quit when the test ends. */
export async function realShell(outFolder = OUT_FOLDER) {
  const debugPort = await freePort()
  let exit = () => {}
  const exited = new Promise<void>((resolve) => (exit = resolve))
  const shell: Shell = await startChromiumShell({
    dataFolder: tempFolder(),
    outFolder,
    headless: true,
    debugPort,
    exit,
  })
  let driver: ReturnType<typeof attachDriver> | undefined
  onTestFinished(async () => {
    shell.quit()
    await exited
  })

  async function drive(page: PageName) {
    driver ??= attachDriver(debugPort)
    return driveWindow(await driver, page)
  }

  /** Opens and loads a window, and gives it from both sides. */
  async function open(options: Partial<WindowOptions> = {}) {
    const window = await shell.openWindow({
      page: 'main',
      title: 'A window',
      size: { width: 900, height: 600 },
      background: { light: 'white', dark: 'black' },
      schemes: {},
      onRequest() {},
      onMessage() {},
      ...options,
    })
    await window.load()
    return { window, user: await drive(options.page ?? 'main') }
  }
  return { shell, open, drive, exited }
}
