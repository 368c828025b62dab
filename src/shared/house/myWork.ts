// What a house book means for the signed-in person: assignments, due days, and who holds each part.

import { type HouseCopy, heldParts } from './houseCopy'
import { type HouseRef, houseSaid } from './houseName'
import type { AccessRequest, HouseBookRecord, HousePartRecord, MyAccessRequest } from './records'
import { type HousePart, PART_LABELS, ROLE_LABELS, type StaffRole } from './vocabulary'
import { clockOrDay, dueSaid } from './wording'

export interface PartAccess {
  part: HousePart
  /** "here" and "elsewhere" are this account, on this computer or on another. Nobody has a free or locked part. */
  holder: 'free' | 'locked' | 'here' | 'elsewhere' | 'other'
  /** The holder's address, else name. */
  by: string
  since: number | null
  /** Addressed to me as the holder. */
  requests: AccessRequest[]
  myRequest: MyAccessRequest | null
  /** I asked for it, and nobody has worked on it since it came free. */
  freeForMe: boolean
}

export interface HouseWork {
  /** The parts assigned to me. */
  parts: { part: HousePart; roles: StaffRole[] }[]
  /** I am assigned only as a proofreader who does not edit directly, and so can check nothing out. */
  onlySuggests: boolean
  holding: HousePart[]
  /** This computer has a copy. */
  openedHere: boolean
  /** All four, in the order of `HOUSE_PARTS`. */
  access: PartAccess[]
}

export interface MyBookRecord extends HouseBookRecord {
  mine: HouseWork
}

export interface WaitingForMe {
  bookId: string
  title: string
  house: string
  houseName: string
  /** See `workSaid`. */
  work: string
  due: string | null
  late: boolean
  /** The sentence of an access notice. */
  said?: string
}

/** The version that ends a checkout may bear a slightly later time than its end. */
const SAME_CHECK_IN_MS = 5000

const isHeldBySomebody = (holder: PartAccess['holder']) => holder !== 'free' && holder !== 'locked'

function partAccess(record: HousePartRecord, me: string, heldHere: boolean, taking: boolean): PartAccess {
  const { part, editingBy, editingById, myRequest, savedAt } = record
  // An older server names no id, and then only the copy can tell.
  const isMine = editingById ? editingById === me : heldHere
  const ownHolder = heldHere ? 'here' : taking ? 'free' : 'elsewhere'
  const holder = !editingBy ? (record.locked ? 'locked' : 'free') : isMine ? ownHolder : 'other'
  const isFree = holder === 'free'
  const isHeld = isHeldBySomebody(holder)
  const closedAt = myRequest?.closedAt
  return {
    part,
    holder,
    by: isHeld ? record.editingByEmail || editingBy : '',
    since: isHeld ? record.editingSince : null,
    requests: isMine && isHeld ? record.requests : [],
    myRequest,
    freeForMe: isFree && !!closedAt && (savedAt ?? 0) <= closedAt + SAME_CHECK_IN_MS,
  }
}

/**
 * `me` is empty while nobody is signed in, and `copy` is the record of this computer's copy. The parts that this computer
 * is `taking` are free for it, whatever came of that: checking them out again brings them into the copy.
 */
export function myWorkOf(
  { parts }: HouseBookRecord,
  me: string,
  copy: HouseCopy | undefined,
  taking: HousePart[] = [],
): HouseWork {
  const access = parts.map((record) =>
    partAccess(record, me, heldParts(copy).includes(record.part), taking.includes(record.part)),
  )
  const places = parts.flatMap(({ assignees }) => assignees.filter(({ id }) => me && id === me))
  return {
    parts: parts.flatMap(({ part, assignees }) => {
      const roles = [...new Set(assignees.flatMap(({ id, role }) => (me && id === me ? role : [])))]
      return roles.length > 0 ? { part, roles } : []
    }),
    onlySuggests: places.length > 0 && places.every(({ role, direct }) => role === 'proofreader' && !direct),
    holding: access.flatMap(({ part, holder }) => (holder === 'here' ? part : [])),
    openedHere: !!copy,
    access,
  }
}

/** "Developmental editor: Text, Details; Proofreader: Text". */
export function workSaid({ parts }: Pick<HouseWork, 'parts'>): string {
  const labelsOf = (role: StaffRole) =>
    parts.flatMap(({ part, roles }) => (roles.includes(role) ? PART_LABELS[part] : []))
  return [...new Set(parts.flatMap(({ roles }) => roles))]
    .map((role) => `${ROLE_LABELS[role]}: ${labelsOf(role).join(', ')}`)
    .join('; ')
}

/** The earliest due day of my unfinished parts. */
export function myDue(record: HouseBookRecord, work: Pick<HouseWork, 'parts'>): { due: string; late: boolean } | null {
  const open = record.parts.filter(({ part, status }) => status !== 'done' && work.parts.some((my) => my.part === part))
  const days = open.flatMap(({ due, late }) => (due ? { due, late } : []))
  return days.sort((a, b) => a.due.localeCompare(b.due))[0] ?? null
}

/** Who holds my parts, or without an assignment every part that is held: "Text: You, since 9:14 AM; Details: –". */
export function partHoldersText({ parts, access }: Pick<HouseWork, 'parts' | 'access'>, now = Date.now()): string {
  function holderSaid({ holder, by, since }: PartAccess): string {
    if (!isHeldBySomebody(holder)) return '–'
    if (holder === 'elsewhere') return 'You, on another computer'
    return (holder === 'here' ? 'You' : by) + (since === null ? '' : `, since ${clockOrDay(since, now)}`)
  }
  const shown = access.filter(({ part, holder }) =>
    parts.length > 0 ? parts.some((my) => my.part === part) : isHeldBySomebody(holder),
  )
  if (shown.length > 1) return shown.map((entry) => `${PART_LABELS[entry.part]}: ${holderSaid(entry)}`).join('; ')
  return shown[0] ? holderSaid(shown[0]) : '–'
}

/** Whether my request is about the present checkout. */
export function myRequestOpen({ myRequest, since }: Pick<PartAccess, 'myRequest' | 'since'>): boolean {
  return !!myRequest && myRequest.closedAt === null && (myRequest.at ?? 0) >= (since ?? 0)
}

export function answerSaid(who: string, { answer, note }: Pick<MyAccessRequest, 'answer' | 'note'>): string {
  const tail = note ? `: “${note}”` : '.'
  if (answer === 'denied') return `${who} denied your request${tail}`
  return answer === 'message' ? `${who} replied${tail}` : `${who} answered Not Yet.`
}

function accessNotice(title: string, access: PartAccess): string | undefined {
  const { part, holder, by, myRequest, requests, freeForMe } = access
  const what = `${PART_LABELS[part]} of “${title}”`
  if (holder === 'other' && myRequest?.answered && myRequestOpen(access))
    return `${answerSaid(by || 'Whoever has it', myRequest)} (the ${what})`
  const askers = requests.flatMap(({ answered, by, byEmail }) => (answered ? [] : byEmail || by))
  if (askers.length > 0)
    return `${askers.join(' and ')} ${askers.length > 1 ? 'ask' : 'asks'} you to check in the ${what}.`
  return freeForMe ? `The ${what} is free to check out.` : undefined
}

function waitsForMe({ parts, mine }: MyBookRecord): boolean {
  const isMine = (part: HousePart) => mine.parts.some((my) => my.part === part)
  return !mine.openedHere && parts.some(({ part, status }) => status !== 'done' && isMine(part))
}

/** The books that I have been put on and not opened yet, then the notices about access requests. */
export function waitingForMe(records: readonly MyBookRecord[], houses: readonly HouseRef[]): WaitingForMe[] {
  const nameOf = (id: string) => houses.find((house) => house.id === id)?.name
  function itemOf({ id, title, house, mine }: MyBookRecord): WaitingForMe {
    const houseName = houseSaid(nameOf(house) ?? nameOf(''))
    return { bookId: id, title, house, houseName, work: workSaid(mine), due: null, late: false }
  }
  const open = records.filter(({ archivedAt, handedBackAt }) => !archivedAt && !handedBackAt)
  const notices = open.flatMap((record) =>
    record.mine.access.flatMap((access) => {
      const said = accessNotice(record.title, access)
      return said ? { ...itemOf(record), said } : []
    }),
  )
  return [
    ...open.filter(waitsForMe).map((record) => ({ ...itemOf(record), ...myDue(record, record.mine) })),
    ...notices,
  ]
}

export function houseBookNotice(item: WaitingForMe): string {
  const due = item.due ? ` Due ${dueSaid(item)}.` : ''
  return item.said || `${item.houseName} put you on “${item.title}”: ${item.work.replaceAll(': ', ', ')}.${due}`
}
