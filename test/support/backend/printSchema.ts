// The server's side of printed copies. A test plays the printer by setting `printer.says`, and the buyer by `settle`.

import { randomUUID } from 'node:crypto'
import { printPrice } from '../../../src/shared/orders/printPrice'
import { type Caller, type Row, storedBucket, storedTable } from './schema'
import type { StubBackend } from './stubBackend'

/**
 * Orders live in one stored table, and the server functions move them along: creating makes a
 * draft, validating needs both files in the bucket, and checkout leaves the order waiting for
 * payment. `unpaid` guards each step after the first, so a paid or canceled order no longer
 * changes through them. Payment itself has no function here; a test brings it about with `settle`.
 * The address is a complete sample for tests to order with.
 */
export const ALBANY = {
  name: 'Ada Quill',
  street1: '12 Elm St',
  street2: '',
  city: 'Albany',
  state: 'NY',
  postcode: '12207',
  phone: '(212) 555-0188',
}

/**
 * Split at any run of white space, because the list goes over a line break and its indentation.
 */
const COLUMNS = `id owner book_id title quantity page_count status lulu_status lulu_message tracking total_cents
  created_at paid_at submitted_at shipped_at delivered_at`.split(/\s+/)

export function addPrintShop(backend: StubBackend) {
  const table = storedTable({ columns: COLUMNS, allows: (row, user) => row.owner === user?.id })
  /** Its next answers. Without one it passes the files. */
  const printer = { says: [] as object[] }

  // `row` comes last, so it can override every default, even the id and the owner. The order goes
  // straight into the table without the row check, and a status is there only if `row` brings one.
  function place(email: string, row: Row): Row {
    const owner = backend.auth.user(email).id
    const order = {
      id: randomUUID(),
      owner,
      quantity: 1,
      total_cents: 2495,
      created_at: new Date().toISOString(),
      ...row,
    }
    table.rows.push(order)
    return order
  }

  // Returns the stored row itself, so setting its status changes the table. An order that is
  // missing, belongs to someone else, is paid or is canceled gets the same error.
  function unpaid(orderId: unknown, user: Caller): Row {
    const order = table.rows.find(({ id, owner }) => id === orderId && owner === user?.id)
    if (!order || order.paid_at || order.status === 'canceled') throw new Error('That order cannot be changed.')
    return order
  }

  backend.add({
    tables: { print_orders: table },
    buckets: {
      print: storedBucket(backend.objects, 'print', (_, path, user) =>
        table.rows.some(({ id, owner }) => owner === user?.id && path.startsWith(`orders/${id}/`)),
      ),
    },
    functions: {
      'print-order-create'({ bookId, title, quantity, pageCount }, user) {
        // The price is worked out here from pages and copies; a total sent with the request is not
        // read.
        const total_cents = printPrice(Number(pageCount), Number(quantity)).totalCents
        const row = { book_id: bookId, title, quantity, page_count: pageCount, total_cents, status: 'draft' }
        return { orderId: place(user!.email, row).id }
      },
      'print-validate'({ orderId }, user) {
        const order = unpaid(orderId, user)
        // The keys are those that `storedBucket` writes: the bucket's name, then the path.
        if (!['interior', 'cover'].every((file) => backend.objects.has(`print/orders/${orderId}/${file}.pdf`)))
          throw new Error('The files have not arrived.')
        // Each scripted answer is used once and returned as it is, and the order keeps its status.
        const scripted = printer.says.shift()
        if (scripted) return scripted
        order.status = 'validated'
        return { ok: true, totalCents: order.total_cents, pageCount: order.page_count }
      },
      'print-checkout'({ orderId }, user) {
        unpaid(orderId, user).status = 'awaiting_payment'
        return { url: `https://checkout.stripe.com/pay/${orderId}` }
      },
      'print-order-cancel'({ orderId }, user) {
        unpaid(orderId, user).status = 'canceled'
        return {}
      },
    },
  })

  return {
    printer,
    place,
    orders: table.rows,
    statuses: () => table.rows.map(({ status }) => status),
    /** The newest order is paid, and has moved on to this state. */
    settle: (status = 'paid') => Object.assign(table.rows.at(-1)!, { status, paid_at: new Date().toISOString() }),
  }
}
