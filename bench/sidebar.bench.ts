// A book of 1,000 pages in the sidebar. The yardstick is the 50 ms from which the browser calls a task long.
import { test } from 'vitest'
import { launchApp } from '../test/support/launchApp'
import { chapterFiles, tempBook } from '../test/support/tempBook'
import { longestTaskOf } from './longestTask'
import { report } from './ratio'

const LONG_TASK_MS = 50
/** Long enough for the watcher to have the book read again. */
const AFTERMATH_MS = 1000
/**
 * Indexes 0 and 500 become "Part 1" and "Part 2", and the rest keep their index as "Page 1" to
 * "Page 999", without a "Page 500".
 */
const NAMES = Array.from({ length: 1000 }, (_, index) => (index % 500 ? `Page ${index}` : `Part ${index / 500 + 1}`))

test('the sidebar of 1,000 pages', async () => {
  const keys = { order: NAMES.map((name) => `${name}.md`), parts: ['Part 1.md', 'Part 2.md'] }
  const book = await tempBook(chapterFiles(...NAMES), keys)
  const app = await launchApp({ book: book.root })
  const { page, frame } = app
  await page.getByText('text of Page 1').waitFor()

  // Tells the number of rows from the height of the list, at 28 px each: 1,000 rows are 28,000 px.
  // A list that isn't there counts as 0, so `rows(0)` also holds once it is gone.
  const rows = (count: number) =>
    page.waitForFunction((count) => (document.querySelector('.book-panel ul')?.clientHeight ?? 0) === count * 28, count)
  // Not through a locator, whose search of the page would count as a task.
  const centreOf = (selector: string) =>
    page.evaluate((selector) => {
      const { x, y, width, height } = document.querySelector(selector)!.getBoundingClientRect()
      return [x + width / 2, y + height / 2] as const
    }, selector)
  // The page lies below the menu bar of the frame, so its coordinates need the height of the bar
  // added before the mouse can use them. It is measured here, before any trace begins, because it
  // takes a locator.
  const top = (await frame.getByRole('menubar').boundingBox())!.height
  async function pointAt(selector: string, steps = 1) {
    const [x, y] = await centreOf(selector)
    await frame.mouse.move(x, y + top + 4, { steps })
  }
  async function press(selector: string) {
    await pointAt(selector)
    await frame.mouse.down()
    await frame.mouse.up()
  }

  async function longestTask(name: string, work: () => Promise<unknown>) {
    // The wait belongs to the traced work, so that tasks which follow the action late are counted
    // too.
    const longest = await longestTaskOf(frame, () => work().then(() => frame.waitForTimeout(AFTERMATH_MS)))
    report(`the longest task while a sidebar of 1,000 pages ${name}`, longest, LONG_TASK_MS, 1)
  }

  const chapters = '[data-section="book"] > .fold-head > button'
  // The measurements build on each other: this one unfolds the list in which the next ones fold,
  // drag and scroll.
  await longestTask('unfolds', () => press(chapters).then(() => rows(1000)))
  await longestTask('folds a part and unfolds it', async () => {
    await press('.part-fold').then(() => rows(502))
    await press('.part-fold').then(() => rows(1000))
  })
  await longestTask('drags a page', async () => {
    await pointAt('[data-file$="/Page 8.md"]')
    await frame.mouse.down()
    // Moves between two rows until page 2 shows the mark for a drop after it. Letting go before
    // that could leave page 8 somewhere else, and the wait below would not end.
    while (!(await page.evaluate(() => !!document.querySelector('[data-file$="/Page 2.md"].drop-after')))) {
      await pointAt('[data-file$="/Page 3.md"]', 3)
      await pointAt('[data-file$="/Page 2.md"]', 3)
    }
    await frame.mouse.up()
    await page.waitForFunction(() => document.querySelector('[data-file$="/Page 2.md"] + [data-file$="/Page 8.md"]'))
  })
  await longestTask('scrolls', async () => {
    // 70 turns of 400 px make 28,000 px, the height of all the rows, first down and then back up.
    for (const turn of [400, -400]) for (let step = 0; step < 70; step++) await frame.mouse.wheel(0, turn)
  })
  await longestTask('folds', async () => {
    // The wheel returns before the scrolling is over. `press` reads the place of the button once,
    // so the list has to stand still at its top by then.
    await page.waitForFunction(() => document.querySelector('.book-panel')!.scrollTop === 0)
    await press(chapters).then(() => rows(0))
  })
})
