// One book of the House Library: where it stands, the account's part in it, and what the account can do with it.

import { type Dispatch, memo, type SetStateAction } from 'react'
import { localShortDate } from '../../shared/days'
import { heldParts } from '../../shared/house/houseCopy'
import { assignmentSummary, type HouseLibraryRow } from '../../shared/house/library'
import { myDue, type PartAccess, partHoldersText, workSaid } from '../../shared/house/myWork'
import type { HouseWaiting } from '../../shared/house/records'
import { type HousePart, ROLE_LABELS } from '../../shared/house/vocabulary'
import { partsSaid, stageSaid } from '../../shared/house/wording'
import { countText } from '../../shared/values'
import { Button, IconButton } from '../design/Button'
import type { Root } from '../root/store'
import { useRoot } from '../root/useRoot'
import { HouseBookIcons, viewBook } from './archive'
import { CheckInForm } from './barForms'
import { HouseBookDetail } from './HouseBookDetail'
import { notTakenSaid, openHouseBook, showCopy, suggestChanges } from './openCopy'
import { DueCell } from './parts'
import { accessRequestOf, versionsSaid } from './standing'
import { reloadHouseAccess } from './state'
import { useArea } from './useArea'

/**
 * Draws one book as a table row, with up to two more rows under it: the check-in form and the
 * book's detail. The parent owns which rows are unfolded and which one is checking in; the row
 * reports changes through the setters. In the managing view the last cell holds the icons to view
 * and archive, otherwise the buttons for the account's own work. These buttons follow from the
 * parts held here, which combine the library's record with the open project. Actions go through
 * `run` under a key ending in the book's id, and a button compares `busy` with its own key to show
 * that it is at work.
 */
interface Columns {
  managingView: boolean
  withWaiting: boolean
}

interface Props extends Columns {
  row: HouseLibraryRow
  unfolded: boolean
  checkingIn: boolean
  /**
   * Changes the list of unfolded ids that the rows share. It takes an updater function, so a row
   * can add or remove its id without being given the list.
   */
  setUnfolded: Dispatch<SetStateAction<string[]>>
  /**
   * Holds a single id or null, so opening the form on one book closes it on another.
   */
  setCheckingIn(id: string | null): void
  reload(): Promise<void>
}

/**
 * The number of cells to the right of the fold button, used as `colSpan` by the rows underneath.
 * Title, author, stage, part and buttons make 5; the due date and the checkout make 7; the waiting
 * column adds one, so 8 at most. A column added to the row must be counted here too.
 */
export const columnsAfterFold = ({ managingView, withWaiting }: Columns) => (managingView ? 5 : 7) + Number(withWaiting)

/** Someone who only works on assigned parts has all they need on the row itself. */
export function hasDetail({ book, record }: HouseLibraryRow, managingView: boolean): boolean {
  // A book without a record counts as having no assigned parts, so its detail is offered.
  return managingView || book.myRoles.includes('project_manager') || !record?.mine.parts.length
}

/** The open copy is newer than the record, which was read before it. */
function partsHeldHere({ project }: Root, { id, record }: HouseLibraryRow): HousePart[] {
  const mine = record?.mine
  // Another book is open, or none: the record is then the one source, and without a record nothing
  // is held.
  if (project?.house?.bookId !== id) return mine?.holding ?? []
  const isHere = (part: HousePart) => mine?.access.some((entry) => entry.part === part && entry.holder === 'here')
  // The open copy says what is held, and the record narrows it to the parts whose holder is
  // `here`. If the copy holds two parts and the record has just the first as `here`, the answer is
  // the first alone. Without a record the copy's word is taken whole.
  return heldParts(project.house).filter((part) => !mine || isHere(part))
}

/**
 * A count of 0 is falsy and drops out: no suggestions and 2 returns give “2 from the author”, and
 * two zeros give an empty cell.
 */
function waitingSaid({ suggestions, authorReturns }: HouseWaiting): string {
  const pieces = [
    suggestions && countText(suggestions, 'suggestion'),
    authorReturns && `${authorReturns} from the author`,
  ]
  return pieces.filter(Boolean).join(', ')
}

/**
 * `memo` skips a row whose props are the same as before, so the parent should pass setters and a
 * `reload` that keep their identity. A change in the open project still reaches the row, through
 * `useRoot`.
 */
export const LibraryRow = memo(function LibraryRow(props: Props) {
  const { row, unfolded, checkingIn, managingView, withWaiting, setUnfolded, setCheckingIn, reload } = props
  const { id, title, author, closed, book, record, waiting } = row
  const { house, busy, run } = useArea()
  const held = useRoot((root) => partsHeldHere(root, row))
  const verb = unfolded ? 'Hide' : 'Show'

  function myPartSaid(): string {
    // A manager sees who is assigned. Otherwise the account's own work is told, and when there is
    // none to tell, its roles on the book. A closed book takes the second way even in the managing
    // view.
    if (managingView && record && !closed) return assignmentSummary(record)
    return (record && workSaid(record.mine)) || book.myRoles.map((role) => ROLE_LABELS[role]).join(', ')
  }

  // The form closes after the server call has succeeded, so a failure leaves it open. The library
  // is read again before the action ends; the house access is refreshed without waiting for it.
  function checkIn(note: string): void {
    run(`send-${id}`, async (root) => {
      const { saved } = await openHouseBook(root, () => root.api.houseReturnBook(id, true, note, false))
      setCheckingIn(null)
      root.showGoodNews(`Checked in to ${house.name}: ${versionsSaid(saved)}. The next person can check it out.`)
      await reload()
      void reloadHouseAccess(root)
    })
  }

  // The form needs a held part as well as `checkingIn`: once the last part is let go, it
  // disappears even if the id is still set.
  return (
    <>
      <tr data-book={id}>
        <td>
          {hasDetail(row, managingView) && (
            <IconButton
              icon="chevron-right"
              label={`${verb} the parts and people of “${title}”`}
              title={`${verb} this book’s parts and people`}
              aria-expanded={unfolded}
              onClick={() => setUnfolded((ids) => (unfolded ? ids.filter((other) => other !== id) : [...ids, id]))}
            />
          )}
        </td>
        <td className="strong">{title}</td>
        <td>{author}</td>
        <td>{closed ? `Handed back to its author, ${localShortDate(book.handedBackAt)}` : stageSaid(book.stage)}</td>
        <td>{myPartSaid()}</td>
        {!managingView && <DueCell of={record && myDue(record, record.mine)} />}
        {!managingView && <td data-name="Checked out">{record && !closed ? partHoldersText(record.mine) : '–'}</td>}
        {withWaiting && <td>{waiting && waitingSaid(waiting)}</td>}
        <td className="end">
          {managingView ? (
            record && <HouseBookIcons title={title} record={record} reload={reload} />
          ) : (
            <RowButtons {...props} held={held} />
          )}
        </td>
      </tr>
      {checkingIn && held.length > 0 && (
        <tr className="under">
          <td />
          <td colSpan={columnsAfterFold(props)}>
            <div className="bar">
              <CheckInForm
                parts={held}
                houseName={house.name}
                busy={busy === `send-${id}`}
                onCancel={() => setCheckingIn(null)}
                onCheckIn={checkIn}
              />
            </div>
          </td>
        </tr>
      )}
      {unfolded && (
        <tr className="under">
          <td />
          <td colSpan={columnsAfterFold(props)}>
            <HouseBookDetail row={row} reloadLibrary={reload} />
          </td>
        </tr>
      )}
    </>
  )
})

function RowButtons({ row, held, checkingIn, setCheckingIn, reload }: Props & { held: HousePart[] }) {
  const { id, title, closed, record } = row
  const { house, busy, run } = useArea()
  const assigned = record?.mine.parts.map(({ part }) => part) ?? []
  // Access is looked at for assigned parts only, so a free part that belongs to someone else's
  // work does not bring up Check Out.
  const access = record?.mine.access.filter(({ part }) => assigned.includes(part)) ?? []
  const others = access.filter(({ holder }) => holder === 'other')

  // `wanted` lists the parts to check out, and an empty list asks for none. Parts that were asked
  // for but not obtained are told in the notice that `showCopy` passes on.
  function open(key: string, wanted: HousePart[]): void {
    run(`${key}-${id}`, async (root) => {
      const opened = await openHouseBook(root, () => root.api.houseOpenBook(id, wanted))
      await showCopy(root, id, notTakenSaid(opened))
    })
  }

  // One next step at most, and the order decides: work held here is checked in first, then come
  // suggesting, checking out, and asking the holder.
  function nextStep() {
    if (held.length > 0)
      return (
        <Button
          aria-label={`Check in “${title}” to ${house.name}`}
          title={`Your work on the ${partsSaid(held)} becomes ${house.name}’s newest version, and your checkout ends`}
          aria-expanded={checkingIn}
          onClick={() => setCheckingIn(checkingIn ? null : id)}
        >
          Check In
        </Button>
      )
    if (record?.mine.onlySuggests)
      return (
        <Button
          aria-label={`Suggest changes to “${title}”`}
          onClick={() => run(`suggest-${id}`, (root) => suggestChanges(root, id, 'proofreader', house.name))}
        >
          Suggest Changes
        </Button>
      )
    // One free part is enough, yet all the assigned ones are asked for. With two assigned, one
    // free and one held by another, the button shows and both are requested.
    if (access.some(({ holder }) => holder === 'free'))
      return (
        <Button
          aria-label={`Check out “${title}”`}
          title="Nobody else can edit it while it is checked out to you"
          onClick={() => open('checkout', assigned)}
        >
          {busy === `checkout-${id}` ? 'Checking out…' : 'Check Out'}
        </Button>
      )
    return others.length > 0 && <RequestButton row={row} others={others} reload={reload} />
  }

  // A closed book can be read and nothing else, so it leaves before the next step is worked out.
  if (closed)
    return (
      <Button
        aria-label={`Open book “${title}”`}
        title="Open it to read: nothing more is done to it"
        onClick={() => viewBook(run, id)}
      >
        {busy === `view-${id}` ? 'Opening…' : 'Open Book'}
      </Button>
    )

  // The same call opens the book in both cases; just the wording tells whether there is
  // checked-out work in it.
  const [label, name, hint] =
    held.length > 0
      ? ['Open', `Open “${title}”`, `Open your copy: the ${partsSaid(held)} is checked out to you`]
      : ['Open Read-Only', `Open read-only: “${title}”`, 'Open it to read: nothing is checked out']
  return (
    <>
      <Button aria-label={name} title={hint} onClick={() => open('open', [])}>
        {busy === `open-${id}` ? 'Opening…' : label}
      </Button>
      {nextStep()}
    </>
  )
}

function RequestButton({
  row: { id, title },
  others,
  reload,
}: Pick<Props, 'row' | 'reload'> & { others: PartAccess[] }) {
  const { busy, run } = useArea()
  const { names, parts, pending, label } = accessRequestOf(others)

  function request(): void {
    run(`request-${id}`, async ({ api, showGoodNews }) => {
      // The requests go one after another. If one fails, those before it stand, and neither the
      // good news nor the reload follows.
      for (const part of parts) await api.houseRequestAccess(id, part)
      showGoodNews(
        `Asked ${names} to check in the ${partsSaid(parts)} of “${title}”. You will see in Notices when it is free.`,
      )
      // The button's label and its disabled state come from the row's access entries, so the
      // library is read again to bring them up to date.
      await reload()
    })
  }

  return (
    <Button
      aria-label={`Request access to “${title}”`}
      title={`Asks ${names} to check it in`}
      disabled={pending}
      onClick={request}
    >
      {busy === `request-${id}` ? 'Asking…' : label}
    </Button>
  )
}
