// Every step between an invitation and a confirmed reviewer, from both sides.

import { useState } from 'react'
import type { Api } from '../../../shared/channels/mainWindow'
import { localShortDate } from '../../../shared/days'
import { latestVersion } from '../../../shared/exchange/bookLists'
import type {
  ExchangeBook,
  ExchangeDashboard,
  ExchangeInvite,
  WaitingReviewer,
} from '../../../shared/exchange/dashboard'
import { type ExchangePerson, inviteStateOf } from '../../../shared/exchange/people'
import { EDITOR_COPY_SAYS } from '../../../shared/exchange/reviewCopy'
import { Button } from '../../design/Button'
import type { Root } from '../../root/store'
import { useRoot } from '../../root/useRoot'
import { sendToEditorFromShelf } from '../sending'
import { reloadExchange } from '../state'
import { ActionButton, useActions } from './actions'
import { ownShelfBooks } from './InviteForm'
import { peopleOf } from './loads'
import { Section } from './parts'

/**
 * An action that changes the server's lists, and ends once the screen shows the change. A request whose answer was lost
 * has changed them too, and would be refused a second time.
 */
const changing = (request: (api: Api) => Promise<unknown>) => (root: Root) =>
  request(root.api).finally(() => Promise.all([reloadExchange(root), peopleOf(root).reload()]))

/** What waits for this account's answer. `empty` shows when nothing does. */
export function OpenInvitations({ dashboard, empty }: { dashboard: ExchangeDashboard; empty?: string }) {
  // Either list can be missing from the dashboard, and a missing one counts as empty.
  const { invites = [], toConfirm = [] } = dashboard
  // Remembers the person just confirmed, because the reload after confirming takes them out of
  // toConfirm and the prompt to send the book still needs their name and the title.
  const [confirmed, setConfirmed] = useState<WaitingReviewer>()
  // Worked out from the dashboard on each render, so the prompt leaves by itself as soon as the
  // book has a sent version. It is false while nobody has been confirmed, or when the book is no
  // longer listed.
  const hasNothing = dashboard.books.some((book) => book.id === confirmed?.bookId && !latestVersion(book))
  // A pending prompt keeps the page from being called empty, even when both lists are. Without an
  // empty text, nothing is drawn at all.
  if (invites.length + toConfirm.length === 0 && !hasNothing)
    return (
      empty && (
        <section>
          <p className="quiet">{empty}</p>
        </section>
      )
    )
  return (
    <>
      {invites.length > 0 && (
        <Section title="Invitations to review" says={EDITOR_COPY_SAYS}>
          <ul className="entries">
            {invites.map((invite) => (
              <InviteEntry key={invite.bookId} {...invite} />
            ))}
          </ul>
        </Section>
      )}
      {toConfirm.length > 0 && (
        <Section
          title="Waiting for your OK"
          says="They accepted your invitation to review. Confirm only someone you know: once confirmed, they can open every version you send, in a copy of their own."
        >
          <ul className="entries">
            {toConfirm.map((person) => (
              <WaitingEntry key={person.bookId + person.userId} {...person} onConfirmed={() => setConfirmed(person)} />
            ))}
          </ul>
        </Section>
      )}
      {confirmed && hasNothing && (
        <section className="inline">
          <p className="spacer" role="status">
            {confirmed.name || confirmed.email} is confirmed. Nothing has gone to them yet: send “{confirmed.title}” and
            it appears under their Sent to Me.
          </p>
          <SendButton title={confirmed.title} label="Send the Book Now…" />
        </section>
      )}
    </>
  )
}

/**
 * Has two faces: while the state is "invited" it offers Accept and Decline, and in any other state
 * it shows the invitation as accepted with a way to take that back.
 */
function InviteEntry({ bookId, title, author, invitedBy, state }: ExchangeInvite) {
  // Builds the action and does not run it. Decline and Withdraw send the same request with false;
  // only their action ids differ, one for each button.
  const answer = (yes: boolean) => changing((api) => api.exchangeAnswerInvite(bookId, yes))
  return (
    <li>
      <p className="say">
        <b>{invitedBy}</b> asks you to review <b>{title}</b>
        {author && ` by ${author}`}{' '}
        <span className="note">
          {state === 'invited'
            ? 'Accept, and the author is asked to confirm you. Their book reaches you once they have, and have sent it.'
            : 'Waiting for the author to confirm you. Nothing can be opened until they have, and have sent the book: it then appears under Sent to Me.'}
        </span>
      </p>
      {state === 'invited' ? (
        <div className="inline">
          <ActionButton look="primary" actionId={`accept-${bookId}`} action={answer(true)}>
            Accept
          </ActionButton>
          <ActionButton actionId={`decline-${bookId}`} action={answer(false)}>
            Decline
          </ActionButton>
        </div>
      ) : (
        <div className="inline">
          <span className="tag" title="You accepted this invitation">
            Accepted
          </span>
          <ActionButton
            title="Take your yes back: the invitation is removed, and the author no longer sees you waiting"
            actionId={`withdraw-${bookId}`}
            action={answer(false)}
          >
            Withdraw
          </ActionButton>
        </div>
      )}
    </li>
  )
}

/**
 * Falls back to the address when there is no name, and prints the address a second time only if it
 * adds something to the name.
 */
function Person({ name, email }: { name: string; email: string }) {
  return (
    <>
      <b>{name || email}</b> {name && name !== email && <span className="quiet">{email}</span>}
    </>
  )
}

/**
 * onConfirmed is chained to the request itself, so it runs only if the confirmation succeeds, and
 * before the lists are read again. Set later, it could come when this entry has already left the
 * screen. "Not Them" uses the same request that takes a confirmed reviewer off a book.
 */
function WaitingEntry({ bookId, title, userId, name, email, onConfirmed }: WaitingReviewer & { onConfirmed(): void }) {
  return (
    <li>
      <p className="say">
        <Person name={name} email={email} /> accepted to review <b>{title}</b>
      </p>
      <div className="inline">
        <ActionButton
          look="primary"
          actionId={`confirm-${userId}`}
          action={changing((api) => api.exchangeConfirmReviewer(bookId, userId).then(onConfirmed))}
        >
          Confirm
        </ActionButton>
        <ActionButton
          actionId={`refuse-${userId}`}
          action={changing((api) => api.exchangeRemoveEditor({ id: userId, email }, bookId))}
        >
          Not Them
        </ActionButton>
      </div>
    </li>
  )
}

/** Only when the title leaves no doubt which book of the shelf is meant. */
function SendButton({ title, label }: { title: string; label: string }) {
  // Taking the first two matches is enough to tell none, one and several apart. With two shelf
  // books called “Tides”, twin is set and no button appears, as the title alone could send the
  // wrong one.
  const [book, twin] = useRoot(ownShelfBooks).filter((book) => book.title === title)
  if (!book || twin) return null
  return (
    <ActionButton look="primary" actionId="send" action={(root) => sendToEditorFromShelf(root, book.folder)}>
      {label}
    </ActionButton>
  )
}

/**
 * Gathers the invited editors of all given books into one list. Books whose people have not been
 * read yet add no entries, and people with another role are left out.
 */
export function InvitedPeople({ books, people }: { books: ExchangeBook[]; people: Record<string, ExchangePerson[]> }) {
  // Holds the key of the one row that is asking for confirmation, so asking in another row closes
  // the first question.
  const [asked, setAsked] = useState<string>()
  const entries = books.flatMap((book) =>
    (people[book.id] ?? [])
      .filter(({ role }) => role === 'editor')
      .map((person) => {
        // Book and address together, since the same person can be invited to several books and
        // each of those rows must ask for itself.
        const key = `${book.id}-${person.email}`
        const onAsk = (on: boolean) => setAsked(on ? key : undefined)
        return <InvitedPersonRow key={key} book={book} person={person} asking={asked === key} onAsk={onAsk} />
      }),
  )
  if (entries.length === 0) return null
  return (
    <Section
      title="People you have invited"
      says="Each person you asked to review a book, and where they stand. An invitation alone sends nothing: they get a copy when you have confirmed them and sent the book (open it, then Send to Editor). Someone who declines is taken off this list."
    >
      <ul className="entries">{entries}</ul>
    </Section>
  )
}

/**
 * Indexed by what inviteStateOf returns, so a new state there needs an entry here. The confirmed
 * text covers only the time before a version is sent; after that the row names the version and its
 * day.
 */
const INVITE_STATES = {
  pending: {
    tag: 'Invited',
    says: 'No answer yet: no account signs in with this address. The invitation waits for whoever first does.',
  },
  invited: { tag: 'Invited', says: 'No answer yet. They see the invitation under Editing > Invitations.' },
  accepted: { tag: 'Accepted', says: 'Waiting for your OK: confirm them above before they can open anything.' },
  confirmed: {
    tag: 'Confirmed',
    says: 'They can open what you send, and nothing has been sent yet: open the book and choose Send to Editor.',
  },
}

interface InvitedProps {
  book: ExchangeBook
  person: ExchangePerson
  /** Whether it asks before taking them off the book. */
  asking: boolean
  /**
   * Called with true to put the question and with false to withdraw it, which the row also does
   * once the removal has succeeded.
   */
  onAsk(asking: boolean): void
}

/**
 * Cancelling needs one click while the person has not accepted, but taking off someone confirmed
 * takes two. An accepted person gets no button here, since confirming or refusing them happens in
 * the list above.
 */
function InvitedPersonRow({ book, person, asking, onAsk }: InvitedProps) {
  const state = inviteStateOf(person)
  // Undefined until the book has a sent version. That decides both the wording for a confirmed
  // person and whether the row offers to send the book.
  const sent = latestVersion(book)
  // One request serves both cancelling an invitation and taking off a confirmed reviewer. Its
  // promise ends after the lists have been read again, so the question is closed only then, and it
  // stays open if the request fails.
  const remove = changing((api) => api.exchangeRemoveEditor(person, book.id))
  // Another running action blocks "Take Off…" but not "Keep", so a question that is already open
  // can still be closed.
  const { busy } = useActions()
  return (
    <li>
      <p className="say">
        <Person {...person} /> to review <b>{book.title}</b>{' '}
        <span className="note">
          {state === 'confirmed' && sent
            ? `They can open what you send. Version ${sent.version} went on ${localShortDate(sent.sentAt)}.`
            : INVITE_STATES[state].says}
        </span>
      </p>
      <div className="inline">
        <span className="tag">{INVITE_STATES[state].tag}</span>
        {(state === 'pending' || state === 'invited') && (
          <ActionButton actionId={`cancel-${book.id}-${person.email}`} action={remove}>
            Cancel Invitation
          </ActionButton>
        )}
        {state === 'confirmed' && (
          <>
            {!sent && !asking && <SendButton title={book.title} label="Send the Book…" />}
            {asking && (
              <ActionButton
                look="danger"
                title="They can no longer open what you send. Reviews they have returned stay with you."
                actionId={`off-${book.id}-${person.id}`}
                action={(root) => remove(root).then(() => onAsk(false))}
              >
                Yes, Take Them Off
              </ActionButton>
            )}
            {/* One button for both, so that it keeps the focus. */}
            <Button disabled={busy && !asking} onClick={() => onAsk(!asking)}>
              {asking ? 'Keep' : 'Take Off…'}
            </Button>
          </>
        )}
      </div>
    </li>
  )
}
