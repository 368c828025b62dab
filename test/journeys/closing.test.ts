/*
 * Checks how a window ends: asked to close, it lets the page save first, and it puts a box before
 * the author when the page refuses, is late or hangs. The page is a bare stand-alone one, so the
 * tests themselves play its part through the api: they report unsaved changes, record each request
 * to flush, and answer it or stay silent. Most runs end by reading the exit code, 0 for an orderly
 * end and 1 when the browser was killed.
 */
import { expect, test } from 'vitest'
import { buildWithPage } from '../support/builtApp'
import { attachDriver, driveWindow } from '../support/drivenWindow'
import { type App, launchApp } from '../support/launchApp'

/** The application with a page that has unsaved changes, and that answers only when the test does so for it. */
async function withUnsavedChanges(): Promise<App> {
  const app = await launchApp({ outFolder: buildWithPage('<p>') })
  await app.page.evaluate(() => {
    api.onFlushAndClose(() => document.body.append('flush;'))
    api.setDirty(true)
  })
  // The mark must be there before a test closes the window, or the close could overtake the news
  // of unsaved changes.
  await app.frame.locator('[data-edited]').waitFor()
  return app
}

/**
 * Each request adds one more "flush;" to the page, so a second request is awaited as two in a row.
 * Waiting for one would be met at once by the text left from the first.
 */
const flushAsked = (app: App, times = 1) => app.page.getByText('flush;'.repeat(times)).waitFor()

/** On a timer, since the page may be gone before it could tell that it has answered. */
const answer = (app: App, ok: boolean, error?: string) =>
  app.page.evaluate(({ ok, error }) => void setTimeout(() => api.closeReady(ok, error), 100), { ok, error })

test.each<[string, (app: App) => unknown]>([
  ['the close button', (app) => app.close()],
  ['Quit in the menu', (app) => app.chooseMenu('File', 'Quit')],
  ['the keys of Close', (app) => app.frame.keyboard.press('Control+w')],
  ['SIGTERM', (app) => app.process.kill('SIGTERM')],
  ['SIGINT', (app) => app.process.kill('SIGINT')],
])('%s waits until the page has saved', async (_, close) => {
  const app = await withUnsavedChanges()
  await close(app)
  await flushAsked(app)
  await answer(app, true)
  expect(await app.exited).toBe(0)
})

test('a busy page is heard out before it counts as having nothing to save', async () => {
  const app = await launchApp({ outFolder: buildWithPage('<p>') })
  // The listener is set up before the page can log, so the message cannot be missed.
  const busy = app.frame.waitForEvent('console')
  await app.page.evaluate(() => {
    api.onFlushAndClose(() => document.body.append('flush;'))
    // The timer lets evaluate return before the loop blocks the page. The signal then arrives
    // during those 300 ms, when the page has not yet been able to say that it has changes.
    setTimeout(() => {
      console.log('busy')
      for (const end = Date.now() + 300; Date.now() < end; );
      api.setDirty(true)
    })
  })
  await busy
  app.process.kill('SIGTERM')
  await flushAsked(app)
})

test('a page that could not save keeps its window until the author says otherwise', async () => {
  const app = await withUnsavedChanges()
  await app.close()
  await flushAsked(app)
  await answer(app, false, 'The disk is full.')
  expect(await app.answerBox('Keep Window Open')).toContain('The disk is full.')

  // A request after Keep Window Open starts afresh: the page is asked a second time, and it may
  // fail without giving a reason.
  await app.close()
  await flushAsked(app, 2)
  await answer(app, false)
  await app.answerBox('Close Anyway')
  expect(await app.exited).toBe(0)
})

test('a late answer closes the window under the box, but not after Keep Window Open', async () => {
  const app = await withUnsavedChanges()
  await app.close()
  // Nobody answers the request here, so this box comes from the time limit.
  expect(await app.answerBox('Keep Window Open')).toContain('The page did not finish saving in time.')
  await answer(app, true)
  // The About box can open only if the late answer has left the window standing.
  await app.chooseMenu('Help', 'About Folvane Penmark')
  await app.answerBox('OK')

  await app.close()
  await app.box.waitFor()
  await answer(app, true)
  expect(await app.exited).toBe(0)
})

test('a page that is stuck in a loop cannot hold the window', async () => {
  const app = await withUnsavedChanges()
  await app.page.evaluate(() =>
    api.onFlushAndClose(() => {
      // The page never gets back to its event loop, so neither an answer nor a click inside it
      // could be handled.
      for (;;);
    }),
  )
  await app.close()
  await app.answerBox('Close Anyway')
  expect(await app.exited).toBe(0)
})

test('after a crash of the page the window offers to reload', async () => {
  const app = await withUnsavedChanges()
  const session = await app.frame.context().newCDPSession(app.page)
  // Not awaited, and its failure is swallowed, because a crashed page may never reply to the
  // command that crashed it.
  session.send('Page.crash').catch(() => {})
  await app.frame.waitForEvent('crash')

  // A driver gives up on a window that has crashed, so a new one takes over.
  const driver = await attachDriver(app.debugPort)
  await driver.contexts()[0]!.pages()[0]!.getByRole('button', { name: 'Reload' }).click()
  const window = await driveWindow(driver, 'main')
  // Reading the settings shows that the reloaded page has its connection to the application again.
  expect(await window.page.evaluate(() => api.getSettings())).toMatchObject({ theme: 'system' })
  await window.close()
  expect(await app.exited).toBe(0)
})

test('when the browser is killed the application ends too, and says why', async () => {
  const app = await withUnsavedChanges()
  process.kill(app.browserPid, 'SIGKILL')
  expect(await app.exited).toBe(1)
  expect(app.output()).toContain('The browser that showed the window has stopped.')
})
