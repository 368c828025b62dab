// What the house's backend returns. Times are milliseconds, and a house's id is empty for the default house.

import { asList, asRecord } from '../values'
import type {
  AccessAnswer,
  AiAnswer,
  AuthorMode,
  BookRole,
  Decision,
  HousePart,
  LogAction,
  PartStatus,
  PartVersions,
  SendHow,
  StaffRole,
  TeamRole,
} from './vocabulary'

export interface HouseMembership {
  id: string
  name: string
  roles: TeamRole[]
  owner: boolean
}

export interface HouseInvitation {
  house: string
  name: string
  roles: TeamRole[]
}

export interface TeamMember {
  /** Null for someone invited who has no account yet. */
  userId: string | null
  name: string
  email: string
  roles: TeamRole[]
  waiting: boolean
}

/** A book that the signed-in person is on, in any role. */
export interface HouseBook {
  id: string
  title: string
  author: string
  /** As stored: read it through `toBookStage`. */
  stage: string
  authorMode: AuthorMode
  /** Empty for the house's own book. */
  authorEmail: string
  importedAt: number
  myRoles: BookRole[]
  house: string
  houseName: string
  handedBackAt: number | null
  receivedAt: number | null
}

export interface HandBack {
  bookId: string
  title: string
  author: string
  house: string
  houseName: string
  handedBackAt: number
  receivedAt: number | null
  /** The newest version of each part that has one. */
  parts: { part: HousePart; version: number; path: string; files: string[] }[]
}

export interface HousePartState {
  part: HousePart
  /** 0 before the first check-in. */
  version: number
  versionPath: string
  versionFiles: string[]
  versionBy: string
  versionAt: number | null
  heldBy: string | null
  heldByName: string
  heldSince: number | null
  myCheckout: string | null
  mayEdit: boolean
}

export interface BookPerson {
  userId: string | null
  name: string
  /** Empty when it is not this person's to see. */
  email: string
  role: BookRole
  proofDirect: boolean
}

export interface PartVersion {
  version: number
  path: string
  files: string[]
  by: string
  at: number
  note: string
}

/** Someone asks the holder of a part to check it in. */
export interface AccessRequest {
  id: string
  by: string
  byEmail: string
  at: number | null
  answered: boolean
  answer: AccessAnswer | null
  note: string
}

export interface MyAccessRequest extends Pick<AccessRequest, 'at' | 'answered' | 'answer' | 'note'> {
  answeredAt: number | null
  /** When the checkout that it asked about ended. */
  closedAt: number | null
}

export interface Assignee {
  id: string
  name: string
  role: StaffRole
  direct: boolean
}

export interface HousePartRecord {
  part: HousePart
  version: number
  savedAt: number | null
  savedBy: string
  /** A name; empty while the part is free. */
  editingBy: string
  editingSince: number | null
  editingById: string
  editingByEmail: string
  /** Only the holder gets them. */
  requests: AccessRequest[]
  myRequest: MyAccessRequest | null
  locked: boolean
  status: PartStatus
  due: string | null
  late: boolean
  needs: string
  assignees: Assignee[]
}

/** A book as it is planned part by part. */
export interface HouseBookRecord {
  id: string
  title: string
  author: string
  stage: string
  house: string
  /** It has no outside author. */
  own: boolean
  archivedAt: number | null
  handedBackAt: number | null
  /** Always all four, in the order of `HOUSE_PARTS`. */
  parts: HousePartRecord[]
}

export interface HouseLogEntry {
  at: number
  /** Null for the whole book. */
  part: HousePart | null
  action: LogAction
  by: string
  /** Whom it was about. */
  person: string
  was: Record<string, unknown>
  now: Record<string, unknown>
}

export interface AiRequestState {
  at: number
  answer: AiAnswer | null
  answeredAt: number | null
}

export interface HouseAiPermission {
  /** The signed-in person's AI app may work on the book now. */
  allowed: boolean
  /** Staff need not ask. */
  automatic: boolean
  closed: boolean
  outsideAuthor: boolean
  /** Also true without an outside author. */
  authorOk: boolean
  authorOkAt: number | null
  authorOkBy: string
  /** The signed-in person is a project manager of the book. */
  pm: boolean
  myRequest: AiRequestState | null
  /** Only project managers get them. */
  requests: (AiRequestState & { id: string; by: string; byEmail: string })[]
}

/** A version that was sent to the author. */
export interface HouseSend {
  id: string
  bookId: string
  how: SendHow
  parts: PartVersions
  path: string
  note: string
  sentAt: number
  openedAt: number | null
}

/** A review that was returned to the house. The review itself is fetched separately. */
export interface HouseSuggestion {
  id: string
  bookId: string
  fromName: string
  fromRole: BookRole
  /** The version of the text that the copy was made from. */
  basedOn: number
  sendId: string | null
  changes: number
  remarks: number
  letter: string
  details: Record<string, unknown> | null
  sentAt: number
  decision: Decision | null
}

/** What waits for a project manager on one book. */
export interface HouseWaiting {
  bookId: string
  suggestions: number
  authorReturns: number
  unopenedSends: number
}

/** A checkout of the signed-in person's that someone else ended. */
export interface EndedCheckout {
  checkout: string
  bookId: string
  title: string
  part: HousePart
  how: 'let_go' | 'taken_back'
  /** Empty when a change of assignment ended it. */
  byName: string
  at: number
}

/** Remarks and highlights are not changes; a proposed structure is one. The review need not be clean. */
export function changesIn(review: unknown): number {
  const { edits, pages, renamed, structure } = asRecord(review)
  const changed = asList(edits)
    .map(asRecord)
    .filter(({ comment, mark }) => !comment && !mark)
  const restructured = Object.keys(asRecord(structure)).length > 0
  return changed.length + asList(pages).length + asList(renamed).length + Number(restructured)
}

export function isHouseOwnBook({ authorEmail, myRoles }: HouseBook): boolean {
  return !authorEmail && myRoles.some((role) => role !== 'author')
}
