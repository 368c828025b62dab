// The House Library: the chosen house's books on which the account holds a staff role.

import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { errorText } from '../../shared/errors'
import { managedElsewhereSays } from '../../shared/house/houseName'
import {
  boardFiltered,
  clearedBoardView,
  type HouseLibraryRow,
  houseBookRows,
  houseRowShown,
  shownBoardView,
  shownOfSaid,
  sortBoardRows,
} from '../../shared/house/library'
import type { MyBookRecord } from '../../shared/house/myWork'
import { isManagerRole } from '../../shared/house/vocabulary'
import { Button, LinkButton } from '../design/Button'
import { Empty } from '../design/messages'
import type { Root } from '../root/store'
import { useGetRoot, useRoot } from '../root/useRoot'
import { HouseArchiveList } from './archive'
import { HouseLibraryFilters, useBoardView } from './LibraryFilters'
import { columnsAfterFold, hasDetail, LibraryRow } from './LibraryRow'
import { PutForm } from './PutForm'
import { buttonsWidth, Controls, NotRead, TableHead } from './parts'
import { housesOf, libraryErrandOf, managesHere } from './state'
import { useArea } from './useArea'
import { useReading } from './useLoaded'
import { useNearGroups } from './useNearGroups'

/** Only the groups of rows near the window are drawn: hundreds of rows would make every choice lag. */
const GROUP_ROWS = 5
/**
 * The height assumed for each row of a group that has not been measured: a full group of 5 takes
 * 240 pixels, a last group of 2 takes 96.
 */
const USUAL_ROW_PX = 48

interface Library {
  /**
   * The books that are not archived, including those that have no record.
   */
  rows: HouseLibraryRow[]
  archived: HouseLibraryRow[]
  /** Null on a server that does not plan part by part. */
  records: MyBookRecord[] | null
}

/**
 * Returns the function that reads the library. The records live in its closure, so they last from
 * one read to the next as long as the same returned function is called again.
 */
function libraryReader(houseId: string) {
  // The books are listed even when their records cannot be read: with the last ones, if any.
  let records: Library['records'] = null
  return async ({ api, showRefusal }: Root): Promise<Library> => {
    // The two requests fail differently. A failure of houseBooks rejects the whole read, while a
    // failure of houseRecords is handled on the spot: it shows a notice, leaves the records as
    // they were, and lets the books be listed.
    const [{ books, waiting }] = await Promise.all([
      api.houseBooks(),
      api.houseRecords(houseId).then(
        (read) => (records = read),
        (failure) => showRefusal(errorText(failure)),
      ),
    ])
    // A book on which the account is merely the author is left out; one with both author and
    // project_manager stays.
    const asStaff = books.filter(({ house, myRoles }) => house === houseId && myRoles.some((role) => role !== 'author'))
    const all = houseBookRows(asStaff, waiting, records ?? [])
    return {
      rows: all.filter(({ record }) => !record?.archivedAt),
      archived: all.filter(({ record }) => record?.archivedAt),
      records,
    }
  }
}

export function HouseLibrary() {
  const root = useGetRoot()
  const { house } = useArea()
  const { today, here } = useRoot((root) => ({ today: root.today, here: managesHere(root) }))
  // The reader belongs to one house. HouseArea mounts this afresh when another house is chosen, so
  // records of two houses do not mix.
  const { value: library, problem, reload } = useReading(libraryReader(house.id))
  const several = useRoot((root) => housesOf(root).length > 1)
  const [stored, choose] = useBoardView(house.id)
  const [putOpen, setPutOpen] = useState(false)

  const rows = library?.rows
  const view = useMemo(() => shownBoardView(stored, !!rows?.some(({ facts }) => facts)), [stored, rows])
  // The list follows the choices in slices of its own, so that typing in the search field never waits for it.
  const listView = useDeferredValue(view)
  // Sorting and filtering use the deferred view, while the filter controls get the immediate one.
  // For a moment the list may therefore lag behind what the controls show.
  const sorted = useMemo(() => sortBoardRows(rows ?? [], listView.sort), [rows, listView.sort])
  // Holds the row objects themselves, so membership goes by identity. The table must be given rows
  // from the same sorted list, or none of them would be found here.
  const passing = useMemo(() => new Set(sorted.filter(houseRowShown(listView, today))), [sorted, listView, today])
  const managing = house.roles.some(isManagerRole)
  // Without records the table falls back to the columns about the reader's own work, even for a
  // manager, and the archive list is not drawn.
  const managingView = here && !!library?.records
  // False while the library is still being read, since an undefined length is not 0. A house whose
  // books are all archived does not count as empty either.
  const noBooks = library?.rows.length === 0 && library.archived.length === 0
  const clear = () => choose(clearedBoardView(stored))

  async function showCopies(): Promise<void> {
    if ((await root().api.houseShowCopies(house.id)).empty)
      root().showGoodNews(
        `No copies of ${house.name}’s books are in this folder yet. Folvane Penmark makes one here when you open a book from the House Library. Copies made in Folvane Typhane stay in Typhane’s own folder.`,
      )
  }

  return (
    <section className="house-library" aria-label="House Library">
      <header className="inline">
        <h2 className="heading">{several ? `${house.name}: House Library` : 'House Library'}</h2>
        <LinkButton
          title={`The folder where Folvane Penmark keeps your copies of ${house.name}’s books (Folvane Typhane keeps its own)`}
          onClick={showCopies}
        >
          Show My House Copies
        </LinkButton>
        <span className="note spacer" aria-hidden>
          {boardFiltered(view) && shownOfSaid(passing.size, sorted.length)}
        </span>
        {here && library && !noBooks && (
          <Controls>
            <Button aria-expanded={putOpen} onClick={() => setPutOpen(!putOpen)}>
              Put a Book in the House Library…
            </Button>
          </Controls>
        )}
      </header>
      {managing && !here && <p className="note">{managedElsewhereSays(house.name)}</p>}
      <Controls>
        {here && <PutForm open={putOpen || noBooks} setOpen={setPutOpen} reload={reload} />}
        {!library && <NotRead says="Reading the House Library…" problem={problem} reload={reload} />}
        {noBooks && <Empty icon="house" says={noBooksSaid(managing, here)} />}
        {library && !noBooks && (
          <>
            {sorted.length > 0 && (
              <HouseLibraryFilters
                rows={library.rows}
                shown={passing.size}
                view={view}
                choose={choose}
                onClear={clear}
              />
            )}
            <LibraryTable
              rows={sorted}
              passing={passing}
              managingView={managingView}
              withWaiting={here}
              reload={reload}
              onClear={clear}
            />
            {managingView && <HouseArchiveList rows={library.archived} reload={reload} />}
          </>
        )}
      </Controls>
    </section>
  )
}

function noBooksSaid(managing: boolean, here: boolean): string {
  if (!managing) return 'No house books assigned to you yet.'
  // The longer text points to the form above, which is drawn only when here is true.
  return here
    ? 'No house books yet. Choose a book above and put it in the House Library (a manuscript imported from Word is on your Bookshelf).'
    : 'No house books yet.'
}

interface TableProps {
  /**
   * All the sorted rows, whether or not the filters let them through.
   */
  rows: HouseLibraryRow[]
  passing: Set<HouseLibraryRow>
  managingView: boolean
  /**
   * Adds the Waiting column. It follows whether the house is managed here, not whether the table
   * shows the managing view.
   */
  withWaiting: boolean
  reload(): Promise<void>
  onClear(): void
}

/**
 * The props gathered in shared go unchanged to each row and to columnsAfterFold, so that rows and
 * head agree on the columns.
 */
function LibraryTable({ rows, passing, onClear, ...shared }: TableProps) {
  const { managingView, withWaiting } = shared
  const errand = useRoot(libraryErrandOf)
  // Ids and not row objects, because a reload brings new objects and the rows should stay unfolded
  // through it.
  const [unfolded, setUnfolded] = useState<string[]>([])
  const [checkingIn, setCheckingIn] = useState<string | null>(null)
  const isUnfolded = (row: HouseLibraryRow) => unfolded.includes(row.id) && hasDetail(row, managingView)
  // An unfolded row stays listed even when the filters reject it, so it does not vanish while
  // someone works in it. With 12 rows passing and one rejected row unfolded, 13 are listed.
  const listed = rows.filter((row) => passing.has(row) || isUnfolded(row))
  const { body, isNear, heightOf } = useNearGroups()

  // Stays undefined until the row asked for is among the rows, so an errand that arrives before
  // the books have loaded waits for them.
  const wanted = rows.find(({ id }) => id === errand.unfold)?.id
  useEffect(() => {
    if (!wanted) return
    setUnfolded((ids) => [...ids, wanted])
    // The errand is used up here. Left in place, it could unfold the row again after the reader
    // had folded it.
    errand.set({ unfold: undefined })
    // The scroll waits a frame so that the unfolded row can be drawn first. A row that cannot be
    // found is passed over.
    requestAnimationFrame(() => document.querySelector(`[data-book="${wanted}"]`)?.scrollIntoView({ block: 'nearest' }))
  }, [wanted, errand])

  // One flat list, so that a row keeps what was typed under it when it moves to another group.
  function groupOf(group: number) {
    // With 13 rows listed there are three groups, and the last one, slice 10 to 15, has 3 members.
    const members = listed.slice(group * GROUP_ROWS, (group + 1) * GROUP_ROWS)
    // A group away from the window is drawn all the same if it has an unfolded row or the one
    // being checked in. Removing those rows would throw away what was typed in them.
    const drawn = isNear(group) || members.some((row) => isUnfolded(row) || row.id === checkingIn)
    // A drawn group needs no filler. Otherwise the measured height is used, or the estimate until
    // there is one, which keeps the scroll position steady.
    const height = drawn ? 0 : (heightOf(group) ?? members.length * USUAL_ROW_PX)
    const gap = <tr key={group} data-gap style={{ height }} />
    if (!drawn) return [gap]
    const lines = members.map((row) => (
      <LibraryRow
        key={row.id}
        row={row}
        unfolded={isUnfolded(row)}
        checkingIn={checkingIn === row.id}
        setUnfolded={setUnfolded}
        setCheckingIn={setCheckingIn}
        {...shared}
      />
    ))
    // The gap row comes first whether or not the group is drawn, so each group keeps one element
    // with a fixed key in the table body.
    return [gap, ...lines]
  }

  return (
    <table className="table house-books" aria-label="Books">
      <TableHead
        columns={[
          ['', 24],
          ['Book'],
          ['Author', managingView ? 140 : 112],
          ['Stands at', managingView ? 130 : 104],
          managingView ? ['Parts', 250] : ['You are', 144],
          !managingView && ['Due', 98],
          !managingView && ['Checked out', 140],
          withWaiting && ['Waiting', managingView ? 120 : 100],
          [
            'Actions',
            managingView ? 80 : buttonsWidth(rows.some(({ record }) => record?.mine.parts.length) ? 250 : 156, 132),
          ],
        ]}
      />
      <tbody ref={body}>
        {Array.from({ length: Math.ceil(listed.length / GROUP_ROWS) }, (_, group) => groupOf(group)).flat()}
        {listed.length === 0 && (
          <tr className="under">
            <td />
            <td colSpan={columnsAfterFold(shared)}>
              None of the books is shown by what is chosen. <LinkButton onClick={onClear}>Show every book</LinkButton>
            </td>
          </tr>
        )}
      </tbody>
    </table>
  )
}
