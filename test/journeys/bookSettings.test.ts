/*
 * Compares two ways of changing a book's look by reading the title's font and alignment in two
 * places. A choice in the settings pane shows on the open page at once. A choice in the settings
 * window shows in its sample, and reaches the page only with OK.
 */
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

test('the open page follows the pane, while the window’s sample follows a draft of its own', async () => {
  const book = await tempBook({ 'Chapters/Bell.md': '# The Second Bell\n\nBy then the tide had decided.\n' })
  const app = await launchApp({ book: book.root })
  const { page } = app
  // Returns a function, so that it can be handed to a poll or called at once for a single reading.
  const titleIn = (place: string) => () =>
    page.locator(`${place} h1`).evaluate((title) => {
      const { fontFamily, textAlign } = getComputedStyle(title)
      return `${fontFamily.split(',')[0]} ${textAlign}`
    })

  await page.getByText('By then the tide had decided.').waitFor()
  await app.chooseMenu('File', 'Book Settings…')
  await page.getByRole('radio', { name: 'Fiction #1' }).click()
  await expect.poll(titleIn('.paper')).toBe('"EB Garamond" center')

  await page.locator('.sb-settings').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('tab', { name: 'Theme' }).click()
  await dialog.getByText('Choose a style').waitFor()
  expect(await axeFaults(page)).toEqual([])
  await dialog.getByRole('tab', { name: 'Titles' }).click()
  await dialog.getByRole('radio', { name: 'Right', exact: true }).click()
  // Read in this order, the sample has already turned to the right while the page still has the
  // pane's choice. This is what shows that the draft is separate.
  expect([await titleIn('.sample')(), await titleIn('.paper')()]).toEqual([
    '"EB Garamond" right',
    '"EB Garamond" center',
  ])

  // The first choices are measured by the browser.
  await dialog.getByRole('tab', { name: 'Styles' }).click()
  // Joins the chosen option of every list for one role. Removing the “(default)” mark leaves the
  // bare values, so one string can be compared with the whole row.
  const defaultsOf = async (role: string) => {
    await dialog.getByRole('button', { name: role, exact: true }).click()
    return (await dialog.locator('option:checked').allTextContents()).join(', ').replaceAll(' (default)', '')
  }
  expect(await defaultsOf('Quote')).toBe(
    'EB Garamond, the text’s size, Regular, Upright, As typed, Justified, 1 line, 1 line',
  )
  expect(await defaultsOf('Author line')).toBe(
    'EB Garamond, 1.2 × the text, Regular, Upright, As typed, Centred, none, none',
  )

  await dialog.getByRole('button', { name: 'OK', exact: true }).click()
  await expect.poll(titleIn('.paper')).toBe('"EB Garamond" right')
})
