// The forms that open inside a house book's bar. The House Library shows the first under a book's row too.
import { type ReactNode, useState } from 'react'
import { type HousePart, MESSAGE_MAX } from '../../shared/house/vocabulary'
import { partsSaid } from '../../shared/house/wording'
import { Button } from '../design/Button'
import { Input } from '../design/fields'

/**
 * The owner drives these forms: `busy` comes from outside, and none of them closes itself after
 * submitting. That is left to whoever passed the callbacks.
 */
interface Shared {
  parts: HousePart[]
  busy: boolean
  onCancel(): void
}

/**
 * `parts` is left out because each form has already worded them into `says`.
 */
interface FormProps extends Omit<Shared, 'parts'> {
  label: string
  says: string
  ready?: boolean
  onSubmit(): void
  /** The field, if any, and the button that submits. */
  children: ReactNode
}

/**
 * The frame around the three forms below: the sentence, then the form's own field and submit
 * button, then Cancel. Escape does what Cancel does, except while an input method is composing,
 * when the key belongs to the half-typed word, and while a request runs.
 */
function InlineForm({ label, says, busy, ready = true, onSubmit, onCancel, children }: FormProps) {
  return (
    <form
      aria-label={label}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault()
        // The submit button comes from the caller, so its disabled state is not relied on: the
        // same two conditions are checked here before anything is sent.
        if (ready && !busy) onSubmit()
      }}
      onKeyDown={({ key, nativeEvent }) => key === 'Escape' && !nativeEvent.isComposing && !busy && onCancel()}
    >
      <p>{says}</p>
      {children}
      <Button disabled={busy} onClick={onCancel}>
        Cancel
      </Button>
    </form>
  )
}

/** Place it directly in a `.bar`, which lays it out. */
export function CheckInForm(props: Shared & { houseName: string; onCheckIn(note: string): void }) {
  const { parts, houseName, busy, onCancel, onCheckIn } = props
  // Passed on as typed, and it may be empty, since this form leaves `ready` at its default of
  // true.
  const [note, setNote] = useState('')
  return (
    <InlineForm
      label="Check In"
      says={`Check the ${partsSaid(parts)} in to ${houseName} as its newest version. Your checkout ends, and the next person can check it out.`}
      busy={busy}
      onSubmit={() => onCheckIn(note)}
      onCancel={onCancel}
    >
      <Input
        label="What changed"
        placeholder="A line about what changed"
        autoFocus
        disabled={busy}
        value={note}
        onChange={setNote}
      />
      <Button type="submit" look="primary" disabled={busy}>
        {busy ? 'Checking in…' : 'Check In'}
      </Button>
    </InlineForm>
  )
}

/**
 * The wording for the two kinds of answer. `field` is spread straight into the Input, so its keys
 * have to be props of that component.
 */
const ANSWERS = {
  denied: {
    label: 'Deny Request',
    field: { label: 'Why (optional)', placeholder: 'Why, or when it will be free (optional)' },
    submit: 'Deny Request',
    says: (to: string, parts: string) =>
      `Deny ${to}’s request? The ${parts} stays checked out to you; they are told, and may ask again.`,
  },
  message: {
    label: 'Send Message',
    field: { label: 'Message', placeholder: 'e.g. I’ll check it in by 3 PM' },
    submit: 'Send',
    says: (to: string, parts: string) =>
      `Send ${to} a line about where you are. The ${parts} stays checked out to you.`,
  },
}

export function RequestAnswerForm(
  props: Shared & { kind: 'denied' | 'message'; to: string; onAnswer(line: string): void },
) {
  const { kind, to, parts, busy, onCancel, onAnswer } = props
  const { label, field, submit, says } = ANSWERS[kind]
  const [line, setLine] = useState('')
  // A denial may go without a reason, but a message needs words: three spaces trim to '' and keep
  // Send disabled. The trimming is just for this test, and `onAnswer` gets the line as typed.
  const ready = kind === 'denied' || line.trim() !== ''
  return (
    <InlineForm
      label={label}
      says={says(to, partsSaid(parts))}
      busy={busy}
      ready={ready}
      onSubmit={() => onAnswer(line)}
      onCancel={onCancel}
    >
      <Input {...field} maxLength={MESSAGE_MAX} autoFocus disabled={busy} value={line} onChange={setLine} />
      <Button type="submit" look="primary" disabled={busy || !ready}>
        {busy ? 'Sending…' : submit}
      </Button>
    </InlineForm>
  )
}

/**
 * There is no field here, so the submit button takes the focus. Enter then confirms at once, and
 * Escape works because the form hears keys only while the focus is inside it.
 */
export function ReturnForm(props: Shared & { houseName: string; onReturn(): void }) {
  const { parts, houseName, busy, onCancel, onReturn } = props
  return (
    <InlineForm
      label="Return Without Changes"
      says={`Give the ${partsSaid(parts)} back to ${houseName} without your changes? What you changed since the last version you saved is let go, and your checkout ends.`}
      busy={busy}
      onSubmit={onReturn}
      onCancel={onCancel}
    >
      <Button type="submit" look="danger primary" autoFocus disabled={busy}>
        {busy ? 'Returning…' : 'Return Without My Changes'}
      </Button>
    </InlineForm>
  )
}
