/*
 * Shows the guided book templates an account can start from, and the books already started from
 * them. The list lives in one loaded state, which the page refreshes and the cards read, so a
 * reload reaches them all. One useAttempt is made by the page and handed down: while any action
 * runs, the buttons that start another are disabled, and a failure shows at the top of the page.
 * Starting a book asks for a name first; removing one confirms first and then reloads the list.
 */
import './guided.css'
import { type ReactNode, useEffect, useState } from 'react'
import { localShortDate } from '../../shared/days'
import { type BookTemplate, NO_TEMPLATE_SERVER, TEMPLATE_LIMITS } from '../../shared/guided/templates'
import type { StartedFrom } from '../../shared/shelf/startedFrom'
import { countText, dotted, fileSizeSaid, paragraphsOf } from '../../shared/values'
import { BookCover } from '../design/BookCover'
import { Button } from '../design/Button'
import { bringIntoView } from '../design/bringIntoView'
import { Icon } from '../design/Icon'
import { ModalDialog } from '../design/ModalDialog'
import { Empty, Waiting } from '../design/messages'
import { Problem } from '../design/Problem'
import { NameQuestion } from '../design/questions'
import { useAttempt } from '../design/useAttempt'
import { perAccount } from '../root/areaState'
import { loadedState } from '../root/keepLoaded'
import { openBook, removeBook, shelfListOf } from '../root/shelf'
import { useCheckNow, useGetRoot, useRoot } from '../root/useRoot'
import { startBookFromTemplate } from './actions'

/**
 * Used in two ways: as a selector for useRoot, and called directly with the root when a handler
 * needs `reload`.
 */
const templatesOf = loadedState(({ api }) => api.templatesList(), perAccount)

/** The page's one action at a time. */
type Actions = ReturnType<typeof useAttempt>

export function GuidedBooksPage() {
  // Signed out, the page has two messages: with `on` set it asks the user to sign in, otherwise it
  // shows NO_TEMPLATE_SERVER.
  const { on, signedIn } = useRoot(({ account }) => account)
  const { problem, reload } = useRoot(templatesOf)
  // attempt can take a key, which comes back as `running`: 'refresh' for the header's button, a
  // template's id for its card. That is how only the button concerned changes its text while the
  // rest are merely disabled.
  const actions = useAttempt()
  // `void` drops the promise, because an effect may return nothing but a cleanup function.
  useEffect(() => void reload(), [reload])
  useCheckNow(reload)

  // An action's problem takes precedence over one from loading the list, as there is a single
  // place for both.
  return (
    <div className="pad stack guided">
      <header className="inline">
        <div className="spacer">
          <h2 className="heading">Guided books</h2>
          <p className="note">from Pellow Press · each one becomes a book of your own to write in and print</p>
        </div>
        <Button
          title="Ask the server for the newest list"
          disabled={actions.busy || !signedIn}
          onClick={() => actions.attempt(reload, 'refresh')}
        >
          <Icon name="refresh" />
          {actions.running === 'refresh' ? 'Checking…' : 'Refresh'}
        </Button>
      </header>
      {signedIn ? (
        <>
          {/* The card whose action failed may be far down the page. */}
          <Problem says={actions.problem ?? problem} ref={bringIntoView} />
          <Templates actions={actions} />
        </>
      ) : (
        <Empty
          says={
            on
              ? 'Sign in (click your name at the top of the sidebar) to see the guided journals and workbooks Pellow Press offers.'
              : NO_TEMPLATE_SERVER
          }
        />
      )}
    </div>
  )
}

function Templates({ actions }: { actions: Actions }) {
  const { value: list, problem } = useRoot(templatesOf)
  // Without a list and with a problem this draws nothing, since the page already shows that
  // problem above.
  if (!list) return !problem && <Waiting says="Loading the guided books…" />
  // `at` dates the list and may be null. Offline with a null `at`, the message that there are no
  // guided books yet is held back, because an empty list then says nothing about what the server
  // has. The groups come from a Set, which keeps the order in which the categories first appear in
  // `items`.
  const { items, at, offline, started, house } = list
  const asOf = at ? `: this is the list as it was on ${localShortDate(at)}` : ''
  return (
    <>
      {offline && (
        <Problem
          tone="warning"
          says={`The server could not be reached just now${asOf}. A guided book you have started before can be started again; others need the internet.`}
        />
      )}
      {house && (
        <p className="note">
          {
            'Your account is Pellow Press’s: you see templates that are taken down too. To publish one, open its book and choose File > Publish as Template…'
          }
        </p>
      )}
      {items.length === 0 && !(offline && at === null) && (
        <Empty icon="bookshelf" says="No guided books yet. When Pellow Press publishes one, it appears here." />
      )}
      {[...new Set(items.map(({ category }) => category))].map((kind) => (
        <Group key={kind} name={kind}>
          {items
            .filter(({ category }) => category === kind)
            .map((template) => {
              // filter keeps the order of `started`, which therefore has to be newest first:
              // TemplateCard takes the first entry as the newest.
              const books = started.filter(({ templateId }) => templateId === template.id)
              return <TemplateCard key={template.id} template={template} books={books} actions={actions} />
            })}
        </Group>
      ))}
      {started.length > 0 && (
        <Group name="Your Guided Books">
          {started.map((book) => (
            <StartedCard key={book.folder} started={book} actions={actions} />
          ))}
        </Group>
      )}
    </>
  )
}

function Group({ name, children }: { name: string; children: ReactNode }) {
  return (
    <section className="stack" aria-label={name}>
      <h3 className="heading">{name}</h3>
      <div className="books">{children}</div>
    </section>
  )
}

/**
 * Says what the user already has and what Start Again does. `count` must be at least 1, as
 * `newest` is one of the books counted.
 */
function startedLine({ version }: BookTemplate, count: number, newest: StartedFrom, updated: boolean): string {
  const date = localShortDate(newest.startedAt)
  // The sentence and its later half are chosen together, so that singular and plural agree. With 3
  // books and a newer version 4 it reads 'You have 3 books from this template…', then 'Version 4
  // is newer: your books stay as you wrote them.'
  const [have, stays] =
    count > 1
      ? [`You have ${count} books from this template, the newest started ${date}.`, 'your books stay as you wrote them']
      : [`You started this on ${date}.`, 'your book stays as you wrote it']
  return updated
    ? `${have} Version ${version} is newer: ${stays}. Start Again makes a separate copy of the new one.`
    : `${have} Start Again makes a separate copy, beside it.`
}

/** `books` are those that were started from it, newest first. */
function TemplateCard({
  template,
  books,
  actions,
}: {
  template: BookTemplate
  books: StartedFrom[]
  actions: Actions
}) {
  const root = useGetRoot()
  const openFolder = useRoot(({ project }) => project?.folder)
  const { id, title, version, chapters, sizeBytes, updatedAt, active, cover } = template
  // Undefined when no book was started from this template. The card tests it throughout to choose
  // between a first start and another copy.
  const [newest] = books
  // True only if no book has the current version: with the template at 3, books at 1 and 2 give
  // true, and 1 and 3 give false. It is also true for an empty list, so each use of it has to test
  // `newest` as well.
  const updated = books.every((book) => book.version < version)
  // A fact that is not known leaves a falsy entry instead of half a text, such as 'updated' with
  // no date.
  const facts = [
    chapters && countText(chapters, 'page'),
    `version ${version}`,
    sizeBytes && fileSizeSaid(sizeBytes),
    updatedAt && `updated ${localShortDate(updatedAt)}`,
  ]

  // The name is asked for outside `attempt`, so the page does not count as busy while the user is
  // typing.
  async function start(): Promise<void> {
    const name = await root().ask(NameQuestion, {
      title: newest ? 'Start Another Copy' : 'Name Your Book',
      says: newest
        ? `You already have a book from “${title}”. This makes another one, separate from it, with fresh pages. Your first book is not changed.`
        : `“${title}” becomes a book of your own. Give it its own name first: it goes on the title page and your shelf, and names the book’s folder.`,
      label: 'Your book’s name (you can change it later in Book Details)',
      placeholder: `For example: My ${title}`,
      maxLength: TEMPLATE_LIMITS.title,
      // A check that fails, for example without a connection, answers '' instead of rejecting.
      check: (name) =>
        root()
          .api.templatesNameCheck(name, id)
          .catch(() => ''),
      passed: 'That name is free.',
      yes: newest ? 'Start Another Copy' : 'Start This Book',
      width: 500,
    })
    // No name means the question was cancelled, and nothing is started. The id is the key that
    // makes this card's button say 'Starting…'.
    if (name) await actions.attempt(() => startBookFromTemplate(root(), id, name), id)
  }

  // Open My Book is left out when the newest copy is the book already open. A template that is
  // taken down cannot be started, but a book made from it can still be opened.
  return (
    <article className="card" aria-label={title}>
      <BookCover title={title} cover={cover} />
      <div className="about">
        <h4 className="heading">
          {title} {newest && !updated && <span className="tag">Started</span>}
          {newest && updated && (
            <span className="badge" title={`You started version ${newest.version}. Your book stays as you wrote it.`}>
              Updated
            </span>
          )}{' '}
          {!active && <span className="tag">Taken down</span>}
        </h4>
        <p className="note">{dotted(...facts)}</p>
        {paragraphsOf(template.description).map((text, place) => (
          <p key={place}>{text}</p>
        ))}
        {newest && <p className="note">{startedLine(template, books.length, newest, updated)}</p>}
        <div className="actions">
          {newest && newest.folder !== openFolder && (
            <Button
              title={books.length > 1 ? 'The newest of your books from this template' : undefined}
              disabled={actions.busy}
              onClick={() => actions.attempt(() => openBook(root(), newest.folder))}
            >
              Open My Book
            </Button>
          )}
          <Button look={newest ? undefined : 'primary'} disabled={actions.busy || !active} onClick={start}>
            {actions.running === id ? 'Starting…' : newest ? 'Start Again' : 'Start This Book'}
          </Button>
        </div>
      </div>
    </article>
  )
}

function StartedCard({ started, actions }: { started: StartedFrom; actions: Actions }) {
  const root = useGetRoot()
  const { folder } = started
  // Undefined while the shelf has not loaded, or when this folder is not on it.
  const book = useRoot((root) => shelfListOf(root).value?.find((book) => book.folder === folder))
  const isOpen = useRoot(({ project }) => project?.folder === folder)
  const [removing, setRemoving] = useState(false)
  // The card still works without a shelf entry: it takes the title from `started`, assumes that
  // the folder is there, and gives no word count. Defaults replace only undefined, so a null from
  // the shelf stays null.
  const { title = started.title, found = true, words = null } = book ?? {}
  // The test against null keeps a count of 0 among the facts, where a plain truth test would drop
  // it.
  const facts = [
    `from “${started.title}”, version ${started.version}`,
    `started ${localShortDate(started.startedAt)}`,
    words !== null && countText(words, 'word'),
  ]

  async function remove(): Promise<void> {
    // finally reloads the list whether or not the removal worked, so the cards match what is
    // stored. The dialog has no place for a problem; the page's own shows it.
    await actions.attempt(() => removeBook(root(), folder).finally(templatesOf(root()).reload))
    setRemoving(false)
  }

  // Also the dialog's onClose, so it cannot be dismissed while an action is running.
  const keep = () => actions.busy || setRemoving(false)
  const footer = (
    <>
      <Button disabled={actions.busy} onClick={keep}>
        Keep It
      </Button>
      <Button look="primary" disabled={actions.busy} onClick={remove}>
        {actions.busy ? 'Removing…' : 'Remove It'}
      </Button>
    </>
  )
  // Spreading an undefined `book` adds no props, and `title` comes after the spread so that the
  // fallback title wins. The dialog's text depends on `found` and `isOpen`, because only a folder
  // that is still there can be promised to stay, and an open book gets closed.
  return (
    <article className="card" aria-label={title}>
      <BookCover {...book} title={title} />
      <div className="about">
        <h4 className="heading">
          {title} {isOpen && <span className="tag">Open</span>}
        </h4>
        <p className="note">{dotted(...facts)}</p>
        <div className="actions">
          <Button
            title={found ? undefined : `The folder is not where it was: ${folder}`}
            disabled={actions.busy || !found}
            onClick={() => actions.attempt(() => openBook(root(), folder))}
          >
            {isOpen ? 'Go to My Book' : 'Open'}
          </Button>
          <Button look="quiet" disabled={actions.busy} onClick={() => setRemoving(true)}>
            Remove…
          </Button>
        </div>
      </div>
      {removing && (
        <ModalDialog title="Remove this guided book?" width={500} footer={footer} onClose={keep}>
          <p>
            Remove “{title}” from Your Guided Books? It comes off your shelf too.{' '}
            {found
              ? 'Nothing is deleted: the book’s folder, and everything you wrote in it, stays exactly where it is, and you can add it to the shelf again at any time.'
              : 'Its folder is no longer where it was, so nothing else changes.'}
            {isOpen && ' It is the book that is open, so it will be closed.'}
          </p>
        </ModalDialog>
      )}
    </article>
  )
}
