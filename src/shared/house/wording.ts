// How the house's screens put parts, people and days into words.

import { dayString, isDay } from '../days'
import { STAGE_LABELS } from '../exchange/dashboard'
import type { ShelfBook } from '../shelf/shelf'
import { keyOf, listText } from '../values'
import type { Assignee, HousePartRecord, TeamMember } from './records'
import {
  type BookRole,
  type HousePart,
  NO_NAME,
  PART_LABELS,
  PART_STATUS_LABELS,
  ROLE_LABELS,
  rolesForPart,
  type StaffRole,
  type TeamRole,
} from './vocabulary'

export function partsSaid(parts: readonly HousePart[]): string {
  return listText(parts.map((part) => PART_LABELS[part]))
}

export function roleListText(roles: readonly (TeamRole | BookRole)[]): string {
  return listText(roles.map((role) => ROLE_LABELS[role].toLowerCase()))
}

export function stageSaid(stage: string): string {
  const known = keyOf(STAGE_LABELS, stage)
  return known ? STAGE_LABELS[known] : stage
}

// Cached, since a library formats thousands of days and making a format is the slow part.
let dueFormat: Intl.DateTimeFormat | undefined

/** "Mar 5, 2026"; empty for what is no day. */
export function dueDateSaid(day: string | null): string {
  dueFormat ??= new Intl.DateTimeFormat('en-US', { dateStyle: 'medium', timeZone: 'UTC' })
  return isDay(day) ? dueFormat.format(new Date(day)) : ''
}

export function dueSaid({ due, late }: Pick<HousePartRecord, 'due' | 'late'>): string {
  return due ? dueDateSaid(due) + (late ? ' (late)' : '') : ''
}

/** "9:14 AM" for today, else "Mar 5, 9:14 AM". */
export function clockOrDay(time: number | null, now = Date.now()): string {
  if (time === null) return ''
  const date = new Date(time)
  const clock = date.toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })
  if (dayString(date) === dayString(new Date(now))) return clock
  return `${date.toLocaleDateString('en-US', { month: 'short', day: 'numeric' })}, ${clock}`
}

export function assigneeSaid({ name, role, direct }: Omit<Assignee, 'id'>): string {
  const how = direct ? ' (edits directly)' : ' (suggests)'
  return `${name}, ${roleListText([role])}${role === 'proofreader' ? how : ''}`
}

export function partSummary(record: HousePartRecord): string {
  const { part, version, status, assignees, editingBy, locked, due, needs } = record
  const items = [
    `${PART_LABELS[part]}: version ${version || 'none yet'}`,
    PART_STATUS_LABELS[status].toLowerCase(),
    assignees.length > 0 ? `assigned to ${assignees.map(assigneeSaid).join('; ')}` : 'nobody assigned',
    editingBy && `${editingBy} is editing it now`,
    locked && 'locked',
    due && `due ${dueSaid(record)}`,
    needs && `needs: ${needs}`,
  ]
  return items.filter(Boolean).join(', ')
}

export interface Candidate {
  userId: string
  name: string
  roles: StaffRole[]
}

/** The members who can be assigned to a part, each with the roles in which they can. */
export function teamForPart(team: readonly TeamMember[], part: HousePart): Candidate[] {
  return team.flatMap(({ userId, name, email, roles: held }) => {
    const roles = rolesForPart(part).filter((role) => held.includes(role))
    return userId && roles.length > 0 ? { userId, name: name || email || NO_NAME, roles } : []
  })
}

/** Only a book of one's own that has been set up can be put in a House Library. */
export function mayGoInHouse({ found, words, version, house }: ShelfBook): boolean {
  return found && words !== null && version === undefined && !house
}

export function houseBookChoiceLabel({ title, author }: Pick<ShelfBook, 'title' | 'author'>, isOpen: boolean): string {
  return (title || 'Untitled') + (author && ` · ${author}`) + (isOpen ? ' (open now)' : '')
}
