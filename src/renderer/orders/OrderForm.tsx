// The first step of the order dialog: the price, an order that still waits, the copies and the address.
import type { ComponentProps } from 'react'
import { usShortDate } from '../../shared/days'
import { formatCents } from '../../shared/orders/money'
import {
  cleanCopies,
  copiesText,
  EXTRA_COPY_SHIPPING_CENTS,
  MAX_COPIES,
  PAGE_LIMIT,
  printPrice,
} from '../../shared/orders/printPrice'
import { cleanShipTo, formatUsPhone, type ShipTo, US_STATES } from '../../shared/orders/shipTo'
import { Button } from '../design/Button'
import { Field, Input, Select } from '../design/fields'
import { Problem } from '../design/Problem'
import { Stepper } from '../design/Stepper'
import { useRoot } from '../root/useRoot'
import { orderingOf, type WaitingOrder } from './ordering'

/**
 * Shared by the waiting order's card here and the payment buttons of the dialog, so each says the
 * same while a payment page is opening.
 */
export const OPENING_PAYMENT = 'Opening the Payment Page…'

/**
 * Turns pairs into the options Select takes, with a dash in front for an address that has no state
 * yet. The empty defaults only satisfy the type checker, since the pairs are typed as plain
 * arrays; each pair has both parts.
 */
const STATES = [['', '—'], ...Object.entries(US_STATES)].map(([value = '', label = '']) => ({ value, label }))

/**
 * Gives only the first problem, so the user is told one thing to mend at a time; undefined means
 * the address passed. The form, the waiting order's card and the dialog's footer all ask here,
 * which keeps them agreed on what a usable address is.
 */
export function addressProblem(shipTo: ShipTo): string | undefined {
  const checked = cleanShipTo(shipTo)
  return checked.ok ? undefined : checked.problems[0]
}

/**
 * Keeps no state of its own: copies and address live in the ordering state, and each change goes
 * there through edit, so they survive the switch to later steps. An address change is spread over
 * the whole current address first, because edit is given a complete shipTo and the other fields
 * would otherwise be lost.
 */
export function OrderForm({ title, size }: { title: string; size: string }) {
  const { pages, copies, shipTo, refusals, waiting, edit } = useRoot(orderingOf)
  // Two prices are needed: this one, for a single copy, feeds the explanation and the per-copy
  // figure, while the next, for the chosen number, feeds the shipping, the page surcharge and the
  // total.
  const one = printPrice(pages, 1)
  const all = printPrice(pages, copies)
  // A waiting order outranks everything else, since it has to be settled before a new one can be
  // made; then comes the first refusal, then the address. All refusals are listed above in the
  // form, so naming one is enough here.
  const obstacle = waiting
    ? 'an order of this book is waiting for payment: choose above what becomes of it.'
    : (refusals[0] ?? addressProblem(shipTo))

  return (
    <>
      <p>
        <b>{title}</b> as a {size} paperback on cream paper, printed and mailed to you by our print partner.{' '}
        {pages > 0 ? `${pages} pages (from the last proof).` : 'Open Proof Book once to learn the page count.'}{' '}
        {formatCents(one.copyCents + one.pageExtraCents)} a copy
        {pages > PAGE_LIMIT && ` (${formatCents(one.pageExtraCents)} of it for the pages over ${PAGE_LIMIT})`}
        {pages === 0 && ` (up to ${PAGE_LIMIT} pages)`}, plus shipping and handling: {formatCents(one.shippingCents)}{' '}
        for one copy, and {formatCents(EXTRA_COPY_SHIPPING_CENTS)} in additional shipping costs for each additional
        copy. Sales tax may be added on the payment page.
      </p>
      {waiting && <WaitingOrderCard {...waiting} />}
      {refusals.length > 0 && (
        <ul className="stack close-set">
          {refusals.map((refusal) => (
            <li key={refusal}>
              <Problem says={refusal} />
            </li>
          ))}
        </ul>
      )}
      {/* The price follows each key; the stepper itself reports only when it is left. */}
      <div
        className="inline"
        onInput={({ target }) => edit({ copies: cleanCopies((target as HTMLInputElement).value) })}
      >
        <span className="strong">Copies</span>
        <Stepper
          label="Copies"
          value={copies}
          min={1}
          max={MAX_COPIES}
          blank={1}
          onChange={(to) => edit({ copies: cleanCopies(to) })}
        />
        <p className="spacer quiet num">
          {copies} × {formatCents(one.copyCents)}
          {all.pageExtraCents > 0 && ` + ${formatCents(all.pageExtraCents)}`} + {formatCents(all.shippingCents)}{' '}
          shipping
        </p>
        <b className="num" aria-live="polite">
          {formatCents(all.totalCents)}
        </b>
      </div>
      <Address shipTo={shipTo} onChange={(change) => edit({ shipTo: { ...shipTo, ...change } })} />
      {obstacle && <p className="note">Before the preview: {obstacle}</p>}
    </>
  )
}

/**
 * Controlled entirely by its parent: each field reports a change holding just its own key, and the
 * new text appears once shipTo comes back changed.
 */
function Address({ shipTo, onChange }: { shipTo: ShipTo; onChange(change: Partial<ShipTo>): void }) {
  // A function that is called, not a component: a component declared in here would be a new type
  // on each render, so React would rebuild the inputs and the focus would be lost while typing.
  // The extra props are spread last, so they can replace the defaults, onChange included.
  const field = (
    label: string,
    name: keyof ShipTo,
    autoComplete: string,
    more?: Partial<ComponentProps<typeof Input>>,
  ) => (
    <Field label={label}>
      <Input
        value={shipTo[name]}
        autoComplete={autoComplete}
        onChange={(text) => onChange({ [name]: text })}
        {...more}
      />
    </Field>
  )
  return (
    <section className="stack close-set" aria-label="Ship to">
      <h3 className="heading">Ship to</h3>
      {field('Name', 'name', 'name', { placeholder: 'The name on the parcel' })}
      <div className="two">
        {field('Street', 'street1', 'address-line1')}
        {field('Apartment, suite (optional)', 'street2', 'address-line2')}
        {field('City', 'city', 'address-level2')}
        <Field label="State">
          <Select value={shipTo.state} options={STATES} onChange={(state) => onChange({ state })} />
        </Field>
        {field('ZIP', 'postcode', 'postal-code')}
        {field('Phone', 'phone', 'tel-national', {
          type: 'tel',
          placeholder: '(555) 555-0100',
          // Takes the place of the default handler, so the formatted number is what gets stored
          // and shown, not the raw typing.
          onChange: (text) => onChange({ phone: formatUsPhone(text) }),
        })}
      </div>
      <p className="note">
        United States addresses, by mail. The payment page says when to expect them, before you pay. A phone number is
        required by the carrier and kept only until the parcel has arrived.
      </p>
    </section>
  )
}

/**
 * The two early returns leave only 'changed' for the rest, the one state that uses madeAt.
 */
function versionSaid({ state, madeAt }: WaitingOrder): string {
  if (state === 'current') return 'It was made from the book as it is now.'
  if (state === 'unknown')
    return 'It may have been made from an earlier version of the book; paying for it prints the files it was made with.'
  // Without "as const" the values would widen to string, which toLocaleString's options do not
  // accept.
  const form = { month: 'short', day: 'numeric', hour: 'numeric', minute: '2-digit' } as const
  // An order made on May 3 at 2:05 in the afternoon reads "on May 3, 2:05 PM", in the user's own
  // time zone; with no time recorded the sentence says "as it was earlier".
  const when = madeAt ? `on ${new Date(madeAt).toLocaleString('en-US', form)}` : 'earlier'
  return `It was made from the book as it was ${when}; the book has changed since, and paying for it prints that earlier version.`
}

/**
 * Needs one entry for each state a waiting order can have, as the card looks its label up
 * directly, with no fallback.
 */
const PAY_LABELS = { current: 'Pay for It', changed: 'Pay for the Earlier Version', unknown: 'Pay for That Order' }

/**
 * The main button depends on whether the order still matches the book. If it does, paying leads
 * and Start Over stands beside it; if not, ordering the book as it is now leads and paying for the
 * order as made comes second.
 */
function WaitingOrderCard(waiting: WaitingOrder) {
  const { shipTo, refusals, busy, pay, startOver } = useRoot(orderingOf)
  const { id: orderId, quantity, totalCents, createdAt } = waiting.order
  const isCurrent = waiting.state === 'current'
  // Blocks only the button that orders the book anew, because that goes on to a preview with the
  // present address. Paying concerns an order already made, so it waits for nothing but busy. The
  // text doubles as the button's tooltip, giving the reason it is disabled.
  const obstacle = addressProblem(shipTo) ?? refusals[0]
  return (
    <div className="card stack close-set">
      <p>
        <b>An order is waiting for payment:</b> {copiesText(quantity)}, {formatCents(totalCents)}
        {createdAt && `, started ${usShortDate(createdAt)}`}. {isCurrent && versionSaid(waiting)}
      </p>
      {!isCurrent && <Problem tone="warning" says={versionSaid(waiting)} />}
      <div className="actions">
        {!isCurrent && (
          <Button
            look="primary"
            title={
              obstacle ?? 'That order is removed (nothing is charged) and the book as it is now goes to the preview'
            }
            disabled={!!busy || !!obstacle}
            onClick={() => startOver(true)}
          >
            {waiting.state === 'changed' ? 'Order the New Version' : 'Order the Current Version'}
          </Button>
        )}
        <Button
          look={isCurrent ? 'primary' : undefined}
          title="Stripe’s payment page for the order as it was made"
          disabled={!!busy}
          onClick={() => pay({ orderId, totalCents })}
        >
          {busy === 'paying' ? OPENING_PAYMENT : PAY_LABELS[waiting.state]}
        </Button>
        {isCurrent && (
          <Button
            title="Remove that order (its payment page is closed) and start a new one"
            disabled={!!busy}
            onClick={() => startOver()}
          >
            Start Over
          </Button>
        )}
      </div>
    </div>
  )
}
