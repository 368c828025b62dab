/*
 * Runs the print order channels of a test host against a backend, a shell and a printer whose
 * answers each test sets. Most tests begin with `ordering`, which signs an account in, opens a
 * printable book and returns the controls. `make` then sends an order through the app's own
 * channels, `reaches` waits for the preview window to report a state, and `told` reads what the
 * main window heard back. The shop's order statuses and the recorded backend calls show what the
 * server was left with. The last test runs without that backend, from environment variables alone.
 */
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { fastForwardTimers, onlineHost } from '../../../test/support/backend/onlineHost'
import { ALBANY, addPrintShop } from '../../../test/support/backend/printSchema'
import { coverOf } from '../../../test/support/covers'
import { blankPdf } from '../../../test/support/pdfs'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { testHost } from '../../../test/support/testHost'
import { readPdfFacts } from '../../core/orders/pdfFacts'
import { DEVELOPMENT_CODE } from '../../shared/account/signInCode'
import { makeOrderPreviewApi } from '../../shared/channels/orderPreviewWindow'
import type { Sheet } from '../../shared/cover/sheet'
import type { OrderPreviewStatus, OrderRequest } from '../../shared/orders/preview'

// The worker needs a build, and the cover a browser. The journey has both.
vi.mock('../../core/workers', () => ({
  workerFile: () => '',
  // The job runs in this process with the real `readPdfFacts`, so page counts and sizes are still
  // read from the actual PDF bytes.
  withWorker: (_: string, job: (reader: object) => unknown) => job({ readPdfFacts }),
}))
vi.mock('../cover/render', () => ({
  // The blank page takes the sheet's own width and height, so a test can check the spine by
  // measuring the stored cover.
  sheetPdf: (_host: unknown, _project: unknown, { width, height }: Sheet) => blankPdf(1, width, height),
  sheetJpeg: async () => Uint8Array.of(1),
}))

const ADA = 'ada@books.example'
const BOOK_ID = '7b0c1f52-58d2-4b7e-9a55-0d7b5b2f6c11'
const NO_INTERIOR = 'Make the interior first (Publish → Printed copies).'
/**
 * Forty pages of 6.25 × 9.25 in, the size the printer asks for with this book. The bytes are made
 * once and shared, so a test can compare the stored file with them.
 */
const INTERIOR = await blankPdf(40, 6.25, 9.25)

/**
 * `meta` is spread last, so `{ id: undefined }` overrides the fixed id and gives a book without
 * one.
 */
function orderableBook(meta: object = {}) {
  return tempBook(
    {
      ...chapterFiles('One'),
      'Cover/cover-design.json': JSON.stringify(coverOf()),
      'Publish/interior.pdf': INTERIOR,
    },
    { meta: { id: BOOK_ID, title: 'Low Tide', ...meta } },
  )
}

async function ordering(meta?: object) {
  const [app, book] = await Promise.all([onlineHost(), orderableBook(meta)])
  const shop = addPrintShop(app.backend)
  await app.signIn(ADA)
  app.host.book.set(book.project)
  // Looked up anew on each call, because a later making can open another preview. A closed window
  // stays in the list, so its `closed` flag and past events can still be read.
  const preview = () => app.shell.windows.findLast(({ options }) => options.page === 'orderPreview')!
  const status = () => preview().events('order-preview-status').at(-1) as OrderPreviewStatus
  const interiorFile = join(book.root, 'Publish/interior.pdf')
  return {
    ...app,
    book,
    shop,
    preview,
    status,
    page: () => makeOrderPreviewApi(preview().transport),
    // Takes the version first, as the handler expects the state of the book from before the files
    // were made. `more` is spread last, so a test can replace any field, even the file or the page
    // count.
    async make(more?: Partial<OrderRequest>) {
      const version = await app.api.printOrderVersion()
      return app.api.printOrderMake({ quantity: 2, shipTo: ALBANY, interiorFile, pages: 40, version, ...more })
    },
    // Looks only at the newest status each time it polls, so it suits states that last. One that
    // is quickly replaced could be missed.
    reaches: (state: OrderPreviewStatus['state']) => vi.waitUntil(() => status().state === state),
    told: () => app.window.events('print-order-preview-event'),
  }
}

describe('making an order', () => {
  test('sends the very files, with a spine for this page count, and is approved at the printer’s total', async () => {
    const { api, backend, shop, make, reaches, page, preview, told, book, window } = await ordering()
    // The printer counts 42 pages in a file of 40, so the test can tell whose count is used where:
    // the cover is sized by 40, while the approval reports 42.
    shop.printer.says.push({ ok: true, totalCents: 4700, pageCount: 42 })
    // Holding the check keeps the preview short of `ready`, so the approval sent meanwhile must
    // have no effect. The empty `told()` below proves it.
    const checking = backend.hold('print-validate')
    expect(await make()).toEqual({ problems: [], warnings: [] })
    await checking.arrived
    page().approve()
    checking.letGo()
    await reaches('ready')
    // Only the preview's own page can approve.
    makeOrderPreviewApi(window.transport).approve()
    expect(told()).toEqual([])

    const orderId = String(shop.orders[0]!.id)
    const stored = (file: string) => new Uint8Array(backend.objects.get(`print/orders/${orderId}/${file}.pdf`)!.bytes)
    expect(stored('interior')).toEqual(INTERIOR)
    // 40 / 444 + 0.06 is about 0.150, so the width is about 12.400. With the printer's 42 pages it
    // would be some 0.0045 more, which a comparison to three decimals notices.
    expect((await readPdfFacts(stored('cover'))).pages[0]!.width).toBeCloseTo(12.25 + 40 / 444 + 0.06, 3)

    page().approve()
    // The approval must come before the closing, and each just once, although `approve` was called
    // three times in all.
    expect(told()).toEqual([
      { type: 'approved', orderId, totalCents: 4700, pages: 42, copies: 2, shipTo: ALBANY },
      { type: 'closed' },
    ])
    expect(preview().closed).toBe(true)
    expect(await api.printOrderQuote()).toMatchObject({ problems: [], shipTo: ALBANY })
    expect((await api.printOrderBookState(orderId)).state).toBe('current')
    // The order keeps the fingerprint of the book it was made from, so one edited chapter is
    // enough to turn `current` into `changed`.
    book.write({ 'Chapters/One.md': 'changed' })
    expect((await api.printOrderBookState(orderId)).state).toBe('changed')
    // Closing the preview by approving must not remove the order, as closing it by opening another
    // book does.
    expect(backend.calls('print-order-cancel')).toEqual([])
  })

  test('refuses bad requests, and every file but a PDF that really lies under Publish', async () => {
    const { make, book, backend, shell } = await ordering()
    // `text.pdf` has the right name and the wrong content, `pdf.txt` the reverse. Each must be
    // refused on its own ground.
    book.write({ 'beside.pdf': INTERIOR, 'Publish/text.pdf': 'words', 'Publish/pdf.txt': INTERIOR })
    symlinkSync(join(book.root, 'beside.pdf'), join(book.root, 'Publish/link.pdf'))
    // The path is put together as text below, since `join` would resolve `Publish/../beside.pdf`
    // and the test would no longer cover the `..` form.
    for (const file of [
      'beside.pdf',
      'Publish/../beside.pdf',
      'Publish/link.pdf',
      'Publish/text.pdf',
      'Publish/pdf.txt',
      'Publish/none.pdf',
    ])
      await expect(make({ interiorFile: `${book.root}/${file}` })).rejects.toThrow(NO_INTERIOR)
    // Zero pages count as no interior at all, whereas 20 is a real count that the printer's
    // minimum of 32 turns down.
    await expect(make({ pages: 0 })).rejects.toThrow(NO_INTERIOR)
    await expect(make({ pages: 20 })).rejects.toThrow('need at least 32 pages')
    // City and phone are both blank, but only the first problem is told.
    await expect(make({ shipTo: { ...ALBANY, city: '', phone: '' } })).rejects.toThrow('Give the city.')
    // The one window is the main one: a refused request opens no preview and creates no order on
    // the server.
    expect(shell.windows).toHaveLength(1)
    expect(backend.calls('print-order-create')).toEqual([])
  })

  test('a book that never needed an id gets one, by which its unpaid order is found again', async () => {
    // The id must be written to the book while the order is made. Tidying and the book state both
    // compare the order's book id with the one stored in the folder, and would find nothing
    // otherwise.
    const { api, make, reaches, shop } = await ordering({ id: undefined })
    await make()
    await reaches('ready')
    const id = String(shop.orders[0]!.id)
    await api.printOrderPay(id)
    expect(await api.printOrderTidy()).toMatchObject({ id })
    expect((await api.printOrderBookState(id)).state).toBe('current')
  })

  test('a right-to-left book is warned of its words, its page order, and of a cover that is bound on the other side', async () => {
    const { make, book } = await ordering({ language: 'he' })
    book.write({ 'Cover/cover-design.json': JSON.stringify(coverOf([], { bound: 'left' })) })
    // The caller's own `ofWords` come first, then the warnings found in the files. The comparison
    // is exact, so an additional warning would fail it too.
    expect((await make({ ofWords: ['Words are cut off.'] })).warnings).toEqual([
      'Words are cut off.',
      expect.stringContaining('this file has the first page first'),
      expect.stringContaining('its cover is bound on the left'),
    ])
  })

  test('the preview closes with its account', async () => {
    const { api, make, reaches, preview } = await ordering()
    await make()
    await reaches('ready')
    // Asking for the status changes no account, so the preview has to survive it. Only signing out
    // closes it.
    await api.accountStatus(true)
    expect(preview().closed).toBe(false)
    await api.accountSignOut()
    expect(preview().closed).toBe(true)
  })

  test('a draft that was approved before signing out is tidied away after signing in again', async () => {
    const { api, make, reaches, page, shop, signIn, host, book } = await ordering()
    await make()
    await reaches('ready')
    page().approve()
    await api.accountSignOut()
    await signIn(ADA)
    // Tidying refuses without an open book, and considers only orders that carry this book's id.
    host.book.set(book.project)
    await api.printOrderTidy()
    expect(shop.statuses()).toEqual(['canceled'])
  })

  test('a problem keeps the files off the server, and Check Again asks for new ones', async () => {
    const { make, book, backend, page, status, told } = await ordering()
    // The pages are 6 × 9 in instead of 6.25 × 9.25, so the app itself finds the fault before an
    // order is created.
    book.write({ 'Publish/interior.pdf': await blankPdf(40, 6, 9) })
    expect((await make()).problems).toEqual([expect.stringContaining('the printer needs 6.25 in × 9.25 in')])
    expect(status().state).toBe('app-problems')
    page().approve()
    page().checkAgain()
    // The single event shows that `approve` did nothing in this state, and that the remake keeps
    // the copies and the address of the first request.
    expect(told()).toEqual([{ type: 'remake', copies: 2, shipTo: ALBANY }])
    expect(backend.calls('print-order-create')).toEqual([])
  })

  test.each([
    ['cover.pdf', 'The cover could not be sent to the server: Down.', true],
    ['print-validate', 'The server could not be reached. Try again in a moment.', false],
  ])('after %s failed, Check Again does what is left', async (call, text, remakes) => {
    const { make, backend, page, reaches, status, told } = await ordering()
    // Only the next call fails, so a repeated one succeeds. The body has `message` but no `error`,
    // which is why a failed function call is told in the general sentence.
    backend.answerNext(call, () => Response.json({ message: 'Down.' }, { status: 500 }))
    await make()
    await reaches('error')
    expect(status()).toEqual({ state: 'error', text })
    page().checkAgain()
    // After a failed upload the preview only asks the main window for a remake, which nobody here
    // answers, so it stays at `error`. After a failed check it asks the printer again by itself.
    await reaches(remakes ? 'error' : 'ready')
    expect(told()).toMatchObject(remakes ? [{ type: 'remake' }] : [])
  })

  test('asks a slow printer twenty times, and passes on its refusal after Check Again', async () => {
    const { make, backend, shop, page, reaches, status } = await ordering()
    // Twenty undecided answers use up the first round, so the refusal is left for Check Again. The
    // 4 among the problems is no text and must be dropped.
    shop.printer.says.push(...Array(20).fill({ stillChecking: true }), { problems: ['Too thin.', 4] })
    fastForwardTimers()
    await make()
    // Each poll moves the fake clock on by 15 seconds, so the pauses between the questions take no
    // real time.
    await vi.waitUntil(() => vi.advanceTimersByTimeAsync(15_000).then(() => status().state === 'error'))
    expect(backend.calls('print-validate')).toHaveLength(20)
    page().checkAgain()
    await reaches('printer-problems')
    expect(status()).toMatchObject({ problems: ['Too thin.'] })
  })

  test.each(['print-order-create', 'interior.pdf', 'print-validate'])(
    'a second making during %s removes the first order and ignores its late answer',
    async (call) => {
      const { make, backend, shop, page, reaches, told, shell } = await ordering()
      // The first making is stopped at one of three stages, and let go only when the second is
      // ready. Its late answer must neither change the preview nor leave an order behind.
      const first = backend.hold(call)
      await make({ quantity: 1 })
      await first.arrived
      await make({ quantity: 3 })
      await reaches('ready')
      first.letGo()
      await vi.waitFor(() => expect(shop.statuses()).toEqual(['canceled', 'validated']))
      page().approve()
      expect(told()[0]).toMatchObject({ orderId: shop.orders[1]!.id, totalCents: 6787 })
      // Closed windows stay listed, so two windows in all mean that the second making used the
      // preview already open.
      expect(shell.windows).toHaveLength(2)
    },
  )

  test('tidying spares the order in the preview; opening another book closes the preview and removes it', async () => {
    const { api, host, make, shop, reaches, preview } = await ordering()
    shop.place(ADA, { book_id: BOOK_ID, status: 'validated' })
    shop.place(ADA, { book_id: 'another', status: 'draft' })
    const waiting = shop.place(ADA, { book_id: BOOK_ID, status: 'awaiting_payment' })
    await make()
    await reaches('ready')
    expect(await api.printOrderTidy()).toMatchObject({ id: waiting.id })
    // In the order of placing: the old draft of this book goes, another book's draft and the
    // unpaid order stay, and so does the order now in the preview.
    expect(shop.statuses()).toEqual(['canceled', 'draft', 'awaiting_payment', 'validated'])

    host.book.set((await tempBook()).project)
    expect(preview().closed).toBe(true)
    // The window closes at once, but the order is removed by a server call that ends later, hence
    // the wait.
    await vi.waitFor(() => expect(shop.statuses().at(-1)).toBe('canceled'))
  })
})

describe('paying and following', () => {
  test('a double click opens one page, and that order outlasts the next making', async () => {
    const { api, shell, shop, make, reaches, page } = await ordering()
    await make()
    await reaches('ready')
    page().approve()
    const orderId = String(shop.orders[0]!.id)
    // Both calls share one opening, so both report `opened` while the shell sees a single address.
    expect(await Promise.all([api.printOrderPay(orderId), api.printOrderPay(orderId)])).toEqual(['opened', 'opened'])
    expect(shell.openedAddresses).toEqual([`https://checkout.stripe.com/pay/${orderId}`])
    expect(await api.printOrderPending()).toMatchObject({ orderId })

    await make()
    await reaches('ready')
    expect(shop.statuses()).toEqual(['awaiting_payment', 'validated'])
    shop.orders[0]!.status = 'paid'
    // Listing the orders is what clears the pending payment, once the order is seen to be past
    // payment.
    await api.printOrders()
    expect(await api.printOrderPending()).toBeNull()
  })

  test('opens neither a payment page elsewhere nor a tracking page that is not the account’s', async () => {
    const { api, backend, shell, shop } = await ordering()
    const { id } = shop.place(ADA, { status: 'shipped', tracking: { urls: ['https://post.example/mine'] } })
    shop.place('eve@books.example', { status: 'shipped', tracking: { urls: ['https://post.example/hers'] } })
    // In turn: not https, a name that merely ends in the right letters, a host placed after an
    // `@`, and a value that is no text.
    for (const url of [
      'http://checkout.stripe.com/',
      'https://notstripe.com/',
      'https://stripe.com@evil.example/',
      7,
    ]) {
      backend.answerNext('print-checkout', () => Response.json({ url }))
      await expect(api.printOrderPay(String(id))).rejects.toThrow('That is not a Stripe address.')
    }
    await expect(api.printOrderPay(String(shop.settle().id))).rejects.toThrow('That order cannot be changed.')
    // An address that is not among the account's own orders is passed over without an error, so
    // only the list of opened ones shows the difference.
    for (const whose of ['hers', 'mine']) await api.printOrderOpenTracking(`https://post.example/${whose}`)
    expect(shell.openedAddresses).toEqual(['https://post.example/mine'])
  })

  test('the list hides what was removed unpaid, fails aloud, and is empty when signed out', async () => {
    const { api, backend, shop, make } = await ordering()
    // Only `paid_at` tells the two canceled orders apart: the one that was paid for stays in the
    // list.
    shop.place(ADA, { status: 'canceled' })
    const { id } = shop.place(ADA, { status: 'canceled', paid_at: '2026-12-01' })
    expect(await api.printOrders()).toMatchObject([{ id }])
    // A failed reading must not look like an account without orders, while being signed out does
    // give an empty list.
    backend.failNext('print_orders', 500, 'Down.')
    await expect(api.printOrders()).rejects.toThrow('Your orders could not be read just now.')
    await api.accountSignOut()
    expect(await api.printOrders()).toEqual([])
    await expect(make()).rejects.toThrow('Sign in first.')
    // The dialog says so before it asks for an address.
    expect((await api.printOrderQuote()).problems).toEqual(['Sign in first.'])
  })
})

test.each([
  ['1', 'ready'],
  ['', 'error'],
])('the development account needs no server: with MRVA_PRINT_FAKE=%j an order ends %s', async (pretend, state) => {
  const MRVA_PRINT_FAKE_ORDERS = JSON.stringify([{ id: 'a', status: 'printing' }])
  const variables = { MRVA_ACCOUNT_FAKE: '1', MRVA_PRINT_FAKE: pretend, MRVA_PRINT_FAKE_ORDERS }
  const [{ api, host, shell }, book] = await Promise.all([testHost({ variables }), orderableBook()])
  await api.accountSendCode(ADA)
  await api.accountVerify(ADA, DEVELOPMENT_CODE)
  host.book.set(book.project)
  const interiorFile = join(book.root, 'Publish/interior.pdf')
  // Making the order succeeds in both cases. The difference shows only later, in the status sent
  // to the preview, which is the second window.
  await api.printOrderMake({
    quantity: 1,
    shipTo: ALBANY,
    interiorFile,
    pages: 40,
    version: await api.printOrderVersion(),
  })
  await vi.waitFor(() => expect(shell.windows[1]!.events('order-preview-status').at(-1)).toMatchObject({ state }))
  expect(await api.printOrders()).toMatchObject([{ id: 'a' }])
})
