/*
 * Lets the author pick one of the editing services on offer and send a request for it about the
 * open book. It is two screens in turn: the list of services, then a form for the chosen one, and
 * the service held in the outer component decides which is drawn. The book's state is read first
 * and the services after it; a book that is not `ok` shows its reason in place of the list. A
 * request that was sent reloads the account's list of requests and tells the author where the
 * reply will arrive.
 */
import { useState } from 'react'
import {
  type EditingService,
  type ReviewBookState,
  WANTS_MAX,
  WANTS_TOO_LONG,
} from '../../shared/orders/editingRequests'
import { SUPPORT_EMAIL } from '../../shared/shell/site'
import { dotted } from '../../shared/values'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Field, Input, TextArea } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Empty, NotLoaded } from '../design/messages'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { perBook } from '../root/areaState'
import { useGetRoot, useRoot } from '../root/useRoot'
import { editingRequestsOf } from './editingRequests'
import { editingPriceText, usNumber } from './editingRequestTexts'

interface Form {
  wants: string
  /**
   * The text of the date input. Empty means no deadline, which `send` turns into null.
   */
  deadline: string
}

export default function RequestEditingDialog({ onClose }: { onClose(): void }) {
  const root = useGetRoot()
  // Undefined while the list is shown. The form's Back button sets it to undefined again.
  const [service, setService] = useState<EditingService>()
  // Held here, so that going back to choose another service loses no words.
  const [form, setForm] = useState<Form>({ wants: '', deadline: '' })
  const folder = useRoot(perBook)
  // The services are asked for only when the book is `ok`; otherwise the list is empty and is not
  // drawn, because the book's reason takes its place.
  const { value, problem, reload } = useAwaited(async () => {
    const book = await root().api.reviewBookState()
    return { book, services: book.ok ? await root().api.reviewServices() : [] }
  }, [folder])

  // Both tests count. A chosen service does not lapse with the book, so if a later answer is not
  // `ok`, the dialog below takes over and shows the reason.
  if (value?.book.ok && service)
    return (
      <RequestForm
        book={value.book}
        service={service}
        form={form}
        onChange={setForm}
        onBack={() => setService(undefined)}
        onClose={onClose}
      />
    )
  return (
    <ModalDialog
      title="Request Editing"
      width={560}
      onClose={onClose}
      footer={<Button onClick={onClose}>Close</Button>}
    >
      {!value && <NotLoaded says="Looking up the services…" problem={problem} reload={reload} />}
      {value && (value.book.ok ? <Services {...value} onPick={setService} /> : <Problem says={value.book.why} />)}
    </ModalDialog>
  )
}

interface ServicesProps {
  book: ReviewBookState
  services: EditingService[]
  onPick(service: EditingService): void
}

function Services({ book, services, onPick }: ServicesProps) {
  return (
    <>
      <p className="note">
        Pellow Press’s editing services for “{book.title || 'this book'}”. Choose one to ask for it.
      </p>
      {services.length === 0 ? (
        <Empty says={`No services are offered just now. To ask about editing, write to ${SUPPORT_EMAIL}.`} />
      ) : (
        <ul className="entries">
          {services.map((service) => {
            // Empty for a service without a rate, and the line below is then left out. With a rate
            // of 2.4 cents, 41,250 words give 99,000 cents, told as $990.
            const estimate = editingPriceText(service, book.words)
            return (
              <li key={service.id}>
                <div className="say">
                  <b>{service.name}</b>
                  {service.description && <p>{service.description}</p>}
                  <p className="note">{dotted(service.priceText, service.returns, service.turnaround)}</p>
                  {estimate && <p className="note">Estimate for this book: {estimate}</p>}
                </div>
                <Button aria-description={service.name} onClick={() => onPick(service)}>
                  Request a Quote
                </Button>
              </li>
            )
          })}
        </ul>
      )}
    </>
  )
}

interface FormProps {
  book: ReviewBookState
  service: EditingService
  form: Form
  onChange(form: Form): void
  onBack(): void
  onClose(): void
}

/**
 * Holds no words of its own: each change hands a whole new `Form` up through `onChange`, and the
 * parent passes it back down. Only the attempt at sending belongs here.
 */
function RequestForm({ book, service, form, onChange, onBack, onClose }: FormProps) {
  const root = useGetRoot()
  const { busy, problem, attempt } = useAttempt()
  const { wants, deadline } = form
  // Counts the text as typed, spaces included, and exactly `WANTS_MAX` characters still pass.
  // Beyond that the field shows its problem and the send button is disabled. Text made of nothing
  // but spaces disables the button too.
  const tooLong = wants.length > WANTS_MAX
  const estimate = editingPriceText(service, book.words)

  // Runs inside `attempt`, which supplies `busy` and `problem`. If the call is refused, the
  // function ends at its first await: the dialog stays open with the words in it, and neither the
  // reload nor the good news happens.
  async function send(): Promise<void> {
    await root().bookSession.api.reviewRequestSend({ serviceId: service.id, wants, deadline: deadline || null })
    // The author may have cancelled, and opened another dialog, while it was on its way.
    if (root().dialog === 'submit-review') onClose()
    // Not awaited, since the request has already gone out and the good news need not wait for the
    // list.
    void editingRequestsOf(root()).reload()
    root().showGoodNews(
      `Your request for ${service.name} went to Pellow Press. They will reply to ${book.email || 'your account’s address'}; it is listed in Dashboard > Editing Requests.`,
    )
  }

  // Cancel stays enabled during sending while Back does not. Cancelling closes the dialog but does
  // not call the request back, which is why `send` must cope with finding the dialog gone.
  return (
    <ModalDialog
      title={`Request: ${service.name}`}
      width={560}
      onClose={onClose}
      footer={
        <>
          <Button disabled={busy} onClick={onBack}>
            Back
          </Button>
          <span className="spacer" />
          <Button onClick={onClose}>Cancel</Button>
          <Button look="primary" disabled={busy || tooLong || !wants.trim()} onClick={() => attempt(send)}>
            {busy ? 'Sending…' : 'Send Request'}
          </Button>
        </>
      }
    >
      <p className="note">
        Pellow Press will reply to <b>{book.email}</b> with a quote, and a contract and a payment plan if you go ahead.
        Only the title “{book.title}”, its author and its word count{book.words > 0 && ` (${usNumber(book.words)})`} go
        with this request. The manuscript stays on your computer until you agree.
      </p>
      {service.priceText && <p>{service.priceText}</p>}
      {estimate && (
        <p>
          Estimate for “{book.title}”: <b>{estimate}</b>. The word count is sent with your request; your quote comes by
          email.
        </p>
      )}
      <Field label="What would you like from the editor?" problem={tooLong ? WANTS_TOO_LONG : null}>
        <TextArea
          autoFocus
          rows={5}
          placeholder="What the book is, where it stands, and what you most want help with"
          value={wants}
          onChange={(wants) => onChange({ ...form, wants })}
        />
      </Field>
      <Field label="A deadline (optional)">
        <Input type="date" value={deadline} onChange={(deadline) => onChange({ ...form, deadline })} />
      </Field>
      <Problem says={problem} ref={bringIntoView} />
    </ModalDialog>
  )
}
