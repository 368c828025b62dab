/*
 * Sends the next version of the open book to its editors, and lets the author invite, confirm and
 * remove them on the way. The list of people comes from the server and is loaded again after each
 * change to it, while the ticks, the note and the typed address live in the dialog. All steps that
 * go to the server run through one `useServerStep`, so a single busy state holds back the others.
 * The ticks travel with the version as a list of addresses; the watermark is different, being
 * stored in the book's details as soon as it is ticked.
 */
import { type FormEvent, useRef, useState } from 'react'
import { isEmail, normalAddress } from '../../shared/account/profile'
import { pageNameOf } from '../../shared/book/names'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import { MAX_SENDERS_NOTE } from '../../shared/exchange/pack'
import { type ExchangePerson, inviteStateOf, isConfirmedEditor } from '../../shared/exchange/people'
import type { ChangesSinceSent } from '../../shared/exchange/records'
import { DEFAULT_WATERMARK, watermarkFor, wordsFor } from '../../shared/exchange/watermark'
import { originalGoingLine } from '../../shared/translation/original'
import { Button, IconButton } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Check, Field, Input, TextArea } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAwaited } from '../design/useAwaited'
import { detailsOf, shownDetails } from '../details/state'
import { bookTitle } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'
import { type Invitation, inviteEditor } from './inviting'
import { afterSending, reloadExchange } from './state'
import { useServerStep } from './useServerStep'
import './exchange.css'

interface Props {
  initialNote: string
  /** Another way to send the book, when the author chose one. */
  onAnswer(way: 'file' | 'word' | null): void
}

export default function SendToEditorDialog({ initialNote, onAnswer }: Props) {
  const root = useGetRoot()
  // Stays with the session the dialog was opened in, even if another book is opened later.
  const [api] = useState(() => root().bookSession.api)
  const title = useRoot(bookTitle)
  // The number expected next: 1 for a book that was never sent, 4 after version 3. The message
  // after sending takes its number from the server's answer.
  const version = useRoot(({ project }) => (project?.sentVersion ?? 0) + 1)
  const close = () => onAnswer(null)
  const { busy, running, problem, run, finish } = useServerStep(close)

  const people = useAwaited(() => api.exchangePeople(), [api])
  const changes = useAwaited(() => api.changedSinceSent(), [api]).value
  const original = useAwaited(() => api.originalGoing(), [api]).value
  const { value: publisher, problem: outage } = useAwaited(() => api.exchangePublisher(), [api])
  const editors = people.value?.filter(({ role }) => role === 'editor') ?? []
  // Offline, `exchangePeople` returns nobody and no error, which would read as if the editors were gone.
  const loadProblem = people.problem ?? (editors.length === 0 ? outage : null)

  const addressField = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState('')
  const [invitation, setInvitation] = useState<Invitation>()
  const [note, setNote] = useState(initialNote)
  // Holds just the boxes the author has touched. An address that is missing here follows the
  // default in `publishBy`, which is different from one stored as false.
  const [ticks, setTicks] = useState<Record<string, boolean>>({})
  const address = normalAddress(typed)
  // Compared in normalised form, so an editor already on the book is not invited again because of
  // a different spelling of the same address. A half-typed address is not new either.
  const isNewAddress = isEmail(address) && editors.every((person) => addressOf(person) !== address)
  // The address whose box starts out ticked, or undefined when the publisher did not give the
  // book.
  const giver = publisher?.gave ? addressOf(publisher) : undefined
  // Unconfirmed people are dropped before the ticks are read, so a tick alone never grants the
  // right to publish. `??` lets an explicit false win: if the giver is unticked, the default does
  // not put them back.
  const publishBy = editors
    .filter(isConfirmedEditor)
    .map(addressOf)
    .filter((email) => ticks[email] ?? email === giver)

  // Neither reload is awaited, so the step that caused it can end before the fresh list is there.
  function reloadPeople(): void {
    people.reload()
    // A first invitation brings up the Editing area, and a confirmation takes a notice away.
    void reloadExchange(root())
  }

  // Tells whether the invited person has an account, which `send` needs to know. The old message
  // goes first, so it cannot be taken for the answer to this invitation. The field is emptied
  // after success; a failed invitation leaves the address there to try again.
  async function invite(): Promise<boolean> {
    setInvitation(undefined)
    const answer = await inviteEditor(api, address)
    setInvitation(answer)
    setTyped('')
    reloadPeople()
    return answer.hasAccount
  }

  // Pressing Enter in the field comes here too, so the address and `busy` are tested again and the
  // browser's own submit is stopped.
  function submitInvite(event: FormEvent): void {
    event.preventDefault()
    if (isEmail(address) && !busy) void run('invite', invite)
  }

  async function send(): Promise<void> {
    // An invited person without an account stops the sending: nothing goes out, and the dialog
    // stays open with the message from the invitation. Pressing Send again goes ahead if the book
    // has other editors, because the field is now empty.
    if (isNewAddress && !(await invite())) return
    // `publishBy` is the list from when the button was pressed, so someone invited a moment ago is
    // not in it.
    await finish(
      api.exchangeSend(note, publishBy),
      (sent) =>
        `Version ${sent.version} is on its way: it is waiting on your editor’s dashboard. You can go on writing. The Dashboard (top of the sidebar) shows when they open it and when their review is ready.`,
    )
    await afterSending(root())
  }

  // Shared by confirming and removing. It takes a function, so the request does not start before
  // `run` calls it.
  function changePeople(request: () => Promise<void>): Promise<void> {
    // It may be about the person who is being taken off.
    setInvitation(undefined)
    // The button that was pressed goes away.
    addressField.current?.focus()
    // `finally` reloads after a failure too, so the list shows what the server holds and not what
    // was hoped for.
    return run('people', () => request().finally(reloadPeople))
  }

  // Send needs at least one editor or a valid new address. With two versions sent and a new
  // address typed, the button reads “Invite and Send Version 3”; with an unfinished address and an
  // editor on the list it just sends.
  const footer = (
    <>
      <Button look="quiet" disabled={busy} onClick={() => onAnswer('file')}>
        Save as a File Instead…
      </Button>
      <Button
        look="quiet"
        title="A Word document for an editor who does not use Folvane: they edit it in Word, Pages or Google Docs"
        disabled={busy}
        onClick={() => onAnswer('word')}
      >
        Word (.docx)…
      </Button>
      <span className="spacer" />
      <Button onClick={close}>Cancel</Button>
      <Button
        look="primary"
        title={isNewAddress ? `Invites ${address} to this book, then sends version ${version}` : undefined}
        disabled={busy || (editors.length === 0 && !isNewAddress)}
        onClick={() => run('send', send)}
      >
        {running === 'send' ? 'Sending…' : `${isNewAddress ? 'Invite and Send' : 'Send'} Version ${version}`}
      </Button>
    </>
  )
  // Ticks are written under the normalised address, the same key by which `publishBy` reads them.
  // At the bottom, the problem of a step the author has just taken goes before one from loading
  // the people.
  return (
    <ModalDialog title="Send to Editor" width={600} tall footer={footer} onClose={close}>
      <p>
        “{title}” goes to your editor as it is now: its pages, its production notes, its pictures and its cover design.
        Never your journal. You can go on writing; their changes come back for you to accept or reject.
      </p>
      {original?.translation && (
        <p>
          {!original.goes && <b>The original will not go with it. </b>}
          {originalGoingLine(original)}
        </p>
      )}
      {changes && <ChangedPages {...changes} />}
      <section className="stack book-editors">
        <h3 className="heading">This book’s editors</h3>
        {editors.length > 0 ? (
          <ul className="entries">
            {editors.map((person) => (
              <EditorRow
                key={person.email}
                person={person}
                busy={busy}
                mayPublish={publishBy.includes(addressOf(person))}
                onMayPublish={(ticked) => setTicks({ ...ticks, [addressOf(person)]: ticked })}
                onConfirm={() => changePeople(() => api.exchangeConfirmReviewer('current', person.id))}
                onRemove={() => changePeople(() => api.exchangeRemoveEditor(person))}
              />
            ))}
          </ul>
        ) : (
          <p className="quiet">
            {people.waiting
              ? 'Checking…'
              : 'Nobody yet. Type the email address your editor signs in with, and press Invite and Send.'}
          </p>
        )}
        <form className="inline" noValidate onSubmit={submitInvite}>
          <Input
            ref={addressField}
            type="email"
            label="Editor’s email address"
            placeholder="editor@example.com"
            value={typed}
            onChange={setTyped}
          />
          <Button type="submit" disabled={busy || !isEmail(address)}>
            {running === 'invite' ? 'Inviting…' : 'Invite'}
          </Button>
        </form>
        <Problem tone={invitation?.hasAccount ? 'good' : 'warning'} says={invitation?.says} />
        {editors.length > 0 && (
          <p className="note">
            <b>May print and publish:</b> Someone ticked can make the proof, the Kindle eBook and the print-ready PDF
            from their copy of this version, and that copy carries no watermark. Everyone else gets a copy for review,
            which prints and publishes nothing. It is your choice each time you send.
          </p>
        )}
      </section>
      <WatermarkTick disabled={busy} anyPublisher={publishBy.length > 0} onChange={(save) => run('watermark', save)} />
      <Field label="A line to your editor" hint="(optional)">
        <TextArea
          rows={2}
          maxLength={MAX_SENDERS_NOTE}
          placeholder="What you would like them to look at"
          value={note}
          onChange={setNote}
        />
      </Field>
      <Problem says={problem ?? loadProblem} ref={bringIntoView} />
    </ModalDialog>
  )
}

/**
 * The one form in which people are compared, ticked and sent as publishers. Using a raw `email` in
 * one of these places could make a tick miss its person.
 */
const addressOf = ({ email }: { email: string }) => normalAddress(email)

function ChangedPages({ since, changed }: ChangesSinceSent) {
  const nameOf = shownNames(useRoot((root) => root.project))
  if (changed.length === 0) return <p>Nothing has changed since version {since} went.</p>
  // A page that still has the name of its file is shown as the book shows it now. Otherwise the
  // recorded name is used as it stands.
  const names = changed.map(({ file, name, kind }) => {
    // One that was renamed has both names.
    const shown = name === pageNameOf(file) ? nameOf({ file }) : name
    // The list already stands under “Changed since”, so the plain kind adds nothing and just the
    // others are put in brackets.
    return kind === 'changed' ? shown : `${shown} (${kind})`
  })
  return (
    <p>
      <b>Changed since version {since}:</b> {names.join(', ')}. Your editor sees these marked yellow (Needs work).
    </p>
  )
}

/**
 * The empty label keeps the record complete for every state while drawing nothing, since the row
 * tests the text before showing it.
 */
const STATE_LABELS = {
  pending: 'Invited, no account yet',
  invited: 'Asked, not answered yet',
  accepted: 'Accepted: waiting for your OK',
  confirmed: '',
}

interface RowProps {
  person: ExchangePerson
  busy: boolean
  mayPublish: boolean
  onMayPublish(ticked: boolean): void
  onConfirm(): void
  onRemove(): void
}

/**
 * One person on the list, with the actions that fit their state. The Confirm button belongs to
 * 'accepted' alone, and the box can be ticked for 'confirmed' alone, the same condition by which
 * `publishBy` filters. Without a name the address takes its place and is not repeated beside it.
 */
function EditorRow({ person, busy, mayPublish, onMayPublish, onConfirm, onRemove }: RowProps) {
  const name = person.name || person.email
  const state = inviteStateOf(person)
  const tickSays =
    state === 'confirmed'
      ? `${name} could make the proof, the Kindle eBook and the print-ready PDF from their copy of this version`
      : `${name} is not on the book yet. Once they have accepted${state === 'accepted' ? ' and you have confirmed them' : ''}, you can tick this the next time you send.`
  return (
    <li>
      <p className="say">
        <b>{name}</b> {person.name && <span className="quiet">{person.email}</span>}
        {STATE_LABELS[state] && <span className="note">{STATE_LABELS[state]}</span>}
      </p>
      {state === 'accepted' && (
        <Button
          title={`Let ${name} open what you send. Confirm only someone you know.`}
          disabled={busy}
          onClick={onConfirm}
        >
          Confirm
        </Button>
      )}
      <Check title={tickSays} checked={mayPublish} disabled={busy || state !== 'confirmed'} onChange={onMayPublish}>
        May print and publish
      </Check>
      <IconButton icon="close" label={`Take ${person.email} off this book`} disabled={busy} onClick={onRemove} />
    </li>
  )
}

/**
 * Draws the box and prepares the saving, but leaves the running of it to the dialog.
 */
interface TickProps {
  disabled: boolean
  anyPublisher: boolean
  /** Gets the step that stores the choice. */
  onChange(save: () => Promise<void>): void
}

function WatermarkTick({ disabled, anyPublisher, onChange }: TickProps) {
  const root = useGetRoot()
  const meta = useRoot(shownDetails)
  const general = useRoot(({ settings }) => settings.watermark) ?? DEFAULT_WATERMARK
  // The mark in force for this book, worked out from its own details and the general setting
  // together.
  const mark = watermarkFor(meta, general)
  const isOn = mark.style !== 'off'
  // A tick gives the book the mark of App Settings, unless that is off. Empty words go on following the author's name.
  const ownWhenOn = general.style === 'off' ? ({ style: 'repeat', words: mark.words } as const) : undefined
  // When the mark is off, these are the words a tick would bring, so the note can show them
  // beforehand: the general ones, or those of `ownWhenOn` if the general mark is off as well.
  const words = wordsFor(isOn ? mark : (ownWhenOn ?? general), meta)

  function save(ticked: boolean): Promise<void> {
    // Unticking stores an explicit 'off', which holds against a general mark that is on. Ticking
    // stores undefined when the general mark is on, so the book follows that setting again, and a
    // 'repeat' mark of its own when it is off.
    const watermarkOwn = ticked ? ownWhenOn : ({ style: 'off', words: '' } as const)
    const details = detailsOf(root())
    details.updateDetails({ reviewWatermark: true, watermarkText: '', watermarkOwn })
    // Handing back the promise of `flush` lets the step last until the details are stored, and
    // lets a failure reach the dialog.
    return details.flush()
  }

  // The middle entry is false when nobody may publish, and `filter(Boolean)` drops it before the
  // sentences are joined.
  const note = [
    isOn
      ? `“${words}” on every page of their copy, on their screen, with their own name beside it.`
      : `Their copies carry no watermark. Ticked, it would read “${words}”.`,
    anyPublisher && 'Never on the copy of someone who may print and publish.',
    'Book Details has its words.',
  ]
  // Passes a function up instead of saving here, so the saving shares the busy state and the
  // problem line with the other steps.
  return (
    <Check
      checked={isOn}
      disabled={disabled}
      note={note.filter(Boolean).join(' ')}
      onChange={(ticked) => onChange(() => save(ticked))}
    >
      <b>Watermark the copies for review.</b>
    </Check>
  )
}
