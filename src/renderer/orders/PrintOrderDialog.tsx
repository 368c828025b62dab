/*
 * Takes an order of printed copies from the form through making the files, preview and approval to
 * payment. The ordering state holds the current step, and the dialog draws one screen for it;
 * buttons call that state's actions, and the next screen follows from the step they set. Opening
 * the dialog looks for an order that still waits for payment and loads a quote, which is loaded
 * again when the print specs change. While the payment is open the last screen polls for its
 * outcome, and after a paid one it closes the dialog by itself.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { sizeName } from '../../shared/book/paper/pageSizes'
import { titleOf } from '../../shared/book/project'
import { formatCents } from '../../shared/orders/money'
import type { ApprovedOrder } from '../../shared/orders/preview'
import { ORDER_STATUS_LABELS, orderExpectation } from '../../shared/orders/printOrders'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Check } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { usePrintSpecs } from '../publish/usePrintSpecs'
import { useRoot } from '../root/useRoot'
import { addressProblem, OPENING_PAYMENT, OrderForm } from './OrderForm'
import { orderingOf, type Paying } from './ordering'
import './orders.css'

/**
 * The interval between two questions about the payment, in milliseconds.
 */
const PAYMENT_CHECK_MS = 4000
/**
 * Leaves the thanks on screen for four seconds before the dialog goes.
 */
const CLOSE_AFTER_PAID_MS = 4000

/**
 * Every hook stands above the return for a missing project, as React needs the same hooks on each
 * render. The approved screen is keyed by its order, so approving another order builds it anew and
 * the rights must be ticked again.
 */
export default function PrintOrderDialog() {
  const project = useRoot((root) => root.project)
  const { step, findWaitingOrder, loadQuote } = useRoot(orderingOf)
  const spec = usePrintSpecs(true)
  // "void" drops the call's result, because React would take anything an effect returns for its
  // cleanup function.
  useEffect(() => void findWaitingOrder(), [findWaitingOrder])
  // spec is not read in the effect; it is listed so that a change in the print specs fetches a new
  // quote.
  useEffect(() => void loadQuote(), [loadQuote, spec])

  if (!project) return null
  const size = sizeName(project.pageSetup.size)
  if (step.name === 'approved') return <ApprovedStep key={step.orderId} {...step} size={size} />
  if (step.name === 'paying') return <PayingStep {...step} />
  if (step.name === 'previewing') return <PreviewingStep />
  return (
    <Frame footer={<FormButtons />}>
      {step.name === 'making' ? <Making file={step.file} /> : <OrderForm title={titleOf(project)} size={size} />}
    </Frame>
  )
}

/**
 * Puts the ordering error at the foot of each screen, so a failed action is reported whichever
 * step it came from. The ref brings the message into view, as it may lie below the visible part of
 * a long form.
 */
function Frame({ footer, children }: { footer: ReactNode; children: ReactNode }) {
  const { error, close } = useRoot(orderingOf)
  return (
    <ModalDialog title="Order printed copies" width={560} tall closeX onClose={close} footer={footer}>
      <div className="stack print-order">
        {children}
        <Problem says={error} ref={bringIntoView} />
      </div>
    </ModalDialog>
  )
}

/**
 * Serves both the form and the making step, which share one frame; while the files are being made
 * the main button stays, disabled and relabeled.
 */
function FormButtons() {
  const { step, shipTo, refusals, waiting, busy, makeOrderFiles, close } = useRoot(orderingOf)
  const making = step.name === 'making'
  // undefined for waiting means that the lookup has not answered yet, and that blocks the preview
  // too, or a second order could be started beside one still unpaid. It is tested last, so an
  // address problem or a refusal is named first. A lookup that found nothing must therefore give a
  // falsy value other than undefined.
  const obstacle = waiting
    ? 'An order of this book is waiting for payment: choose above what becomes of it first'
    : (addressProblem(shipTo) ??
      refusals[0] ??
      (waiting === undefined ? 'Looking up whether an order of this book is waiting for payment…' : undefined))
  return (
    <>
      <Button disabled={!!busy} onClick={close}>
        Cancel
      </Button>
      <Button
        look="primary"
        title={obstacle ?? 'Lay the book out for printing, make the cover, check both files, and open the preview'}
        disabled={making || !!obstacle}
        onClick={makeOrderFiles}
      >
        {making ? 'Making the files…' : 'Preview the Book'}
      </Button>
    </>
  )
}

/**
 * The interior comes before the cover. At 'interior' the first line is current; at 'cover' it is
 * marked done and the second becomes current. aria-current tells screen readers the same, and the
 * progress bar is hidden from them because it carries no value.
 */
function Making({ file }: { file: 'interior' | 'cover' }) {
  return (
    <>
      <p className="strong" role="status">
        Making the files for the preview
      </p>
      <progress aria-hidden="true" />
      <ol className="steps">
        <li {...(file === 'interior' ? { 'aria-current': 'step' } : { className: 'is-done' })}>
          Laying the book out for printing: every page, with its bleed. A long book takes a minute or two.
        </li>
        <li aria-current={file === 'cover' ? 'step' : undefined}>
          Making the cover, and checking both files: page size, fonts, pictures.
        </li>
      </ol>
    </>
  )
}

/**
 * Has no way onward of its own: approval happens in the preview window, and this screen gives way
 * when the step changes.
 */
function PreviewingStep() {
  const close = useRoot((root) => orderingOf(root).close)
  return (
    <Frame footer={<Button onClick={close}>Close</Button>}>
      <p>
        <b>The preview is open in its own window.</b> Look through the cover and every page as they will be printed.
      </p>
      <p>
        Anything that would stop the printing is listed at the top of the preview and marked on its page. When the files
        have passed both checks, press <b>Approve</b> there; the payment follows here.
      </p>
    </Frame>
  )
}

/**
 * The order's id, total and page count come from the approval, while the copies and address are
 * read from the ordering state. Preview Again runs the same makeOrderFiles as the form's button.
 */
function ApprovedStep({ orderId, totalCents, pages, size }: ApprovedOrder & { size: string }) {
  const { copies, shipTo, busy, pay, makeOrderFiles, close } = useRoot(orderingOf)
  // Kept local on purpose of scope: the tick belongs to this one approved order and goes when the
  // screen does.
  const [rightsTicked, tickRights] = useState(false)
  const total = formatCents(totalCents)
  const payTip = rightsTicked ? 'Stripe’s payment page, in your browser' : 'Tick the rights line first'
  const footer = (
    <>
      <Button look="quiet" title="Make the files again and open the preview" disabled={!!busy} onClick={makeOrderFiles}>
        Preview Again
      </Button>
      <span className="spacer" />
      <Button disabled={!!busy} onClick={close}>
        Cancel
      </Button>
      <Button
        look="primary"
        title={busy ? 'Stripe’s payment page is opening in your browser' : payTip}
        disabled={!rightsTicked || !!busy}
        onClick={() => pay({ orderId, totalCents })}
      >
        {busy ? OPENING_PAYMENT : `Pay ${total}`}
      </Button>
    </>
  )
  return (
    <Frame footer={footer}>
      <p>
        <b>Approved in the preview.</b> These are the files that will be printed, exactly as they are: {pages} pages,{' '}
        {size}, perfect-bound paperback on cream paper, matte cover.
      </p>
      <p>
        {copies} {copies === 1 ? 'copy' : 'copies'}, mailed to {shipTo.name}, {shipTo.city}, {shipTo.state}.{' '}
        <b>{total}</b> before any sales tax, on Stripe’s page.
      </p>
      <Check checked={rightsTicked} onChange={tickRights}>
        I hold the rights to print this book, and these copies are for my own use (no ISBN is printed).
      </Check>
    </Frame>
  )
}

/**
 * Stays on screen until the dialog is closed or another order is begun. Until an outcome exists
 * the payment page can be opened again for the same order.
 */
function PayingStep(paying: Paying) {
  const { busy, pay, checkPayment, orderMore, close } = useRoot(orderingOf)
  // Only the kind of outcome is used, a string, so a new outcome object of the same kind does not
  // restart the effects below.
  const outcome = paying.outcome?.is

  // Asks at once and then every four seconds: at 0, 4, 8 and so on. An outcome changes the
  // dependency, so the cleanup clears the timer and the rerun returns early; leaving the screen
  // stops it too.
  useEffect(() => {
    if (outcome) return
    void checkPayment()
    const timer = setInterval(checkPayment, PAYMENT_CHECK_MS)
    return () => clearInterval(timer)
  }, [outcome, checkPayment])

  // Only 'paid' closes the dialog; the other outcomes have something to read. Pressing Order More
  // sets busy, which cancels the countdown, and if busy ends with the screen still here the full
  // four seconds start again.
  useEffect(() => {
    if (outcome !== 'paid' || busy) return
    const timer = setTimeout(close, CLOSE_AFTER_PAID_MS)
    return () => clearTimeout(timer)
  }, [outcome, busy, close])

  const footer = (
    <>
      <Button look="quiet" disabled={!!busy} onClick={orderMore}>
        Order More
      </Button>
      <span className="spacer" />
      {!outcome && (
        <Button
          title="Stripe’s payment page for this order, in your browser again"
          disabled={!!busy}
          onClick={() => pay(paying)}
        >
          {busy ? OPENING_PAYMENT : 'Open the Payment Page Again'}
        </Button>
      )}
      <Button look="primary" disabled={!!busy} onClick={close}>
        Done
      </Button>
    </>
  )
  return (
    <Frame footer={footer}>
      <p role="status">{paymentSaid(paying)}</p>
    </Frame>
  )
}

/**
 * The tests go from no outcome through 'unpaid' and 'ended', so the last text is for 'paid'. Only
 * an ended outcome is read for its order, whose status and expectation make up the message.
 */
function paymentSaid({ outcome, totalCents }: Paying): ReactNode {
  if (!outcome)
    return `The payment page is open in your browser (${formatCents(totalCents)}). Once it is paid, your copies are printed and mailed; a receipt and then the tracking number come by email. This window notices the payment by itself.`
  if (outcome.is === 'unpaid')
    return 'This order was canceled before it was paid for, so nothing was charged. Press Order More to start again.'
  if (outcome.is === 'ended')
    return (
      <>
        <b>{ORDER_STATUS_LABELS[outcome.order.status]}.</b> {orderExpectation(outcome.order)}
      </>
    )
  return (
    <>
      <b>Paid — thank you.</b> Your copies are on their way to the printer; a receipt and then the tracking number come
      by email. This window closes by itself.
    </>
  )
}
