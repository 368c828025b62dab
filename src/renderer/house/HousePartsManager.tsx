// A project manager plans a book part by part. Every choice is sent as soon as it is made.

import { type KeyboardEvent, type ReactNode, useEffect, useState } from 'react'
import { usShortDate } from '../../shared/days'
import type { DetailsGap } from '../../shared/house/detailsGaps'
import { answerSaid, type MyBookRecord, myRequestOpen } from '../../shared/house/myWork'
import type { BookPerson, HousePartRecord, TeamMember } from '../../shared/house/records'
import {
  NEEDS_MAX,
  PART_LABELS,
  PART_STATUS_LABELS,
  type PartPlan,
  type PartStatus,
  partStatuses,
  ROLE_LABELS,
  rolesForPart,
  type StaffRole,
} from '../../shared/house/vocabulary'
import { partSummary, roleListText, teamForPart } from '../../shared/house/wording'
import { IconButton } from '../design/Button'
import { Input, optionsOf, Select, TextArea } from '../design/fields'
import { ConfirmQuestion } from '../design/questions'
import { useAwaited } from '../design/useAwaited'
import { useGetRoot } from '../root/useRoot'
import { startEditing } from './openCopy'
import { PartName, TableHead } from './parts'
import { FIELD_KEY, type Run, useArea } from './useArea'

const SAVED_SHOWN_MS = 4000

interface Props {
  record: MyBookRecord
  team: TeamMember[]
  people: BookPerson[]
  act: Run
}

interface LineProps extends Props {
  planned: HousePartRecord
  /** As `act`, and then says "Saved" beside the control with this key. */
  change: Run
  /**
   * Returns the element for the control with this key. It says "Saved" for a few seconds after a
   * successful `change` under the same key, and is empty otherwise.
   */
  savedMark(key: string): ReactNode
}

/**
 * Holds the one "Saved" mark that all the rows share. Only the key saved last is remembered, so a
 * save in one control takes the mark away from another that still shows it.
 */
export function HousePartsManager(props: Props) {
  const { record, act } = props
  const [saved, setSaved] = useState<string>()

  useEffect(() => {
    if (!saved) return
    // The third argument is handed to `setSaved`, so the timer sets the key back to undefined. The
    // cleanup cancels it when another key is saved first; otherwise the old timer would cut the
    // new mark short.
    const timer = setTimeout(setSaved, SAVED_SHOWN_MS, undefined)
    return () => clearTimeout(timer)
  }, [saved])

  // The key goes to `act` as well, so that the busy state and the mark speak of the same control.
  // Work that fails never reaches `setSaved`, and no "Saved" appears for it.
  const change: Run = (key, work) => act(key, (root) => work(root).then(() => setSaved(key)))
  // The status element is there even while it is empty, because screen readers announce text that
  // changes inside an existing status region more reliably than a region that arrives with its
  // text.
  const savedMark = (key: string) => (
    <span className="note" role="status">
      {saved === key && 'Saved'}
    </span>
  )

  return (
    <table className="table house-plan" aria-label="Parts">
      <TableHead
        columns={[
          ['Part'],
          ['Version', 56, 'num'],
          ['Saved', 132],
          ['Assigned', 160],
          ['Status', 150],
          ['Due', 144],
          ['Actions', 108],
        ]}
      />
      <tbody>
        {record.parts.map((planned) => (
          <PartLine key={planned.part} {...props} planned={planned} change={change} savedMark={savedMark} />
        ))}
      </tbody>
    </table>
  )
}

/** A field that is sent when it is left or on Enter, and that follows the saved value when that changes. */
function useSentField(key: string, saved: string, send: (value: string) => void) {
  const { busy } = useArea()
  // `over` is the saved value that the typing started from. While it equals `saved`, the typed
  // text stands, also after a send that failed.
  const [typed, setTyped] = useState({ over: saved, value: saved })
  // Set during rendering, so React renders again before it shows anything and the stale text never
  // appears. With "Map" saved and "Map and index" typed, a successful send makes `saved` "Map and
  // index"; `over` is still "Map", so both are set to the new value.
  if (typed.over !== saved) setTyped({ over: saved, value: saved })

  // Sends only a real change: leaving a field untouched, or adding just spaces around the saved
  // text, sends nothing. What is sent is trimmed.
  function commit({ validity }: HTMLInputElement | HTMLTextAreaElement): void {
    // A half-typed date reads as empty, and would clear the day.
    if (!validity.badInput && typed.value.trim() !== saved) send(typed.value.trim())
  }

  type Field = { currentTarget: HTMLInputElement | HTMLTextAreaElement }
  return {
    value: typed.value,
    // The saved value would replace what was typed meanwhile.
    readOnly: busy === key,
    // Keeps the text on one line: each run of line breaks, as in pasted text, becomes one space,
    // so "map\r\n\r\nindex" turns into "map index".
    onChange: (value: string) => setTyped({ over: saved, value: value.replace(/[\r\n]+/g, ' ') }),
    onBlur: ({ currentTarget }: Field) => commit(currentTarget),
    onKeyDown(event: KeyboardEvent & Field) {
      // While an input method is composing, Enter only accepts the suggested characters and must
      // not send the half-written text.
      if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
      // Without this, Enter would also put a line break into the text area.
      event.preventDefault()
      commit(event.currentTarget)
    },
  }
}

function PartLine(props: LineProps) {
  const { record, planned, change, savedMark } = props
  const { part, version, savedBy, savedAt, editingBy, editingByEmail, editingSince, status, late } = planned
  const root = useGetRoot()
  const label = PART_LABELS[part]
  // Gaps matter only for Book Details that are not done yet. For other rows the list below is
  // empty and nothing is requested.
  const gapsWanted = part === 'details' && status !== 'done'
  // `version` is among the dependencies because a newly saved version may have closed gaps or
  // opened new ones. The value can still be undefined while the answer is awaited, hence the
  // checks where it is used.
  const gaps = useAwaited(() => (gapsWanted ? root().api.houseDetailsGaps(record.id) : []), [gapsWanted, version]).value

  // Sends just the fields in `plan`, so a change of the due date leaves the needs and the status
  // out of the call.
  const plan = (key: string, plan: Partial<PartPlan>) =>
    change(key, ({ api }) => api.housePlanPart(record.id, part, plan))
  // Each key contains the part, since all rows share one busy state and one "Saved" mark. The two
  // typed fields also carry `FIELD_KEY`; the status, which is sent on choosing, does not.
  const keys = { needs: `${FIELD_KEY}needs-${part}`, due: `${FIELD_KEY}due-${part}`, status: `status-${part}` }
  const needs = useSentField(keys.needs, planned.needs, (needs) => plan(keys.needs, { needs }))
  // An emptied date is sent as an order to clear it, not as an empty day: "2031-05-09" gives `{
  // due: '2031-05-09' }`, and "" gives `{ clearDue: true }`.
  const due = useSentField(keys.due, planned.due ?? '', (due) => plan(keys.due, due ? { due } : { clearDue: true }))

  // Asks first only when Book Details are to be done while required gaps are known; optional gaps
  // never hold it up. After a "no" nothing is sent, and the select still shows the old status
  // because its value comes from the record.
  async function setStatus(status: PartStatus): Promise<void> {
    const missing = status === 'done' ? (gaps?.filter(({ required }) => required) ?? []) : []
    if (missing.length === 0 || (await root().ask(ConfirmQuestion, doneAnyway(missing)))) plan(keys.status, { status })
  }

  return (
    <tr aria-label={partSummary(planned)} data-locked={planned.locked || undefined}>
      <td>
        <PartName part={part} locked={planned.locked} />
        <TextArea
          label={`What is needed for the ${label}`}
          placeholder="What is needed…"
          rows={1}
          maxLength={NEEDS_MAX}
          {...needs}
        />
        {savedMark(keys.needs)}
        {gaps && <DetailsGapsNote gaps={gaps} />}
      </td>
      <td data-name="Version" className="num">
        {version || '–'}
      </td>
      <td>
        {savedBy}
        <span className="note">{usShortDate(savedAt)}</span>
        {editingBy && (
          <>
            <p>Checked out: {editingByEmail || editingBy}</p>
            <span className="note">since {usShortDate(editingSince)}</span>
          </>
        )}
      </td>
      <td>
        {rolesForPart(part).map((role) => (
          <PartAssigneePicker key={role} {...props} staffRole={role} />
        ))}
      </td>
      <td>
        <Select
          label={`Status of the ${label}`}
          value={status}
          options={optionsOf(PART_STATUS_LABELS, partStatuses(part))}
          onChange={setStatus}
        />
        {savedMark(keys.status)}
      </td>
      <td data-name="Due" className={late ? 'late' : undefined}>
        <Input type="date" label={`Due date of the ${label}`} max="9999-12-31" {...due} />
        {late && 'Late'}
        {savedMark(keys.due)}
      </td>
      <td className="end">
        <PartIcons {...props} />
      </td>
    </tr>
  )
}

/**
 * Builds what `ConfirmQuestion` shows. The caller passes at least one gap, so the list is never
 * empty.
 */
function doneAnyway(missing: DetailsGap[]) {
  const says = (
    <>
      <p>The saved Book Details are still missing what KDP needs:</p>
      <ul className="entries">
        {missing.map(({ said }) => (
          <li key={said}>{said}</li>
        ))}
      </ul>
      <p>Once Book Details are done, the cover can go for review.</p>
    </>
  )
  return { title: 'Mark Book Details done anyway?', says, yes: 'Mark Done Anyway', width: 460, cautious: true }
}

/**
 * Splits the gaps into those that are required and those only worth a look. Rows of other parts
 * pass an empty list; both texts are then empty and nothing is shown.
 */
function DetailsGapsNote({ gaps }: { gaps: DetailsGap[] }) {
  // `flatMap` filters and maps in one go: a gap of the other kind gives an empty array, which
  // vanishes from the result.
  const said = (required: boolean) => gaps.flatMap((gap) => (gap.required === required ? gap.said : [])).join(' ')
  return (
    <>
      {said(true) && (
        <p className="note">
          <b>Before it is done:</b> {said(true)}
        </p>
      )}
      {said(false) && <p className="note">Worth a look: {said(false)}</p>}
    </>
  )
}

/**
 * The buttons depend on who holds the part. Asking is offered only when someone else has it, while
 * taking back is offered whenever anyone is editing. Locking is possible at any time, and does not
 * end an edit under way.
 */
function PartIcons({ record: { id, title, mine }, planned, act }: LineProps) {
  const { part, locked, editingBy, editingById, editingByEmail, editingSince, myRequest } = planned
  const it = `the ${PART_LABELS[part]}`
  const inBook = `The ${PART_LABELS[part]} of “${title}”`
  const who = editingByEmail || editingBy
  // Also free is what this account was checking out when the connection broke off.
  const holder = mine.access.find((entry) => entry.part === part)?.holder
  // A request is weighed against the start of the present checkout, so that one made during an
  // earlier checkout need not count for this one.
  const request = myRequestOpen({ myRequest, since: editingSince }) ? myRequest : null
  // An answered request adds the answer to the tooltip and leaves the button unpressed, as it can
  // be sent again. An unanswered one shows it pressed.
  const answer = request?.answered ? ` ${answerSaid('They', request)} Press to ask again.` : ''

  // Switches the lock to the opposite of what this row shows. The message comes only when locking
  // a part that someone is editing, because the lock alone does not stop that person.
  const lock = () =>
    act(`lock-${part}`, async ({ api, showGoodNews }) => {
      await api.houseLockPart(id, part, !locked)
      if (!locked && editingBy)
        showGoodNews(
          `${inBook} is locked: nobody else can start editing it. ${editingBy} is editing it now and keeps going; take it back if they should stop.`,
        )
    })

  const ask = () =>
    act(`ask-${part}`, async ({ api, showGoodNews }) => {
      await api.houseRequestAccess(id, part)
      showGoodNews(`Asked ${who} to check in ${it} of “${title}”.`)
    })

  // `editingBy` is the name from when the button was drawn, so the message can still say who had
  // the part after the call has ended that checkout.
  const takeBack = () =>
    act(`back-${part}`, async ({ api, showGoodNews }) => {
      await api.houseTakeBack(id, part)
      showGoodNews(`${inBook} was taken back from ${editingBy}.`)
    })

  return (
    <>
      {/* A suggestion's changes open only with the Text in hand, and a manager need not be assigned to it. */}
      {part === 'text' && (holder === 'free' || holder === 'locked') && (
        <IconButton
          icon="pencil"
          label={`Start editing ${it}`}
          title="Start Editing: check the Text out, to work a suggestion in"
          disabled={locked}
          onClick={() => act(`out-${part}`, (root) => startEditing(root, id, part))}
        />
      )}
      <IconButton
        icon="lock"
        label={`Lock ${it}`}
        title={
          locked
            ? `The ${PART_LABELS[part]} is locked: nobody can start editing it. Press to unlock.`
            : `Lock ${it}: nobody can start editing it until it is unlocked`
        }
        aria-pressed={locked}
        onClick={lock}
      />
      {editingById && holder === 'other' && (
        <IconButton
          icon="send"
          label={`Ask ${who} to check in ${it}`}
          title={
            request ? `You asked ${who} to check in ${it}.${answer}` : `Request Access: ask ${who} to check in ${it}`
          }
          aria-pressed={!!request && !request.answered}
          onClick={ask}
        />
      )}
      {editingBy && (
        <IconButton
          icon="undo"
          label={`Take ${it} back from ${editingBy}`}
          title={`Take ${it} back from ${editingBy}: what they have not saved stays in their own copy`}
          onClick={takeBack}
        />
      )}
    </>
  )
}

/**
 * An option value that stands for an action and not for a person. `choose` must catch it before
 * anything is sent.
 */
const TO_TEAM = 'team'

/**
 * One select for one role on one part. A role can have several people, but the select can show
 * just one: the first assignee stands for them all, and a note counts the rest.
 */
function PartAssigneePicker(props: LineProps & { staffRole: StaffRole }) {
  const { record, planned, staffRole: role, team, people, change, savedMark } = props
  const { part } = planned
  const root = useGetRoot()
  const { house } = useArea()
  const assignees = planned.assignees.filter((assignee) => assignee.role === role)
  const [first] = assignees
  const members = teamForPart(team, part).filter(({ roles }) => roles.includes(role))
  // Someone can still be assigned without being among the team members offered for this part and
  // role. That person is put in front of the candidates, or the select would show "Nobody yet" for
  // a part that has somebody.
  const offTeam = first && !members.some(({ userId }) => userId === first.id)
  const candidates = offTeam ? [{ userId: first.id, name: first.name }, ...members] : members

  // A proofreader is offered twice, since the choice also says how they work: "u7" gives the
  // values "u7 suggests" and "u7 direct". For other roles the value is the bare user id and
  // `direct` is false.
  const choices = candidates.flatMap(({ userId, name }) =>
    role === 'proofreader'
      ? [
          { value: `${userId} suggests`, label: `${name} (suggests)`, userId, direct: false },
          { value: `${userId} direct`, label: `${name} (edits directly)`, userId, direct: true },
        ]
      : { value: userId, label: name, userId, direct: false },
  )
  // `direct` is compared for proofreaders only. An assignee "u7" with `direct` true matches "u7
  // direct"; in another role the id alone decides.
  const current = choices.find(
    ({ userId, direct }) => userId === first?.id && (role !== 'proofreader' || direct === first.direct),
  )
  const shownName = candidates.find(({ userId }) => userId === first?.id)?.name ?? ''
  // Empty when nobody is assigned or the person is not in `people`. It is shown below only if it
  // differs from the name, so a person listed by email address does not appear twice.
  const email = (first && people.find(({ userId }) => userId === first.id)?.email.trim()) || ''
  const key = `who-${part}-${role}`

  // Makes the chosen person the only one in this role. With u7 and u9 assigned, choosing u9
  // unassigns u7 and then assigns u9 again, which also carries a changed `direct`. "Nobody yet"
  // matches no choice, so everyone is unassigned and nobody assigned.
  function choose(value: string): void {
    const chosen = choices.find((choice) => choice.value === value)
    // This only goes to the team row; the assignment stays as it is.
    if (value === TO_TEAM) root().setAreaRow('managed', 'team')
    else
      change(key, async ({ api }) => {
        // One call at a time, removals before the assignment, so a failure skips the calls after
        // it and shows no "Saved".
        for (const { id } of assignees)
          if (id !== chosen?.userId) await api.houseUnassignPart(record.id, id, role, part)
        if (chosen) await api.houseAssignPart(record.id, chosen.userId, role, part, chosen.direct)
      })
  }

  return (
    <div className="house-assignee">
      {rolesForPart(part).length > 1 && <span className="note">{ROLE_LABELS[role]}</span>}
      <Select
        label={`${ROLE_LABELS[role]} on the ${PART_LABELS[part]}`}
        value={current?.value ?? ''}
        options={[
          { value: '', label: 'Nobody yet' },
          ...choices.map(({ value, label }) => ({ value, label })),
          ...(house.roles.includes('publisher') ? [{ value: TO_TEAM, label: 'Add someone under Team…' }] : []),
        ]}
        onChange={choose}
      />
      {email && email.toLowerCase() !== shownName.trim().toLowerCase() && <span className="note">{email}</span>}
      {assignees.length > 1 && (
        <span
          className="note"
          title={`${assignees.map(({ name }) => name).join(', ')} are on the ${PART_LABELS[part]} as ${roleListText([role])}. Choosing one leaves that one.`}
        >
          and {assignees.length - 1} more
        </span>
      )}
      {savedMark(key)}
    </div>
  )
}
