/*
 * Drives a launched app through one print proof, from opening it to publishing the same book. A
 * fixed HTML book goes to the main window's bridge through `ask`, while the checks read the
 * separate proof window. The steps build on each other: the page count taken early is the measure
 * for the End key and for the published file, and the place and zoom set by hand must outlast the
 * refresh.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { Api } from '../../src/shared/channels/mainWindow'
import type { PrintJob } from '../../src/shared/print/job'
import { axeFaults } from '../support/axe'
import { type App, launchApp } from '../support/launchApp'
import { chapter, contents, greyPng, type JobOptions, picture, printJob, prose } from '../support/printedBook'
import { tempFolder } from '../support/tempFolder'

const ENTRIES = ['One', 'Two', 'Three'].map((title) => ({ id: title, title }))
/**
 * Only the chapter at place 0 gets 'first-chapter', because 0 is falsy; Two and Three get an empty
 * string.
 */
const HTML =
  contents(ENTRIES) +
  ENTRIES.map(({ id, title }, place) =>
    chapter(id, title, picture('p.png') + prose(30), place ? '' : 'first-chapter'),
  ).join('')

/** Calls the main window's bridge, as its page would. */
function ask<Answer = void>(app: App, method: keyof Api, job?: PrintJob): Promise<Answer> {
  // The callback runs inside the page, so the method travels by name and the job as plain data.
  // Reflect.apply keeps `api` as `this`. `Answer` is the caller's word for the result; nothing
  // checks it at run time.
  return app.page.evaluate(([method, job]) => Reflect.apply(api[method] as () => never, api, [job]), [
    method,
    job,
  ] as const)
}

test('the proof shows the finished pages, keeps its place through a refresh, and they can be published', async () => {
  const folder = tempFolder({ 'Chapters/One.md': 'One', 'p.png': greyPng(300, 200) })
  const app = await launchApp({ book: folder })
  await app.page.locator('.ProseMirror', { hasText: 'One' }).waitFor()
  const job = (options?: JobOptions): PrintJob => printJob(HTML, { folder, ...options })
  await ask(app, 'openPrintProof', job())
  const { page, frame } = await app.window('proof')
  const box = page.getByRole('textbox')
  const pageNow = () => expect.poll(() => box.inputValue())
  // Ink means at least one byte below 100. The bytes include alpha, so a false answer needs a
  // canvas that is opaque as well as light.
  const hasInk = (number: number) =>
    page.locator(`[aria-label="Page ${number}"] canvas`).evaluate((canvas: HTMLCanvasElement) => {
      return canvas
        .getContext('2d')!
        .getImageData(0, 0, canvas.width, canvas.height)
        .data.some((shade) => shade < 100)
    })

  // Page 2 is the blank one: the contents stand before it and chapter One opens on page 3.
  expect([await hasInk(1), await hasInk(2), await hasInk(3)]).toEqual([true, false, true])
  const pages = await ask<number>(app, 'countPages', job())
  expect(await page.getByRole('status').innerText()).toMatch(`${pages} pages · 6 × 9 in paperback`)

  expect(await axeFaults(page)).toEqual([])

  await frame.setViewportSize({ width: 760, height: 500 })
  // The window's width is read together with the overflow, so the poll cannot pass on a layout
  // from before the resize.
  const overflow = () => page.locator('.desk').evaluate((desk) => [innerWidth, desk.scrollWidth - desk.clientWidth])
  await expect.poll(overflow).toEqual([760, 0])
  await frame.setViewportSize({ width: 1300, height: 900 })
  // This zoom is the starting point for the 80% expected after one press of Larger.
  await page.getByText('70%').waitFor()

  await page.getByRole('button', { name: 'One', exact: true }).click()
  await pageNow().toBe('3')
  // From page 4 on, the keys move by a spread of two pages: 3 to 4, 4 to 6, then back to 4.
  for (const [key, number] of [
    ['PageDown', 4],
    ['PageDown', 6],
    ['PageUp', 4],
    ['End', pages],
  ] as const) {
    await frame.keyboard.press(key)
    await pageNow().toBe(String(number))
  }
  expect(await hasInk(pages)).toBe(true)
  // Having been at both the start and the end, the proof must still hold few canvases, so visited
  // pages cannot pile up.
  expect(await page.locator('canvas').count()).toBeLessThan(15)

  // Enter commits 12, while Escape drops the 2 typed after it, so the box must show 12 again.
  await box.fill('12')
  await box.press('Enter')
  await box.fill('2')
  await box.press('Escape')
  await pageNow().toBe('12')
  await page.getByRole('button', { name: 'Larger' }).click()
  await ask(app, 'refreshPrintProof', job({ missingFonts: ['Gone'], noPublish: true }))
  await expect.poll(() => page.getByRole('alert').innerText()).toMatch(/^MISSING FONT: Gone/)
  expect(await hasInk(12)).toBe(true)
  // The pattern runs from the zoom to the end of the toolbar and leaves no room for a Publish
  // button, which is what `noPublish` asks for.
  expect(await page.getByRole('toolbar').innerText()).toMatch(/80%\s+\+\s+Kindle eBook View\s+Exit$/)
  await pageNow().toBe('12')

  // Escape closes the window, which can cut off the key press itself. That rejection is swallowed,
  // and the poll below decides whether the proof has gone.
  await frame.keyboard.press('Escape').catch(() => {})
  await expect.poll(() => ask(app, 'printProofOpen')).toBe(false)
  const published = await ask<{ pages: number; file: string }>(app, 'publishPrint', job())
  expect([published.pages, existsSync(published.file)]).toEqual([pages, true])
})
