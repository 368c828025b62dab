/*
 * Lays out a picture and two passages of words as a spread, drags one box of words, and reads the
 * chapter's file to see what was written. The warnings are looked for while the mouse button is
 * still down, and the file after it is let go. One Undo must then restore the text that the book
 * was made with, letter for letter.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { greyPng } from '../support/printedBook'
import { tempFolder } from '../support/tempFolder'

const PAGE = 'Chapters/Tide.md'
/**
 * The picture, the words before the page break and the words after it are what the spread is made
 * from. The same string is the measure for the Undo.
 */
const TEXT = '![](../bay.png)\n\nPip folded the map.\n\n<!-- PAGEBREAK -->\n\nThe sea said nothing.\n'

test('a box of a default spread is dragged below the margin, and one Undo gives the file back', async () => {
  const book = tempFolder({
    'book.json': JSON.stringify({
      format: 'markdown',
      folders: { chapters: 'Chapters' },
      meta: { bookType: 'children' },
    }),
    [PAGE]: TEXT,
    'bay.png': greyPng(300, 100),
  })
  const app = await launchApp({ book, settings: { layoutMode: true, edition: 'editor' } })
  const { page, frame } = app
  const saved = () => readFileSync(join(book, PAGE), 'utf8')
  // Width over height as the browser lays the picture out. The picture is 300 by 100 pixels, so 3
  // shows that it has loaded and is not distorted.
  const shape = () => page.locator('.board img').evaluate((picture) => picture.clientWidth / picture.clientHeight)
  await page.getByRole('button', { name: 'Show Spread' }).click()
  await page.getByRole('button', { name: 'Words only' }).waitFor()
  await expect.poll(shape).toBeCloseTo(3, 1)

  const stripes = await page.locator('.guide.crease').evaluate((fold) => getComputedStyle(fold).borderImageSource)
  expect(stripes, 'the fold is a solid line in the built stylesheet').toBe('none')

  const words = page.locator('.board .text').first()
  const sheet = await page.locator('.board').boundingBox()
  await words.hover()
  await frame.mouse.down()
  // Ten pixels left of the middle, the box reaches into the fold. Which page the warning names is
  // left open.
  await page.locator('.board').hover({ position: { x: (sheet?.width ?? 0) / 2 - 10, y: 60 } })
  await page.getByText(/^The words on the (left|right) page run into the fold/).waitFor()
  // Ten pixels above the lower edge is within the bottom margin, and 60 from the left keeps the
  // box clear of the fold.
  await page.locator('.board').hover({ position: { x: 60, y: (sheet?.height ?? 0) - 10 } })
  await page.getByText(/^The words on the left page run below the bottom margin/).waitFor()
  await frame.mouse.up()
  // The ratio is height over width, 100 / 300 = 0.333. The page break is gone from the text, since
  // the comment at the top now holds the arrangement and the two passages simply follow each
  // other.
  await expect
    .poll(saved)
    .toMatch(/^<!-- SPREAD: .*"ratio": 0\.333.*"y": 0\.9.* -->\n\nPip folded the map\.\n\nThe sea/s)
  expect(await axeFaults(page)).toEqual([])

  await frame.keyboard.press('Control+z')
  await expect.poll(saved).toBe(TEXT)

  // In the smallest window, the tools for words leave their room to those that work over a spread.
  await app.resize(760, 500)
  for (const tool of ['Redo', 'Send to Editor']) await page.getByRole('toolbar').getByTitle(tool).waitFor()
})
