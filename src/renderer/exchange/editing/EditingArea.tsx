/*
 * Draws the Editing screen: a sign-in note, or for a signed-in account the sections that belong to
 * the chosen row. SignedIn waits for the dashboard, and Row then splits its two book lists by
 * `mine` and hands each part to its section. Actions started in the sections pass through one
 * attempt that SignedIn shares by context, so they have a busy state and a problem line in common.
 * The search and filter of both lists are held above the choice of row.
 */
import { useLayoutEffect, useRef } from 'react'
import { ACCOUNTS_OFF } from '../../../shared/account/accountError'
import type { ExchangeDashboard } from '../../../shared/exchange/dashboard'
import { Button } from '../../design/Button'
import { bringIntoView } from '../../design/bringIntoView'
import { Empty, NotLoaded } from '../../design/messages'
import { Problem } from '../../design/Problem'
import { useAttempt } from '../../design/useAttempt'
import { useGetRoot, useRoot } from '../../root/useRoot'
import { inEditorView } from '../../root/view'
import { exchangeDashboardOf } from '../state'
import { type Actions, ActionsContext } from './actions'
import { BookEditorStatus } from './BookEditorStatus'
import { useListChoices } from './BookList'
import { BooksGivenToMe, BooksIGave } from './givenBooks'
import { InviteForm } from './InviteForm'
import { InvitedPeople, OpenInvitations } from './invitations'
import { peopleOf, useWithDashboard } from './loads'
import { SentToMeSection } from './SentToMe'
import { WithYourEditorSection } from './SharedByMe'
import './editing.css'

export default function EditingArea({ row }: { row: string }) {
  const { signedIn, epoch } = useRoot(({ account, accountEpoch }) => ({
    signedIn: account.signedIn,
    epoch: accountEpoch,
  }))
  // The rows share one screen, so that a search outlasts a look at another row. Its scroll position should not.
  const screen = useRef<HTMLElement>(null)
  // A layout effect runs before the browser paints, so the new row is not seen first at the old
  // row's scroll position.
  useLayoutEffect(() => {
    if (screen.current) screen.current.scrollTop = 0
  }, [row])
  return (
    <section ref={screen} className="screen editing" aria-label="Editing" data-area="editing" data-row={row}>
      {/* The key drops what one account typed, or was told, before the next one sees it. */}
      <div className="pad">{signedIn ? <SignedIn key={epoch} row={row} /> : <SignInNote />}</div>
    </section>
  )
}

function SignInNote() {
  const root = useGetRoot()
  // Tested before the sign-in prompt, so that no Sign In button is offered while accounts are off.
  if (!useRoot(({ account }) => account.on)) return <Empty says={ACCOUNTS_OFF} />
  return (
    <Empty
      icon="exchange"
      says="Sign in to see the books you have sent to an editor, and the books authors have sent to you."
    >
      <Button look="primary" onClick={() => root().openDialog('profile')}>
        Sign In…
      </Button>
    </Empty>
  )
}

function SignedIn({ row }: { row: string }) {
  const root = useGetRoot()
  const dashboard = useRoot(exchangeDashboardOf)
  const { busy, running, problem, attempt } = useAttempt()
  // The root is fetched when an action starts, so it works on the current state and not on that of
  // an earlier render. The id ends up in `running`, by which a section can tell its own action
  // from another's: InviteForm compares it with “invite” and “open”.
  const actions: Actions = { busy, running, run: (id, action) => void attempt(() => action(root()), id) }
  // A problem does not hide a dashboard that is there: it is shown above the rows, and that of an
  // action goes before that of the dashboard. The key is the problem's text, so a different
  // problem mounts a new element and its ref brings it into view.
  return (
    <ActionsContext value={actions}>
      {dashboard.value ? (
        <>
          <Problem key={problem} says={problem ?? dashboard.problem} ref={problem ? bringIntoView : undefined} />
          <Row row={row} dashboard={dashboard.value} />
        </>
      ) : (
        <NotLoaded says="Asking the server…" {...dashboard} />
      )}
    </ActionsContext>
  )
}

function Row({ row, dashboard }: { row: string; dashboard: ExchangeDashboard }) {
  const editorView = useRoot(inEditorView)
  // The people are loaded apart from the dashboard. The empty record lets the rows be drawn before
  // they arrive.
  const people = useWithDashboard(peopleOf) ?? {}
  // Both hooks run whatever the row is. They may not move below the returns, and their place here
  // is what keeps a search while another row is shown.
  const ownChoices = useListChoices('shared')
  const othersChoices = useListChoices('editing')
  const { books, sentBooks = [] } = dashboard
  const own = books.filter(({ mine }) => mine)

  // In sentBooks, `mine` marks what this account gave; in books, what it wrote and shares. A row
  // name that none of these tests knows falls through to the books of other people.
  if (row === 'sent-to-editor') return <WithYourEditorSection books={own} people={people} choices={ownChoices} />
  if (row === 'sent-to-authors') return <BooksIGave books={sentBooks.filter(({ mine }) => mine)} />
  if (row === 'invitations')
    return (
      <>
        <InviteForm />
        <OpenInvitations dashboard={dashboard} empty="No invitations waiting for your answer." />
        <InvitedPeople books={own} people={people} />
      </>
    )
  const others = books.filter(({ mine }) => !mine)
  const given = sentBooks.filter(({ mine }) => !mine)
  // Invitations appear here in the editor view only; otherwise they are answered under the
  // Invitations row. The closing note needs both lists to be empty, as a book can come by either
  // way.
  return (
    <>
      {editorView && <OpenInvitations dashboard={dashboard} />}
      <BooksGivenToMe books={given} />
      <SentToMeSection books={others} given={given} choices={othersChoices} />
      <BookEditorStatus books={own} people={people} />
      {others.length + given.length === 0 && <Empty icon="exchange" says="No book has been sent to you yet." />}
    </>
  )
}
