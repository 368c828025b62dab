/*
 * Plays both sides of an editing request: the author clicks through the app, while the test
 * changes the server's record as the publisher would. The app is not told of these changes. It
 * notices them when its window regains the focus, or when an action meets a newer quote. The steps
 * build on each other, from request and quote to acceptance and deposit, so their order matters.
 */
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { EDITING_PAYMENT_PAGE, editingServer } from '../support/backend/editingSchema'
import { onlineApp } from '../support/backend/onlineApp'
import { StubBackend } from '../support/backend/stubBackend'
import { tempBook } from '../support/tempBook'

const ADA = 'ada@books.example'

test('from a request to a paid deposit', async () => {
  const backend = new StubBackend()
  const server = editingServer()
  backend.add(server.schema)
  // The build has editing requests off, so only the maker's account sees them, in the publisher's view.
  backend.add({ procedures: { is_house: { run: () => true } } })
  const title = 'A True and Faithful History of the Tides, the Keepers and the Wrecks of the Northern Skerries'
  const book = await tempBook({ 'Chapters/One.md': 'Low water.\n' }, { meta: { title, author: 'Ada Merrow' } })
  const app = await onlineApp(backend)
  const { page } = app
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  // Stands for the user's return to the window, which makes the app ask for the request's present
  // state.
  const comeBack = () => page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await app.signIn(ADA)
  await button('Open Book…').click()
  await app.answerFileDialog(book.root)
  await page.getByText('Low water.').waitFor()

  await app.chooseMenu('View', 'Next View (Author, Editor, Publisher)')
  await page.getByRole('tab', { name: 'Dashboard' }).click()
  await page.getByRole('tab', { name: 'Editing Requests' }).click()
  await button('Request Editing…').click()
  await button('Choose').waitFor()
  // How far the content is wider than its box: 0 means that even the long title causes no sideways
  // scrolling.
  const sideways = (body: HTMLElement) => body.scrollWidth - body.clientWidth
  expect(await page.locator('.dialog > .body').evaluate(sideways)).toBe(0)
  await button('Choose').click()
  await page.getByText('Estimate for this book: $275 (the minimum; 2 words)').waitFor()
  expect(await axeFaults(page)).toEqual([])
  await button('Request a Quote').last().click()
  await page.locator('textarea:focus').fill('Commas, mostly.')
  await button('Send Request').click()
  await page.getByText('Pellow Press has your request').waitFor()

  // This is the server's own record, so changing it in place changes what the app is told next.
  // Amounts are in cents: 50,000 is $500 and 20,000 is $200.
  const request = await server.newest()
  const quote = { status: 'quoted', quote_cents: 50_000, deposit_cents: 20_000, quoted_at: '2026-12-21' }
  Object.assign(request, quote, { quote_version: 1, quote_terms: 'Thirty days.' })
  await comeBack()
  const agreement = page.getByLabel('I have read the terms and agree to them.')
  await agreement.check()
  expect(await axeFaults(page)).toEqual([])

  // New terms arrive while she reads the old ones: her tick does not carry over.
  Object.assign(request, { quote_version: 2, quote_terms: 'Sixty days.' })
  // No focus event has come since the change, so the page still shows version 1 when this is
  // clicked.
  await button('Accept Quote').click()
  await page.getByText('Pellow Press has changed this quote').waitFor()
  await page.getByText('Sixty days.').waitFor()
  expect(await button('Accept Quote').isDisabled()).toBe(true)
  await agreement.check()
  await button('Accept Quote').click()

  await button('Pay $200').click()
  await page.getByText('Stripe’s page is open in your web browser.').waitFor()
  await expect.poll(app.openedAddresses).toEqual([EDITING_PAYMENT_PAGE])
  // The payment is noted on the server first, and the app learns of it only through `comeBack`.
  await server.paymentArrives(request.id)
  await comeBack()
  await page.getByText('Quote $500 · $200 deposit first, then $300 · paid $200, $300 to come').waitFor()
  // With $200 of the $500 paid, the deposit must not be offered again.
  expect(await button('Pay $200').count()).toBe(0)
})
