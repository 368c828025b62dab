// The Kindle proof of 300,000 words. The yardstick is the 100 ms from which a reader feels a wait.
import { test } from 'vitest'
import { launchApp } from '../test/support/launchApp'
import { tempBook } from '../test/support/tempBook'
import { longestTaskOf } from './longestTask'
import { report } from './ratio'

const FELT_MS = 100
const PARAGRAPH =
  'The tide came in behind the sandbar without any fuss, and *nobody* on the mainland understood. '.repeat(5)

test.each([50, 2])('the Kindle proof of 300,000 words in %i chapters', async (chapters) => {
  // The sentence has 16 words, so a paragraph has 80 and 3,750 of them make the 300,000. The
  // number of chapters has to divide 3,750, as `repeat` drops a fraction: 50 chapters get 75
  // paragraphs each, 2 get 1,875.
  const chapter = (n: number) => [
    `Chapters/Chapter ${n}.md`,
    `# Chapter ${n}\n\n${`${PARAGRAPH}\n\n`.repeat(3750 / chapters)}`,
  ]
  const book = await tempBook(Object.fromEntries(Array.from({ length: chapters }, (_, n) => chapter(n + 1))))
  const app = await launchApp({ book: book.root })
  const { page, frame } = app
  await page.waitForFunction(() => document.querySelector('.ProseMirror p + p'))

  // Not through locators, whose search of the page would count as a task.
  const counted = () => page.waitForFunction(() => document.querySelector('.device [aria-busy="false"]'))
  const measure = async (name: string, work: () => Promise<unknown>, afterMark?: string) =>
    report(
      `the longest task while a Kindle proof of 300,000 words in ${chapters} chapters ${name}`,
      await longestTaskOf(frame, work, afterMark),
      FELT_MS,
      1,
    )

  async function open() {
    // Polling starts before the menu is used. The mark is set inside the condition, after `&&`, so
    // it exists only once the device is on the page. `longestTaskOf` looks it up by name and
    // leaves out the tasks before it.
    const firstPage = page.waitForFunction(() => document.querySelector('.device') && !!performance.mark('first page'))
    await app.chooseMenu('File', 'Kindle eBook Preview')
    await firstPage
    await counted()
  }
  await measure('counts its pages', open, 'first page')
  // Works on the proof that the measurement before it left open on page 1, so 40 turns end on page
  // 41. The space after the number keeps "Page 410" from matching.
  await measure('turns 40 pages', async () => {
    for (let turn = 0; turn < 40; turn++) await frame.keyboard.press('ArrowRight')
    await page.waitForFunction(() => document.querySelector('.device [aria-busy]')?.textContent.startsWith('Page 41 '))
  })
  await measure('takes a larger text', async () => {
    await page.evaluate(() => document.querySelector<HTMLElement>('[title="Larger text"]')?.click())
    await counted()
  })
})
