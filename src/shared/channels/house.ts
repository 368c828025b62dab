import type { BookFormat } from '../book/formats'
import type { PageEntry } from '../book/pages/pages'
import type { ProjectRecord } from '../book/project'
import type { BookStage } from '../exchange/dashboard'
import type { HouseAccess } from '../house/access'
import type { DetailsGap } from '../house/detailsGaps'
import type { MyBookRecord, WaitingForMe } from '../house/myWork'
import type {
  BookPerson,
  EndedCheckout,
  HouseAiPermission,
  HouseBook,
  HouseLogEntry,
  HousePartState,
  HouseSend,
  HouseSuggestion,
  HouseWaiting,
  PartVersion,
  TeamMember,
} from '../house/records'
import type {
  AccessAnswer,
  AiAnswer,
  AuthorMode,
  BookRole,
  Decision,
  HousePart,
  PartPlan,
  PartStatus,
  SendHow,
  StaffRole,
  TeamRole,
} from '../house/vocabulary'
import type { OpenedReview } from '../reviews/conversation'
import type { Review } from '../reviews/review'
import { bookChange, event, request } from './kinds'

export interface HouseBookView {
  state: HousePartState[]
  people: BookPerson[]
  sends: HouseSend[]
  suggestions: HouseSuggestion[]
}

interface NotTaken {
  part: HousePart
  why: string
}

export interface OpenedHouseBook {
  project: ProjectRecord
  /** The parts that the copy now holds. */
  editing: HousePart[]
  notTaken: NotTaken[]
}

export interface SavedPart {
  part: HousePart
  version: number
}

export interface SavedVersion {
  project: ProjectRecord
  saved: SavedPart[]
  /** Saved, but then somebody else had them. */
  lost: HousePart[]
  /** Saved, but not checked out again for another reason. */
  notTaken: NotTaken[]
}

export interface ReturnedBook {
  project: ProjectRecord
  saved: SavedPart[]
  letGo: HousePart[]
  /** Why a part could not be marked ready; else empty. */
  notMarked: string
}

/** A copy that lost these parts, and was moved to this folder. */
export interface SetAsideNote {
  folder: string
  parts: HousePart[]
}

/** What the author last got and what the house has now, each with what she has returned since, as texts by file. */
export interface SendSources {
  base: Record<string, string>
  current: Record<string, string>
  pages: PageEntry[]
  /** The files among `pages` that are Production Notes. */
  notes: string[]
  format: BookFormat
}

export interface OpenedSend {
  project: ProjectRecord
  review: OpenedReview | null
  how: SendHow
  /** False when the copy had this version, or a newer one, and was only opened. */
  isNew: boolean
  /** Whether the author had no copy before. */
  isFirst: boolean
}

/** `dropped` counts the changes that stayed behind, since the house takes only Notes. */
export interface ReturnedToHouse {
  notesOnly: boolean
  dropped: number
}

/** Null on a server without the AI permission. */
type Permission = HouseAiPermission | null

export const requests = {
  houseAccess: request<() => HouseAccess>(),
  /** Returns the roles taken. */
  houseAnswerInvite: request<(house: string, yes: boolean) => TeamRole[]>(),
  houseTeam: request<(house?: string | null) => TeamMember[]>((house) => [house ?? '']),
  houseBooks: request<() => { books: HouseBook[]; waiting: HouseWaiting[] }>(),
  houseBook: request<(book: string) => HouseBookView>(),
  houseVersions: request<(book: string, part: HousePart) => PartVersion[]>(),
  /** Null on a server that does not plan part by part, as is the log. */
  houseRecords: request<(house: string) => MyBookRecord[] | null>(),
  houseManageLog: request<(book: string) => HouseLogEntry[] | null>(),
  houseWaitingForMe: request<() => WaitingForMe[]>(),
  /** By default of the last seven days. */
  houseEnded: request<(since?: number) => EndedCheckout[]>(),

  // These open another book, and return it.
  /** Without an address it is the house's own book; without a folder, the open book goes in. */
  houseImport: request<
    (email: string, mode: AuthorMode, house?: string | null, folder?: string | null) => ProjectRecord
  >((email, mode, house, folder) => [email, mode, house ?? '', folder ?? '']),
  houseOpen: request<(book: string) => ProjectRecord>(),
  houseCheckOut: request<(book: string, part: HousePart) => ProjectRecord>(),
  /** Checks out what it can of the wanted parts, by default of all. */
  houseOpenBook: request<(book: string, wanted?: HousePart[]) => OpenedHouseBook>(),
  houseTakeHandBack: request<(book: string) => ProjectRecord>(),
  houseSuggestCopy: request<(book: string, role: BookRole) => ProjectRecord>(),
  houseOpenSend: request<(send: string, book: string) => OpenedSend>(),
  /** Whether opening it would replace pages with work that the house has not had. */
  houseSendReplacesWork: request<(send: string, book: string) => boolean>(),

  houseCheckIn: bookChange<(part: HousePart, note: string) => { version: number; project: ProjectRecord }>(),
  houseLetGo: bookChange<(part: HousePart) => ProjectRecord>(),
  houseSaveVersion: request<(book: string, note: string) => SavedVersion>(),
  /** Opens the book first when it is not the open one. */
  houseReturnBook: request<(book: string, withChanges: boolean, note: string, ready: boolean) => ReturnedBook>(),
  houseTakeBack: request<(book: string, part: HousePart) => void>(),
  /** Each note is returned once. */
  houseSetAside: request<(book: string) => SetAsideNote | null>(),
  houseShowCopies: request<(house?: string | null) => { empty: boolean }>((house) => [house ?? '']),
  houseRequestAccess: request<(book: string, part: HousePart) => void>(),
  houseAnswerRequest: request<(request: string, answer: AccessAnswer, message?: string) => void>(),

  houseAssign: request<(book: string, person: string, role: StaffRole, direct: boolean) => void>(),
  houseUnassign: request<(book: string, person: string, role: StaffRole) => void>(),
  houseAssignPart: request<(book: string, person: string, role: StaffRole, part: HousePart, direct: boolean) => void>(),
  houseUnassignPart: request<(book: string, person: string, role: StaffRole, part: HousePart) => void>(),
  houseSetAuthor: request<(book: string, email: string, mode: AuthorMode) => void>(),
  houseSetAuthorMode: request<(book: string, mode: AuthorMode) => void>(),
  houseSetStage: request<(book: string, stage: BookStage) => void>(),
  houseLockPart: request<(book: string, part: HousePart, locked: boolean) => void>(),
  /** An empty `due` removes the day. */
  housePlanPart: request<(book: string, part: HousePart, plan: Partial<PartPlan>) => void>(),
  housePartStatus: request<(book: string, part: HousePart, status: PartStatus) => void>(),
  houseDetailsGaps: request<(book: string) => DetailsGap[]>(),
  houseArchive: request<(book: string, putAway: boolean) => void>(),

  houseAiOf: request<(book: string) => Permission>(),
  houseAiRequest: request<(book: string) => Permission>(),
  houseAiAnswer: request<(request: string, answer: AiAnswer, book: string) => Permission>(),
  houseAiAuthorOk: request<(book: string, ok: boolean) => Permission>(),

  /** Null when nothing has been sent yet. */
  houseSendSources: request<(book: string) => SendSources | null>(),
  houseSend: request<(book: string, how: SendHow, changes: Review | null, note: string) => void>(),
  /** Whether the house now takes only the Notes of the open copy. */
  houseTakesOnlyNotes: request<() => boolean>(),
  /** Returns the open copy's review to the house. */
  houseReturn: bookChange<(review: Review) => ReturnedToHouse>(),
  houseOpenSuggestion: request<(suggestion: string) => OpenedReview>(),
  houseDecide: request<(suggestion: string, decision: Decision | null) => void>(),
}

export const events = {
  /** The AI inbox has put suggested Book Details straight into a house copy. */
  onHouseAiArrived: event<{ bookId: string; project: ProjectRecord; said: string }>(),
}
