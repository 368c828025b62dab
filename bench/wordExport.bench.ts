/*
 * Times the Word export as the user meets it and compares it with pandoc's time for the same book.
 * Each watcher starts in the page or the frame before the step that sets it off, and gives a clock
 * reading. A round adds two spans, so the time taken to answer the questions stays out.
 */
import { join } from 'node:path'
import { test } from 'vitest'
import { launchApp } from '../test/support/launchApp'
import { tempFolder } from '../test/support/tempFolder'
import { hasPandoc, longBook } from './pandoc'
import { compare } from './ratio'

/** Runs in a page. Returns the clock when this text appears. */
function timeOfText(text: string): Promise<number> {
  return new Promise((resolve) => {
    // Looks only when the document changes, so text that is already there goes unnoticed until the
    // next change.
    new MutationObserver((_, observer) => {
      if (!document.body.textContent.includes(text)) return
      observer.disconnect()
      // Wall time, since a span begins in one document and ends in the other.
      resolve(Date.now())
    }).observe(document.body, { childList: true, subtree: true })
  })
}

/** Runs in a page. Returns the clock at the next such event. */
function timeOfEvent(type: string): Promise<number> {
  return new Promise((resolve) => addEventListener(type, () => resolve(Date.now()), { capture: true, once: true }))
}

test.runIf(hasPandoc)('the Word manuscript of 100,000 words', async () => {
  const { root, pandocTo } = await longBook()
  const app = await launchApp({ book: root })
  const { page, frame } = app
  await page.getByRole('heading', { name: 'Tide 1' }).waitFor()

  await compare('from the button to the Word file of 100,000 words, less the two questions, against pandoc', {
    async ours() {
      await app.chooseMenu('File', 'Export as Word (.docx)…')
      await page.getByRole('radio', { name: 'The whole book' }).click()
      const [pressed, asked] = [page.evaluate(timeOfEvent, 'click'), frame.evaluate(timeOfText, 'not protected')]
      await page.getByRole('button', { name: 'Export…' }).click()
      await app.answerBox('Save Anyway')
      const [answered, saved] = [frame.evaluate(timeOfEvent, 'keydown'), page.evaluate(timeOfText, 'is saved as')]
      await app.answerFileDialog(join(tempFolder(), 'Tides.docx'))
      // Pressed at 0, asked at 300, answered at 900 and saved at 2400 gives 300 + 1500 = 1800 ms.
      const time = (await asked) - (await pressed) + (await saved) - (await answered)
      // A notice left open would end the next round's wait for the same words too early.
      await page.getByRole('button', { name: 'OK', exact: true }).click()
      return time
    },
    yardstick: () => pandocTo('docx'),
    limit: 0.33,
    rounds: 5,
  })
})
