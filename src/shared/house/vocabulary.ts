// A house's parts, roles and statuses, with their labels and the rules that join them.

import { isDay } from '../days'
import { asRecord, asText, oneOf, withoutOverrides } from '../values'

/** A house works on a book in these parts, each checked out by one person at a time. Lists keep this order. */
export const HOUSE_PARTS = ['text', 'look', 'cover', 'details'] as const
export type HousePart = (typeof HOUSE_PARTS)[number]
export type PartVersions = Record<HousePart, number>

export const PART_LABELS: Readonly<Record<HousePart, string>> = {
  text: 'Text',
  look: 'Layout',
  cover: 'Cover',
  details: 'Details',
}

export const PART_DESCRIPTIONS: Readonly<Record<HousePart, string>> = {
  text: 'The pages, Production Notes and their pictures, and the order of the pages',
  look: 'Book Settings: theme, fonts, page size and margins, chapter style',
  cover: 'The cover design and its pictures',
  details: 'Book Details: title, author, description, ISBN…',
}

/** The Book Details that belong to the cover. */
export const COVER_META: readonly string[] = ['cover', 'printCover', 'printCoverFor']

/** The name of a stored picture: its SHA-256 and its extension. */
export const FILE_NAME = /^[0-9a-f]{64}\.(png|jpe?g|gif|webp|pdf)$/

export function isHousePart(value: unknown): value is HousePart {
  return !!oneOf(HOUSE_PARTS, value)
}

export function eachPart<T>(stored: unknown, clean: (value: unknown) => T): Record<HousePart, T> {
  const { text, look, cover, details } = asRecord(stored)
  return { text: clean(text), look: clean(look), cover: clean(cover), details: clean(details) }
}

/** The roles in which a project manager puts team members on a book. */
export const STAFF_ROLES = ['project_manager', 'developmental_editor', 'proofreader', 'graphic_designer'] as const
const TEAM_ROLES = ['publisher', ...STAFF_ROLES, 'support'] as const
export const BOOK_ROLES = ['author', ...STAFF_ROLES] as const

export type StaffRole = (typeof STAFF_ROLES)[number]
export type TeamRole = (typeof TEAM_ROLES)[number]
export type BookRole = (typeof BOOK_ROLES)[number]

export const ROLE_LABELS: Readonly<Record<TeamRole | BookRole, string>> = {
  publisher: 'Publisher',
  project_manager: 'Project manager',
  developmental_editor: 'Developmental editor',
  proofreader: 'Proofreader',
  graphic_designer: 'Graphic designer',
  support: 'Support',
  author: 'Author',
}

export function isTeamRole(value: unknown): value is TeamRole {
  return !!oneOf(TEAM_ROLES, value)
}

export function isBookRole(value: unknown): value is BookRole {
  return !!oneOf(BOOK_ROLES, value)
}

/** A publisher counts as a project manager of every book of the house. */
export function isManagerRole(role: TeamRole | BookRole): boolean {
  return role === 'publisher' || role === 'project_manager'
}

/** The server lets nobody join a team in a managing role without two-step sign-in. */
export const needsTwoStep: (role: TeamRole) => boolean = isManagerRole

/** The parts that a role can be assigned to. A project manager needs no assignment. */
export const ROLE_PARTS: Readonly<Record<StaffRole, readonly HousePart[]>> = {
  project_manager: [],
  developmental_editor: ['text', 'details'],
  proofreader: ['text'],
  graphic_designer: ['look', 'cover'],
}

export function rolesForPart(part: HousePart): StaffRole[] {
  return STAFF_ROLES.filter((role) => ROLE_PARTS[role].includes(part))
}

/** An assignment that lists no parts covers all of its role's. */
export function partsCovered(role: StaffRole, parts?: readonly HousePart[] | null): HousePart[] {
  return ROLE_PARTS[role].filter((part) => !parts?.length || parts.includes(part))
}

/** The server's rule. Screens go by the `mayEdit` of a part's state, which also knows assignments and closed books. */
export function mayEdit(roles: readonly (TeamRole | BookRole)[], part: HousePart, proofDirect = false): boolean {
  if (roles.includes('project_manager')) return true
  return rolesForPart(part).some((role) => roles.includes(role) && (role !== 'proofreader' || proofDirect))
}

const PART_STATUSES = ['not_started', 'in_progress', 'needs_details', 'ready', 'done'] as const
export type PartStatus = (typeof PART_STATUSES)[number]

export const PART_STATUS_LABELS: Readonly<Record<PartStatus, string>> = {
  not_started: 'Not started',
  in_progress: 'In progress',
  needs_details: 'Needs Book Details',
  ready: 'Ready for review',
  done: 'Done',
}

const COVER_STATUS_LABELS: typeof PART_STATUS_LABELS = {
  ...PART_STATUS_LABELS,
  in_progress: 'Drafting',
  ready: 'Needs review',
  done: 'Approved',
}

export function partStatusLabel(part: HousePart, status: PartStatus): string {
  return (part === 'cover' ? COVER_STATUS_LABELS : PART_STATUS_LABELS)[status]
}

export function isPartStatus(value: unknown): value is PartStatus {
  return !!oneOf(PART_STATUSES, value)
}

export function partStatuses(part: HousePart): PartStatus[] {
  return PART_STATUSES.filter((status) => part === 'cover' || status !== 'needs_details')
}

/** Only a project manager moves the cover to these before `detailsDone`. */
export const COVER_NEEDS_DETAILS: readonly PartStatus[] = ['ready', 'done']

export function detailsDone(detailsStatus: PartStatus, stage: string): boolean {
  return detailsStatus === 'done' || ['proof_submitted', 'revisions', 'published'].includes(stage)
}

export const NEEDS_MAX = 500
/** Of the words with which a holder answers an access request. */
export const MESSAGE_MAX = 500

/** A change of a part's plan: null leaves a setting as it is. */
export interface PartPlan {
  status: PartStatus | null
  due: string | null
  clearDue: boolean
  needs: string | null
}

/** Unlike `cleanLine`, it keeps runs of spaces. */
export function oneLine(value: unknown, most: number): string {
  const line = withoutOverrides(asText(value)).replace(/[\0-\x1f\x7f]/g, ' ')
  return line.trim().slice(0, most)
}

export function cleanPlan(value: unknown): PartPlan {
  const { status, due, clearDue, needs } = asRecord(value)
  return {
    status: isPartStatus(status) ? status : null,
    due: isDay(due) ? due : null,
    clearDue: due === '' || clearDue === true,
    needs: typeof needs === 'string' ? oneLine(needs, NEEDS_MAX) : null,
  }
}

export const AUTHOR_MODES = ['suggest', 'notes'] as const
export type AuthorMode = (typeof AUTHOR_MODES)[number]

export const AUTHOR_MODE_LABELS: Readonly<Record<AuthorMode, string>> = {
  suggest: 'Edits a copy: every change comes back as a suggestion',
  notes: 'Leaves Notes only',
}

export function toAuthorMode(value: unknown): AuthorMode {
  return oneOf(AUTHOR_MODES, value) ?? 'suggest'
}

/** Whether a copy made for this role returns changes, and not only Notes. */
export function maySendChanges(role: BookRole, mode: AuthorMode): boolean {
  return role !== 'graphic_designer' && (role !== 'author' || mode === 'suggest')
}

export type SendHow = 'suggestions' | 'built_in'

export const SEND_HOW_LABELS: Readonly<Record<SendHow, string>> = {
  suggestions: 'As suggestions: the author accepts or rejects each change',
  built_in: 'As a new version, changes built in: their copy is replaced (old pages kept in History)',
}

export function toSendHow(value: unknown): SendHow {
  return value === 'suggestions' ? value : 'built_in'
}

export type AccessAnswer = 'not_yet' | 'denied' | 'message'
export type AiAnswer = 'allowed' | 'declined'
export type Decision = 'worked_through' | 'set_aside'

export function answerOf(value: unknown): AccessAnswer | null {
  return oneOf<AccessAnswer>(['not_yet', 'denied', 'message'], value) ?? null
}

export function aiAnswerOf(value: unknown): AiAnswer | null {
  return oneOf<AiAnswer>(['allowed', 'declined'], value) ?? null
}

export function decisionOf(value: unknown): Decision | null {
  return oneOf<Decision>(['worked_through', 'set_aside'], value) ?? null
}

export const LOG_ACTIONS = [
  'assign_part',
  'unassign_part',
  'lock',
  'unlock',
  'plan',
  'status',
  'archive',
  'restore',
  'stage',
  'check_out',
  'check_in',
  'save_version',
  'let_go',
  'take_back',
  'request_access',
  'answer_request',
  'ai_author_ok',
  'ai_request',
  'ai_answer',
] as const
export type LogAction = (typeof LOG_ACTIONS)[number]

export const NO_NAME = 'No name yet'
