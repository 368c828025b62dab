// Dialogs for `await root.ask(Question, props)`. Each calls `onAnswer` with null when it is cancelled.
import { type FormEvent, type ReactNode, useId, useState } from 'react'
import { Button } from './Button'
import { Field, Input } from './fields'
import { ModalDialog } from './ModalDialog'
import { Problem } from './Problem'
import { useAttempt } from './useAttempt'
import { useAwaited } from './useAwaited'

const CHECK_DELAY_MS = 200

interface Asking<Answer> {
  title: string
  /** A string becomes a paragraph. */
  says?: ReactNode
  /** The main button, which says what happens. */
  yes: string
  no?: string
  width?: number
  onAnswer(answer: Answer | null): void
}

const paragraph = (says: ReactNode) => (typeof says === 'string' ? <p>{says}</p> : says)

/** With `cautious` the focus starts on the other button, against a stray Enter. `danger` also makes the main one red. */
export function ConfirmQuestion(props: Asking<true> & { danger?: boolean; cautious?: boolean }) {
  const { title, says, yes, no = 'Cancel', danger = false, cautious = danger, width = 440, onAnswer } = props
  const cancel = () => onAnswer(null)
  const footer = (
    <>
      <Button autoFocus={cautious} onClick={cancel}>
        {no}
      </Button>
      <Button look={danger ? 'danger primary' : 'primary'} autoFocus={!cautious} onClick={() => onAnswer(true)}>
        {yes}
      </Button>
    </>
  )
  return (
    <ModalDialog title={title} width={width} footer={footer} onClose={cancel}>
      {paragraph(says)}
    </ModalDialog>
  )
}

interface NameProps extends Asking<string> {
  label: string
  initial?: string
  placeholder?: string
  maxLength?: number
  note?: ReactNode
  /** Shown under a name that has passed `check`. */
  passed?: string
  /** Returns why the name will not do, or nothing. Runs while the author types, and again before the answer. */
  check?(name: string): string | null | undefined | Promise<string | null | undefined>
}

/** Answers a trimmed name that is not empty and has passed `check`. */
export function NameQuestion(props: NameProps) {
  const { title, says, yes, no = 'Cancel', width, label, initial = '', note, check, onAnswer } = props
  const form = useId()
  const [typed, setTyped] = useState(initial)
  const name = typed.trim()
  const live = useAwaited(() => (name ? check?.(name) : null), [name, check], CHECK_DELAY_MS)
  const last = useAttempt()
  const problem = last.problem || live.value || live.problem
  const cancel = () => onAnswer(null)

  // Enter may come before the live check has, so the name is checked here as well.
  function submit(event: FormEvent): void {
    event.preventDefault()
    if (!name || last.busy) return
    void last.attempt(async () => {
      const refusal = await check?.(name)
      if (refusal) throw new Error(refusal)
      onAnswer(name)
    })
  }

  const footer = (
    <>
      <Button onClick={cancel}>{no}</Button>
      <Button type="submit" form={form} look="primary" disabled={!name || Boolean(live.value) || last.busy}>
        {yes}
      </Button>
    </>
  )
  return (
    <ModalDialog title={title} width={width} footer={footer} onClose={cancel}>
      {paragraph(says)}
      <form id={form} className="field" onSubmit={submit}>
        <Field label={label} note={note} problem={problem}>
          <Input
            autoFocus
            value={typed}
            placeholder={props.placeholder}
            maxLength={props.maxLength}
            readOnly={last.busy}
            onFocus={(event) => typed === initial && event.target.select()}
            onChange={(text) => {
              setTyped(text)
              last.clearProblem()
            }}
          />
        </Field>
        <Problem tone="good" says={name && !live.waiting && !problem && props.passed} />
      </form>
    </ModalDialog>
  )
}
