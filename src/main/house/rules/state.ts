// What the house's server stores, and the notions that every rule uses. A person is an e-mail address here.
//
// A rule reads no clock, file or network: all it knows is its `Call`. The state that it changes is `applyRule`'s draft.

import { SIGN_IN_FIRST } from '../../../shared/account/accountError'
import { refuse } from '../../../shared/errors'
import { HOUSE_NAME } from '../../../shared/house/houseName'
import type { HouseSend, HouseSuggestion, PartVersion } from '../../../shared/house/records'
import {
  type AccessAnswer,
  type AiAnswer,
  type AuthorMode,
  type BookRole,
  type HousePart,
  isManagerRole,
  isTeamRole,
  type LogAction,
  mayEdit,
  NO_NAME,
  type PartStatus,
  partsCovered,
  type StaffRole,
  type TeamRole,
} from '../../../shared/house/vocabulary'
import { asList } from '../../../shared/values'
import type { HouseBackend } from '../backend'

/** Roles by address. */
export type Team = Record<string, TeamRole[]>

export interface House {
  id: string
  name: string
  team: Team
  invited: Team
}

export interface Book {
  id: string
  title: string
  author: string
  stage: string
  authorEmail: string
  mode: AuthorMode
  at: number
  /** Absent for the default house. */
  house?: string
  /** Only the server itself hands a book back: no rule sets this. */
  handedBack?: number
  received?: number
  archived?: number
  aiOk?: number
  aiOkBy?: string
}

export interface Assignment {
  book: string
  user: string
  role: StaffRole
  direct: boolean
  /** Absent when it covers the whole role. */
  parts?: HousePart[]
}

interface OfPart {
  book: string
  part: HousePart
}

export interface Checkout extends OfPart {
  id: string
  user: string
  /** The version that it started from. */
  from: number
  taken: number
  ended?: number
  how?: 'checked_in' | 'let_go' | 'taken_back'
  /** Absent when a change of assignment ended it. */
  by?: string
}

export interface Version extends OfPart, PartVersion {
  checkout: string
  withAi?: true
}

export interface Plan extends OfPart {
  locked: boolean
  status: PartStatus
  due: string | null
  needs: string
}

interface LogEntry {
  book: string
  part: HousePart | null
  by: string
  action: LogAction
  at: number
  person?: string
  was?: Record<string, unknown>
  now?: Record<string, unknown>
}

interface Request<Answer> {
  id: string
  book: string
  by: string
  at: number
  answered?: number
  answer?: Answer
}

export type PartRequest = Request<AccessAnswer> & { checkout: string; part: HousePart; note?: string }
export type AiRequest = Request<AiAnswer> & { answeredBy?: string }

/** Every list is oldest first. */
export interface HouseState {
  /** The default house, whose id is empty, comes first. */
  houses: House[]
  books: Book[]
  assignments: Assignment[]
  checkouts: Checkout[]
  versions: Version[]
  sends: (HouseSend & { review: unknown })[]
  suggestions: (HouseSuggestion & { from: string; review: unknown })[]
  /** The paths in the bucket. */
  files: string[]
  plans: Plan[]
  log: LogEntry[]
  requests: PartRequest[]
  aiRequests: AiRequest[]
}

export function emptyState(team: Team = {}): HouseState {
  return {
    houses: [{ id: '', name: HOUSE_NAME, team, invited: {} }],
    books: [],
    assignments: [],
    checkouts: [],
    versions: [],
    sends: [],
    suggestions: [],
    files: [],
    plans: [],
    log: [],
    requests: [],
    aiRequests: [],
  }
}

export interface Call {
  state: HouseState
  /** Who asks. */
  me: string
  now: number
  newId(): string
  /** May be empty. */
  nameOf(person: string): string
}

export interface Outcome {
  state: HouseState
  result?: unknown
}

/** The operations whose arguments and results are all in the state. The bytes of files are not. */
export type Operation = Exclude<keyof HouseBackend, 'upload' | 'download'>

export type Rules = {
  [Name in Operation]: (call: Call, ...args: Parameters<HouseBackend[Name]>) => Awaited<ReturnType<HouseBackend[Name]>>
}

export const CLOSED = 'This book was handed back to its author: the house’s copy is closed, and kept as it was.'
const ARCHIVED = 'This book is archived: it is put away, and kept as it was. A project manager can restore it.'

export function assertSignedIn({ me }: Call): void {
  if (!me) refuse(SIGN_IN_FIRST)
}

export function shownName(call: Call, person: string | undefined): string {
  return person ? call.nameOf(person) || NO_NAME : ''
}

export function findHouse({ state }: Call, id = ''): House | undefined {
  return state.houses.find((house) => house.id === id)
}

export function findBook({ state }: Call, id: string): Book | undefined {
  return state.books.find((book) => book.id === id)
}

/** Teams are written by hand, so unknown roles are left out. */
export function rolesIn(team: Team | undefined, person: string): TeamRole[] {
  return asList(team?.[person]).filter(isTeamRole)
}

export function managesHouse(call: Call, house: string | undefined, person = call.me): boolean {
  return rolesIn(findHouse(call, house)?.team, person).some(isManagerRole)
}

export function manages(call: Call, book: Book | undefined, person = call.me): boolean {
  return !!book && managesHouse(call, book.house, person)
}

/** The book, for its project managers. Anyone else is refused with `sentence`. */
export function managedBook(
  call: Call,
  id: string,
  sentence: string,
  unknown = 'That is not a publishing house’s book.',
) {
  const book = findBook(call, id)
  if (!managesHouse(call, book?.house)) refuse(sentence)
  return book ?? refuse(unknown)
}

export function holdsRole(call: Call, book: Book, person: string, role: StaffRole): boolean {
  return rolesIn(findHouse(call, book.house)?.team, person).includes(role)
}

/** An assignment stays stored when its person loses the role on the team, but counts for nothing. */
export function liveAssignments(call: Call, book: Book): Assignment[] {
  return call.state.assignments.filter((a) => a.book === book.id && holdsRole(call, book, a.user, a.role))
}

export function covers({ role, parts }: Assignment, part: HousePart): boolean {
  return partsCovered(role, parts).includes(part)
}

export function myRolesOn(call: Call, book: Book | undefined): BookRole[] {
  if (!book) return []
  const roles = new Set<BookRole>(manages(call, book) ? ['project_manager'] : [])
  for (const { user, role } of liveAssignments(call, book)) if (user === call.me) roles.add(role)
  if (book.authorEmail === call.me) roles.add('author')
  return [...roles]
}

export function isOn(call: Call, book: Book | undefined): book is Book {
  return myRolesOn(call, book).length > 0
}

export function isStaffOn(call: Call, book: Book | undefined): boolean {
  return myRolesOn(call, book).some((role) => role !== 'author')
}

export function isClosed({ handedBack, archived }: Book): boolean {
  return !!(handedBack || archived)
}

export function assertOpen(book: Book): void {
  if (isClosed(book)) refuse(book.handedBack ? CLOSED : ARCHIVED)
}

export function mayEditPart(call: Call, book: Book | undefined, part: HousePart, person = call.me): boolean {
  if (!book || isClosed(book)) return false
  const allows = (a: Assignment) => a.user === person && covers(a, part) && mayEdit([a.role], part, a.direct)
  return manages(call, book, person) || liveAssignments(call, book).some(allows)
}

export function newestVersion({ state }: Call, book: string, part: HousePart): Version | undefined {
  return state.versions.findLast((version) => version.book === book && version.part === part)
}

export function openCheckout({ state }: Call, book: string, part: HousePart): Checkout | undefined {
  return state.checkouts.find((checkout) => !checkout.how && checkout.book === book && checkout.part === part)
}

export function endCheckout({ now }: Call, checkout: Checkout, how: Checkout['how'], by?: string): void {
  Object.assign(checkout, { ended: now, how }, by && { by })
}

/** A part that nobody has planned yet has a plan of defaults, which is not stored. */
export function planOf({ state }: Call, book: string, part: HousePart): Plan {
  const stored = state.plans.find((plan) => plan.book === book && plan.part === part)
  return stored ?? { book, part, locked: false, status: 'not_started', due: null, needs: '' }
}

export function log(
  { state, me, now }: Call,
  book: string,
  part: HousePart | null,
  action: LogAction,
  change?: Pick<LogEntry, 'person' | 'was' | 'now'>,
): void {
  state.log.push({ book, part, by: me, action, at: now, ...change })
}
