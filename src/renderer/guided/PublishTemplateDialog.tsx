/*
 * Publishes the open book as a new template or as the next version of an existing one. The book's
 * details are taken once, when the dialog opens, and the list of templates is then fetched to fill
 * the choice. The draft is worked out on each render from the book, a template with the same
 * title, and what the user typed. Publishing sends that draft, closes the dialog and shows a
 * notice.
 */
import { useId, useState } from 'react'
import { type BookTemplate, TEMPLATE_KINDS, TEMPLATE_LIMITS, type TemplateDraft } from '../../shared/guided/templates'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Field, Input, Select, TextArea } from '../design/fields'
import { ModalDialog } from '../design/ModalDialog'
import { Problem } from '../design/Problem'
import { useAttempt } from '../design/useAttempt'
import { useAwaited } from '../design/useAwaited'
import { bookTitle } from '../root/book'
import { useGetRoot } from '../root/useRoot'

/**
 * Renames `id` to `templateId` and leaves out what a draft does not carry, such as the version.
 */
const draftOf = ({ id, title, description, category }: BookTemplate) => ({
  templateId: id,
  title,
  description,
  category,
})

export default function PublishTemplateDialog({ onClose }: { onClose(): void }) {
  const root = useGetRoot()
  const kinds = useId()
  // Made once per opening, so a second press of Publish after a failure sends the same key as the
  // first.
  const [retryKey] = useState(() => crypto.randomUUID())
  // Held in state so that the title, the description and the api bound to the folder stay those of
  // one book, whatever is opened later. The steady object also keeps useAwaited from fetching
  // again on each render.
  const [book] = useState(() => ({
    api: root().api.forBook(root().project?.folder ?? ''),
    title: bookTitle(root()) ?? '',
    description: root().project?.meta.description ?? '',
  }))
  const list = useAwaited(() => book.api.templatesList(), [book])
  const templates = list.value?.items ?? []
  const { busy, problem, attempt } = useAttempt()

  // What was typed before the list came stays, over the fields of the template that has the book's title.
  const [typed, setTyped] = useState<Partial<TemplateDraft>>({})
  // Ignores case: a book called 'Low Water' finds the template 'low water'.
  const namesake = templates.find(({ title }) => title.toLowerCase() === book.title.toLowerCase())
  // Later spreads win: typed text over the namesake's fields, and those over the book's. The
  // book's texts are cut here because maxLength limits only what a user types, not a value that is
  // set.
  const draft: TemplateDraft = {
    templateId: '',
    title: book.title.slice(0, TEMPLATE_LIMITS.title),
    description: book.description.slice(0, TEMPLATE_LIMITS.description),
    category: TEMPLATE_KINDS[0],
    ...(namesake && draftOf(namesake)),
    ...typed,
  }
  // Undefined for a new template, whose templateId matches nothing in the list.
  const chosen = templates.find(({ id }) => id === draft.templateId)
  const field = (key: keyof typeof TEMPLATE_LIMITS) => ({
    value: draft[key],
    maxLength: TEMPLATE_LIMITS[key],
    // Adds one key to what was typed, so untouched fields keep following the namesake once the
    // list arrives.
    onChange: (text: string) => setTyped({ ...typed, [key]: text }),
  })

  function choose(templateId: string): void {
    const template = templates.find(({ id }) => id === templateId)
    // Picking a template replaces all the fields with its own. Going back to a new template keeps
    // the texts on show, and stores the whole draft as typed so that the namesake's id cannot
    // return.
    setTyped(template ? draftOf(template) : { ...draft, templateId })
  }

  async function publish(): Promise<void> {
    // If this throws, the lines below are skipped: the dialog stays open with the draft, and the
    // problem appears in it.
    const { title, version } = await book.api.templatesPublish(draft, retryKey)
    const as = version === 1 ? 'a template' : `version ${version} of its template`
    onClose()
    root().showGoodNews(
      `“${title}” is published as ${as}: it is on every author’s Guided tab now (Bookshelf > Guided).`,
    )
  }

  // Publish waits for the list, because until then a namesake is unknown and the draft would go
  // out as a new template. A title of spaces alone also keeps it disabled.
  const footer = (
    <>
      <Button disabled={busy} onClick={onClose}>
        Cancel
      </Button>
      <Button look="primary" disabled={busy || !list.value || !draft.title.trim()} onClick={() => attempt(publish)}>
        {busy ? 'Publishing…' : chosen ? `Publish Version ${chosen.version + 1}` : 'Publish Template'}
      </Button>
    </>
  )
  // Closing is ignored while publishing, so the result or the problem still has a dialog to come
  // back to.
  return (
    <ModalDialog title="Publish as Template" width={560} footer={footer} onClose={() => busy || onClose()}>
      <p>
        “{book.title}” goes to every author’s Guided tab as it is now: its pages, pictures, cover and look. Its
        Production Notes, journal and History stay here. An author who starts it gets a book of their own, with their
        name on it.
      </p>
      <Field
        label="Publish as"
        note={
          chosen &&
          `Authors who started version ${chosen.version} keep their books as they are; the tab tells them version ${chosen.version + 1} is out.`
        }
      >
        <Select
          value={draft.templateId}
          disabled={!list.value}
          options={[
            { value: '', label: 'A new template' },
            ...templates.map(({ id, title, version }) => ({
              value: id,
              label: `A new version of “${title}” (now version ${version})`,
            })),
          ]}
          onChange={choose}
        />
      </Field>
      <Field label="Title">
        <Input {...field('title')} />
      </Field>
      <Field label="Kind (the tab groups them by this)">
        <Input list={kinds} {...field('category')} />
        <datalist id={kinds}>
          {TEMPLATE_KINDS.map((kind) => (
            <option key={kind} value={kind} />
          ))}
        </datalist>
      </Field>
      <Field label="What it is, for authors choosing one">
        <TextArea
          rows={4}
          placeholder="Thirty days of short prompts, a quote for each day, and ruled lines to write on."
          {...field('description')}
        />
      </Field>
      <Problem says={problem ?? list.problem} ref={bringIntoView} />
    </ModalDialog>
  )
}
