/*
 * Registers the channels that price, make, pay for, list and remove orders of printed copies.
 * `printOrderMake` builds the files and hands them to the order sessions, which carry on with the
 * preview; payment then goes through `openPayment`, and `listOrders` notices when it is over.
 * Handlers that change an order begin with `ready`, so its refusals apply to all of them. The
 * pending payments and the openings under way are kept in memory only, so they end with the app.
 */
import { bookId, knownBookId } from '../../core/book/settings/bookSettings'
import { bookFingerprint } from '../../core/orders/fingerprint'
import type { ProjectRecord } from '../../shared/book/project'
import { errorText, refuse } from '../../shared/errors'
import { asId } from '../../shared/ids'
import { verdictOf } from '../../shared/orders/findings'
import { isDraft, type OrderBookState, type PrintOrder } from '../../shared/orders/printOrders'
import { cleanCopies, cleanPageCount, printPrice } from '../../shared/orders/printPrice'
import { cleanShipTo } from '../../shared/orders/shipTo'
import type { PodSpec } from '../../shared/print/podSpec'
import { luluChecks } from '../../shared/print/printerChecks'
import { asRecord } from '../../shared/values'
import { designForPrint } from '../cover/outputs'
import type { Host } from '../host'
import { lastPageCount } from '../print/pageCount'
import { makeOrderFiles, NO_INTERIOR } from './orderFiles'
import { makeOrderSessions } from './orderSession'
import { printBackend } from './printBackend'
import { logForDevelopers } from './serverCalls'

/**
 * Thirty minutes in milliseconds. An older payment is no longer reported, though its entry stays
 * until it is replaced or deleted.
 */
const PENDING_MS = 30 * 60_000
const NO_BOOK = 'Open the book first.'
const NO_COVER =
  'Design the cover first, in the Cover tab, or upload a finished cover file there: the printed book’s wrap (back, spine and front) is made from it.'

/** `podSpec` tells the printer's current spec. */
export function registerPrintOrders(host: Host, podSpec: () => PodSpec): void {
  const { handle, book, settings } = host
  const server = printBackend(host)
  const sessions = makeOrderSessions(host, server, cancel)
  /** The payment page that each account opened last, by its e-mail address. */
  const pending = new Map<string, { orderId: string; since: number }>()
  /** By order, so that a double click opens one page. */
  const paymentOpening = new Map<string, Promise<'opened'>>()

  // Lower case, so that the same address in another spelling finds the same entry in `pending`.
  const accountKey = async () => (await host.accountStatus()).email.toLowerCase()

  async function accountProblems(): Promise<string[]> {
    const { on, signedIn } = await host.accountStatus()
    if (!on) return ['This copy of the app has no accounts server, so nothing is for sale in it.']
    return signedIn ? [] : ['Sign in first.']
  }

  /** The guard of every step that changes an order. */
  async function ready(): Promise<ProjectRecord> {
    // The order of the checks decides which sentence is shown: a review copy first, then a missing
    // book, where a journal counts as none, and the account last.
    const project = book.get()
    if (await host.outputOff())
      refuse('This is a copy sent to you for review: printed copies are the author’s to order.')
    if (!project || project.journalOnly) refuse(NO_BOOK)
    const [problem] = await accountProblems()
    return problem ? refuse(problem) : project
  }

  // The failure is logged and thrown again, so the caller learns of it and the pending payment
  // stays. It is dropped only after the server has removed the order.
  async function cancel(orderId: string): Promise<void> {
    const log = (outcome: string) => logForDevelopers(host, 'print', orderId.slice(0, 8), outcome)
    await server.cancel(orderId).catch((failure) => {
      log(`not removed: ${errorText(failure)}`)
      throw failure
    })
    log('removed')
    for (const [account, payment] of pending) if (payment.orderId === orderId) pending.delete(account)
  }

  async function openPayment(orderId: string): Promise<'opened'> {
    // Read before the checkout call, so the payment is noted for the account that asked, even if
    // another signs in while the server answers.
    const account = await accountKey()
    const address = await server.checkout(orderId)
    if (address) {
      // A page that did not open ends here, before the payment is noted as pending or the session
      // is told of it.
      if ((await host.openInBrowser(address, host.window.get())) === 'not-opened')
        refuse('The payment page did not open. Try again, or use Copy Link and paste it into your web browser.')
      pending.set(account, { orderId, since: Date.now() })
    }
    // Reached without an address too, so the order counts as opened for payment even where there
    // was no page to show.
    sessions.markPaymentOpened(orderId)
    return 'opened'
  }

  async function listOrders(): Promise<PrintOrder[]> {
    const { on, signedIn } = await host.accountStatus()
    if (!on || !signedIn) return []
    const account = await accountKey()
    const orders = (await server.orders()).filter(({ status, paidAt }) => status !== 'canceled' || paidAt)
    // An order missing from the list has no status here and leaves the entry alone.
    // `awaiting_payment` and `validated` both count as unpaid; with `paid`, for example, the entry
    // goes.
    const { status } = orders.find(({ id }) => id === pending.get(account)?.orderId) ?? {}
    if (status && status !== 'awaiting_payment' && status !== 'validated') pending.delete(account)
    logForDevelopers(
      host,
      'print',
      orders.map((order) => `${order.id.slice(0, 8)} ${order.status}`).join(', ') || 'none',
    )
    return orders
  }

  // Collects every problem instead of refusing at the first, so the dialog can show them together.
  // Without a given page count it takes the last one known for the open book.
  handle('printOrderQuote', async (given, quantity = 1) => {
    const project = book.get()
    const pages = cleanPageCount(given ?? (project && (await lastPageCount(project.folder))))
    const problems = project ? luluChecks(pages, project.pageSetup, podSpec()) : [NO_BOOK]
    // A design that cannot be read is treated like a missing one.
    if (project && !(await designForPrint(project).catch(() => null))) problems.push(NO_COVER)
    // First, since no change to the book helps against them.
    problems.unshift(...(await accountProblems()))
    return { pages, price: printPrice(pages, quantity), problems, shipTo: (await settings.get()).printAddress ?? null }
  })

  handle('printOrderVersion', async () => {
    // The time is taken before the book is read, so a change made during the reading is not older
    // than `at`.
    const at = Date.now()
    return { fingerprint: await bookFingerprint(book.current()), at }
  })

  handle('printOrderMake', async (given) => {
    const request = asRecord(given)
    const project = await ready()
    const { folder, meta, pageSetup } = project
    // Making the files takes a while, so the epoch and the printer's figures are noted here and
    // compared again before anything is sent.
    const epoch = host.account.accountEpoch()
    const pod = podSpec()
    const pageCount = cleanPageCount(request.pages) || refuse(NO_INTERIOR)
    const [refusal] = luluChecks(pageCount, pageSetup, pod)
    if (refusal) refuse(refusal)
    const cleaned = cleanShipTo(request.shipTo)
    const address = cleaned.ok ? cleaned.shipTo : refuse(cleaned.problems[0] ?? '')
    // A book has no id until something needs one. The open record learns of it only at the next load.
    const id = await bookId(folder)
    const files = await makeOrderFiles(host, project, request, pageCount, pod)
    // The address is saved before the check that the book is still open, so it is kept for next
    // time even if that check fails. It is not saved once the account has changed.
    if (epoch === host.account.accountEpoch()) await settings.update({ printAddress: address })
    book.assertOpen(folder)
    if (epoch !== host.account.accountEpoch()) refuse('The account changed while the files were being made.')
    // Compared as text, since two objects with equal figures would still differ by identity.
    if (JSON.stringify(pod) !== JSON.stringify(podSpec()))
      refuse('The printer’s figures changed while the files were being made. Please try again.')

    const { title, author } = meta
    const quantity = cleanCopies(request.quantity)
    await sessions.start(
      { bookId: id, title, author, quantity, pageCount, size: pageSetup.size, address },
      files,
      asRecord(request.version),
    )
    return verdictOf(files.shown.findings)
  })

  handle('printOrderTidy', async () => {
    const ownId = await knownBookId((await ready()).folder)
    const orders = (await listOrders()).filter((order) => order.bookId === ownId)
    // Leaves out an order that a session may still own, or tidying would remove the one shown in
    // the preview.
    const leftOver = orders.filter((order) => isDraft(order) && !sessions.mayOwn(order.id))
    // One failed removal neither stops the others nor fails the tidying.
    await Promise.allSettled(leftOver.map(({ id }) => cancel(id)))
    return orders.find(({ status }) => status === 'awaiting_payment') ?? null
  })

  handle('printOrderPay', async (given) => {
    await ready()
    const orderId = asId(given) ?? refuse('Start the order first.')
    // Nothing is awaited between looking up the opening and storing it, so two clicks cannot both
    // start one. It is deleted on success and failure alike, so a later click tries anew.
    const opening = paymentOpening.get(orderId) ?? openPayment(orderId).finally(() => paymentOpening.delete(orderId))
    paymentOpening.set(orderId, opening)
    return opening
  })

  handle('printOrderPending', async () => {
    const payment = pending.get(await accountKey())
    return payment && Date.now() - payment.since <= PENDING_MS ? payment : null
  })

  handle('printOrderCancel', async (given) => {
    await ready()
    const orderId = asId(given) ?? refuse('No order was named.')
    await cancel(orderId)
    // Only after the server has agreed: if the removal fails, the session still knows the order.
    sessions.forget(orderId)
  })

  handle('printOrderBookState', async (orderId): Promise<OrderBookState> => {
    const project = book.get()
    const made = asId(orderId) ? (await settings.get()).orderBooks?.[orderId] : undefined
    // Unknown if no record of the order exists, no book is open, or another book is open. The time
    // of making is still told where there is one.
    if (!made || !project || (await knownBookId(project.folder)) !== made.bookId)
      return { state: 'unknown', madeAt: made?.at ?? null }
    return { state: (await bookFingerprint(project)) === made.fingerprint ? 'current' : 'changed', madeAt: made.at }
  })

  handle('printOrders', listOrders)

  handle('printOrderOpenTracking', async (url) => {
    // Opens an address only if one of the account's own orders lists it. Any other is ignored
    // without an error.
    const isOwn = (await server.orders()).some(({ tracking }) => tracking?.urls.includes(url))
    if (isOwn) await host.openInBrowser(url, host.window.get())
  })
}
