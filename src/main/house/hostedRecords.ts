// From the hosted backend's rows to records. No cleaner fails: an entry that lacks what makes it one is dropped.
// They expect user ids, so the development server's records, whose people are addresses, must not pass through them.

import { isDay } from '../../shared/days'
import { cleanHouseName, houseSaid } from '../../shared/house/houseName'
import type {
  AiRequestState,
  Assignee,
  BookPerson,
  EndedCheckout,
  HandBack,
  HouseAiPermission,
  HouseBook,
  HouseBookRecord,
  HouseInvitation,
  HouseLogEntry,
  HouseMembership,
  HousePartRecord,
  HousePartState,
  HouseSend,
  HouseSuggestion,
  HouseWaiting,
  PartVersion,
  TeamMember,
} from '../../shared/house/records'
import {
  aiAnswerOf,
  answerOf,
  decisionOf,
  eachPart,
  HOUSE_PARTS,
  type HousePart,
  isBookRole,
  isHousePart,
  isPartStatus,
  isTeamRole,
  LOG_ACTIONS,
  MESSAGE_MAX,
  NEEDS_MAX,
  NO_NAME,
  oneLine,
  rolesForPart,
  type TeamRole,
  toAuthorMode,
  toSendHow,
} from '../../shared/house/vocabulary'
import { isUuid } from '../../shared/ids'
import {
  asList,
  asNumber,
  asRecord,
  asText,
  asTextList,
  asTime,
  cutPlainText,
  isRecord,
  oneOf,
  plainText,
} from '../../shared/values'

type Row = Record<string, unknown>

/** Makes a cleaner of lists from one of rows, which returns null for a row to drop. */
function listOf<T>(clean: (row: Row) => T | null): (rows: unknown) => T[] {
  // Each row gives flatMap either one record or an empty list, so a row that is no record and a
  // row that its cleaner answered with null both vanish without leaving a gap. Of three rows whose
  // second is cleaned to null, the first and third remain, in that order.
  return (rows) => asList(rows).flatMap((row) => (isRecord(row) && clean(row)) || [])
}

const timeOrNull = (value: unknown) => asTime(value) || null
/**
 * Anything but a valid id becomes an empty string, so callers can test the result for truth before
 * they build a record on it.
 */
const uuid = (value: unknown) => (isUuid(value) ? value : '')
/**
 * Only the test is done in lower case. The id that is returned keeps its letters as the server
 * sent them, so it still equals the same id in another row.
 */
const uuidInAnyCase = (value: unknown) => (isUuid(asText(value).toLowerCase()) ? asText(value) : '')
const nameLine = (value: unknown) => oneLine(value, 120)

/**
 * Unknown roles are left out one by one and do not spoil the list. Whether an empty result matters
 * is up to the caller: a membership or an invitation without a known role is dropped, while a team
 * member stays.
 */
export function cleanTeamRoles(value: unknown): TeamRole[] {
  return asList(value).filter(isTeamRole)
}

/**
 * A house in which the account has no role that this program knows is dropped like one without an
 * id. The name cannot drop a row here.
 */
export const cleanMemberships = listOf((row): HouseMembership | null => {
  const id = uuid(row.house)
  const roles = cleanTeamRoles(row.roles)
  return id && roles.length > 0 ? { id, name: houseSaid(row.name), roles, owner: row.owner === true } : null
})

/**
 * Unlike a membership, an invitation also needs a name that survives cleaning.
 */
export const cleanInvitations = listOf((row): HouseInvitation | null => {
  const house = uuid(row.house)
  const name = cleanHouseName(row.name)
  const roles = cleanTeamRoles(row.roles)
  return house && name && roles.length > 0 ? { house, name, roles } : null
})

/**
 * Nothing is dropped here, since the cleaner never returns null: somebody without a user id stays
 * in the team with `userId` null.
 */
export const cleanTeam = listOf(
  (row): TeamMember => ({
    userId: asText(row.user_id) || null,
    name: plainText(row.name),
    email: asText(row.email),
    roles: cleanTeamRoles(row.roles),
    waiting: row.waiting === true,
  }),
)

/**
 * Version 0 fails the test for truth just as an empty path does, so each part that is kept names a
 * saved version and where it lies.
 */
const cleanHandedParts = listOf((row) => {
  const version = asNumber(row.version)
  const path = asText(row.path)
  return isHousePart(row.part) && version && path
    ? { part: row.part, version, path, files: asTextList(row.files) }
    : null
})

/**
 * The book's id and the time of handing back make the entry. All else has a fallback: a missing
 * title becomes “Untitled”, a malformed house id an empty string, and a list whose parts are all
 * dropped an empty one.
 */
export const cleanHandBacks = listOf((row): HandBack | null => {
  const bookId = uuid(row.book_id)
  const handedBackAt = asTime(row.handed_back_at)
  if (!bookId || !handedBackAt) return null
  return {
    bookId,
    title: cutPlainText(row.title, 300) || 'Untitled',
    author: cutPlainText(row.author_name, 300),
    house: uuid(row.house),
    houseName: houseSaid(row.house_name),
    handedBackAt,
    receivedAt: timeOrNull(row.received_at),
    parts: cleanHandedParts(row.parts),
  }
})

/**
 * Rows are kept whatever they lack. An empty `house` has a meaning further on: `houseOf` then
 * answers with a house whose `owner` is true, so null or a placeholder must not take its place.
 */
export const cleanBooks = listOf(
  (row): HouseBook => ({
    id: asText(row.book_id),
    title: plainText(row.title),
    author: plainText(row.author_name),
    stage: asText(row.stage) || 'writing',
    authorMode: toAuthorMode(row.author_mode),
    authorEmail: asText(row.author_email),
    importedAt: asTime(row.imported_at),
    myRoles: asList(row.my_roles).filter(isBookRole),
    house: uuid(row.house),
    houseName: houseSaid(row.house_name),
    handedBackAt: timeOrNull(row.handed_back_at),
    receivedAt: timeOrNull(row.received_at),
  }),
)

/**
 * The part's name is what makes the entry. `heldBy` and `myCheckout` turn empty text into null,
 * and the import tests both for truth to learn whether somebody holds the part and whether it is
 * this account.
 */
export const cleanPartStates = listOf((row): HousePartState | null => {
  if (!isHousePart(row.part)) return null
  return {
    part: row.part,
    version: asNumber(row.version),
    versionPath: asText(row.version_path),
    versionFiles: asTextList(row.version_files),
    versionBy: plainText(row.version_by),
    versionAt: timeOrNull(row.version_at),
    heldBy: asText(row.held_by) || null,
    heldByName: plainText(row.held_by_name),
    heldSince: timeOrNull(row.held_since),
    myCheckout: asText(row.my_checkout) || null,
    mayEdit: row.may_edit === true,
  }
})

/**
 * A person with an unknown role is kept and counted as an author, not dropped.
 */
export const cleanPeople = listOf(
  (row): BookPerson => ({
    userId: asText(row.user_id) || null,
    name: plainText(row.name),
    email: asText(row.email),
    role: isBookRole(row.role) ? row.role : 'author',
    proofDirect: row.proof_direct === true,
  }),
)

/**
 * Order and wording both matter to `unfinishedBook`: it takes the first version as the newest and
 * compares that version's note exactly with the one that an import leaves.
 */
export const cleanVersions = listOf(
  (row): PartVersion => ({
    version: asNumber(row.version),
    path: asText(row.path),
    files: asTextList(row.files),
    by: plainText(row.by_name),
    at: asTime(row.at),
    note: plainText(row.note),
  }),
)

/**
 * `answered` follows from the cleaned answer, not from the row, so the two cannot disagree: where
 * `answerOf` yields nothing, the request counts as still waiting.
 */
function requestProgress(row: Row) {
  const answer = answerOf(row.answer)
  return { at: timeOrNull(row.at), answered: !!answer, answer, note: oneLine(row.note, MESSAGE_MAX) }
}

const cleanRequests = listOf((row) => {
  const id = uuidInAnyCase(row.id)
  if (!id) return null
  return { id, by: nameLine(row.by) || NO_NAME, byEmail: oneLine(row.by_email, 200), ...requestProgress(row) }
})

/**
 * The role must be one that this part can have, so the same person may be kept for one part and
 * dropped for another. The id need only be text; its form is not tested.
 */
function cleanAssignee({ id, name, role: given, direct }: Row, part: HousePart): Assignee | null {
  const role = oneOf(rolesForPart(part), given)
  return role && typeof id === 'string' ? { id, name: nameLine(name) || NO_NAME, role, direct: direct === true } : null
}

/**
 * The empty default row lets a part that the server did not mention have a full record: not
 * started, nothing due, no request of mine. Versions are made whole and never negative, so 3.7
 * counts as 3 and -2 as 0. `myRequest` is null only where the server sent no record for it; a
 * request without an answer is still an object.
 */
function cleanPartRecord(part: HousePart, row: Row = {}): HousePartRecord {
  const mine = row.my_request
  return {
    part,
    version: Math.max(0, Math.floor(asNumber(row.version))),
    savedAt: timeOrNull(row.saved_at),
    savedBy: nameLine(row.saved_by),
    editingBy: nameLine(row.editing_by),
    editingSince: timeOrNull(row.editing_since),
    editingById: uuidInAnyCase(row.editing_by_id),
    editingByEmail: oneLine(row.editing_by_email, 200),
    requests: cleanRequests(row.requests),
    myRequest: isRecord(mine)
      ? { ...requestProgress(mine), answeredAt: timeOrNull(mine.answered_at), closedAt: timeOrNull(mine.closed_at) }
      : null,
    locked: row.locked === true,
    status: isPartStatus(row.status) ? row.status : 'not_started',
    due: isDay(row.due) ? row.due : null,
    late: row.late === true,
    needs: oneLine(row.needs, NEEDS_MAX),
    assignees: listOf((assignee) => cleanAssignee(assignee, part))(row.assignees),
  }
}

/**
 * The parts follow `HOUSE_PARTS`, not the server's list, so each record has one entry for every
 * known part, in a fixed order. Parts that the server left out are filled in, unknown ones are
 * ignored, and of two entries for one part the first counts. Only a missing book id drops the
 * record.
 */
export const cleanRecords = listOf((row): HouseBookRecord | null => {
  const book = asRecord(row.book)
  const parts = asList(row.parts).map(asRecord)
  const id = uuidInAnyCase(book.id)
  const entryOf = (part: HousePart) => parts.find((entry) => entry.part === part)
  if (!id) return null
  return {
    id,
    title: oneLine(book.title, 300),
    author: oneLine(book.author, 200),
    stage: oneLine(book.stage, 40),
    house: asText(book.house),
    own: book.own === true,
    archivedAt: timeOrNull(book.archived_at),
    handedBackAt: timeOrNull(book.handed_back_at),
    parts: HOUSE_PARTS.map((part) => cleanPartRecord(part, entryOf(part))),
  }
})

function withoutPerson(value: unknown): Row {
  const { person, ...rest } = asRecord(value)
  return rest
}

/**
 * An entry needs a time and a known action. An unknown part does not drop it, but becomes null.
 */
export const cleanLog = listOf((row): HouseLogEntry | null => {
  const at = asTime(row.at)
  const action = oneOf(LOG_ACTIONS, row.action)
  if (!at || !action) return null
  return {
    at,
    part: isHousePart(row.part) ? row.part : null,
    action,
    by: nameLine(row.by_name) || NO_NAME,
    person: nameLine(row.person_name),
    was: withoutPerson(row.was),
    now: withoutPerson(row.now_is),
  }
})

/**
 * The time is what makes a request: without it the result is null, however the rest of the row
 * looks. Both the account's own request and those in the list rely on this.
 */
function cleanAiRequestState(row: Row): AiRequestState | null {
  const at = asTime(row.at)
  return at ? { at, answer: aiAnswerOf(row.answer), answeredAt: timeOrNull(row.answered_at) } : null
}

const cleanAiRequests = listOf((row) => {
  const id = uuid(row.id)
  const state = cleanAiRequestState(row)
  return id && state ? { id, by: nameLine(row.by) || NO_NAME, byEmail: oneLine(row.by_email, 320), ...state } : null
})

/**
 * Each flag counts only when it is exactly `true`, so the text “true” or the number 1 leaves the
 * AI app shut out. A missing `my_request` has no time and so ends as null.
 */
export function cleanHouseAi(row: unknown): HouseAiPermission | null {
  if (!isRecord(row)) return null
  return {
    allowed: row.allowed === true,
    automatic: row.automatic === true,
    closed: row.closed === true,
    outsideAuthor: row.outside_author === true,
    authorOk: row.author_ok === true,
    authorOkAt: timeOrNull(row.author_ok_at),
    authorOkBy: nameLine(row.author_ok_by),
    pm: row.pm === true,
    myRequest: cleanAiRequestState(asRecord(row.my_request)),
    requests: cleanAiRequests(row.requests),
  }
}

export const cleanSends = listOf(
  (row): HouseSend => ({
    id: asText(row.id),
    bookId: asText(row.book_id),
    how: toSendHow(row.how),
    parts: eachPart(row.parts, asNumber),
    path: asText(row.path),
    note: plainText(row.note),
    sentAt: asTime(row.sent_at),
    openedAt: timeOrNull(row.opened_at),
  }),
)

/**
 * Never returns null, so the list made from it below keeps each row that is a record. An unknown
 * role becomes “proofreader” here, where `cleanPeople` falls back to “author”.
 */
export function cleanSuggestion(row: Row): HouseSuggestion {
  return {
    id: asText(row.id),
    bookId: asText(row.book_id),
    fromName: plainText(row.from_name),
    fromRole: isBookRole(row.from_role) ? row.from_role : 'proofreader',
    basedOn: asNumber(row.based_on),
    sendId: asText(row.send_id) || null,
    changes: asNumber(row.changes),
    remarks: asNumber(row.remarks),
    letter: plainText(row.letter),
    details: isRecord(row.details) ? row.details : null,
    sentAt: asTime(row.sent_at),
    decision: decisionOf(row.decision),
  }
}

export const cleanSuggestions = listOf(cleanSuggestion)

export const cleanWaiting = listOf(
  (row): HouseWaiting => ({
    bookId: asText(row.book_id),
    suggestions: asNumber(row.suggestions),
    authorReturns: asNumber(row.author_returns),
    unopenedSends: asNumber(row.unopened_sends),
  }),
)

/**
 * Any ending other than “let_go”, a missing one included, is told as “taken_back”.
 */
export const cleanEnded = listOf((row): EndedCheckout | null => {
  if (!isHousePart(row.part)) return null
  return {
    checkout: asText(row.checkout),
    bookId: asText(row.book_id),
    title: plainText(row.title),
    part: row.part,
    how: row.ended_how === 'let_go' ? 'let_go' : 'taken_back',
    byName: plainText(row.ended_by_name),
    at: asTime(row.ended_at),
  }
})
