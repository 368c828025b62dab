/*
 * Tests the title field of a book and the Kindle proof. The first test closes the window straight
 * after typing and then looks into the stored book. The second numbers 1400 words, turns the proof
 * page by page and collects the words that can be seen, so a word that is lost, repeated or out of
 * order shows up in one comparison.
 */
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { type App, launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

test('a title that is typed just before the window closes is in the book', async () => {
  const book = await tempBook({ 'Chapters/One.md': 'Alpha\n' })
  const app = await launchApp({ book: book.root })
  await app.page.getByRole('tab', { name: 'Details' }).click()
  const title = app.page.getByLabel('Book title')
  await title.waitFor()
  expect(await axeFaults(app.page)).toEqual([])
  await title.fill('Small Tides')
  await app.close()
  // Closing only begins the end of the app. The book is read after the process has gone, when the
  // last save must be finished.
  await app.exited
  expect(book.stored().meta).toMatchObject({ title: 'Small Tides' })
})

/** The numbered words that lie on the device's screen. */
function wordsInView({ page }: App): Promise<string[]> {
  // The text sits in a shadow root, which document queries do not enter. Words of other pages are
  // laid out too, so the position of each decides. One pixel of tolerance allows for fractions.
  return page.locator('.device .text').evaluate((text) => {
    const screen = text.getBoundingClientRect()
    const words = [...text.firstElementChild!.shadowRoot!.querySelectorAll('em')]
    const inView = (box: DOMRect) =>
      box.left > screen.left - 1 && box.right < screen.right + 1 && box.bottom < screen.bottom + 1
    return words.filter((word) => inView(word.getBoundingClientRect())).map((word) => word.textContent)
  })
}

test.each([
  ['en', 'the tide came in', 'ArrowRight'],
  ['he', 'הים עלה אל החוף', 'ArrowLeft'],
])(
  'the Kindle proof in “%s” shows every word once, and keeps the place at another size',
  async (language, phrase, forward) => {
    // One on every line, and so many that the first chapter is set in several pieces.
    const words = Array.from({ length: 1400 }, (_, n) => `w${n}`)
    // A paragraph ends after each word whose index divides by 23 or 37, so after 0, 23, 37, 46 and
    // so on. The uneven lengths make the page breaks fall at many different places in a paragraph.
    const text = (part: string[]) =>
      part.map((word, n) => `${phrase} ${phrase} *${word}*${n % 23 && n % 37 ? ' ' : '\n\n'}`).join('')
    const files = {
      'Chapters/A.md': `# A\n\n${text(words.slice(0, 1350))}`,
      'Chapters/B.md': `# B\n\n${text(words.slice(1350))}`,
    }
    const book = await tempBook(files, { meta: { language, title: 'Tides' } })
    const app = await launchApp({ book: book.root })
    const { page, frame } = app
    await page.getByText('w0').waitFor()
    await app.chooseMenu('File', 'Publish…')
    await page.getByText('Kindle eBook (KDP)').click()
    await page.getByRole('button', { name: 'Proof…' }).click()
    const line = page.locator('.device [aria-busy="false"] > :first-child')
    // If the line does not have this form the result is NaN, the loop below never runs, and the
    // comparison with all the words fails.
    const pages = Number(/^Page 1 of (\d+)$/.exec(await line.innerText())?.[1])

    const seen: string[][] = []
    // Starts at the second page: since the pages from there on must hold every word, the first may
    // hold none.
    for (let at = 2; at <= pages; at++) {
      await frame.keyboard.press(forward)
      // The words may be read only after the line shows the new page, or those of the previous one
      // would be collected twice.
      await expect.poll(() => line.innerText()).toBe(`Page ${at} of ${pages}`)
      seen.push(await wordsInView(app))
    }
    expect(seen.flat()).toEqual(words)
    // A page with fewer than 25 words is allowed only where a chapter ends: w1349 is the last word
    // of A, w1399 that of B.
    const shortPages = seen.filter((page) => page.length < 25 && !page.includes('w1349') && !page.includes('w1399'))
    expect(shortPages).toEqual([])
    // The device's own title line is faint, as on a real one.
    const faults = await axeFaults(page)
    expect(faults.filter((fault) => !/^color-contrast.*>Tides</.test(fault))).toEqual([])

    await page.getByLabel('Go to chapter').selectOption('B')
    await page.getByRole('button', { name: 'Larger text' }).click()
    // Larger text needs another number of pages, so a changed total shows that the new layout is
    // in place. The first word of chapter B must then still be in view.
    await expect.poll(() => line.innerText()).not.toMatch(`of ${pages}`)
    expect(await wordsInView(app)).toContain('w1350')

    const box = page.getByLabel('Page', { exact: true })
    await box.fill('999')
    await box.press('Enter')
    // The \1 demands that both numbers be equal, so a number past the end must lead to the last
    // page.
    await expect.poll(() => line.innerText()).toMatch(/^Page (\d+) of \1$/)
    // In the box, Escape leaves the proof open; the next one, outside it, closes it.
    await box.press('Escape')
    expect(await line.count()).toBe(1)
    await frame.keyboard.press('Escape')
    await line.waitFor({ state: 'detached' })
  },
)
