// Where the open book stands with its editor, or with its author when it is a copy.

import { dayString, dayText } from '../../../shared/days'
import type { ExchangeBook } from '../../../shared/exchange/dashboard'
import type { ExchangePerson } from '../../../shared/exchange/people'
import { copyClosedSays } from '../../../shared/exchange/reviewCopy'
import { houseBadge, houseSaid, managedBadge } from '../../../shared/house/houseName'
import { isReceivedCopy } from '../../../shared/shelf/placement'
import type { ShelfBook, ShelfInfo } from '../../../shared/shelf/shelf'
import { countText, dotted } from '../../../shared/values'
import { Problem } from '../../design/Problem'
import { useAwaited } from '../../design/useAwaited'
import { copyClosed } from '../../root/houseAccess'
import { shelfListOf } from '../../root/shelf'
import { useRoot } from '../../root/useRoot'
import { sendToEditorFromShelf } from '../sending'
import { ActionButton } from './actions'
import { StageSteps } from './parts'

interface Props {
  /** The account's own books on the server. */
  books: ExchangeBook[]
  /**
   * Keyed by the id of a shared book. A book without an entry is allowed: nothing is then said
   * about its editors.
   */
  people: Record<string, ExchangePerson[]>
}

/**
 * Joins three sources: the shelf entry whose folder is that of the open project, the details
 * loaded for that folder, and the server's book with the same id. It draws nothing while no shelf
 * entry matches, as when no project is open or the shelf has not loaded.
 */
export function BookEditorStatus({ books, people }: Props) {
  const { api, sentVersion } = useRoot(({ api, project }) => ({ api, sentVersion: project?.sentVersion }))
  const book = useRoot((root) => shelfListOf(root).value?.find(({ folder }) => folder === root.project?.folder))
  // The hook has to run before the early return below, so its callback copes with a missing book
  // itself. sentVersion is a dependency because a send changes the details without changing the
  // folder; without it the text and button would go on describing the book as it was before the
  // send.
  const { value: info, problem } = useAwaited(() => book && api.shelfInfo(book.folder), [book?.folder, sentVersion])
  if (!book) return null
  // Undefined until the details arrive, which shows “Looking…”. After a failure the fallback is
  // false instead, so the note does not claim to be looking still. A word count of null means not
  // opened yet, while 0 is counted like any other number.
  const length = info && (info.words === null ? 'Not opened in the app yet' : countText(info.words, 'word'))
  // Also undefined while info is missing, so OwnBook has to test info before it reads a missing
  // `shared` as a book that is not on the server.
  const shared = books.find(({ id }) => id === info?.bookId)
  return (
    <section className="stack" aria-label="The open book with its editor">
      <header>
        <h2 className="heading">{book.title}</h2>
        <p className="note">{dotted(book.author, length ?? (!problem && 'Looking…'))}</p>
      </header>
      <Problem says={problem} />
      <div className="card stack">
        {isReceivedCopy(book) ? (
          <ReceivedCopy {...book} />
        ) : (
          <OwnBook book={book} info={info} shared={shared} people={shared && people[shared.id]} />
        )}
      </div>
    </section>
  )
}

/**
 * A shelf entry without a version number is treated as version 1.
 */
function ReceivedCopy({ author, version = 1, house, houseName }: ShelfBook) {
  const name = houseSaid(houseName)
  // Holds the handoff itself and not just a yes or no, because copyClosedSays words its message
  // from it. It comes from the open project and not from the props, which agree because the parent
  // passes the shelf entry of the open book.
  const closed = useRoot((root) => copyClosed(root) && root.project?.handoff)
  if (closed)
    return (
      <div>
        <h3 className="label">{houseBadge(houseName, true)}</h3>
        <p>{copyClosedSays(closed)}</p>
      </div>
    )
  return (
    <div>
      <h3 className="label">{house ? managedBadge(houseName) : 'Author'}</h3>
      <p>
        {house
          ? `Your copy of version ${version}. ${name} keeps this book’s master; what you change here goes back to the house as suggestions, with Return to ${name}. New versions arrive under ${name}, along the top.`
          : `${author || 'An author'}’s book, sent to you to review: your copy of version ${version}. Your changes go back with Return to Author.`}
      </p>
    </div>
  )
}

interface OwnBookProps {
  book: ShelfBook
  /**
   * Missing until the details are there; the send button stays disabled for as long.
   */
  info?: ShelfInfo
  shared?: ExchangeBook
  people?: ExchangePerson[]
}

function OwnBook({ book, info, shared, people }: OwnBookProps) {
  // Undefined and empty differ here. Undefined means the people are not known, and says() leaves
  // them out; an empty array means they are known and none is an editor.
  const editors = people?.filter(({ role }) => role === 'editor')

  // The order of the tests matters. Without info nothing can be said yet; a book found on the
  // server comes before the local count; and sentVersion serves as the number of sends, so 3 is
  // counted as three times and 0 or nothing reads as not sent.
  function says(): string {
    if (!info) return '…'
    if (shared) return sentSays(shared) + (editors ? editorsSaid(editors) : '')
    if (!info.sentVersion) return 'Not sent to an editor yet.'
    return `Sent ${countText(info.sentVersion, 'time')} as a file; nothing on the server for it yet.`
  }

  return (
    <>
      <div className="inline">
        <div className="spacer">
          <h3 className="label">Editor</h3>
          <p>{says()}</p>
        </div>
        <ActionButton
          title={
            editors?.length
              ? 'Send this book to your editor, as the next version'
              : 'Invite an editor by email and send them this book'
          }
          disabled={!info || !book.found}
          actionId="send"
          action={(root) => sendToEditorFromShelf(root, book.folder)}
        >
          {shared || info?.sentVersion ? 'Send to Editor…' : 'Add an Editor and Send…'}
        </ActionButton>
      </div>
      {shared && <StageSteps book={shared} />}
    </>
  )
}

/**
 * Takes the first version as the newest without sorting, so the list has to arrive newest first.
 * An empty list gives a plain “Sent” with no number or day.
 */
function sentSays({ versions: [newest] }: ExchangeBook): string {
  return newest ? `Version ${newest.version} sent ${dayText(dayString(new Date(newest.sentAt)))}` : 'Sent'
}

/**
 * Continues the sentence from sentSays, hence the leading dot. An editor without a name goes by
 * email address. One pending editor is enough for a single “(invited)” after the whole list: for A
 * and B with B pending it reads “ · with A, B (invited)”.
 */
function editorsSaid(editors: ExchangePerson[]): string {
  if (editors.length === 0) return ' · no editor assigned yet'
  const names = editors.map(({ name, email }) => name || email).join(', ')
  return ` · with ${names}${editors.some(({ pending }) => pending) ? ' (invited)' : ''}`
}
