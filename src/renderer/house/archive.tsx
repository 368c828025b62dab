// Putting a house's books away, and bringing them back.

import { usShortDate } from '../../shared/days'
import type { HouseLibraryRow } from '../../shared/house/library'
import type { HouseBookRecord } from '../../shared/house/records'
import { PART_LABELS } from '../../shared/house/vocabulary'
import { IconButton } from '../design/Button'
import { Fold } from '../design/Fold'
import { useGetRoot } from '../root/useRoot'
import { openHouseBook, showCopy } from './openCopy'
import { type Run, useArea } from './useArea'

/**
 * Opens a house's books to read, archives them, and restores them from the folded list of archived
 * ones. The icons on a managed row and the archive list share two helpers, one for viewing and one
 * for archiving in either direction. Both go through the `run` of the area, so their failures are
 * shown there. After archiving or restoring, the caller's `reload` reads the library again, which
 * moves the book between the lists.
 */
type Reload = () => Promise<void>

/** Opens the book to read, and checks nothing out. */
export function viewBook(run: Run, id: string): void {
  // `LibraryRow` compares `busy` with this same key to show “Opening…”, so the two must change
  // together.
  run(`view-${id}`, async (root) => {
    await openHouseBook(root, () => root.api.houseOpen(id))
    // Comes after the opening has succeeded, because `showCopy` leaves the area.
    await showCopy(root, id)
  })
}

/**
 * `putAway` is true to archive and false to restore. The message waits for the server's answer, so
 * a failed call announces nothing.
 */
function setArchived(run: Run, id: string, putAway: boolean, said: string, reload: Reload): void {
  run(`archive-${id}`, async ({ api, showGoodNews }) => {
    await api.houseArchive(id, putAway)
    showGoodNews(said)
    await reload()
  })
}

export function HouseBookIcons({ title, record, reload }: { title: string; record: HouseBookRecord; reload: Reload }) {
  const root = useGetRoot()
  const { run } = useArea()
  // One phrase for each part that someone is editing, joined with semicolons; the empty array
  // drops the others. An empty result means that nobody is editing, and `archive` relies on that.
  const editing = record.parts
    .flatMap(({ part, editingBy }) => (editingBy ? `${editingBy} is editing the ${PART_LABELS[part]}` : []))
    .join('; ')

  function archive(): void {
    // The button stays enabled while someone is editing, so that pressing it explains what has to
    // happen first.
    if (editing)
      root().showRefusal(`${editing}. Take it back first: archiving “${title}” would let go of work that is not saved.`)
    else {
      const said = `“${title}” is archived: put away and kept whole. Restore it from Archived, under the list.`
      setArchived(run, record.id, true, said, reload)
    }
  }

  return (
    <>
      <IconButton
        icon="eye"
        label={`View “${title}”`}
        title="Open the book to read. Nothing is changed: no part is being edited."
        onClick={() => viewBook(run, record.id)}
      />
      <IconButton
        icon="archive"
        label={`Archive “${title}”`}
        title={
          editing
            ? `${editing}. Take it back first: archiving lets go of work that is not saved.`
            : 'Archive: put the book away. Nobody can edit it, it is kept whole, and it can be restored.'
        }
        onClick={archive}
      />
    </>
  )
}

export function HouseArchiveList({ rows, reload }: { rows: HouseLibraryRow[]; reload: Reload }) {
  const { run } = useArea()
  // With nothing archived the whole fold is left out, heading included.
  if (rows.length === 0) return null

  function restore({ id, title }: HouseLibraryRow): void {
    setArchived(run, id, false, `“${title}” is restored: back in the House Library, with the people it had.`, reload)
  }

  return (
    <Fold title={`Archived (${rows.length})`} startsOpen={false}>
      <ul className="entries">
        {rows.map((row) => (
          <li key={row.id}>
            <p className="say">
              <span className="strong">{row.title}</span>{' '}
              <span className="quiet">
                {row.author && `${row.author} · `}archived {usShortDate(row.record?.archivedAt ?? null)}
              </span>
            </p>
            <IconButton
              icon="eye"
              label={`View “${row.title}”`}
              title="Open the book to read"
              onClick={() => viewBook(run, row.id)}
            />
            <IconButton
              icon="undo"
              label={`Restore “${row.title}”`}
              title="Restore: back in the House Library, with the people it had"
              onClick={() => restore(row)}
            />
          </li>
        ))}
      </ul>
    </Fold>
  )
}
