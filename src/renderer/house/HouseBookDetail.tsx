// What a row of the House Library unfolds to: the book's parts, its people, and the ways to manage it.

import { useState } from 'react'
import { localShortDate } from '../../shared/days'
import { houseBadge } from '../../shared/house/houseName'
import type { HouseLibraryRow } from '../../shared/house/library'
import { type HouseBook, type HousePartState, isHouseOwnBook } from '../../shared/house/records'
import {
  type BookRole,
  type HousePart,
  maySendChanges,
  PART_LABELS,
  partStatuses,
  partStatusLabel,
  ROLE_PARTS,
} from '../../shared/house/vocabulary'
import { Button } from '../design/Button'
import { Input, Select } from '../design/fields'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot, useRoot } from '../root/useRoot'
import { AiConsent, AssignForm, AuthorSettings, OwnBookNote, People } from './bookPeople'
import { Suggestions, ToTheAuthor } from './bookTraffic'
import { HousePartsManager } from './HousePartsManager'
import { openHouseBook, showCopy, startEditing, suggestChanges } from './openCopy'
import { buttonsWidth, DueCell, NotRead, PartName, TableHead } from './parts'
import { type Run, useArea } from './useArea'
import { useReading } from './useLoaded'

/**
 * Picks the role in which changes are suggested, or undefined for none. A project manager gets
 * none, whatever other roles they hold. Otherwise the first role that may send changes under the
 * book's author mode wins, leaving out author, and a graphic designer is taken as the last resort
 * even if maySendChanges says no. With the single role author, both searches fail and no button is
 * drawn.
 */
function suggestingRole({ myRoles, authorMode }: HouseBook): BookRole | undefined {
  if (myRoles.includes('project_manager')) return undefined
  const withChanges = myRoles.find((role) => role !== 'author' && maySendChanges(role, authorMode))
  return withChanges ?? myRoles.find((role) => role === 'graphic_designer')
}

export function HouseBookDetail({ row, reloadLibrary }: { row: HouseLibraryRow; reloadLibrary(): Promise<void> }) {
  const { book, record } = row
  const { api } = useGetRoot()()
  const { run } = useArea()
  const { value: detail, problem, reload } = useReading(({ api }) => api.houseBook(book.id))

  // A closed row counts nobody as its manager, which takes away every form below that depends on
  // managing.
  const pm = book.myRoles.includes('project_manager') && !row.closed
  const managing = pm && api.managesHouses
  // Stays undefined when the row has no record. A manager then gets the plain parts table and the
  // assign form in place of HousePartsManager.
  const managed = managing ? record : undefined
  // The parts planned for the reader, left empty for a manager. One entry is enough to narrow the
  // view: with just the text planned, the table has that single row and no Actions column, and the
  // people and the own-book note are left out.
  const myParts = pm ? [] : (record?.mine.parts.map(({ part }) => part) ?? [])
  const myPartsOnly = myParts.length > 0
  const own = isHouseOwnBook(book)
  const role = !row.closed && suggestingRole(book)
  // The team is requested for managers alone; others get the empty list without a call. The
  // dependency asks for it when managing turns true later.
  const team = useAwaited(() => (managing ? api.houseTeam(book.house) : []), [managing]).value ?? []

  // Also after a failure: a refusal often means that the screen was out of date, or that half of the steps are done.
  const act: Run = (key, work) => run(key, (root) => work(root).finally(() => Promise.all([reload(), reloadLibrary()])))

  // This return has to stay below the hooks above, because their number must not differ between
  // the first render and the one that has the detail.
  if (!detail) return <NotRead says="Reading the book’s parts and people…" problem={problem} reload={reload} />
  const { state, people, sends, suggestions } = detail
  // Undefined when the people list names no author, so what receives it must cope with that.
  const author = people.find(({ role }) => role === 'author')
  return (
    <div className="stack house-detail">
      <p className="note">{houseBadge(book.houseName, !!book.handedBackAt)}</p>
      {row.closed && <ClosedNote book={book} />}
      {managed ? (
        <HousePartsManager record={managed} team={team} people={people} act={act} />
      ) : (
        <PartsTable
          row={row}
          parts={state.filter(({ part }) => !myPartsOnly || myParts.includes(part))}
          withActions={!myPartsOnly}
          managing={managing}
          act={act}
        />
      )}
      {role && (
        <div className="actions">
          <Button onClick={() => act('suggest', (root) => suggestChanges(root, book.id, role, book.houseName))}>
            Suggest Changes
          </Button>
        </div>
      )}
      {!managed && !myPartsOnly && <People book={book} people={people} managing={managing} act={act} />}
      {managing && !managed && <AssignForm book={book} team={team} act={act} />}
      {own && !myPartsOnly && <OwnBookNote book={book} managing={managing} act={act} />}
      {managing && !own && <AuthorSettings book={book} author={managed && author} act={act} />}
      {managing && !own && <AiConsent book={book} act={act} />}
      {managing && <Suggestions suggestions={suggestions} act={act} />}
      {managing && !own && <ToTheAuthor book={book} author={author} sends={sends} act={act} />}
    </div>
  )
}

/**
 * Covers both stages of a handed-back book: with no receivedAt, the author has not taken it yet.
 */
function ClosedNote({ book: { handedBackAt, receivedAt, houseName } }: { book: HouseBook }) {
  return (
    <p className="card">
      <b>Handed back to its author on {localShortDate(handedBackAt)}.</b>{' '}
      {receivedAt ? `They took it on ${localShortDate(receivedAt)}.` : 'They have not taken it yet.'} {houseName}’s copy
      is closed and kept to read. No part can be edited, and nothing more goes to the author.
    </p>
  )
}

interface TableProps {
  row: HouseLibraryRow
  parts: HousePartState[]
  /**
   * False when the view is narrowed to the reader's own parts. The Actions column and the note
   * field go together.
   */
  withActions: boolean
  /**
   * Passed on to PartActions, where it decides whether a part held by someone else can be taken
   * back.
   */
  managing: boolean
  act: Run
}

function PartsTable({ row: { id, book, record, closed }, parts, withActions, managing, act }: TableProps) {
  // One note serves every part in the table. It goes with whichever part is saved next and is
  // emptied after that save.
  const [note, setNote] = useState('')

  // A project manager may set the status of any part, and another staff role just those that
  // ROLE_PARTS lists for it. The author role is ruled out before the lookup, and a closed book
  // lets nobody change a status.
  const maySetStatus = (part: HousePart) =>
    !closed &&
    book.myRoles.some((role) => role === 'project_manager' || (role !== 'author' && ROLE_PARTS[role].includes(part)))

  // Draws one part. Version 0 means nothing was saved yet: it shows as a dash, and the Last saved
  // cell stays empty. The reader's own checkout is looked at before heldBy, so they see You and
  // not their name. The cells for status, due date and actions depend on the same conditions as
  // the columns of the head, and must be changed together with them.
  function line(state: HousePartState) {
    const { part, version, versionBy, versionAt, myCheckout, heldBy, heldByName, heldSince } = state
    // Undefined without a record, or when the record does not plan this part. The status then
    // falls back to not_started, and the part counts as unlocked.
    const plan = record?.parts.find((planned) => planned.part === part)
    const status = plan?.status ?? 'not_started'
    return (
      <tr key={part}>
        <td>
          <PartName part={part} locked={plan?.locked} />
          {plan?.needs && <span className="note">{plan.needs}</span>}
        </td>
        <td data-name="Version" className="num">
          {version || '–'}
        </td>
        <td>{version > 0 && `${versionBy}, ${localShortDate(versionAt)}`}</td>
        <td data-name="Checked out">
          {myCheckout ? 'You' : heldBy && `${heldByName}, since ${localShortDate(heldSince)}`}
        </td>
        {record && (
          <td>
            {maySetStatus(part) ? (
              <Select
                label={`Status of the ${PART_LABELS[part]}`}
                value={status}
                options={partStatuses(part).map((value) => ({ value, label: partStatusLabel(part, value) }))}
                onChange={(status) => act(`status-${part}`, ({ api }) => api.housePartStatus(id, part, status))}
              />
            ) : (
              partStatusLabel(part, status)
            )}
          </td>
        )}
        {record && <DueCell of={plan} />}
        {withActions && (
          <td className="end">
            {!closed && (
              <PartActions
                id={id}
                state={state}
                locked={plan?.locked}
                managing={managing}
                note={note}
                onSaved={() => setNote('')}
                act={act}
              />
            )}
          </td>
        )}
      </tr>
    )
  }

  // One part checked out to the reader is enough to widen the Actions column for two buttons and
  // to show the note field.
  const holding = parts.some(({ myCheckout }) => myCheckout)
  return (
    <>
      <table className="table" aria-label="Parts">
        <TableHead
          columns={[
            ['Part'],
            ['Version', 56, 'num'],
            ['Last saved', 140],
            ['Checked out', 116],
            !!record && ['Status', 150],
            !!record && ['Due', 96],
            withActions && ['Actions', holding ? buttonsWidth(292, 160) : 120],
          ]}
        />
        <tbody>{parts.map(line)}</tbody>
      </table>
      {!closed && withActions && holding && (
        <Input
          label="What changed"
          placeholder="A line about what changed (kept with Save as New Version)"
          value={note}
          onChange={setNote}
        />
      )}
    </>
  )
}

interface ActionsProps extends Pick<TableProps, 'managing' | 'act'> {
  /** The book's. */
  id: string
  state: HousePartState
  /**
   * Undefined when no plan covers the part. It blocks starting to edit, but not saving or stopping
   * a checkout that already exists.
   */
  locked?: boolean
  /** Is kept with the version that Save as New Version makes. */
  note: string
  /**
   * Called after a successful save, so the table can empty its note.
   */
  onSaved(): void
}

/**
 * Offers what fits the first case that holds: the reader has the part, someone else has it, or it
 * is free. The order matters, because the later cases assume that the earlier ones were ruled out.
 */
function PartActions({ id, state, locked = false, managing, note, onSaved, act }: ActionsProps) {
  const { part, myCheckout, heldBy, heldByName, mayEdit } = state
  // Saving and stopping go through the open book session, so they are enabled only while the open
  // project is a house copy of this very book.
  const copyOpen = useRoot(({ project }) => project?.house?.bookId === id)
  const label = PART_LABELS[part]

  // The key names both the step and the part. A second press of Save for the text is dropped while
  // the first runs, whereas a different step or part waits for its turn.
  const save = () =>
    act(`in-${part}`, async (root) => {
      // The lines after this need the version it returns. If the check-in fails they are all
      // skipped, so the reader stays in the area and keeps the typed note.
      const { version } = await openHouseBook(root, () => root.bookSession.api.houseCheckIn(part, note))
      root.leaveArea()
      root.showGoodNews(`The ${label} is saved: version ${version}. It is free for someone else to edit now.`)
      onSaved()
    })

  // Gives the part up without making a version. The note is left as typed, because onSaved is not
  // called here.
  const stop = () =>
    act(`go-${part}`, async (root) => {
      await openHouseBook(root, () => root.bookSession.api.houseLetGo(part))
      // Reached only if letting go succeeded; a failure leaves the current screen as it is.
      await showCopy(root, id)
    })

  if (myCheckout)
    return (
      <>
        <Button
          look="primary"
          aria-label={`Save the ${label} as a new version`}
          title={copyOpen ? undefined : 'Open your copy first'}
          disabled={!copyOpen}
          onClick={save}
        >
          Save as New Version
        </Button>
        <Button aria-label={`Stop editing the ${label} without saving`} disabled={!copyOpen} onClick={stop}>
          Stop Without Saving
        </Button>
      </>
    )
  // Someone else has the part. A reader who is not managing gets no button at all.
  if (heldBy)
    return (
      managing && (
        <Button
          aria-label={`Take the ${label} back from ${heldByName}`}
          onClick={() => act(`back-${part}`, ({ api }) => api.houseTakeBack(id, part))}
        >
          Take It Back
        </Button>
      )
    )
  // The part is free. Without mayEdit nothing is drawn, while a lock keeps the button visible but
  // disabled, with a title that gives the reason.
  return (
    mayEdit && (
      <Button
        aria-label={`Start editing the ${label}`}
        title={locked ? 'Locked by a project manager: nobody can start editing it for now' : undefined}
        disabled={locked}
        onClick={() => act(`out-${part}`, (root) => startEditing(root, id, part))}
      >
        Start Editing
      </Button>
    )
  )
}
