/*
 * Checks that the text size and the theme reach the whole window and survive a restart and a
 * reload. The text size works as a zoom, so it is read from devicePixelRatio on the page and from
 * the measured size of the menus and dialogs around it.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type App, launchApp } from '../support/launchApp'

const lookOf = (app: App) =>
  app.page.evaluate(() => ({ zoom: devicePixelRatio, dark: matchMedia('(prefers-color-scheme: dark)').matches }))

test('text size, theme and what the page stores outlast a restart and a reload', async () => {
  let app = await launchApp()
  expect(await lookOf(app)).toEqual({ zoom: 1, dark: false })
  await app.resize(800, 520)
  await app.page.evaluate(() => localStorage.setItem('kept', 'yes'))
  await app.chooseMenu('View', 'Theme', 'Dark')
  await app.chooseMenu('View', 'Text Size', 'Extra Large (150%)')
  await expect.poll(() => lookOf(app)).toEqual({ zoom: 1.5, dark: true })
  // The window was 800 by 520. At 150% it has grown to 1140 by 750, which is 760 by 500 in
  // unzoomed units.
  await expect.poll(() => app.frame.evaluate(() => [outerWidth, outerHeight])).toEqual([1140, 750])
  // The browser writes it seconds later, and at its end does not wait for the process that does.
  const stored = join(app.dataFolder, 'Browser/Default/Local Storage/leveldb')
  // The database files are binary, so the key is searched for in their raw bytes. Restarting
  // before it is there could lose it.
  const isWritten = () => readdirSync(stored).some((file) => readFileSync(join(stored, file)).includes('kept'))
  await expect.poll(isWritten, { timeout: 30_000 }).toBe(true)

  app = await app.restart()
  await expect.poll(() => lookOf(app)).toEqual({ zoom: 1.5, dark: true })
  expect(await app.page.evaluate(() => localStorage.getItem('kept'))).toBe('yes')
  await app.reloading(() => app.frame.keyboard.press('Control+Shift+R'))
  await expect.poll(() => lookOf(app)).toEqual({ zoom: 1.5, dark: true })

  // Without a last item the submenu stays open, so that its check mark can be read.
  await app.chooseMenu('View', 'Theme')
  expect(await app.menuItem('Dark').getAttribute('aria-checked')).toBe('true')
})

test('menus and dialogs grow with the text size, and stay inside the window', async () => {
  const app = await launchApp()
  await app.resize(1330, 875)
  const bar = app.frame.getByRole('menubar')
  const standard = (await bar.boundingBox())!.height
  await app.chooseMenu('View', 'Text Size', 'Largest (175%)')
  // With 0 digits the comparison allows a difference of less than half a pixel, which leaves room
  // for rounding.
  await expect.poll(async () => (await bar.boundingBox())!.height).toBeCloseTo(standard * 1.75, 0)
  // Runs in the page. currentCSSZoom includes the zoom inherited from ancestors, so it need not be
  // set on the element itself.
  const isInside = (element: Element) => {
    const { right, bottom } = element.getBoundingClientRect()
    return element.currentCSSZoom === 1.75 && right <= innerWidth && bottom <= innerHeight
  }
  await app.chooseMenu('File')
  expect(await app.frame.getByRole('menu').evaluate(isInside)).toBe(true)
  await app.menuItem('Open Book…').click()
  expect(await app.frame.getByRole('dialog').evaluate(isInside)).toBe(true)
})
