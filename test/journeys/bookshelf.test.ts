/*
 * Walks two books through the shelf in one run: found on disk, shown with covers, put into a
 * series, moved to the Trash, archived and opened again. The steps build on each other, since
 * Gunpowder has to be gone before the focus can fall to Tides, and Tides has to be archived before
 * it is opened from there. Books and settings lie in a temporary home folder, so the search meets
 * nothing of the computer's own.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { greyPng } from '../support/printedBook'
import { writeBooks } from '../support/shelvedBooks'
import { tempFolder } from '../support/tempFolder'

test('the search fills the shelf, and its books are put into a series, archived and trashed', async () => {
  const home = tempFolder()
  const { Gunpowder } = writeBooks(
    {
      Tides: { meta: { cover: 'front.png' }, files: { 'front.png': greyPng(600, 900) } },
      Gunpowder: { keys: { style: { theme: 'self-help' } } },
    },
    join(home, 'Documents'),
  )
  const app = await launchApp({ home, env: { MRVA_BOOK_FOLDERS_TEST: join(home, 'shared') } })
  const { page } = app
  async function choose(title: string, item: string): Promise<void> {
    await page.getByRole('button', { name: `Options for ${title}` }).click()
    await app.choosePopUp(item)
  }

  await app.chooseMenu('File', 'Go To', 'Bookshelf')
  const sizes = await page.locator('.slot img').evaluate(async (image: HTMLImageElement) => {
    await image.decode()
    return [image.naturalWidth, image.naturalHeight, image.width, image.height]
  })
  // The 600 by 900 picture arrives reduced to 280 by 420, the same 2 to 3 shape, and is laid out
  // at 92 by 139.
  expect(sizes).toEqual([280, 420, 92, 139])
  expect(await axeFaults(page)).toEqual([])
  // A range gives one rectangle for each line of its text, so their number tells whether the title
  // wrapped. The fonts must have loaded first, because a fallback font has other widths.
  const linesOfTitle = await page.locator('.cover.made > span').evaluate(async (title) => {
    await document.fonts.ready
    const words = document.createRange()
    words.selectNodeContents(title)
    return words.getClientRects().length
  })
  expect(linesOfTitle).toBe(1)

  await choose('Tides', 'Series…')
  await page.getByLabel('The new series’ name').fill('The Sea')
  await app.frame.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await page.getByLabel('Sort by').selectOption('Series')
  await page.getByRole('list', { name: 'The Sea' }).waitFor()

  await choose('Gunpowder', 'Remove')
  await page.getByLabel('Also move its folder to the Trash').check()
  await page.getByRole('button', { name: 'Move to Trash' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(existsSync(Gunpowder)).toBe(false)
  // The button that opened the menu went with its book, so the focus must move on to the book that
  // is left.
  await page.locator('[aria-label="Options for Tides"]:focus').waitFor()

  await choose('Tides', 'Archived')
  await page.getByRole('button', { name: 'Archived 1' }).click()
  await page.locator('.slot > .open').press('Enter')
  await page.getByText('The tide came.').waitFor()
})
