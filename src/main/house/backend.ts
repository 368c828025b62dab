import type { BookStage } from '../../shared/exchange/dashboard'
import type {
  BookPerson,
  EndedCheckout,
  HandBack,
  HouseAiPermission,
  HouseBook,
  HouseBookRecord,
  HouseInvitation,
  HouseLogEntry,
  HouseMembership,
  HousePartState,
  HouseSend,
  HouseSuggestion,
  HouseWaiting,
  PartVersion,
  TeamMember,
} from '../../shared/house/records'
import type {
  AccessAnswer,
  AiAnswer,
  AuthorMode,
  Decision,
  HousePart,
  PartPlan,
  PartStatus,
  StaffRole,
  TeamRole,
} from '../../shared/house/vocabulary'
import type { Review } from '../../shared/reviews/review'

/** A manuscript that comes into a house. Without an address it is the house's own book. */
export interface NewHouseBook {
  id: string
  title: string
  author: string
  authorEmail: string
  mode: AuthorMode
  house?: string
}

/** The review holds the changes since the last send, for one that goes out as suggestions. */
export interface NewSend extends Pick<HouseSend, 'id' | 'bookId' | 'how' | 'parts' | 'note'> {
  review: Review | null
}

export interface NewSuggestion
  extends Pick<HouseSuggestion, 'bookId' | 'fromRole' | 'basedOn' | 'sendId' | 'letter' | 'details'> {
  review: Review
}

/**
 * Everything that a house knows about its books. `rules/` says who may do what. A failure is a sentence for the user,
 * and an `Unreachable` when the server could not be asked. An empty or absent `house` is the default house.
 */
export interface HouseBackend {
  me(): Promise<{ id: string; email: string } | null>
  /** In the default house. Empty on any error. */
  myRoles(): Promise<TeamRole[]>
  myHouses(): Promise<HouseMembership[]>
  /** Empty on any error. */
  invitations(): Promise<HouseInvitation[]>
  /** Returns the roles taken. */
  answerInvitation(house: string, yes: boolean): Promise<TeamRole[]>
  team(house?: string): Promise<TeamMember[]>

  handBacks(): Promise<HandBack[]>
  /** Until then the author may not download the book. */
  handBackReceived(book: string): Promise<void>
  /** Joins the books that wait for my address to my account. 0 on any error. */
  claimMyBooks(): Promise<number>
  books(): Promise<HouseBook[]>
  people(book: string): Promise<BookPerson[]>
  /** The importer then holds all four parts. */
  importBook(book: NewHouseBook): Promise<void>
  setAuthorMode(book: string, mode: AuthorMode): Promise<void>
  setAuthor(book: string, email: string, mode: AuthorMode): Promise<void>
  setStage(book: string, stage: BookStage): Promise<void>
  assign(book: string, person: string, role: StaffRole, direct: boolean): Promise<void>
  unassign(book: string, person: string, role: StaffRole): Promise<void>

  /** Empty for someone who is not staff on the book. */
  state(book: string): Promise<HousePartState[]>
  /** Returns the checkout's id. */
  checkOut(book: string, part: HousePart): Promise<string>
  /** Upload the part file and the pictures first. Returns the new version. A title on the details renames the book. */
  checkIn(checkout: string, note: string, pictures: string[], title?: string, author?: string): Promise<number>
  letGo(checkout: string): Promise<void>
  takeBack(book: string, part: HousePart): Promise<void>
  /** Newest first. */
  versions(book: string, part: HousePart): Promise<PartVersion[]>
  versionWithAi(book: string, part: HousePart, version: number): Promise<void>
  /** Empty on any error. */
  endedSince(time: number): Promise<EndedCheckout[]>
  requestAccess(book: string, part: HousePart): Promise<void>
  answerRequest(request: string, answer: AccessAnswer, message?: string): Promise<void>

  /** Null on a server without the AI permission. */
  aiOf(book: string): Promise<HouseAiPermission | null>
  aiRequest(book: string): Promise<void>
  aiAnswer(request: string, answer: AiAnswer): Promise<void>
  aiAuthorOk(book: string, ok: boolean): Promise<void>

  // On a server that does not plan part by part, the two reads return null and the rest fail with `PLANS_NOT_YET`.
  records(house?: string): Promise<HouseBookRecord[] | null>
  manageLog(book: string): Promise<HouseLogEntry[] | null>
  assignPart(book: string, person: string, role: StaffRole, part: HousePart, direct: boolean): Promise<void>
  unassignPart(book: string, person: string, role: StaffRole, part: HousePart): Promise<void>
  lockPart(book: string, part: HousePart, locked: boolean): Promise<void>
  planPart(book: string, part: HousePart, plan: PartPlan): Promise<void>
  partStatus(book: string, part: HousePart, status: PartStatus): Promise<void>
  archive(book: string, putAway: boolean): Promise<void>

  /** Never replaces a file: one that is there fails with `ALREADY_STORED`, unless `existingIsFine`. */
  upload(path: string, data: Uint8Array, contentType: string, existingIsFine?: boolean): Promise<void>
  download(path: string): Promise<Buffer>

  /** Newest first. */
  sends(book: string): Promise<HouseSend[]>
  /** Upload the pack first. */
  sendToAuthor(send: NewSend): Promise<void>
  /** As it was sent, so pass it through `cleanReview`. Null when there is none. */
  sendReview(send: string): Promise<unknown>
  markSendOpened(send: string): Promise<void>
  /** Returns the suggestion's id. */
  suggest(suggestion: NewSuggestion): Promise<string>
  /** Newest first. */
  suggestions(book: string): Promise<HouseSuggestion[]>
  /** The review is as it was sent. */
  suggestion(id: string): Promise<{ s: HouseSuggestion; review: unknown } | null>
  decide(suggestion: string, decision: Decision | null): Promise<void>
  /** Empty on any error. */
  waiting(): Promise<HouseWaiting[]>
}

export const HOUSE_BUCKET = 'house'
export const ALREADY_STORED = 'The resource already exists'
export const MAX_LOG_ENTRIES = 200

/** A part file is named after the checkout that it ends. */
export const partPath = (book: string, part: HousePart, checkout: string) => `${book}/${part}/${checkout}.kvpart`
/** `name` is the picture's SHA-256 with its extension. */
export const picturePath = (book: string, name: string) => `${book}/files/${name}`
export const sendPath = (book: string, send: string) => `${book}/to-author/${send}.kvbook`

export function notAllowed(doing: string): string {
  return `The server did not allow ${doing}. Your role on this book may not include it.`
}
