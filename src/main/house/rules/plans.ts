// Planning a book part by part: locks, statuses and due days, the records that show them, and the log.

import { DAY_MS } from '../../../shared/days'
import { refuse } from '../../../shared/errors'
import { toBookStage } from '../../../shared/exchange/dashboard'
import type { HouseBookRecord, HousePartRecord, MyAccessRequest } from '../../../shared/house/records'
import { COVER_WAITS_SAID } from '../../../shared/house/refusals'
import {
  COVER_NEEDS_DETAILS,
  detailsDone,
  HOUSE_PARTS,
  type HousePart,
  type PartStatus,
  partStatuses,
} from '../../../shared/house/vocabulary'
import { MAX_LOG_ENTRIES } from '../backend'
import {
  assertOpen,
  type Book,
  type Call,
  covers,
  findBook,
  isStaffOn,
  liveAssignments,
  log,
  managedBook,
  manages,
  newestVersion,
  openCheckout,
  type PartRequest,
  type Plan,
  planOf,
  type Rules,
  shownName,
} from './state'

/**
 * The seven days run from the asking, not from the answer. A request exactly that old is still
 * shown, and one a millisecond older is not.
 */
const REQUEST_SHOWN_MS = 7 * DAY_MS

/**
 * For a part that nobody has planned, `planOf` returns a fresh object that is not in the state, so
 * it has to be pushed before the change can last. `includes` compares by identity, which keeps a
 * stored plan from being pushed twice; pass the very object that `planOf` gave, not a copy. The
 * plan is overwritten in place, so callers log the old values first.
 */
function changePlan({ state }: Call, plan: Plan, change: Partial<Plan>): void {
  if (!state.plans.includes(plan)) state.plans.push(plan)
  Object.assign(plan, change)
}

function assertStatus(part: HousePart, status: PartStatus): void {
  if (!partStatuses(part).includes(status)) refuse('Unknown status.')
}

/**
 * Shared by what the holder of a part sees and what the asker sees, so that both read the same
 * answer. An unanswered request gives `answered: false` and a null answer.
 */
function progressOf({ at, answer, note = '' }: PartRequest) {
  return { at, answered: !!answer, answer: answer ?? null, note }
}

/**
 * The list is oldest first, so `findLast` finds the caller's latest request for the part. An older
 * one does not come back when the latest has expired.
 */
function myRequest({ state, me, now }: Call, book: string, part: HousePart): MyAccessRequest | null {
  const request = state.requests.findLast((r) => r.book === book && r.part === part && r.by === me)
  if (!request || now - request.at > REQUEST_SHOWN_MS) return null
  // A request belongs to the checkout that was open when it was made. This stays null while that
  // checkout runs, and also when none is found under its id.
  const closedAt = state.checkouts.find(({ id }) => id === request.checkout)?.ended ?? null
  return { ...progressOf(request), answeredAt: request.answered ?? null, closedAt }
}

/**
 * A part that was never saved has version 0 and null for its day. `late` compares days as text, in
 * UTC and strictly: a part due today is not late, one due yesterday is, unless it is done or has
 * no due day.
 */
function partRecord(call: Call, book: Book, part: HousePart): HousePartRecord {
  const newest = newestVersion(call, book.id, part)
  const held = openCheckout(call, book.id, part)
  const { locked, status, due, needs } = planOf(call, book.id, part)
  const isManager = manages(call, book)
  const isHolder = held?.user === call.me
  // Only the holder gets the requests, and only those made against the checkout that is open now;
  // those from earlier checkouts stay in the state but are left out.
  const requests = isHolder ? call.state.requests.filter(({ checkout }) => checkout === held.id) : []
  return {
    part,
    version: newest?.version ?? 0,
    savedAt: newest?.at ?? null,
    savedBy: shownName(call, newest?.by),
    editingBy: shownName(call, held?.user),
    editingSince: held?.taken ?? null,
    editingById: held?.user ?? '',
    editingByEmail: held && (isManager || isHolder) ? held.user : '',
    requests: requests.map((request) => ({
      id: request.id,
      by: shownName(call, request.by),
      byEmail: isManager ? request.by : '',
      ...progressOf(request),
    })),
    myRequest: myRequest(call, book.id, part),
    locked,
    status,
    due,
    late: !!due && status !== 'done' && due < new Date(call.now).toISOString().slice(0, 10),
    needs,
    assignees: liveAssignments(call, book)
      .filter((assignment) => covers(assignment, part))
      .map(({ user, role, direct }) => ({ id: user, name: shownName(call, user), role, direct })),
  }
}

function bookRecord(call: Call, book: Book): HouseBookRecord {
  const { id, title, author, stage, house = '' } = book
  return {
    id,
    title,
    author,
    stage,
    house,
    own: !book.authorEmail,
    archivedAt: book.archived ?? null,
    handedBackAt: book.handedBack ?? null,
    parts: HOUSE_PARTS.map((part) => partRecord(call, book, part)),
  }
}

export const planRules = {
  // Books of the default house carry no `house`, so both sides fall back to the empty string
  // before they are compared. An author who has no staff role on a book does not get its record
  // here. The list is stored oldest first and comes out newest first.
  records: (call, house = '') =>
    call.state.books
      .filter((book) => (book.house ?? '') === house && isStaffOn(call, book))
      .map((book) => bookRecord(call, book))
      .reverse(),

  lockPart(call, book, part, locked) {
    assertOpen(managedBook(call, book, 'Only a project manager locks or unlocks a part.'))
    const plan = planOf(call, book, part)
    // Locking what is locked changes nothing and leaves no log entry. It is also why the entry
    // below may take `!locked` as the old value.
    if (plan.locked === locked) return
    log(call, book, part, locked ? 'lock' : 'unlock', { was: { locked: !locked }, now: { locked } })
    changePlan(call, plan, { locked })
  },

  planPart(call, id, part, { status, due, clearDue, needs }) {
    const book = managedBook(call, id, 'Only a project manager plans a part.')
    if (status) assertStatus(part, status)
    assertOpen(book)
    const plan = planOf(call, id, part)
    // Copied out before the change, because `changePlan` overwrites the plan itself and the log
    // entry must keep the old values.
    const was = { status: plan.status, due: plan.due, needs: plan.needs }
    // A missing field keeps its old value. `clearDue` wins over `due`: with both given, the day
    // becomes null. An empty `needs` does clear the old text, since `??` passes over only null and
    // undefined.
    const now = { status: status ?? was.status, due: clearDue ? null : (due ?? was.due), needs: needs ?? was.needs }
    log(call, id, part, 'plan', { was, now })
    changePlan(call, plan, now)
  },

  partStatus(call, id, part, status) {
    const book = findBook(call, id)
    const isManager = manages(call, book)
    // An unknown book gets the same refusal as a book on which the caller has no say over the
    // part.
    if (!book || !(isManager || liveAssignments(call, book).some((a) => a.user === call.me && covers(a, part))))
      refuse('Only someone put on that part, or a project manager, says where it stands.')
    assertStatus(part, status)
    assertOpen(book)
    const plan = planOf(call, id, part)
    if (plan.status === status) return
    // Some statuses of the cover wait for the details. A manager may set them regardless, which is
    // why `planPart`, open to managers only, has no such check.
    const waits = part === 'cover' && COVER_NEEDS_DETAILS.includes(status) && !isManager
    if (waits && !detailsDone(planOf(call, id, 'details').status, toBookStage(book.stage))) refuse(COVER_WAITS_SAID)
    log(call, id, part, 'status', { was: { status: plan.status }, now: { status } })
    changePlan(call, plan, { status })
  },

  manageLog(call, book) {
    managedBook(call, book, 'Only a project manager reads what was done to a house book.')
    // The limit is applied after the filter, so it counts the entries of this book alone and keeps
    // the latest. `filter` has made a new array, so the `reverse` below leaves the stored log in
    // its order.
    const entries = call.state.log.filter((entry) => entry.book === book).slice(-MAX_LOG_ENTRIES)
    return entries.reverse().map(({ at, part, action, by, person, was = {}, now = {} }) => ({
      at,
      part,
      action,
      by: shownName(call, by),
      person: shownName(call, person),
      was,
      now,
    }))
  },
} satisfies Partial<Rules>
