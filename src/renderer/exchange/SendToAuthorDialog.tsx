/*
 * Sends the open book to an author's address through the server, as a copy or as a handover, or
 * answers 'file' when the user would rather save it. Most of the dialog follows from the typed
 * address: the result of a check counts just as long as it belongs to that address, and it can
 * take away the choice of a copy or block sending. Checking first is optional, since Send needs no
 * more than a well-formed address without a known owner in the way.
 */
import { type FormEvent, useState } from 'react'
import { isEmail, normalAddress } from '../../shared/account/profile'
import { ownedBySays, type SendCheck } from '../../shared/exchange/copies'
import { MAX_SENDERS_NOTE } from '../../shared/exchange/pack'
import { Button, LinkButton } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Check, Field, Input, TextArea } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { bookTitle } from '../root/book'
import { useGetRoot, useRoot } from '../root/useRoot'
import { useServerStep } from './useServerStep'
import './exchange.css'

/**
 * 'back' is a wording and not a way of sending: it is used for an editor's copy, which goes to the
 * server as 'handover'.
 */
const HOW_IT_GOES = {
  back: (title: string) =>
    `“${title}” goes back to its author whole, as you have it now: every page, the production notes, the pictures, the cover design and the book's settings. On their side it is laid over their copy of the book, each page that changes going to History first; their journal is untouched.`,
  copy: (title: string) =>
    `The author gets a copy of “${title}” as it is now: its pages, its production notes, its pictures, its cover design and its settings. The copy is a book of their own, with you on it as its editor; your book stays yours, and nothing they do to their copy changes it. Send again later and they can lay the newer version over their copy.`,
  handover: (title: string) =>
    `“${title}” goes to the author as it is now: its pages, its production notes, its pictures, its cover design and its settings. When they open it, it becomes their book, no longer yours, with you on it as its editor, so their next Send to Editor already comes to you.`,
}

/**
 * Typed as a full record, so a new kind of account does not compile until it has its sentence.
 * 'none' is a caution and does not stop the sending.
 */
const KIND_SAYS: Record<SendCheck['kind'], (address: string) => string> = {
  none: (address) =>
    `No account signs in as ${address}. Check the spelling: the book will wait for whoever first signs in with that address.`,
  author: (address) => `${address} has an author account. They can open the book from their dashboard.`,
  editor: (address) => `${address} is an editor account. It can open the book all the same.`,
  publisher: (address) => `${address} is Pellow Press's account. It can open the book all the same.`,
}

/**
 * Built from the server's answer and not from the form, so it names the address and the way the
 * book really went.
 */
function sentSays({ title, to, copy }: { title: string; to: string; copy: boolean }): string {
  const onItsWay = `“${title}” is on its way to ${to}: it is waiting on their dashboard, under Books sent to you.`
  return copy ? `A copy of ${onItsWay} Your book stays yours.` : `${onItsWay} The Dashboard shows when they open it.`
}

/**
 * 'file' tells the caller that the user chose to save a file instead; null means the dialog is
 * done, whether cancelled or sent.
 */
export default function SendToAuthorDialog({ onAnswer }: { onAnswer(way: 'file' | null): void }) {
  const root = useGetRoot()
  // Keeps the session the dialog was opened in, so a later switch of books does not change which
  // one is sent.
  const [api] = useState(() => root().bookSession.api)
  const title = useRoot(bookTitle) ?? ''
  const isEditorsCopy = useRoot(({ project }) => !!project?.handoff)
  const close = () => onAnswer(null)
  const { busy, running, problem, run, finish } = useServerStep(close)

  const [typed, setTyped] = useState('')
  const [note, setNote] = useState('')
  const [chosen, setChosen] = useState<'copy' | 'handover'>('copy')
  // The answer is stored together with the address it was asked for, which lets the next lines
  // tell whether it still applies.
  const [checked, setChecked] = useState<SendCheck & { address: string }>()
  const address = normalAddress(typed)
  // Editing one letter of the address hides the answer at once, and typing the old address again
  // brings it back without a new request. An answer that arrives after the address was changed is
  // ignored in the same way.
  const check = checked?.address === address ? checked : undefined
  const owner = check?.ownedBy
  // Compared with false, so an address that has not been checked still offers the choice; just an
  // explicit no removes it.
  const mayChoose = !isEditorsCopy && check?.canCopy !== false
  // `chosen` is left as it was when the choice is withdrawn. With 'copy' chosen and `canCopy`
  // false the way is 'handover'; typing another address makes it 'copy' again.
  const way = mayChoose ? chosen : 'handover'

  // Without `preventDefault` the browser would submit the form itself and reload the page. The
  // check is stored after the request succeeds, so a failed one leaves the earlier result in
  // place.
  function submitCheck(event: FormEvent): void {
    event.preventDefault()
    if (isEmail(address) && !busy)
      void run('check', async () => setChecked({ ...(await api.exchangeSendCheck(address)), address }))
  }

  // Uses `way` and not `chosen`, so a choice that is no longer on offer cannot reach the server.
  const send = () => finish(api.exchangeSendToAuthor(address, note, way), sentSays)

  // `busy` is also true during a check, so the label looks at `running` and says “Sending…” just
  // for the send itself.
  const footer = (
    <>
      <Button look="quiet" disabled={busy} onClick={() => onAnswer('file')}>
        Save as a File Instead…
      </Button>
      <span className="spacer" />
      <Button onClick={close}>Cancel</Button>
      <Button look="primary" disabled={busy || !isEmail(address) || !!owner} onClick={() => run('send', send)}>
        {running === 'send' ? 'Sending…' : way === 'copy' ? 'Send a Copy' : 'Send to Author'}
      </Button>
    </>
  )
  // Pressing the owner's address puts it in the field. The check was for a different address, so
  // it no longer applies, the problem goes away and Send becomes available. `noValidate` turns off
  // the browser's own messages and leaves the decision to `isEmail`.
  return (
    <ModalDialog title="Send to Author" width={540} tall footer={footer} onClose={close}>
      {mayChoose && (
        <div className="field" role="radiogroup" aria-label="How the book goes">
          <Check kind="radio" name="way" checked={way === 'copy'} onChange={() => setChosen('copy')}>
            Send a copy (you keep “{title}”)
          </Check>
          <Check kind="radio" name="way" checked={way === 'handover'} onChange={() => setChosen('handover')}>
            Hand the book over (it becomes theirs, and you stay on it as its editor)
          </Check>
        </div>
      )}
      <p>{HOW_IT_GOES[isEditorsCopy ? 'back' : way](title)}</p>
      <form className="field" noValidate onSubmit={submitCheck}>
        <Field label="The author’s email address" hint="(the one they sign in with)">
          <div className="inline address-row">
            <Input
              autoFocus
              type="email"
              label="Author’s email address"
              placeholder="author@example.com"
              value={typed}
              onChange={setTyped}
            />
            <Button type="submit" disabled={busy || !isEmail(address)}>
              {running === 'check' ? 'Checking…' : 'Check'}
            </Button>
          </div>
        </Field>
        {owner ? (
          <Problem
            says={
              <>
                {ownedBySays(title, owner)} <LinkButton onClick={() => setTyped(owner)}>Use {owner}</LinkButton>
              </>
            }
          />
        ) : (
          check && <Problem tone={check.kind === 'none' ? undefined : 'good'} says={KIND_SAYS[check.kind](address)} />
        )}
      </form>
      <Field label="A line to the author" hint="(optional)">
        <TextArea
          rows={2}
          maxLength={MAX_SENDERS_NOTE}
          placeholder="What you set up, or what changed"
          value={note}
          onChange={setNote}
        />
      </Field>
      <Problem says={problem} ref={bringIntoView} />
    </ModalDialog>
  )
}
