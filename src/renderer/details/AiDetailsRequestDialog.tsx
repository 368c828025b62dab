/*
 * Builds a request for book details that the author pastes into an AI app, and shows it while it
 * is being put together. The live details decide which fields start ticked, and the ticks, the
 * note and the chosen way to reach the book then go into `detailsPrompt`. The request is computed
 * anew on each render and not kept in state, so the text area and the copy button have the same
 * text.
 */
import { useState } from 'react'
import { detailsPrompt, emptyFields, untranslatedFields } from '../../shared/ai/detailsPrompt'
import { type DetailsKey, fieldsFor } from '../../shared/ai/detailsSuggestion'
import { languageLabel } from '../../shared/book/languages'
import { type ProjectRecord, titleOf } from '../../shared/book/project'
import { Button } from '../design/Button'
import { Check, Field, Input, TextArea } from '../design/fields'
import { Icon } from '../design/Icon'
import { ModalDialog } from '../design/ModalDialog'
import { useAwaited } from '../design/useAwaited'
import { useCopy } from '../design/useCopy'
import { useRoot } from '../root/useRoot'
import { useDetails } from './state'

export function AiDetailsRequestDialog({ project, onClose }: { project: ProjectRecord; onClose(): void }) {
  const { translation } = project
  const api = useRoot((root) => root.api)
  const [meta] = useDetails()
  const [note, setNote] = useState('')
  const [connector, setConnector] = useState(true)
  // Holds just the boxes the author has changed. A missing key means that the box still follows
  // the default, which can change when the details do.
  const [ticks, setTicks] = useState<Partial<Record<DetailsKey, boolean>>>({})
  // The button says “Copied” for 1.8 seconds. Copying again within that time starts it over, since
  // each copy sets a new object and so a new timer.
  const { copied, copy } = useCopy(1800)
  // Just a translation has an original to ask for; for other books the value is null.
  const { value: originalDetails } = useAwaited(() => (translation ? api.originalDetails() : null), [])

  const offered = fieldsFor(!!translation)
  const empty = emptyFields(meta)
  // For a translation, being filled in is not enough to leave a field unticked: its text is also
  // compared with the original's details. The tag in the list still goes by `empty`, so a field
  // can be ticked and yet say “already filled in”.
  const lacking = translation ? untranslatedFields(meta, originalDetails) : empty
  // An explicit tick wins over the default, and `??` lets `false` count as one. Say the details
  // lack A but not B: at first this gives [A]; unticking A and ticking B gives [B]. The order
  // stays that of `offered`, whatever the order of the clicks.
  const fields = offered.map(({ key }) => key).filter((key) => ticks[key] ?? lacking.includes(key))
  // The live `meta` replaces the one in `project`, so a title that was just typed is in the
  // request. Without a translation, `ref` and `translation` stay unset.
  const request = detailsPrompt({
    title: titleOf({ ...project, meta }),
    author: meta.author,
    fields,
    connector,
    note,
    ref: translation && project.folder,
    translation: translation && {
      into: languageLabel(meta.language),
      from: languageLabel(translation.language),
      original: translation.title,
      originalDetails,
    },
  })

  // With no field ticked there is nothing to ask for, so copying is disabled.
  const footer = (
    <>
      <Button onClick={onClose}>Close</Button>
      <Button look="primary" disabled={fields.length === 0} onClick={() => copy(request)}>
        <Icon name={copied ? 'check' : 'copy'} />
        {copied ? 'Copied' : 'Copy the Request'}
      </Button>
    </>
  )
  return (
    <ModalDialog title="Get Book Details from Your AI" width={620} tall footer={footer} onClose={onClose}>
      <p>
        Folvane does not talk to an AI itself. Copy this request into your own AI app and it writes the details you
        tick.{' '}
        {connector
          ? 'Through the Folvane connector they come back here, to the top of Book Details, for you to use or dismiss one by one: nothing you wrote is changed until you choose.'
          : 'It answers in the chat; copy what you want into Book Details yourself.'}
      </p>
      <fieldset className="details-asked">
        <legend className="strong">Ask for</legend>
        <p className="note">
          The details you have filled in start unticked, so your AI is not asked to write them again.
        </p>
        {offered.map(({ key, label }) => (
          <Check key={key} checked={fields.includes(key)} onChange={(on) => setTicks({ ...ticks, [key]: on })}>
            {label} {!empty.includes(key) && <span className="tag">already filled in</span>}
          </Check>
        ))}
      </fieldset>
      <fieldset className="details-asked">
        <legend className="strong">Your AI reaches the book</legend>
        <Check kind="radio" name="reach" checked={connector} onChange={() => setConnector(true)}>
          Through the Folvane connector
        </Check>
        <Check kind="radio" name="reach" checked={!connector} onChange={() => setConnector(false)}>
          In a chat (paste the book in yourself)
        </Check>
      </fieldset>
      <Field label="A note for your AI (optional)">
        <Input
          value={note}
          maxLength={500}
          placeholder="For example: warm, not salesy; readers of literary fiction"
          onChange={setNote}
        />
      </Field>
      <Field label="The request">
        <TextArea value={request} rows={12} readOnly onFocus={({ target }) => target.select()} />
      </Field>
      {connector && (
        <p className="note">
          In Claude Desktop you can also pick <strong>Folvane: Book Details for a book</strong> from the + menu under
          the message box: the same request, without copying.
        </p>
      )}
    </ModalDialog>
  )
}
