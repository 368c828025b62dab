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

export interface OpenedHouseBook {
  project: ProjectRecord
  /** The parts that the copy now holds. */
  editing: HousePart[]
  notTaken: { part: HousePart; why: string }[]
}

export interface SavedPart {
  part: HousePart
  version: number
}

export interface SavedVersion {
  project: ProjectRecord
  saved: SavedPart[]
  /** Saved, but could not be checked out again. */
  lost: HousePart[]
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

/** What the author last got and what the house has now, as texts by file. */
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
}

/** Null on a server without the AI permission. */
type Permission = HouseAiPermission | null

export const requests = {
  'house-access': request<() => HouseAccess>(),
  /** Returns the roles taken. */
  'house-answer-invite': request<(house: string, yes: boolean) => TeamRole[]>(),
  'house-team': request<(house?: string | null) => TeamMember[]>((house) => [house ?? '']),
  'house-books': request<() => { books: HouseBook[]; waiting: HouseWaiting[] }>(),
  'house-book': request<(book: string) => HouseBookView>(),
  'house-versions': request<(book: string, part: HousePart) => PartVersion[]>(),
  /** Null on a server that does not plan part by part, as is the log. */
  'house-records': request<(house: string) => MyBookRecord[] | null>(),
  'house-manage-log': request<(book: string) => HouseLogEntry[] | null>(),
  'house-waiting-for-me': request<() => WaitingForMe[]>(),
  /** By default of the last seven days. */
  'house-ended': request<(since?: number) => EndedCheckout[]>(),

  // These open another book, and return it.
  /** Without an address it is the house's own book; without a folder, the open book goes in. */
  'house-import': request<
    (email: string, mode: AuthorMode, house?: string | null, folder?: string | null) => ProjectRecord
  >((email, mode, house, folder) => [email, mode, house ?? '', folder ?? '']),
  'house-open': request<(book: string) => ProjectRecord>(),
  'house-check-out': request<(book: string, part: HousePart) => ProjectRecord>(),
  /** Checks out what it can of the wanted parts, by default of all. */
  'house-open-book': request<(book: string, wanted?: HousePart[]) => OpenedHouseBook>(),
  'house-take-hand-back': request<(book: string) => ProjectRecord>(),
  'house-suggest-copy': request<(book: string, role: BookRole) => ProjectRecord>(),
  'house-open-send': request<(send: string, book: string) => OpenedSend>(),

  'house-check-in': bookChange<(part: HousePart, note: string) => { version: number; project: ProjectRecord }>(),
  'house-let-go': bookChange<(part: HousePart) => ProjectRecord>(),
  'house-save-version': request<(book: string, note: string) => SavedVersion>(),
  /** Opens the book first when it is not the open one. */
  'house-return-book': request<(book: string, withChanges: boolean, note: string, ready: boolean) => ReturnedBook>(),
  'house-take-back': request<(book: string, part: HousePart) => void>(),
  /** Each note is returned once. */
  'house-set-aside': request<(book: string) => SetAsideNote | null>(),
  'house-show-copies': request<(house?: string | null) => { empty: boolean }>((house) => [house ?? '']),
  'house-request-access': request<(book: string, part: HousePart) => void>(),
  'house-answer-request': request<(request: string, answer: AccessAnswer, message?: string) => void>(),

  'house-assign': request<(book: string, person: string, role: StaffRole, direct: boolean) => void>(),
  'house-unassign': request<(book: string, person: string, role: StaffRole) => void>(),
  'house-assign-part':
    request<(book: string, person: string, role: StaffRole, part: HousePart, direct: boolean) => void>(),
  'house-unassign-part': request<(book: string, person: string, role: StaffRole, part: HousePart) => void>(),
  'house-set-author': request<(book: string, email: string, mode: AuthorMode) => void>(),
  'house-set-author-mode': request<(book: string, mode: AuthorMode) => void>(),
  'house-set-stage': request<(book: string, stage: BookStage) => void>(),
  'house-lock-part': request<(book: string, part: HousePart, locked: boolean) => void>(),
  /** An empty `due` removes the day. */
  'house-plan-part': request<(book: string, part: HousePart, plan: Partial<PartPlan>) => void>(),
  'house-part-status': request<(book: string, part: HousePart, status: PartStatus) => void>(),
  'house-details-gaps': request<(book: string) => DetailsGap[]>(),
  'house-archive': request<(book: string, putAway: boolean) => void>(),

  'house-ai-of': request<(book: string) => Permission>(),
  'house-ai-request': request<(book: string) => Permission>(),
  'house-ai-answer': request<(request: string, answer: AiAnswer, book: string) => Permission>(),
  'house-ai-author-ok': request<(book: string, ok: boolean) => Permission>(),

  /** Null when nothing has been sent yet. */
  'house-send-sources': request<(book: string) => SendSources | null>(),
  'house-send': request<(book: string, how: SendHow, changes: Review | null, note: string) => void>(),
  /** Returns the open copy's review to the house. `dropped` counts the changes that its role may not send. */
  'house-return': bookChange<(review: Review) => { notesOnly: boolean; dropped: number }>(),
  'house-open-suggestion': request<(suggestion: string) => OpenedReview>(),
  'house-decide': request<(suggestion: string, decision: Decision | null) => void>(),
}

export const events = {
  /** The AI inbox has put suggested Book Details straight into a house copy. */
  'house-ai-arrived': event<{ bookId: string; project: ProjectRecord; said: string }>(),
}
