// The one order in the making. While the author looks through its preview, it is created on the server, uploaded and
// checked by the printer. Every step first asks whether its session is still the current one.

import { errorText, refuse } from '../../shared/errors'
import { cleanOrderBooks } from '../../shared/orders/orderBooks'
import type { OrderPreviewEvent, OrderPreviewStatus } from '../../shared/orders/preview'
import { printPrice } from '../../shared/orders/printPrice'
import type { Host } from '../host'
import type { OrderFiles } from './orderFiles'
import { openPreviewWindow, type PreviewWindow } from './previewWindow'
import type { NewOrder, PrintBackend } from './printBackend'
import { logForDevelopers } from './serverCalls'

const PRINTER_ROUNDS = 20
const PRINTER_WAIT_MS = 15_000

interface OrderSession {
  order: NewOrder
  accountEpoch: number
  status: OrderPreviewStatus
  /** Empty until the server has created the order. */
  orderId: string
  uploaded?: true
  approved?: true
  /** Its payment page was opened, so it must never be removed unasked. */
  paymentOpened?: true
  /** Counts the calls of `askPrinter`. Only the last goes on polling. */
  polls: number
}

/** `cancel` removes an unpaid order from the server. */
export function makeOrderSessions(host: Host, server: PrintBackend, cancel: (orderId: string) => Promise<void>) {
  let session: OrderSession | undefined
  let preview: PreviewWindow | undefined

  const ofThisAccount = ({ accountEpoch }: OrderSession) => accountEpoch === host.account.accountEpoch()
  const isCurrent = (mine: OrderSession) => mine === session && ofThisAccount(mine)
  const formOf = ({ order }: OrderSession) => ({ copies: order.quantity, shipTo: order.address })

  function tell(mine: OrderSession, status: OrderPreviewStatus): void {
    if (!isCurrent(mine)) return
    logForDevelopers(host, 'print', mine.orderId.slice(0, 8), status.state)
    mine.status = status
    preview?.tell(status)
  }

  /** A draft that stays behind goes when the order dialog opens next. */
  async function removeDraft(old: OrderSession | undefined): Promise<void> {
    if (old?.orderId && !old.paymentOpened && ofThisAccount(old)) await cancel(old.orderId).catch(() => {})
  }

  async function askPrinter(mine: OrderSession): Promise<void> {
    const poll = ++mine.polls
    const isLatest = () => isCurrent(mine) && poll === mine.polls
    const fail = (text: string) => void (isLatest() && tell(mine, { state: 'error', text }))
    tell(mine, { state: 'checking' })
    for (let round = 0; round < PRINTER_ROUNDS && isLatest(); round++) {
      const check = await server.validate(mine.orderId).catch((failure) => fail(errorText(failure)))
      if (!check || !isLatest()) return
      if (check.ok) {
        const { pageCount, quantity } = mine.order
        const totalCents = check.totalCents || printPrice(pageCount, quantity).totalCents
        return tell(mine, { state: 'ready', totalCents, pages: check.pages || pageCount })
      }
      if (!check.stillChecking) {
        const problems =
          check.problems.length > 0 ? check.problems : ['The printer refused the files, and gave no reason.']
        return tell(mine, { state: 'printer-problems', problems })
      }
      await new Promise((resolve) => setTimeout(resolve, PRINTER_WAIT_MS).unref())
    }
    fail('The printer has not finished checking. Press Check Again in a few minutes.')
  }

  async function send(mine: OrderSession, files: OrderFiles, version: object): Promise<void> {
    if (!isCurrent(mine)) return
    const orderId = await server.create(mine.order)
    mine.orderId = orderId
    if (!isCurrent(mine)) return removeDraft(mine)
    const made = { ...version, bookId: mine.order.bookId }
    await host.settings.update(({ orderBooks }) => ({
      orderBooks: cleanOrderBooks({ ...orderBooks, [orderId]: made }),
    }))
    for (const file of ['interior', 'cover'] as const) {
      if (!isCurrent(mine)) return
      await server.upload(orderId, file, files[file])
    }
    mine.uploaded = true
    void askPrinter(mine)
  }

  function handOver(event: OrderPreviewEvent): void {
    host.window.send('onPrintOrderPreviewEvent', event)
    const main = host.window.get()
    if (main) host.showWindow(main)
  }

  function approve(): void {
    if (!session || !isCurrent(session) || session.status.state !== 'ready') return
    const { totalCents, pages } = session.status
    session.approved = true
    handOver({ type: 'approved', orderId: session.orderId, totalCents, pages, ...formOf(session) })
    preview?.close()
  }

  function checkAgain(): Promise<void> | undefined {
    if (!session || !isCurrent(session)) return void preview?.close()
    const { uploaded, status } = session
    if (uploaded && (status.state === 'checking' || status.state === 'error')) return askPrinter(session)
    // The page has put up "Checking…", which would stay if the new files could not be made.
    preview?.tell(status)
    handOver({ type: 'remake', ...formOf(session) })
  }

  function closed(): void {
    preview = undefined
    if (!session?.approved) {
      void removeDraft(session)
      session = undefined
    }
    host.window.send('onPrintOrderPreviewEvent', { type: 'closed' })
  }

  host.window.onClosed(() => preview?.close())
  host.book.onChange((book, before) => {
    if (book?.folder !== before?.folder) preview?.close()
  })
  host.account.onStatus(async () => {
    if (!session || ofThisAccount(session)) return
    // Its draft cannot be removed without its account, and waits for that account's next order dialog.
    session = undefined
    preview?.close()
  })

  return {
    /**
     * Replaces the session. Resolves when the preview is open; the sending goes on after that. `version` is cleaned only
     * where it is kept.
     */
    async start(order: NewOrder, files: OrderFiles, version: object): Promise<void> {
      const printable = files.shown.findings.every(({ kind }) => kind !== 'problem')
      const status = { state: printable ? 'sending' : 'app-problems' } as const
      const mine: OrderSession = { order, accountEpoch: host.account.accountEpoch(), status, orderId: '', polls: 0 }
      const removed = removeDraft(session)
      session = mine
      preview ??= openPreviewWindow(host, { approve, checkAgain, closed })
      const { totalCents } = printPrice(order.pageCount, order.quantity)
      const shown = preview.show({ ...files.shown, totalCents, copies: order.quantity }, files.interior)
      tell(mine, status)
      await shown
      if (!preview && !mine.approved) refuse('The preview was closed.')
      if (printable)
        removed
          .then(() => send(mine, files, version))
          .catch((failure) => tell(mine, { state: 'error', text: errorText(failure) }))
    },

    /** Whether a draft on the server may be the session's. One that is just being created has no id here yet. */
    mayOwn: (orderId: string) =>
      !!session && (session.orderId ? session.orderId === orderId : session.status.state === 'sending'),

    markPaymentOpened(orderId: string): void {
      if (session?.orderId === orderId) session.paymentOpened = true
    },

    /** The author has removed this order. */
    forget(orderId: string): void {
      if (session?.orderId !== orderId) return
      session = undefined
      preview?.close()
    },
  }
}
