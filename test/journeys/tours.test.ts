/*
 * Takes the guided tours by keyboard and mouse and checks that each step appears and that the
 * window is afterwards as it was. A shared walk reads the current step from the tour's card,
 * presses on until no card is left, and returns the steps it met. One test begins with an account
 * already signed in, the other types an address and a code first, after which the tour has to open
 * by itself.
 */
import { expect, test } from 'vitest'
import { DEVELOPMENT_CODE } from '../../src/shared/account/signInCode'
import { axeFaults } from '../support/axe'
import { type App, launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

const ACCOUNT = { MRVA_ACCOUNT_FAKE: '1', MRVA_CLUB_FAKE: '1' }
/**
 * With an address given, the application starts signed in. Without it, the form for the address
 * comes first.
 */
const SIGNED_IN = { ...ACCOUNT, MRVA_ACCOUNT_FAKE_EMAIL: 'ada@example.com' }

/**
 * Gives undefined when no tour is on the screen, which is what ends the walk.
 */
const stepOf = ({ page }: App) => page.evaluate(() => document.querySelector('.tour')?.getAttribute('data-tour-step'))

/** Goes through the running tour by keyboard, and returns its steps' ids. */
async function walk(app: App): Promise<string[]> {
  const card = app.page.locator('.tour[data-tour-step]')
  await card.waitFor()
  // The card tells its place as in "1 of 9", and the number after "of" is the count that the walk
  // must reach.
  const total = /of (\d+)/.exec(await card.innerText())![1]
  const seen: string[] = []
  for (let id = await stepOf(app); id; id = await stepOf(app)) {
    seen.push(id)
    // Waits until the step's main button has the focus, so that the key goes to the card of this
    // step and not to one that is still changing.
    await card.locator('.primary:focus').waitFor()
    await app.frame.keyboard.press('ArrowRight')
    // The loop must not read the same step twice, so it goes on only after the id has changed or
    // the card has gone.
    await expect.poll(() => stepOf(app)).not.toBe(id)
  }
  // A step whose target has lost its marker would be skipped without a word.
  expect(seen).toHaveLength(Number(total))
  return seen
}

test('both tours find every part they tell of, change nothing, and put the window back', async () => {
  const book = await tempBook({ 'Chapters/One.md': 'Low water.\n' })
  const app = await launchApp({ env: SIGNED_IN })
  const { page } = app
  await page.getByRole('button', { name: 'Open Book…' }).click()
  await app.answerFileDialog(book.root)
  await page.locator('.ProseMirror:focus').waitFor()

  await app.chooseMenu('Help', 'Take the Tour')
  await page.getByRole('dialog', { name: 'Welcome to Folvane' }).waitFor()
  expect(await axeFaults(page)).toEqual([])
  // Chosen while the tour is open, this must have no effect: the page with "Low water." has the
  // focus again at the end.
  await app.chooseMenu('File', 'New Chapter')
  expect((await walk(app)).join(' ')).toMatch(
    /^welcome areas area-dashboard .* shelf sidebar .* area-club .* book-pages behind book toolbar page status check profile settings help$/,
  )
  await page.locator('.ProseMirror:focus', { hasText: 'Low water.' }).waitFor()
  // The Club tab still bears its "New", so a tour that passes through it does not count as a
  // visit.
  await page.getByRole('tab', { name: /^Club ?New$/ }).waitFor()

  await page.locator('.sb-settings').click()
  await page.getByRole('button', { name: 'Take a Tour' }).click()
  expect(await walk(app)).toHaveLength(9)
  // The second time the tour is broken off at its first step. Escape may end only the tour,
  // leaving the settings open on their tab with the focus on the button that began it; the next
  // Escape closes the settings.
  await page.getByRole('button', { name: 'Take a Tour' }).click()
  await page.getByRole('dialog', { name: 'Two kinds of settings' }).waitFor()
  await app.frame.keyboard.press('Escape')
  await page.getByRole('tab', { name: 'Colors & Text Size', selected: true }).waitFor()
  await page.getByRole('button', { name: 'Take a Tour' }).and(page.locator(':focus')).waitFor()
  await app.frame.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

test('a new author is shown around after her first sign-in', async () => {
  const app = await launchApp({ env: ACCOUNT })
  const { page } = app
  await page.locator('[autocomplete="email"]:focus').waitFor()
  await app.frame.keyboard.type('ada@example.com\n')
  await page.locator('[autocomplete="one-time-code"]:focus').waitFor()
  // The line break sends the code, as it sent the address before.
  await app.frame.keyboard.type(`${DEVELOPMENT_CODE}\n`)
  await page.getByRole('dialog', { name: 'Welcome to Folvane' }).waitFor()
  await page.getByRole('button', { name: 'Next' }).click()
  await page.getByRole('dialog', { name: 'Start a book' }).waitFor()
  // Ending the tour at its second step has to remove the dialog altogether and not lead on to a
  // third.
  await page.getByRole('button', { name: 'End the tour' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})
