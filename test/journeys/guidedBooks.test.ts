/*
 * Runs the app twice against one exchange folder, first as a publisher who publishes a book as a
 * template, then as an author who starts a book from it. The folder is what links the two runs,
 * because the publisher's app is closed before the author's starts. The last check reads the
 * author's own file on disk.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'
import { tempFolder } from '../support/tempFolder'

test('a publisher publishes a guided book, and an author starts it and writes in it', {
  timeout: 180_000,
}, async () => {
  // Both launches spread these values into their environment; a new folder for the second would
  // leave its shelf without the template.
  const server = { MRVA_ACCOUNT_FAKE: '1', MRVA_EXCHANGE_DIR: tempFolder() }
  const book = await tempBook({ 'Chapters/Day 1.md': 'What went well?\n' }, { meta: { title: 'Thirty Days' } })
  const house = { MRVA_ACCOUNT_FAKE_EMAIL: 'house@example.com', MRVA_ACCOUNT_FAKE_KIND: 'publisher' }
  // The settings name the book as this account's last folder, so it opens without a file dialog.
  const publisher = await launchApp({
    settings: { accounts: { 'house@example.com': { lastFolder: book.root } } },
    env: { ...server, ...house, MRVA_ACCOUNT_FAKE_OWNER: '1' },
  })
  await publisher.page.getByText('What went well?').waitFor()
  await publisher.chooseMenu('File', 'Publish as Template…')
  await publisher.page.getByLabel('What it is').fill('A month of small thanks.')
  expect(await axeFaults(publisher.page)).toEqual([])
  await publisher.page.getByRole('button', { name: 'Publish Template' }).click()
  await publisher.page.getByText('“Thirty Days” is published as a template').waitFor()
  await publisher.close()

  const { page, home } = await launchApp({ env: { ...server, MRVA_ACCOUNT_FAKE_EMAIL: 'ada@example.com' } })
  await page.getByRole('tab', { name: 'Bookshelf' }).click()
  await page.getByRole('tab', { name: 'Guided' }).click()
  // The description that the publisher typed is what identifies the template here, so it has come
  // through the folder too.
  await page.getByText('A month of small thanks.').waitFor()
  expect(await axeFaults(page)).toEqual([])
  await page.getByRole('button', { name: 'Start This Book' }).click()
  await page.getByLabel('Your book’s name').fill('My Thanks')
  await page.getByLabel('Your book’s name').press('Enter')
  await page.getByText('“My Thanks” is yours').waitFor()
  await page.getByText('What went well?').click()
  // The click puts the focus in the page, and the keys go to whatever has it.
  await page.locator(':focus').pressSequentially(' Tea.')
  // The new book lies under the author's own home folder. Its file is written some time after the
  // typing, so the poll waits up to 20 seconds.
  await expect
    .poll(() => readFileSync(join(home, 'Documents/My Thanks/Chapters/Day 1.md'), 'utf8'), { timeout: 20_000 })
    .toContain('Tea.')
})
