/*
 * Drives the ordering of printed copies, and the Dashboard's list of orders, through a rendered
 * window whose backend is a table of scripted answers. `open` sets the default answers, a test's
 * own script overrides them, and `main.answer` changes them midway, as events on the server would.
 * The preview window is played by emitting its events. The tests read both the words on screen and
 * the recorded calls, because a call that must not happen, such as a second layout or an early
 * cancel, matters as much as one that must.
 */
import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { ALBANY } from '../../../test/support/backend/printSchema'
import { fakeAccounts } from '../../../test/support/fakeAccounts'
import type { Script } from '../../../test/support/fakeApi'
import { renderWindow, settling } from '../../../test/support/renderWindow'
import { press } from '../../../test/support/screenSteps'
import { refuse } from '../../shared/errors'
import { cleanOrders, type PrintOrder } from '../../shared/orders/printOrders'
import { printPrice } from '../../shared/orders/printPrice'
import { BUILT_IN_POD } from '../../shared/print/podSpec'
import { chooseRow } from '../root/navigation'
import { orderingOf } from './ordering'
import { placedOrdersOf } from './state'
// Loaded ahead, so that no wait below is spent on them.
import '../dashboard/DashboardView'
import '../publish/jobs'
import './PrintOrderDialog'

const ID = '5d1f0c52-58d2-4b7e-9a55-0d7b5b2f6c11'
/**
 * Shares its id with the rows from `order`, so that the payment check finds the approved order in
 * the list.
 */
const APPROVED = { type: 'approved', orderId: ID, totalCents: 4641, pages: 120, copies: 2, shipTo: ALBANY } as const

/**
 * Builds the order through `cleanOrders` from a row with the server's field names, so the tests
 * use what the app itself would read. `more` is spread last and may replace any field, the id
 * included.
 */
function order(status: string, more: object = {}): PrintOrder {
  const row = { id: ID, title: 'Tides', quantity: 2, total_cents: 4641, created_at: '2026-12-21T12:00', status }
  return cleanOrders([{ ...row, ...more }])[0]!
}

async function open(script: Script = {}) {
  const main = fakeAccounts({ kind: 'author' })
  main.answer({
    printSpecs: () => ({ ...BUILT_IN_POD, bleed: 0.25 }),
    // The quote tells 450 pages and the layout below 120, so a test can see which of the two
    // numbers was used.
    printOrderQuote: () => ({ pages: 450, price: printPrice(450, 1), problems: [], shipTo: ALBANY }),
    printOrderTidy: () => null,
    // `at` is the number of layouts asked for so far. It shows when the version was read: 0 means
    // before the layout.
    printOrderVersion: () => ({ fingerprint: '', at: main.calls('publishPrint').length }),
    publishPrint: () => ({ ok: true, file: '/books/Tides/Publish/Tides.pdf', pages: 120 }),
    printOrderMake: () => ({ problems: [], warnings: [] }),
    printOrderPay: () => 'opened',
    printOrderCancel: () => {},
    printOrders: () => [],
    exchangeDashboard: () => ({ books: [], at: 0 }),
    ...script,
  })
  const window = await renderWindow(main)
  return {
    main,
    ...window,
    showDialog: () => settling(() => window.root().openDialog('print-order')),
    fromPreview: (event: Parameters<typeof main.emit<'onPrintOrderPreviewEvent'>>[1]) =>
      settling(() => main.emit('onPrintOrderPreviewEvent', event)),
  }
}

const button = (name: string | RegExp) => screen.findByRole('button', { name })
/**
 * Looks at the text of the whole dialog, where neighbouring elements run together; hence wordings
 * such as `shipping$228.09`.
 */
const says = (words: string) => waitFor(() => expect(screen.getByRole('dialog')).toHaveTextContent(words))

test('the price is told whole and follows the copies, and a double click makes the files once', async () => {
  const { main, showDialog } = await open()
  await showDialog()
  await says('450 pages (from the last proof). $20.96 a copy ($1.00 of it for the pages over 400)')
  await userEvent.tripleClick(screen.getByRole('spinbutton'))
  await userEvent.keyboard('25')
  // 25 was typed, but 10 copies are priced and later ordered. The sum is 199.60 + 10.00 + 18.49 =
  // 228.09.
  await says('10 × $19.96 + $10.00 + $18.49 shipping$228.09')
  await userEvent.clear(screen.getByLabelText('City'))
  await says('Before the preview: Give the city.')
  expect(await button('Preview the Book')).toBeDisabled()
  // Clearing the City field left the focus in it, so these keys land there.
  await userEvent.keyboard('Troy')

  // Holding the layout back keeps the step at `making` while the second click arrives;
  // `makeOrderFiles` returns at once in that step.
  const letGo = main.hold('publishPrint')
  await userEvent.dblClick(await button('Preview the Book'))
  letGo()
  await says('The preview is open in its own window.')
  // The page size shows the bleed from the specs at work: 6.5 by 9.5 is 6 by 9 with 0.25 added on
  // each side.
  expect(main.calls('publishPrint')).toMatchObject([
    [{ pod: { bleed: 0.25 }, css: expect.stringContaining('size: 6.5in 9.5in') }],
  ])
  expect(main.calls('printOrderMake')).toMatchObject([
    [{ quantity: 10, pages: 120, shipTo: { city: 'Troy' }, version: { at: 0 } }],
  ])
})

test('the preview brings a closed dialog back with its own order, and only an approved one is cancelled on closing', async () => {
  const { main, fromPreview } = await open()
  // No dialog is open yet. `onPreview` opens it, takes over the event's copies and address, and
  // makes the files anew.
  await fromPreview({ type: 'remake', copies: 3, shipTo: { ...ALBANY, city: 'Troy' } })
  await says('The preview is open')
  expect(main.calls('printOrderMake')).toMatchObject([[{ quantity: 3, shipTo: { city: 'Troy' } }]])
  // `close` leaves the step alone while it is `previewing`, so the preview can still report back
  // afterwards.
  await userEvent.keyboard('{Escape}')
  expect(screen.queryByRole('dialog')).toBeNull()

  await fromPreview(APPROVED)
  // The preview's closing returns to the form only from `previewing`. After an approval the step
  // must survive it, or the order could not be paid.
  await fromPreview({ type: 'closed' })
  await says('2 copies, mailed to Ada Quill, Albany, NY. $46.41 before any sales tax')
  expect(await button('Pay $46.41')).toBeDisabled()
  expect(main.calls('printOrderCancel')).toEqual([])
  await press('Cancel')
  expect(main.calls('printOrderCancel')).toEqual([[ID]])
})

test('the order’s preview is told which words the copies lack, whoever found it', async () => {
  const { main, fromPreview } = await open({
    publishPrint: () => ({ ok: true, file: 'Tides.pdf', pages: 120, ofWords: ['MISSING LETTERS.'] }),
    readAllChapters: () => main.project().chapters.map((page) => ({ ...page, text: 'Ebb.[^1]\n\n[^1]: And flood.' })),
  })
  await fromPreview({ type: 'remake', copies: 3, shipTo: ALBANY })
  await says('The preview is open')
  // The first sentence arises from the chapters while the job is put together, the second comes
  // with the layout's answer. `makeFiles` joins the two.
  const ofWords = [expect.stringContaining('has footnotes, which were left out'), 'MISSING LETTERS.']
  expect(main.calls('printOrderMake')).toMatchObject([[{ ofWords: expect.arrayContaining(ofWords) }]])
})

test('a failed layout brings the form back with its sentence', async () => {
  // `makeFiles` throws on this answer before it reaches `printOrderMake`, and `makeOrderFiles`
  // then puts the form back with the error.
  const { main, showDialog } = await open({ publishPrint: () => ({ ok: false, error: 'PICTURES MISSING.' }) })
  await showDialog()
  await says('450 pages')
  await press('Preview the Book')
  expect(await screen.findByRole('alert')).toHaveTextContent('PICTURES MISSING.')
  expect(await button('Preview the Book')).toBeEnabled()
  expect(main.calls('printOrderMake')).toEqual([])
})

test('an order that waits for payment must be settled first, and stays while it cannot be removed', async () => {
  const { main, showDialog } = await open({
    printOrderTidy: () => order('awaiting_payment'),
    printOrderBookState: () => ({ state: 'changed', madeAt: Date.parse('2026-12-21T19:05') }),
    printOrderCancel: () => refuse('It has just been paid.'),
  })
  await showDialog()
  await says('2 copies, $46.41, started Dec 21, 2026. It was made from the book as it was on Dec 21, 7:05 PM')
  expect(await button('Preview the Book')).toBeDisabled()
  await press('Order the New Version')
  await says('It has just been paid.')
  // The refused cancel ended `startOver` before it could go on to the files. The order is looked
  // up again, is still there, and so keeps standing in the way.
  expect(main.calls('publishPrint')).toEqual([])
  main.answer({ printOrderCancel: () => {} })
  await press('Order the New Version')
  await says('The preview is open')
})

test('the preview waits until the first list has told of no order that waits for payment', async () => {
  let letGo = () => {}
  // Until this is released `waiting` is undefined, meaning not yet known. Null, meaning no such
  // order, is what frees the button.
  const list = new Promise<null>((resolve) => (letGo = () => resolve(null)))
  const { showDialog } = await open({ printOrderTidy: () => list })
  await showDialog()
  await says('450 pages')
  expect(await button('Preview the Book')).toBeDisabled()
  letGo()
  await waitFor(async () => expect(await button('Preview the Book')).toBeEnabled())
})

test('an order that turns out to be paid no longer stands in the way of the next', async () => {
  const { main, showDialog } = await open({
    printOrderTidy: () => order('awaiting_payment'),
    printOrderBookState: () => ({ state: 'current', madeAt: 1 }),
    printOrderCancel: () => refuse('It has just been paid.'),
  })
  await showDialog()
  await button('Start Over')
  // From here the lookup finds nothing, as after a payment. The refused cancel makes `guarded`
  // look again, which clears the waiting order while the refusal stays on screen.
  main.answer({ printOrderTidy: () => null })
  await press('Start Over')
  await says('It has just been paid.')
  await waitFor(() => expect(screen.getByRole('dialog')).not.toHaveTextContent('waiting for payment'))
  expect(await button('Preview the Book')).toBeEnabled()
})

const PAID = { paid_at: '2026-12-21T13:00' }
const WAITS = 'This window notices the payment by itself.'

// Each row gives what befell the order, the list as then read, and the words expected. The empty
// list appears twice: for a signed-in account it means that the order was cancelled unpaid, but
// after a sign-out it proves nothing, so the step goes on waiting, as it does when the list cannot
// be read.
test.each<[string, () => PrintOrder[], string]>([
  ['paid', () => [order('submitted', PAID)], 'Paid — thank you.'],
  ['gone from the list', () => [], 'nothing was charged'],
  ['not to be read', () => refuse('Offline.'), WAITS],
  ['refunded', () => [order('refunded', PAID)], 'Refunded. The payment was refunded.'],
  ['rejected after payment', () => [order('rejected', PAID)], 'Rejected by the printer. This order could not be'],
  ['cancelled after payment', () => [order('canceled', PAID)], 'Cancelled.'],
  ['signed out', () => [], WAITS],
])('the payment step tells the truth about an order that is %s', async (what, list, words) => {
  const { main, root, fromPreview } = await open({ printOrders: () => [order('awaiting_payment')] })
  await fromPreview(APPROVED)
  await userEvent.click(await screen.findByRole('checkbox', { name: /I hold the rights/ }))
  const letGo = main.hold('printOrderPay')
  await userEvent.dblClick(await button('Pay $46.41'))
  letGo()
  // `learnOf` takes a missing order for an unpaid one only once it has been seen in the list.
  // Without this wait, the row that is gone from the list could not reach its outcome.
  await waitFor(() => expect(orderingOf(root()).step).toMatchObject({ seen: true }))
  // The second click came while `busy` was set, and `guarded` dropped it.
  expect(main.calls('printOrderPay')).toEqual([[ID]])

  main.answer({ printOrders: list })
  if (what === 'signed out') main.state.email = ''
  await act(orderingOf(root()).checkPayment)
  expect(within(screen.getByRole('dialog')).getByRole('status')).toHaveTextContent(words)
})

test('the Dashboard counts and lists what is on its way, filters by book, and keeps the list when a read fails', async () => {
  // Eleven orders: a draft, one awaiting payment, three on their way and six delivered. The
  // Dashboard speaks of 4, the one awaiting payment and the three on their way, so the draft is
  // not counted.
  const orders = [
    order('validated', { id: 'draft' }),
    order('awaiting_payment', { book_id: 'tides' }),
    ...['paid', 'printing', 'shipped'].map((status) => order(status, { id: status, book_id: 'tides' })),
    ...[1, 2, 3, 4, 5, 6].map((number) => order('delivered', { id: `past ${number}`, title: 'Salt' })),
  ]
  const { main, root } = await open({
    printOrders: () => orders,
    printOrderBookState: () => ({ state: 'changed', madeAt: 1 }),
  })
  await settling(() => chooseRow(root(), 'dashboard', 'today'))
  expect(await screen.findByRole('article', { name: 'Printed copies on the way' })).toHaveTextContent('and one more')
  await press('See All 4 Orders')
  await button('Pay for the Earlier Version')

  // The order has been paid behind the window's back: `slice(2)` drops the draft and the unpaid
  // row, and a paid one with the same id takes their place. After the refusal the Remove button
  // must be gone.
  main.answer({
    printOrders: () => [order('paid', { book_id: 'tides' }), ...orders.slice(2)],
    printOrderCancel: () => refuse('It has just been paid.'),
  })
  await press('Remove')
  expect(await screen.findByRole('alert')).toHaveTextContent('It has just been paid.')
  expect(screen.queryByRole('button', { name: 'Remove' })).toBeNull()

  main.answer({ printOrders: () => [orders[1]!, ...orders.slice(2)], printOrderCancel: () => {} })
  await act(() => placedOrdersOf(root()).reload())
  // Now the cancel succeeds but the reading after it fails. The steps below still find the orders
  // read earlier.
  main.answer({ printOrders: () => refuse('Your orders could not be read just now.') })
  await press('Remove')
  expect(await screen.findByRole('alert')).toHaveTextContent('could not be read')
  // The orders titled Salt are all delivered, so nothing is on the way and all six are past.
  await userEvent.selectOptions(screen.getByLabelText('Show'), 'Salt')
  expect(screen.getByText('Nothing on the way for this book.')).toBeVisible()
  await press('Past orders (6)')
  expect(screen.getAllByText('Delivered')).toHaveLength(5)
  await press('Show All 6')
  expect(screen.getAllByText('Delivered')).toHaveLength(6)
})
