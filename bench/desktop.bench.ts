/*
 * Measures the desktop shell in two ways: how long a launch takes until the book can be read and
 * typed into, and how long a large text needs from the page to the main process and back. Launches
 * are compared with the same kind of browser opening a nearly empty page, requests with a plain
 * call over the browser's debugging connection. A launch is timed with two clocks, the test's for
 * the start and the page's for the paint, so both must count from the same epoch.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Frame, Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { launchBrowser } from '../src/desktop/chromium/browser'
import { buildWithPage } from '../test/support/builtApp'
import { attachDriver, driveWindow, freePort, PATIENCE } from '../test/support/drivenWindow'
import { spawnApp } from '../test/support/launchApp'
import { realShell } from '../test/support/realShell'
import { tempBook } from '../test/support/tempBook'
import { tempFolder } from '../test/support/tempFolder'
import { largeBook } from './largeBook'
import { compare } from './ratio'

/** An attached driver would slow the launch, so it attaches afterwards and reads the page's own clock. */
const UNDISTURBED = 5000

/** When text within this element was first painted. */
function paintedAt(page: Page | Frame, selector: string): Promise<number> {
  // This function is sent to the page as text, so it gets the selector as an argument and can use
  // nothing else from here.
  function find(selector: string) {
    const paints = new PerformanceObserver(() => {})
    // With `buffered`, the observer also receives paints from before it existed, which is what
    // allows the late look.
    paints.observe({ type: 'largest-contentful-paint', buffered: true })
    const first = (paints.takeRecords() as LargestContentfulPaint[]).find(({ element }) => element?.closest(selector))
    // The sum is a time since the epoch in milliseconds, as `Date.now()` gives it. Without a
    // matching paint the result is undefined, and `waitUntil` asks again.
    return first && performance.timeOrigin + first.startTime
  }
  return vi.waitUntil(() => page.evaluate(find, selector), PATIENCE)
}

async function timeLaunch(book: string, home: string): Promise<number> {
  // The items are evaluated in order, so the search for a free port is over before the clock
  // starts.
  const [port, start] = [await freePort(), Date.now()]
  const app = spawnApp(['--debug-port', String(port)], { book, home })
  await sleep(UNDISTURBED)
  const window = await driveWindow(await attachDriver(port), 'main')
  const time = (await paintedAt(window.page, '[contenteditable]')) - start
  // A painted page is not enough: the focus must already be in something editable, or the launch
  // does not count as ready for typing.
  expect(await window.page.evaluate(() => document.activeElement?.matches(':read-write'))).toBe(true)
  await window.close()
  // Waiting for the exit keeps one launch from overlapping the next, which uses the same home
  // folder.
  await app.exited
  return time
}

async function timeEmptyBrowser(profile: string): Promise<number> {
  const [port, start] = [await freePort(), Date.now()]
  const flags = ['--headless', `--remote-debugging-port=${port}`, '--window-size=1360,860', '--app=data:text/html,.']
  // Without the features that start our browser sooner, or they would shorten the yardstick too.
  const browser = await launchBrowser(profile, [...flags, '--enable-features='])
  await sleep(UNDISTURBED)
  const time = (await paintedAt((await attachDriver(port)).contexts()[0]!.pages()[0]!, 'body')) - start
  await browser.close()
  return time
}

test('launch', async () => {
  const small = await tempBook({ 'Chapters/01 One.md': `${'The tide came in. '.repeat(40)}\n` })
  // Home and profile are kept across the rounds, so only the first launch of each meets an empty
  // folder.
  const [home, profile] = [tempFolder(), tempFolder()]
  await compare('launch to a page of the book that takes typing, against the browser with an empty page', {
    limit: 2,
    rounds: 7,
    ours: () => timeLaunch(small.root, home),
    yardstick: () => timeEmptyBrowser(profile),
  })
  const large = largeBook()
  await compare('launch to a chapter of a book of a million words, against the same', {
    limit: 2.5,
    rounds: 7,
    ours: () => timeLaunch(large, home),
    yardstick: () => timeEmptyBrowser(profile),
  })
})

test('bridge', async () => {
  // The line has 38 characters, so 27,000 of them make 1,026,000, cut to exactly a million. The
  // curly quotes put characters beyond ASCII into every line.
  const text = 'The tide came in, “as it always did”.\n'.repeat(27_000).slice(0, 1e6)
  const { shell } = await realShell(
    buildWithPage(`<script>api.onMenu(async (text) => {
      const start = performance.now()
      await api.readChapter(text)
      api.openSite(performance.now() - start)
    })</script>`),
  )
  // Holds the `resolve` of the round that is running, so that the handler below, set up once, can
  // end whichever round is waiting.
  let tellTime: (time: unknown) => void
  const window = await shell.openWindow({
    page: 'main',
    title: '',
    size: { width: 900, height: 600 },
    background: { light: 'white', dark: 'black' },
    schemes: {},
    // Sends the text straight back, so the round trip contains no work besides carrying it.
    onRequest: (_, [sent]) => sent,
    onMessage: (_, [time]) => tellTime(time),
  })
  await window.load()

  const browser = await launchBrowser(tempFolder(), ['--headless'])
  onTestFinished(browser.close)
  const { targetId } = await browser.session.ask('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await browser.session.ask('Target.attachToTarget', { targetId, flatten: true })
  // A session for the blank page alone. The handle of its window, fetched next, gives
  // `callFunctionOn` an object to run on.
  const page = browser.session.child(sessionId)
  const { objectId } = (await page.ask('Runtime.evaluate', { expression: 'window' })).result

  await compare('a request with a 1 MB text and back, against the same over the bare pipe', {
    limit: 1.2,
    rounds: 15,
    ours: () =>
      new Promise((resolve) => {
        // This must be in place before the menu message goes out. The page then starts its clock,
        // sends the text, gets it back and reports the time through `openSite`, so the delivery of
        // the menu message is not counted.
        tellTime = resolve
        window.send('menu', text)
      }),
    yardstick: () =>
      page.ask('Runtime.callFunctionOn', {
        objectId,
        functionDeclaration: 'text => text',
        arguments: [{ value: text }],
        returnByValue: true,
      }),
  })
})
