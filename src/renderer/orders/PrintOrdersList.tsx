// Orders of printed copies on the Dashboard: their page, and the card among today's.
import { useState } from 'react'
import { usShortDate } from '../../shared/days'
import { refuse } from '../../shared/errors'
import { formatCents } from '../../shared/orders/money'
import {
  ORDER_STATUS_LABELS,
  type OrderStatus,
  orderExpectation,
  type PrintOrder,
  splitOrders,
} from '../../shared/orders/printOrders'
import { copiesText } from '../../shared/orders/printPrice'
import { capitalized, dotted, uniqueBy } from '../../shared/values'
import { Button, LinkButton } from '../design/Button'
import { Fold } from '../design/Fold'
import { Select } from '../design/fields'
import { Empty } from '../design/messages'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { useCopy } from '../design/useCopy'
import { chooseRow } from '../root/navigation'
import { useGetRoot, useRoot } from '../root/useRoot'
import { AccountList } from './AccountList'
import { type StateLook, StateTag } from './StateTag'
import { placedOrdersOf } from './state'

/**
 * The number of orders the Dashboard card names before it sums up the rest.
 */
const LIST_SHOWN = 3
/**
 * The number of past orders shown before the user asks for all of them.
 */
const PAST_SHOWN = 5

/**
 * Partial, because statuses not named here fall back to 'quiet' in OrderState.
 */
const LOOKS: Partial<Record<OrderStatus, StateLook>> = {
  awaiting_payment: 'waiting',
  paid: 'moving',
  submitted: 'moving',
  printing: 'moving',
  shipped: 'moving',
  delivered: 'done',
  rejected: 'problem',
}

const orderTitle = ({ title }: PrintOrder) => title || 'Untitled'
/**
 * Identifies the book an order belongs to. Orders without a bookId are grouped by title, so two of
 * them with the same title count as one book, as do all those that have neither.
 */
const bookOf = (order: PrintOrder) => order.bookId || orderTitle(order)

function OrderState({ status }: Pick<PrintOrder, 'status'>) {
  return <StateTag look={LOOKS[status] ?? 'quiet'}>{ORDER_STATUS_LABELS[status]}</StateTag>
}

export function PrintOrdersList() {
  return (
    <AccountList
      heading="Printed copies"
      note="your orders, on their way and delivered, with the day each is expected"
      signedOut="Sign in to see your orders of printed copies."
      waiting="Looking up your orders…"
      list={useRoot(placedOrdersOf)}
    >
      {(orders) => <Orders orders={orders} />}
    </AccountList>
  )
}

/**
 * The filter appears only when the orders cover at least two books. The choice is checked against
 * the present orders on every render, so one that no longer matches a book falls back to showing
 * every book instead of an empty list.
 */
function Orders({ orders }: { orders: PrintOrder[] }) {
  const [chosen, choose] = useState('')
  // One option per book, not per order: three orders of two books give two options, sorted by
  // title. The map makes a new array, so the sort leaves the orders in their given sequence.
  const books = uniqueBy(orders, bookOf)
    .map((order) => ({ value: bookOf(order), label: orderTitle(order) }))
    .sort((a, b) => a.label.localeCompare(b.label))
  // The chosen book's last order may have been removed.
  const book = books.length > 1 && books.some(({ value }) => value === chosen) ? chosen : ''
  // Filtering comes before splitting, so the count in the title of the past orders is that of the
  // chosen book. With no book chosen everything passes.
  const { current, past } = splitOrders(orders.filter((order) => !book || bookOf(order) === book))
  return (
    <>
      {books.length > 1 && (
        <div className="inline">
          <label htmlFor="orders-of-book">Show</label>
          <Select
            id="orders-of-book"
            width={240}
            value={book}
            options={[{ value: '', label: 'Every book' }, ...books]}
            onChange={choose}
          />
        </div>
      )}
      {orders.length === 0 ? (
        <Empty says="No orders to show. Publish > Printed copies orders them; each shows here from payment to delivery." />
      ) : current.length > 0 ? (
        <OrderRows orders={current} />
      ) : (
        <p className="quiet">Nothing on the way{book && ' for this book'}.</p>
      )}
      {past.length > 0 && (
        <Fold title={`Past orders (${past.length})`} startsOpen={false}>
          <PastOrders key={book} orders={past} />
        </Fold>
      )}
    </>
  )
}

/**
 * Its parent keys it by the chosen book, so changing the book shortens the list again.
 */
function PastOrders({ orders }: { orders: PrintOrder[] }) {
  // With eight past orders, five are shown and the button reads "Show All 8"; with five or fewer
  // there is no button. There is no way back to the short list except a remount.
  const [all, showAll] = useState(false)
  return (
    <div>
      <p className="note">
        Delivered, canceled or refunded, and parcels shipped over a month ago. Kept for your records.
      </p>
      <OrderRows orders={all ? orders : orders.slice(0, PAST_SHOWN)} />
      {!all && orders.length > PAST_SHOWN && <Button onClick={() => showAll(true)}>Show All {orders.length}</Button>}
    </div>
  )
}

function OrderRows({ orders }: { orders: PrintOrder[] }) {
  return (
    <ul className="entries">
      {orders.map((order) => (
        <OrderRow key={order.id} order={order} />
      ))}
    </ul>
  )
}

/**
 * Each row has its own attempt, so a running action disables this order's buttons and leaves other
 * rows usable. Pay, Remove and Track the Parcel go through act, which reloads the list whether the
 * call succeeds or fails; the row then shows whatever status comes back.
 */
function OrderRow({ order }: { order: PrintOrder }) {
  const { id, quantity, pages, totalCents, status, tracking } = order
  const api = useRoot((root) => root.api)
  const reload = useRoot((root) => placedOrdersOf(root).reload)
  const { busy, problem, attempt } = useAttempt()
  const { copied, copy } = useCopy()
  const waits = status === 'awaiting_payment'
  // Asks whether the book has changed only while the order is unpaid, as nothing can be done about
  // it afterward. waits is a dependency, so once the order is paid the lookup runs again, yields
  // nothing, and the warning goes.
  const { value: made } = useAwaited(() => (waits ? api.printOrderBookState(id) : undefined), [api, id, waits])
  // False while the answer is still coming, and for 'unknown' as well: the warning and the longer
  // button label need a definite 'changed'.
  const earlier = made?.state === 'changed'
  // Uses the first address only; an order without tracking gives an empty list, so the button is
  // not drawn.
  const [trackingPage] = tracking?.urls ?? []
  const expectation = orderExpectation(order)
  // The keys are the words shown and their order is the order on screen. A missing date yields a
  // falsy part: an order paid but not shipped has just its "Ordered" and "paid" dates.
  const dates = { Ordered: order.createdAt, paid: order.paidAt, shipped: order.shippedAt, delivered: order.deliveredAt }

  // A refusal may mean that the order has moved on since it was listed.
  const act = (call: () => Promise<unknown>) => () => attempt(() => call().finally(reload))
  // Does not reload, since copying changes nothing about the order. The original failure is
  // replaced by a message the user can understand, which appears in the row's Problem.
  const copyNumber = (number: string) =>
    attempt(() => copy(number).catch(() => refuse('The tracking number could not be copied.')))

  return (
    <li>
      <div className="say">
        <p>
          <b>{orderTitle(order)}</b> · {copiesText(quantity)}
          {pages > 0 && `, ${pages} pages`} · {formatCents(totalCents)}
        </p>
        <p className="note">
          {dotted(...Object.entries(dates).map(([what, when]) => when && `${what} ${usShortDate(when)}`))}
        </p>
        {expectation && <p>{expectation}</p>}
        {earlier && (
          <Problem
            tone="warning"
            says="Made from an earlier version of the book: paying prints that version. To order the book as it is now, Remove this and order again from Publish > Printed copies."
          />
        )}
        {tracking && (
          <p>
            {tracking.carrier ? `By ${tracking.carrier}` : 'Tracked'}
            {tracking.id && ' · '}
            {tracking.id && (
              <LinkButton title={tracking.id} onClick={() => copyNumber(tracking.id)}>
                {copied ? 'Tracking number copied' : 'Copy the tracking number'}
              </LinkButton>
            )}
          </p>
        )}
        {waits && (
          <div className="actions">
            <Button
              look="primary"
              title="Stripe’s payment page for this order, in your browser"
              disabled={busy}
              onClick={act(() => api.printOrderPay(id))}
            >
              {earlier ? 'Pay for the Earlier Version' : 'Pay for It'}
            </Button>
            <Button
              title="Remove this order: its payment page is closed, nothing is charged"
              disabled={busy}
              onClick={act(() => api.printOrderCancel(id))}
            >
              Remove
            </Button>
          </div>
        )}
        <Problem says={problem} />
      </div>
      <div className="aside">
        <OrderState status={status} />
        {trackingPage && (
          <Button disabled={busy} onClick={act(() => api.printOrderOpenTracking(trackingPage))}>
            Track the Parcel
          </Button>
        )}
      </div>
    </li>
  )
}

/**
 * Shows a short selection and leaves the rest to the Orders page; the orders come ready chosen
 * from the caller and are not filtered here.
 */
export function OrdersOnTheWayCard({ orders }: { orders: PrintOrder[] }) {
  const root = useGetRoot()
  // Five orders leave 2, read as "and 2 more"; four leave 1, written as "one"; with three or fewer
  // it is zero or negative and the line is left out.
  const more = orders.length - LIST_SHOWN
  return (
    <article className="card orders-on-the-way" aria-label="Printed copies on the way">
      <h2 className="heading">Printed copies on the way</h2>
      {orders.slice(0, LIST_SHOWN).map((order) => (
        <div key={order.id}>
          <p className="cut" title={orderTitle(order)}>
            “{orderTitle(order)}”
          </p>
          <p className="inline">
            <span className="note spacer">{capitalized(copiesText(order.quantity))}</span>
            <OrderState status={order.status} />
          </p>
        </div>
      ))}
      {more > 0 && <p className="note">and {more === 1 ? 'one' : more} more, under Orders.</p>}
      <Button onClick={() => chooseRow(root(), 'dashboard', 'orders')}>
        See {orders.length > 1 ? `All ${orders.length} Orders` : 'the Order'}
      </Button>
    </article>
  )
}
