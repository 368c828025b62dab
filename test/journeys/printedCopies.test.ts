/*
 * Takes a book through the whole order of printed copies against a stub backend: form, preview,
 * mended pictures, approval, payment and tracking. Two windows share the work, the main one for
 * the form and payment and the preview for the findings. Two pictures start out too small and are
 * replaced on disk halfway, so the same preview must first complain and then pass. At the end the
 * uploaded PDFs are read back and compared with what the preview said.
 */
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { onlineApp } from '../support/backend/onlineApp'
import { ALBANY, addPrintShop } from '../support/backend/printSchema'
import { StubBackend } from '../support/backend/stubBackend'
import { bookToOrder, fillOrderForm, openBook, press } from '../support/orderedBook'
import { greyPng } from '../support/printedBook'
import { readPdf } from '../support/readPdf'

/**
 * Placed by chapter number less one: sharp.png goes into chapter 1 and map.png into chapter 2.
 * Later chapters fall back to an empty string.
 */
const PICTURES = [
  '<!-- ILLUS: sharp.png | The harbour | w=60 | frame=matted | shadow -->',
  '<!-- ILLUS: map.png | w=100 -->',
]

test('from Publish to a paid order, by way of blurred pictures that are replaced', { timeout: 240_000 }, async () => {
  const book = await bookToOrder(4, (chapter) => PICTURES[chapter - 1] ?? '', {
    'Illustrations/sharp.png': greyPng(1200, 800),
    'Illustrations/map.png': greyPng(450, 300),
    'Cover/marsh.png': greyPng(600, 900),
  })
  const backend = new StubBackend()
  const shop = addPrintShop(backend)
  const app = await onlineApp(backend)
  await app.signIn('ada@books.example')
  await openBook(app, book.root)
  await fillOrderForm(app)
  await app.page.getByRole('button', { name: 'More', exact: true }).click()
  expect(await axeFaults(app.page)).toEqual([])
  await press(app.page, 'Preview the Book')

  const preview = await app.window('orderPreview')
  const findings = preview.page.getByRole('listitem').first()
  await preview.page.getByText('The cover: back, spine and front, as one sheet').waitFor()
  // 450 pixels at 100 an inch make map.png 4.5 inches wide in print. The third finding has nothing
  // to do with pictures, so it is the one warning left after they are replaced.
  expect(await preview.page.getByRole('listitem').allInnerTexts()).toEqual([
    expect.stringContaining('would print blurred (100 pixels an inch'),
    expect.stringContaining('The cover: a picture on page 1 would print blurred (97 pixels an inch'),
    expect.stringContaining('The copies come without its spine words.'),
  ])
  // The new window has the keys without a click.
  await preview.frame.keyboard.press('ArrowRight')
  await preview.page.getByText(/^Page 1 of/).waitFor()
  // `findings` is a locator, read at this moment, and its first item is the map's. The page number
  // is kept because the item is gone once the picture is mended.
  const blurredOn = Number(/on page (\d+)/.exec(await findings.innerText())![1])
  await press(preview.page, `Go to page ${blurredOn}`)
  await preview.page.locator(`.print-sheet:has(.finding-mark) [aria-label="Page ${blurredOn}"] canvas`).waitFor()
  expect(await axeFaults(preview.page)).toEqual([])
  // Looking at the preview must not place an order.
  expect(shop.orders).toEqual([])

  // The author closes the dialog to mend the book, and the preview brings it back.
  await app.page.getByRole('button', { name: 'Close', exact: true }).last().click()
  // At the same 4.5 inches, 1500 pixels give about 333 an inch; the cover rises from 97 to about
  // 323.
  book.write({
    'Illustrations/map.png': greyPng(1500, 1000),
    'Cover/marsh.png': greyPng(2000, 3000),
  })
  await press(preview.page, 'Check Again')
  await preview.page.getByText(/^Ready to print: \d+ pages · 1 warning$/).waitFor()
  // Page 7 is a right-hand page, so asking for it shows the spread 6–7.
  await preview.page.getByLabel('Page', { exact: true }).fill('7')
  await preview.page.getByText(/^Pages 6–7 of/).waitFor()
  await press(preview.page, 'Thumbnail View')
  await preview.page.locator('.thumbnails [data-page="3"] canvas').waitFor()
  await preview.closing(() => press(preview.page, 'Approve'))

  await app.page.getByLabel('I hold the rights').check()
  await press(app.page, 'Pay $46.41')
  const { id } = shop.orders[0]!
  // The checkout address carries the order's id, which ties the opened page to the order just
  // made.
  await expect.poll(app.openedAddresses).toEqual([`https://checkout.stripe.com/pay/${id}`])
  // Payment is settled at the backend, not in the app, so the thanks below can only come from the
  // app learning of it.
  shop.settle()
  await app.page.getByText('Paid — thank you.').waitFor()

  const sent = (file: string) => readPdf(backend.objects.get(`print/orders/${id}/${file}.pdf`)!.bytes)
  const [interior, [cover]] = await Promise.all([sent('interior'), sent('cover')])
  // Pages count from 1 and the array from 0. Finding chapter 2 here shows that the preview's page
  // number holds in the uploaded PDF.
  expect(interior[blurredOn - 1]!.body).toMatch(/Chapter\s*2/i)
  // PDF sizes are in points, 72 to the inch. The width grows with the page count: 111 pages would
  // add 0.25 and give 12.56 inches. Two decimals allow an error of 0.005.
  expect(cover!.size[0]! / 72).toBeCloseTo(12.25 + interior.length / 444 + 0.06, 2)
  // The array has one entry, so a second order call would fail here too.
  expect(backend.calls('print-order-create').map(({ body }) => body)).toMatchObject([
    { title: 'Low Tide', quantity: 2, pageCount: interior.length, size: 'trade6x9', address: ALBANY },
  ])

  // Nothing is pressed to close the dialog; it has to leave by itself before the tabs are used.
  await app.page.getByRole('dialog').waitFor({ state: 'detached' })
  await app.page.getByRole('tab', { name: 'Dashboard' }).click()
  await press(app.page, 'See the Order')
  await app.page.getByText('Being printed.').waitFor()
  expect(await axeFaults(app.page)).toEqual([])
})
