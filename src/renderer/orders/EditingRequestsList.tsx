/*
 * Shows the signed-in user's editing requests and carries a quoted one through agreement and
 * payment. AccountList supplies the loaded requests, each becomes a row, and a row with a quote
 * gets a nested block holding the terms and the buttons that apply at its status. Accepting and
 * paying both go through the root's api and then reload the shared list, so a row changes because
 * fresh data arrives and not because it edits its own request. Only the tick and the note about an
 * opened payment page are local state.
 */
import { useState } from 'react'
import { usShortDate } from '../../shared/days'
import type { EditingQuote, EditingRequest } from '../../shared/orders/editingRequests'
import { formatDollars } from '../../shared/orders/money'
import { capitalized, dotted } from '../../shared/values'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Fold } from '../design/Fold'
import { Check } from '../design/fields'
import { Empty } from '../design/messages'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useGetRoot, useRoot } from '../root/useRoot'
import { AccountList } from './AccountList'
import { editingOffered, editingRequestsOf } from './editingRequests'
import {
  DUE_PART_WORDS,
  EDITING_STATUS_LABELS,
  EDITING_STATUS_NOTES,
  editingStatusClass,
  paymentPlanText,
  usNumber,
} from './editingRequestTexts'
import { StateTag } from './StateTag'

/**
 * The child is a function, so Requests is rendered with the array AccountList hands over and needs
 * no signed-out or waiting case of its own.
 */
export function EditingRequestsList() {
  return (
    <AccountList
      heading="Editing requests"
      note="your requests to Pellow Press for editing, and where each stands"
      signedOut="Sign in to see your editing requests."
      waiting="Looking up your requests…"
      list={useRoot(editingRequestsOf)}
    >
      {(requests) => <Requests requests={requests} />}
    </AccountList>
  )
}

function Requests({ requests }: { requests: EditingRequest[] }) {
  // Governs only the button and its note; requests already made stay listed when editing is not
  // offered.
  const offered = useRoot(editingOffered)
  const openDialog = useRoot((root) => root.openDialog)
  return (
    <>
      {offered && (
        <div className="inline">
          <Button look="primary" onClick={() => openDialog('choose-book-for-editing')}>
            Request Editing…
          </Button>
          <span className="note">
            Pellow Press’s editors: a critique, an edit or a proofread of one of your books, quoted by email.
          </span>
        </div>
      )}
      {requests.length > 0 ? (
        <ul className="entries">
          {requests.map((request) => (
            <RequestRow key={request.id} request={request} />
          ))}
        </ul>
      ) : (
        <Empty says="No requests yet. Request Editing (here, in the Editing menu, or a book’s ⋯ on the Bookshelf) asks Pellow Press for an editor." />
      )}
    </>
  )
}

/**
 * A request that is still 'new' but has a seenAt gets its own sentence in place of the standard
 * status note. The deadline has T12:00 added before it is formatted because a bare date is parsed
 * as midnight UTC, which is still the previous day in American time zones; noon local time keeps
 * the day as written.
 */
function RequestRow({ request }: { request: EditingRequest }) {
  const { id, title, serviceName, words, estimateCents, createdAt, seenAt, deadline, status, quote } = request
  // A word count of 0 counts as unknown and is left out, while the estimate is tested against
  // null, so an estimate of 0 cents would still be shown. The result is checked again below so
  // that no separator trails the title when there are no facts.
  const facts = dotted(
    serviceName,
    words > 0 && `${usNumber(words)} words`,
    estimateCents !== null && `estimate ${formatDollars(estimateCents)}`,
  )
  return (
    <li>
      <div className="say">
        <p>
          <b>{title || 'Untitled'}</b>
          {facts && ` · ${facts}`}
        </p>
        <p className="note">
          {dotted(
            `Received ${usShortDate(createdAt)}`,
            seenAt && `seen ${usShortDate(seenAt)}`,
            deadline && `deadline ${usShortDate(`${deadline}T12:00`)}`,
            `request ${id.slice(0, 8).toUpperCase()}`,
          )}
        </p>
        <p>
          {status === 'new' && seenAt
            ? `Seen by Pellow Press ${usShortDate(seenAt)}; a reply with a quote follows by email.`
            : EDITING_STATUS_NOTES[status]}
        </p>
        {quote && <EditingQuoteRow request={request} quote={quote} />}
      </div>
      <StateTag look={editingStatusClass(status)}>{EDITING_STATUS_LABELS[status]}</StateTag>
    </li>
  )
}

/**
 * The accept part shows only at 'quoted', the pay part whenever something is due. The terms' Fold
 * is keyed by status and version, so it is built anew when either changes and startsOpen counts
 * again: going from "quoted 1" to "quoted 2" opens the new terms, and leaving 'quoted' folds them.
 * Accepting reloads in finally, so a refused acceptance also refreshes the request.
 */
function EditingQuoteRow({ request, quote }: { request: EditingRequest; quote: EditingQuote }) {
  const { id, status, due, paidCents } = request
  const root = useGetRoot()
  const { busy, running, problem, attempt } = useAttempt()
  // The tick holds only for the terms that were read, and the opened page only for the payment that was due.
  const [agreedVersion, setAgreedVersion] = useState<number>()
  // Holds the request's status at the moment the payment page was opened, not a time. Once a
  // reload brings another status the two differ, and the note returns to describing the payment
  // now due.
  const [payingAt, setPayingAt] = useState<string>()
  // Compares versions instead of keeping a boolean: a tick given to version 1 stops counting as
  // soon as the quote arrives as version 2. Accepting sends the same version along.
  const agreed = agreedVersion === quote.version
  // Returns the reload's promise, so busy lasts until the list has been asked for again, both in
  // pay and after accepting.
  const reload = () => editingRequestsOf(root()).reload()

  // The status is recorded only after the api call succeeds, so a failed attempt never claims that
  // a page is open. It is the status from the render in which the button was pressed, taken before
  // the reload can change it. The name 'pay' given to attempt lets the button tell its own run
  // from an acceptance.
  async function pay(): Promise<void> {
    await root().api.reviewRequestPay(id)
    setPayingAt(status)
    await reload()
  }

  return (
    <div className="stack quote">
      <p>
        <b>Quote {formatDollars(quote.cents)}</b> · {paymentPlanText(quote, paidCents)}
      </p>
      {quote.scope && <p className="scope">{quote.scope}</p>}
      <Fold
        key={`${status} ${quote.version}`}
        title={quote.acceptedAt ? `The terms, accepted ${usShortDate(quote.acceptedAt)}` : 'The terms'}
        startsOpen={status === 'quoted'}
      >
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: long terms must scroll by keyboard */}
        <p className="terms" tabIndex={0}>
          {quote.terms}
        </p>
      </Fold>
      {status === 'quoted' && (
        <>
          <Check checked={agreed} onChange={(on) => setAgreedVersion(on ? quote.version : undefined)}>
            I have read the terms and agree to them.
          </Check>
          <div className="inline">
            <Button
              look="primary"
              disabled={busy || !agreed}
              onClick={() => attempt(() => root().api.reviewRequestAccept(id, quote.version).finally(reload))}
            >
              {busy ? 'Accepting…' : 'Accept Quote'}
            </Button>
            <span className="note">Nothing is charged yet. Questions first? Reply to Pellow Press’s email.</span>
          </div>
        </>
      )}
      {due && (
        <div className="inline">
          <Button look="primary" disabled={busy} onClick={() => attempt(pay, 'pay')}>
            {running === 'pay' ? 'Opening…' : `Pay ${formatDollars(due.cents)}`}
          </Button>
          <span className="note">
            {payingAt === status
              ? 'Stripe’s page is open in your web browser. Once it says paid, this request moves on by itself (it can take a minute).'
              : `${capitalized(DUE_PART_WORDS[due.part])}, on Stripe’s secure page in your web browser. Folvane never sees your card.`}
          </span>
        </div>
      )}
      <Problem says={problem} ref={bringIntoView} />
    </div>
  )
}
