// Other people's books that are shared with this account, and their copies on this computer.

import { useState } from 'react'
import { formatDateTime, localShortDate } from '../../../shared/days'
import { type CopiesSize, type CopiesSummary, formatBytes } from '../../../shared/exchange/copies'
import {
  type ExchangeBook,
  type ExchangeVersion,
  type SentBook,
  sentVersionState,
} from '../../../shared/exchange/dashboard'
import { EDITOR_COPY_SAYS } from '../../../shared/exchange/reviewCopy'
import { countText } from '../../../shared/values'
import { IconButton, LinkButton } from '../../design/Button'
import { openBook } from '../../root/shelf'
import type { Root } from '../../root/store'
import { useRoot } from '../../root/useRoot'
import { inEditorView } from '../../root/view'
import { openSentVersion } from '../receiving'
import { ActionButton, useActions } from './actions'
import { ArchiveButton, ArchivedTag, BookCard, BookList, type ListChoices, Stage } from './BookList'
import { copiesHereOf, editingFolderOf, ownFoldersOf, useWithDashboard } from './loads'
import { Section, SendersNote, VersionCells, VersionStatus } from './parts'
import { RemoveCopiesDialog } from './RemoveCopiesDialog'

interface Props {
  books: ExchangeBook[]
  /** The books that editors gave to this account. */
  given: SentBook[]
  choices: ListChoices
}

export function SentToMeSection({ books, given, choices }: Props) {
  const editorView = useRoot(inEditorView)
  const email = useRoot(({ account }) => account.email)
  const copies = useWithDashboard(copiesHereOf)
  // The folder of the open project is passed along so that the own copies are looked up again when
  // another book is opened.
  const ownFolders = useWithDashboard(ownFoldersOf, [useRoot(({ project }) => project?.folder)])
  // Book and summary are set together, so the dialog does not open without its figures. Undefined
  // means no dialog.
  const [removing, setRemoving] = useState<{ book: ExchangeBook; copies: CopiesSummary }>()
  const { run } = useActions()

  // Gives the row and the card the same props. Once a version has been sent, the copy on the shelf
  // is passed over and that version is what opens. A reason is given only when there is neither a
  // version nor an own copy.
  function propsOf(book: ExchangeBook): BookProps {
    const isUnsent = book.versions.length === 0
    const ownFolder = isUnsent ? ownFolders?.[book.id] : undefined
    // A book that an editor gave and that has not been opened yet has its Open button in another
    // section, so the text points there. Once it has been opened, the general reason applies.
    const reason = given.some(({ bookId, openedAt }) => bookId === book.id && !openedAt)
      ? 'Sent to you as a book of your own: its Open is under Books sent to you.'
      : 'Opens when the author sends a version.'
    return { book, copies: copies?.[book.id], ownFolder, whyClosed: isUnsent && !ownFolder ? reason : undefined }
  }

  // Asks for the summary at the click, because the props carry just the size, while the dialog
  // also needs the versions, the unreturned ones and the place. If the request fails, the dialog
  // does not open.
  const askToRemove = (book: ExchangeBook) =>
    run(`copies-${book.id}`, async ({ api }) => setRemoving({ book, copies: await api.exchangeCopiesOf(book.id) }))

  // False outside the editor view, where the note about copies is shown in its place. In the
  // editor view this is an element, which counts as true even when EditingFolder draws nothing, so
  // the note does not step in there.
  const folder = editorView && <EditingFolder />
  return (
    <Section
      title={editorView ? 'Books you are editing' : 'Books sent to you to review'}
      says={
        editorView
          ? 'books their authors have shared with you, to edit'
          : 'books a fellow author has shared with you, to read and suggest changes'
      }
    >
      {books.length > 0 ? (
        <BookList
          books={books}
          choices={choices}
          namesOf={({ author }) => [author]}
          rows={(book) => <SentToMeRow key={book.id} {...propsOf(book)} onRemove={() => askToRemove(book)} />}
          card={(book) => <SentToMeCard key={book.id} {...propsOf(book)} />}
        >
          {folder || <p className="note">{EDITOR_COPY_SAYS}</p>}
        </BookList>
      ) : (
        <>
          {folder}
          <p className="quiet">
            No author has sent you a book yet. An invitation (to {email}) is answered{' '}
            {editorView ? 'at the top of this page' : 'under Invitations'}; the book appears here once its author has
            confirmed you and sent it.
          </p>
        </>
      )}
      {removing && <RemoveCopiesDialog {...removing} onClose={() => setRemoving(undefined)} />}
    </Section>
  )
}

function EditingFolder() {
  const folder = useWithDashboard(editingFolderOf)
  const { busy, run } = useActions()
  if (!folder) return null
  // The reload waits for the choice; without it the old folder would stay on the screen.
  const change = (root: Root) => root.api.chooseEditingFolder().then(editingFolderOf(root).reload)
  // Splits at either kind of slash, so it handles Windows paths too, and drops the empty pieces
  // that a slash at the start or end leaves. “/home/me/Books/Editing/” is shown as
  // “Books/Editing”, with the whole path in the tooltip.
  return (
    <p className="note">
      <span title={folder}>
        Kept in {folder.split(/[\\/]/).filter(Boolean).slice(-2).join('/')}, each version in a folder of its own.
      </span>{' '}
      <LinkButton disabled={busy} onClick={() => run('folder', change)}>
        Change…
      </LinkButton>
    </p>
  )
}

interface BookProps {
  book: ExchangeBook
  copies?: CopiesSize
  /** The account's own copy on the shelf, which opens while no version has been sent. */
  ownFolder?: string
  /**
   * Why there is nothing to open; missing whenever Open has something to work with.
   */
  whyClosed?: string
}

function SentToMeRow({ onRemove, ...props }: BookProps & { onRemove(): void }) {
  const { book, copies, whyClosed } = props
  const [unfolded, setUnfolded] = useState(false)
  const { busy } = useActions()
  // Relies on the versions coming newest first: with 3, 2 and 1 the row shows 3 and can unfold 2
  // and 1. A book with nothing sent gives undefined and an empty array, so there is no arrow to
  // unfold.
  const [newest, ...earlier] = book.versions
  // With nothing sent, one cell spans the two columns for date and status, which keeps the rest
  // under their heads. The count of copies is turned into a boolean because React would draw a
  // bare 0 in the cell.
  return (
    <>
      <tr>
        <td>
          {earlier.length > 0 && (
            <IconButton
              icon={unfolded ? 'chevron-down' : 'chevron-right'}
              label={unfolded ? 'Hide earlier versions' : `Show ${countText(earlier.length, 'earlier version')}`}
              aria-expanded={unfolded}
              onClick={() => setUnfolded(!unfolded)}
            />
          )}
        </td>
        <td className="book">
          <b>{book.title}</b> <ArchivedTag book={book} />
          <SendersNote note={newest?.note} />
          <CopiesHere copies={copies} />
        </td>
        <td className="who">{book.author || 'Unknown'}</td>
        <VersionCells version={newest} />
        {newest ? (
          <>
            <td className="day">{formatDateTime(newest.sentAt)}</td>
            <td>
              <VersionStatus version={newest} reader="editor" />
            </td>
          </>
        ) : (
          <td colSpan={2}>Nothing sent yet {whyClosed && <span className="note">{whyClosed}</span>}</td>
        )}
        <td>
          <Stage book={book} />
        </td>
        <td className="end">
          <OpenNewest {...props} />
          <ArchiveButton book={book} />
          {!!copies?.count && (
            <IconButton
              icon="trash"
              label={`Remove “${book.title}” from this computer…`}
              title="Remove from This Computer…: every copy of this book you were sent, to the Trash"
              disabled={busy}
              onClick={onRemove}
            />
          )}
        </td>
      </tr>
      {unfolded && earlier.map((version) => <EarlierVersionRow key={version.id} version={version} />)}
    </>
  )
}

/**
 * Has no stage, archive or trash button, since those belong to the book and not to a version. Its
 * two wide cells cover Book with From, and Status with Stands at, to match the columns of the main
 * row.
 */
function EarlierVersionRow({ version }: { version: ExchangeVersion }) {
  return (
    <tr>
      <td />
      <td className="book" colSpan={2}>
        <span className="when-narrow">v{version.version}</span>
        <SendersNote note={version.note} />
      </td>
      <VersionCells version={version} />
      <td>{localShortDate(version.sentAt)}</td>
      <td colSpan={2}>
        <VersionStatus version={version} reader="editor" />
      </td>
      <td className="end">
        <OpenVersion version={version} />
      </td>
    </tr>
  )
}

/**
 * Shows the newest version alone: earlier versions and the removal of copies are offered in the
 * table only.
 */
function SentToMeCard(props: BookProps) {
  const { book, copies, whyClosed } = props
  const [newest] = book.versions
  return (
    <BookCard book={book}>
      <p>
        From <b>{book.author || 'Unknown'}</b> ·{' '}
        {newest
          ? `v${newest.version} · ${countText(newest.words, 'word')} · sent ${formatDateTime(newest.sentAt)}`
          : 'nothing sent yet'}
      </p>
      <SendersNote note={newest?.note && `“${newest.note}”`} />
      <div className="inline">
        <p className="spacer">
          {newest ? <VersionStatus version={newest} reader="editor" /> : <span className="quiet">{whyClosed}</span>}
        </p>
        <OpenNewest {...props} />
      </div>
      <CopiesHere copies={copies} />
    </BookCard>
  )
}

function CopiesHere({ copies }: Pick<BookProps, 'copies'>) {
  // Covers both sizes that have not loaded and a count of 0.
  if (!copies?.count) return null
  return (
    <span className="note">
      On this computer: {copies.count} {copies.count === 1 ? 'copy' : 'copies'}, {formatBytes(copies.bytes)}
    </span>
  )
}

/**
 * A sent version goes before the copy on the shelf. With neither, no button is drawn and whyClosed
 * gives the reason elsewhere in the row or card.
 */
function OpenNewest({ book: { id, title, versions }, ownFolder }: BookProps) {
  if (versions[0]) return <OpenVersion version={versions[0]} />
  if (!ownFolder) return null
  // The own folders are looked up again whether or not the book opened, so an outdated folder can
  // be corrected after a failure as well.
  return (
    <ActionButton
      aria-label={`Open “${title}” from your Bookshelf`}
      title="This book is on your Bookshelf on this computer, and Open opens it there. Its author has not sent you a version yet."
      actionId={`shelf-${id}`}
      action={(root) => openBook(root, ownFolder).finally(ownFoldersOf(root).reload)}
      working="Opening…"
    >
      Open
    </ActionButton>
  )
}

/**
 * Each entry is spread into ActionButton as props. The const assertion keeps “primary” a literal,
 * which a plain object would widen to string.
 */
const OPEN_BUTTONS = {
  first: { look: 'primary', children: 'Open' },
  again: {
    children: 'Open Again',
    title:
      'Your copy of this version, as you left it. Nothing goes to the author unless you press Return to Author again, which sends a further review of this version.',
  },
  fromHere: {
    children: 'Open (from here)',
    title:
      'The author’s app no longer keeps this version’s file on the server (the two newest are kept). It opens from this computer if you opened it before.',
  },
} as const

/**
 * A withdrawn version gets no button. Whether the server still keeps the file is decided before
 * the reading state: a version that is still “new” but no longer kept is labelled “Open (from
 * here)”. The label is all that changes, since the action is openSentVersion in each case.
 */
function OpenVersion({ version }: { version: ExchangeVersion }) {
  if (version.withdrawn) return null
  const fromServer = sentVersionState(version) === 'new' ? OPEN_BUTTONS.first : OPEN_BUTTONS.again
  return (
    <ActionButton
      actionId={version.id}
      action={(root) => openSentVersion(root, version.id)}
      working="Opening…"
      {...(version.fileKept ? fromServer : OPEN_BUTTONS.fromHere)}
    />
  )
}
