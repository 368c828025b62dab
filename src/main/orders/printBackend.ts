// The server's side of printed copies, and its substitute for the development account.

import { setTimeout as sleep } from 'node:timers/promises'
import { accountError } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import { cleanOrders, type PrintOrder } from '../../shared/orders/printOrders'
import { cleanPageCount } from '../../shared/orders/printPrice'
import type { ShipTo } from '../../shared/orders/shipTo'
import { asText, asTextList, parseJson } from '../../shared/values'
import type { Host } from '../host'
import { invoke, logForDevelopers, stripeUrl } from './serverCalls'

const BUCKET = 'print'
/** For the calls during which the order dialog cannot be closed. */
const ANSWER_LIMIT_MS = 30_000
const ORDER_COLUMNS =
  'id,book_id,title,quantity,page_count,status,lulu_status,lulu_message,tracking,total_cents,created_at,paid_at,submitted_at,shipped_at,delivered_at'
const FAKE_ORDER_ID = '00000000-0000-4000-8000-000000000000'

/**
 * Goes to `print-order-create` as it stands, so the field names are part of what the server is
 * sent.
 */
export interface NewOrder {
  bookId: string
  title: string
  author: string
  quantity: number
  pageCount: number
  size: string
  address: ShipTo
}

/** What the printer says of the files. A figure that it did not give is 0. */
interface PrinterCheck {
  /**
   * `ok` is looked at first, then `stillChecking`. With both false the files count as refused, and
   * `problems` gives the reasons.
   */
  ok: boolean
  stillChecking: boolean
  problems: string[]
  totalCents: number
  pages: number
}

/**
 * An order runs through `create`, `upload` for both files, then `validate`, repeated while the
 * printer is still checking. `checkout` comes after that, and `cancel` gives up an order that was
 * created.
 */
export interface PrintBackend {
  /** Returns the order's id. */
  create(order: NewOrder): Promise<string>
  upload(orderId: string, file: 'interior' | 'cover', pdf: Uint8Array): Promise<void>
  validate(orderId: string): Promise<PrinterCheck>
  cancel(orderId: string): Promise<void>
  /** The address of the order's payment page. The substitute has none. */
  checkout(orderId: string): Promise<string | undefined>
  /** Those of the signed-in account, newest first. */
  orders(): Promise<PrintOrder[]>
}

function hostedPrinting(host: Host): PrintBackend {
  return {
    async create(order) {
      const orderId = asText((await invoke(host, 'print-order-create', order)).orderId)
      // The id becomes part of the upload path, so only hex digits and hyphens, 36 in all, may
      // pass. It is put in lower case because the order session compares ids letter by letter.
      return /^[0-9a-f-]{36}$/i.test(orderId) ? orderId.toLowerCase() : refuse('The server did not start the order.')
    },

    async upload(orderId, file, pdf) {
      const bucket = (await host.account.server()).storage.from(BUCKET)
      // Without `upsert`, a second upload to the same path fails instead of replacing the file.
      // Changed files therefore need a new order.
      const options = { contentType: 'application/pdf', upsert: false }
      const { error } = await bucket.upload(`orders/${orderId}/${file}.pdf`, pdf, options)
      if (error) refuse(`The ${file} could not be sent to the server: ${accountError(error.message)}`)
    },

    async validate(orderId) {
      const { ok, stillChecking, problems, totalCents, pageCount } = await invoke(host, 'print-validate', { orderId })
      // Only a real `true` counts, so a missing or oddly typed answer never passes as approval. A
      // price that is no number becomes 0, and at most 20 problems are kept.
      return {
        ok: ok === true,
        stillChecking: stillChecking === true,
        problems: asTextList(problems).slice(0, 20),
        totalCents: Number(totalCents) || 0,
        pages: cleanPageCount(pageCount),
      }
    },

    cancel: async (orderId) => void (await invoke(host, 'print-order-cancel', { orderId }, ANSWER_LIMIT_MS)),

    async checkout(orderId) {
      const address = stripeUrl((await invoke(host, 'print-checkout', { orderId }, ANSWER_LIMIT_MS)).url)
      logForDevelopers(host, 'checkout', address)
      return address
    },

    async orders() {
      const rows = (await host.account.server()).from('print_orders').select(ORDER_COLUMNS)
      // Takes the newest 200 orders at most. Without retries, a failed read is reported at once.
      const { data, error } = await rows.order('created_at', { ascending: false }).limit(200).retry(false)
      return error ? refuse('Your orders could not be read just now. Try again in a moment.') : cleanOrders(data)
    },
  }
}

/** It sends nothing. With `MRVA_PRINT_FAKE` every order passes; without it, none can be started or paid. */
function developmentPrinting({ env: { switches } }: Host): PrintBackend {
  // Guards creating and paying only. The other methods have no effect on any server and work
  // without the switch.
  function assertPretending(): void {
    if (switches.MRVA_PRINT_FAKE !== '1')
      refuse('The stand-in account has no print server (MRVA_ACCOUNT_FAKE): nothing was sent.')
  }

  return {
    async create() {
      assertPretending()
      return FAKE_ORDER_ID
    },
    upload: async () => {},
    // The zeros make the order session fall back on its own figures: an order of 240 pages is
    // shown with 240 pages and the price from `printPrice`.
    validate: async () => ({ ok: true, stillChecking: false, problems: [], totalCents: 0, pages: 0 }),
    cancel: async () => {},
    async checkout() {
      assertPretending()
      // For a debugger to read.
      const counts = globalThis as { mrvaFakePaymentPages?: number }
      counts.mrvaFakePaymentPages = (counts.mrvaFakePaymentPages ?? 0) + 1
      // Holds the answer back as a slow server would: `250` waits a quarter of a second, while a
      // missing, negative or unreadable value does not delay it.
      await sleep(Math.max(0, Number(switches.MRVA_PRINT_FAKE_PAY_MS) || 0))
      return undefined
    },
    orders: async () => cleanOrders(parseJson(switches.MRVA_PRINT_FAKE_ORDERS ?? '')),
  }
}

/**
 * The choice is made at the time of the call; a backend already handed out stays the same kind.
 */
export function printBackend(host: Host): PrintBackend {
  return host.account.fakeAccount() ? developmentPrinting(host) : hostedPrinting(host)
}
