/*
 * Opens a book with a made-up past and checks the Dashboard's figures, then starts a journal and
 * turns it into a book. The past is dated back from today, so the expected numbers hold on
 * whatever day the test runs. Both halves end with a check of the screen by axe.
 */
import { expect, test } from 'vitest'
import { addDays, dayString } from '../../src/shared/days'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

test('a week of writing shows on the Dashboard, and a new journal becomes a book', async () => {
  const ago = (days: number) => addDays(dayString(), -days)
  const book = await tempBook(
    {
      'Chapters/One.md': 'word '.repeat(900),
      '.kvlettrow/progress.json': JSON.stringify({ days: { [ago(7)]: 200, [ago(6)]: 500, [ago(1)]: 800 } }),
    },
    { challenge: { start: ago(6), days: 30, words: 9000, baseline: 200 } },
  )
  const app = await launchApp({ book: book.root })
  const { page } = app
  const { keyboard } = app.frame
  await page.getByText('900 / 900 words').waitFor()
  await app.chooseMenu('File', 'Go To', 'Dashboard')
  await page.getByRole('radio', { name: 'This week' }).click()
  // The 600 are the 800 recorded for yesterday less the 200 recorded seven days ago.
  await page.getByRole('img', { name: /^600 words written this week/ }).waitFor()
  // The challenge began six days ago, so today is day 7. Today still counts as left: 30 - 6 = 24.
  await page.getByRole('img', { name: '24 days left. Day 7 of 30' }).waitFor()
  expect(await axeFaults(page)).toEqual([])

  await page.getByRole('tab', { name: 'Journals' }).click()
  await page.getByRole('button', { name: 'New Journal…' }).click()
  await page.getByLabel('The journal’s name').fill('Garden')
  await keyboard.press('Enter')
  await page.getByText('is open, on its first entry').waitFor()
  // Four words; the count of 7 further down includes the entry's title as well.
  await keyboard.type('The peas are up.')

  // The good news still shows, and must not lie over the tabs.
  await page.getByRole('tab', { name: 'Journals', exact: true }).click()
  await page.getByRole('button', { name: 'Options for Garden' }).click()
  await app.choosePopUp('Make It a Book…')
  await page.getByText('That name is free.').waitFor()
  await keyboard.press('Enter')
  // The entry's day is its title now.
  await page.getByText('7 / 7 words').waitFor()
  await page.getByRole('tab', { name: 'Journals', exact: true }).click()
  await page.getByRole('list', { name: 'Your journals' }).waitFor()
  // Off the tab, whose tip would appear while axe runs.
  await page.getByText('Nothing in a journal is published or sent.').hover()
  expect(await axeFaults(page)).toEqual([])
})
