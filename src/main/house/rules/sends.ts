// Versions that go to the author, and suggestions that come back to the house.

import { refuse } from '../../../shared/errors'
import { changesIn } from '../../../shared/house/records'
import { HOUSE_PARTS, maySendChanges } from '../../../shared/house/vocabulary'
import { sendPath } from '../backend'
import {
  assertOpen,
  type Call,
  findBook,
  type HouseState,
  isOn,
  managedBook,
  manages,
  myRolesOn,
  type Rules,
} from './state'

type StoredSuggestion = HouseState['suggestions'][number]

/** With their reviews, newest first. */
export function visibleSends(call: Call): HouseState['sends'] {
  // Everyone on the book sees its sends, the author as well as the staff. A send whose book is not
  // found is left out. The filter's new array is what gets reversed, not the stored list.
  return call.state.sends.filter(({ bookId }) => isOn(call, findBook(call, bookId))).reverse()
}

/** With their reviews, newest first. */
export function visibleSuggestions(call: Call): StoredSuggestion[] {
  // Senders keep seeing their own suggestions by address alone, even when they are no longer on
  // the book; the rest is for the book's managers.
  const isVisible = ({ bookId, from }: StoredSuggestion) => from === call.me || manages(call, findBook(call, bookId))
  return call.state.suggestions.filter(isVisible).reverse()
}

/**
 * Lists go out without the review and the sender's address. The review is fetched for one
 * suggestion at a time, through `suggestion`.
 */
const listed = ({ from, review, ...suggestion }: StoredSuggestion) => suggestion

export const sendRules = {
  sendToAuthor(call, { review, ...send }) {
    const { state, now } = call
    const { id, bookId, how, parts } = send
    const book = managedBook(call, bookId, 'Only a project manager sends a house book to its author.')
    assertOpen(book)
    if (!book.authorEmail)
      refuse("This is the house's own book: it has no author to send it to. Give it an author first.")
    const path = sendPath(bookId, id)
    // The book file has to be stored under this path first. The send is recorded only afterwards,
    // so that the author is not offered a version without its file.
    if (!state.files.includes(path)) refuse('The book file has not reached the server yet.')
    // A send names one saved version of each part. A part that was never saved has none to name,
    // and stops the whole send.
    for (const part of HOUSE_PARTS)
      if (!state.versions.some((v) => v.book === bookId && v.part === part && v.version === parts[part]))
        refuse(`There is no such version of the ${part}.`)
    // Only a send of suggestions keeps its review; for any other way of sending, a review that
    // came along is dropped.
    const changes = how === 'suggestions' ? review : null
    state.sends.push({ ...send, path, sentAt: now, openedAt: null, review: changes })
  },

  sends: (call, book) => visibleSends(call).flatMap(({ review, ...send }) => (send.bookId === book ? send : [])),
  // Null stands alike for an unknown send, one that the caller may not see, and one without a
  // review.
  sendReview: (call, id) => visibleSends(call).find((send) => send.id === id)?.review ?? null,

  markSendOpened(call, id) {
    const send = call.state.sends.find((send) => send.id === id)
    // This compares with the book's present author. A house's own book has an empty address there,
    // which matches nobody, because `applyRule` lets no empty `me` through to this rule.
    if (!send || findBook(call, send.bookId)?.authorEmail !== call.me) refuse('This was not sent to you.')
    // Opening a send again keeps the time of the first opening.
    send.openedAt ??= call.now
  },

  suggest(call, suggestion) {
    const { fromRole: role, review, details } = suggestion
    const book = findBook(call, suggestion.bookId)
    // The role comes from the caller, so it is checked against the roles that they hold on the
    // book now.
    if (!book || !myRolesOn(call, book).includes(role)) refuse('You are not on this book as that.')
    assertOpen(book)
    const changes = changesIn(review)
    // A review of remarks alone passes in any mode. Details count as a change even when `changes`
    // is 0.
    if ((changes > 0 || details) && !maySendChanges(role, book.mode))
      refuse(
        role === 'author'
          ? 'On this book you leave Notes: changes to the text or the details are not sent.'
          : 'A designer leaves Notes on the text: the changes are not sent.',
      )
    const id = call.newId()
    // The fields after the spread win over whatever the caller sent under those names: the sender,
    // the counts and the time are set here, and each suggestion starts undecided.
    call.state.suggestions.push({
      ...suggestion,
      id,
      from: call.me,
      fromName: call.nameOf(call.me),
      changes,
      remarks: review.edits.filter(({ comment }) => comment).length,
      sentAt: call.now,
      decision: null,
    })
    return id
  },

  suggestions: (call, book) =>
    visibleSuggestions(call)
      .filter(({ bookId }) => bookId === book)
      .map(listed),

  suggestion(call, id) {
    const found = visibleSuggestions(call).find((suggestion) => suggestion.id === id)
    return found ? { s: listed(found), review: found.review } : null
  },

  decide(call, id, decision) {
    const found = call.state.suggestions.find((suggestion) => suggestion.id === id)
    if (!found || !manages(call, findBook(call, found.bookId)))
      refuse('Only a project manager decides on a suggestion.')
    found.decision = decision
  },

  waiting: (call) =>
    call.state.books
      .filter((book) => manages(call, book))
      .map(({ id }) => {
        // Returns of the author are counted apart from those of the staff. Of five undecided
        // suggestions with two from the author, `suggestions` is 3 and `authorReturns` is 2. A
        // managed book with nothing waiting still gets its row, with zeros.
        const undecided = call.state.suggestions.filter(({ bookId, decision }) => bookId === id && !decision)
        const authorReturns = undecided.filter(({ fromRole }) => fromRole === 'author').length
        const unopenedSends = call.state.sends.filter(({ bookId, openedAt }) => bookId === id && !openedAt).length
        return { bookId: id, suggestions: undecided.length - authorReturns, authorReturns, unopenedSends }
      }),
} satisfies Partial<Rules>
