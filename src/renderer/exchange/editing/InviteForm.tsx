/*
 * Invites someone by email address to the open book and reports the outcome under the form. The
 * choice of book comes from the shelf, and the choice lives in the open project, not in the form.
 * Opening and inviting both run through the shared actions, so the form is blocked while either is
 * under way. The answer is stored with the folder it belongs to, which ties it to one book.
 */
import { type FormEvent, useState } from 'react'
import { isEmail, normalAddress } from '../../../shared/account/profile'
import { isReceivedCopy } from '../../../shared/shelf/placement'
import type { ShelfBook } from '../../../shared/shelf/shelf'
import { Button } from '../../design/Button'
import { Input, Select } from '../../design/fields'
import { Problem } from '../../design/Problem'
import { bookTitle } from '../../root/book'
import { openShelfBook, shelfListOf } from '../../root/shelf'
import type { Root } from '../../root/store'
import { useRoot } from '../../root/useRoot'
import { type Invitation, inviteEditor, REVIEWER_COPY_SAYS } from '../inviting'
import { reloadExchange } from '../state'
import { useActions } from './actions'
import { Section } from './parts'

/** The books that the account may share. */
export function ownShelfBooks(root: Root): ShelfBook[] {
  // A shelf that has not loaded counts as empty. Copies received from someone else are left out,
  // as are entries that were not found.
  return (shelfListOf(root).value ?? []).filter((book) => book.found && !isReceivedCopy(book))
}

/** An invitation always goes to the open book, so choosing another one opens it. */
export function InviteForm() {
  const { busy, running, run } = useActions()
  // toSorted makes a new array, so the one that came from the root keeps its order.
  const books = useRoot(ownShelfBooks).toSorted((a, b) => a.title.localeCompare(b.title))
  const project = useRoot((root) => root.project)
  const title = useRoot(bookTitle)
  const [typed, setTyped] = useState('')
  // Shown only while the same folder is open. After a switch to another book the hint returns, so
  // that an earlier answer does not read as if it were about the new one.
  const [answer, setAnswer] = useState<Invitation & { folder?: string }>()
  const address = normalAddress(typed)
  const mayShare = !!project && !project.journalOnly && !project.handoff
  const canInvite = !busy && mayShare && isEmail(address)
  // Undefined when what is open is not in the list, or when nothing is. The Select then gets a
  // disabled “Choose a book…” option, so that its empty value has something to show.
  const chosen = books.find(({ folder }) => folder === project?.folder)

  // Works with the address and folder from the render that was submitted, so typing on meanwhile
  // does not change whom the answer names. If the invitation fails, the lines after it are skipped
  // and the typed address stays for another try.
  async function invite(root: Root): Promise<void> {
    const { hasAccount, says } = await inviteEditor(root.bookSession.api, address)
    setAnswer({ hasAccount, says: hasAccount ? invitedSays(address) : says, folder: project?.folder })
    setTyped('')
    // Awaited, so the action does not end before the reload does.
    await reloadExchange(root)
  }

  function submit(event: FormEvent): void {
    // Keeps the browser from submitting the form itself. The form is marked noValidate, so isEmail
    // decides about the address, and canInvite is tested here as well as on the button.
    event.preventDefault()
    if (canInvite) run('invite', invite)
  }

  function hint(): string {
    if (mayShare) return REVIEWER_COPY_SAYS
    // Something is open but not among the account's own books, so the hint explains why it cannot
    // be shared. With nothing open the plain instruction is enough.
    return project && !chosen
      ? 'What is open now is a journal or a copy you are editing, which cannot be shared from here: choose one of your books.'
      : 'Choose the book, then the email address they sign in with.'
  }

  return (
    <Section
      title="Invite a fellow author"
      says={`To read ${mayShare ? `“${title}”` : 'your book'} and suggest changes`}
    >
      <form className="inline invite" noValidate onSubmit={submit}>
        {books.length > 0 && (
          <Select
            label="The book to invite them to"
            options={[
              ...(chosen ? [] : [{ value: '', label: 'Choose a book…', disabled: true }]),
              ...books.map(({ folder, title }) => ({ value: folder, label: title })),
            ]}
            value={chosen?.folder ?? ''}
            disabled={busy}
            onChange={(folder) => run('open', (root) => openShelfBook(root, folder))}
          />
        )}
        <Input
          type="email"
          label="Fellow author’s email address"
          placeholder="friend@example.com"
          value={typed}
          onChange={setTyped}
        />
        <Button type="submit" look="primary" disabled={!canInvite}>
          {running === 'invite' ? 'Inviting…' : running === 'open' ? 'Opening…' : 'Invite'}
        </Button>
      </form>
      <div role="status">
        {answer && answer.folder === project?.folder ? (
          <Problem tone={answer.hasAccount ? 'good' : 'warning'} says={answer.says} />
        ) : (
          <p className="note">{hint()}</p>
        )}
      </div>
    </Section>
  )
}

function invitedSays(address: string): string {
  return `${address} sees your invitation on their Dashboard. Once they accept, you confirm them here (Confirm, beside their name). The invitation sends nothing by itself: when they are confirmed, open the book and choose Send to Editor. ${REVIEWER_COPY_SAYS}`
}
