// Whose AI app may work on a book: staff's and, on request, the author's; nobody's until the author has agreed.

import { refuse } from '../../../shared/errors'
import type { AiRequestState } from '../../../shared/house/records'
import {
  type AiRequest,
  assertOpen,
  type Book,
  type Call,
  findBook,
  isClosed,
  isOn,
  isStaffOn,
  log,
  managedBook,
  manages,
  type Rules,
  shownName,
} from './state'

/**
 * An unknown id and a book the caller is not on end in the same refusal, so the answer does not
 * tell which it was.
 */
function myBook(call: Call, id: string): Book {
  const book = findBook(call, id)
  return isOn(call, book) ? book : refuse('You are not on this book.')
}

/**
 * There is at most one to find, because aiRequest replaces a person's earlier request for a book.
 */
function myRequest({ state, me }: Call, book: string): AiRequest | undefined {
  return state.aiRequests.find((request) => request.book === book && request.by === me)
}

/**
 * Fields that are not set become null, so an unanswered request shows null for both the answer and
 * its time.
 */
function stateOf({ at, answer, answered }: AiRequest): AiRequestState {
  return { at, answer: answer ?? null, answeredAt: answered ?? null }
}

/**
 * aiRequest files a request, aiAnswer settles it, and aiOf works out the permission afresh from
 * the stored requests and the author's OK. Nothing stores `allowed` itself.
 */
export const aiRules = {
  aiOf(call, id) {
    const book = myBook(call, id)
    const automatic = isStaffOn(call, book)
    const closed = isClosed(book)
    const pm = manages(call, book)
    // A book without an author needs no OK. One with an author counts as agreed only while aiOk is
    // set.
    const authorOk = !book.authorEmail || !!book.aiOk
    const mine = myRequest(call, id)
    // Only managers see the requests, newest first. The filter makes a new array, so reversing it
    // leaves the stored order alone.
    const requests = pm ? call.state.aiRequests.filter((request) => request.book === id).reverse() : []
    // All three conditions must hold. Someone who is not staff and whose request was allowed still
    // gets false while the author's OK is missing or once the book is closed.
    return {
      allowed: !closed && authorOk && (automatic || mine?.answer === 'allowed'),
      automatic,
      closed,
      outsideAuthor: !!book.authorEmail,
      authorOk,
      authorOkAt: book.aiOk ?? null,
      authorOkBy: shownName(call, book.aiOkBy),
      pm,
      myRequest: mine ? stateOf(mine) : null,
      requests: requests.map((r) => ({ id: r.id, by: shownName(call, r.by), byEmail: r.by, ...stateOf(r) })),
    }
  },

  aiRequest(call, id) {
    const { state, me, now } = call
    const book = myBook(call, id)
    assertOpen(book)
    if (isStaffOn(call, book)) refuse('Your role on this book already lets your AI work on it.')
    const earlier = myRequest(call, id)
    // A request already allowed is left alone, because filing it again would lose the permission.
    // Any other earlier one is replaced under the same id, with its answer gone and a new time.
    if (earlier?.answer === 'allowed') return
    state.aiRequests = state.aiRequests.filter((request) => request !== earlier)
    state.aiRequests.push({ id: earlier?.id ?? call.newId(), book: id, by: me, at: now })
  },

  aiAnswer(call, id, answer) {
    const request = call.state.aiRequests.find((request) => request.id === id)
    if (!request || !manages(call, findBook(call, request.book)))
      refuse('Only a project manager of this book answers that.')
    Object.assign(request, { answer, answeredBy: call.me, answered: call.now })
  },

  aiAuthorOk(call, id, ok) {
    const book = managedBook(call, id, 'Only a project manager of this book says that.', 'That is not a house book.')
    if (!book.authorEmail) refuse('This is the house’s own book: no author’s OK is needed.')
    // Saying the same thing twice keeps the first date and name and writes no second log entry.
    if (!!book.aiOk === ok) return
    // Withdrawing the OK clears who gave it and when, so aiOf reports null for the time.
    Object.assign(book, { aiOk: ok ? call.now : undefined, aiOkBy: ok ? call.me : undefined })
    log(call, id, null, 'ai_author_ok', { was: { ok: !ok }, now: { ok } })
  },
} satisfies Partial<Rules>
