// Checking a part out and in, its versions, and asking its holder for it. A part has at most one open checkout.

import { refuse } from '../../../shared/errors'
import { HOUSE_PARTS, type HousePart, MESSAGE_MAX } from '../../../shared/house/vocabulary'
import { partPath } from '../backend'
import {
  type Call,
  type Checkout,
  endCheckout,
  findBook,
  isStaffOn,
  managedBook,
  manages,
  mayEditPart,
  newestVersion,
  openCheckout,
  planOf,
  type Rules,
} from './state'

/**
 * Shared by checkOut and requestAccess, which refuse for the same reason.
 */
const NOT_MY_PART = 'Your role on this book does not change that part.'

/**
 * `from` records the version the work starts from, or 0 when there is none. It does not check that
 * the part is free: checkOut does so first, and importBook calls it for a book it has just added.
 */
export function startCheckout(call: Call, book: string, part: HousePart): string {
  const id = call.newId()
  const from = newestVersion(call, book, part)?.version ?? 0
  call.state.checkouts.push({ id, book, part, user: call.me, from, taken: call.now })
  return id
}

/**
 * Also finds checkouts that have ended, so callers have to look at `how`, which is set once one is
 * over.
 */
function myCheckout({ state, me }: Call, id: string | undefined): Checkout | undefined {
  return state.checkouts.find((checkout) => checkout.id === id && checkout.user === me)
}

/**
 * checkOut opens a checkout, and checkIn, letGo or takeBack ends it through endCheckout with its
 * own `how`. The other rules read that history or attach requests to the open checkout.
 */
export const checkoutRules = {
  state(call, id) {
    const book = findBook(call, id)
    // Someone not on the staff gets an empty list here, not a refusal.
    if (!isStaffOn(call, book)) return []
    return HOUSE_PARTS.map((part) => {
      const newest = newestVersion(call, id, part)
      // Everyone on the staff sees who holds the part, but only the holder is given the checkout's
      // id, which checkIn and letGo ask for.
      const held = openCheckout(call, id, part)
      return {
        part,
        version: newest?.version ?? 0,
        versionPath: newest?.path ?? '',
        versionFiles: newest?.files ?? [],
        versionBy: newest?.by ?? '',
        versionAt: newest?.at ?? null,
        heldBy: held?.user ?? null,
        heldByName: held ? call.nameOf(held.user) : '',
        heldSince: held?.taken ?? null,
        myCheckout: held?.user === call.me ? held.id : null,
        mayEdit: mayEditPart(call, book, part),
      }
    })
  },

  checkOut(call, book, part) {
    if (!mayEditPart(call, findBook(call, book), part)) refuse(NOT_MY_PART)
    if (planOf(call, book, part).locked)
      refuse('That part is locked: a project manager has stopped editing on it for now.')
    // This keeps the rule of one open checkout to a part. Without it two people could each check
    // in a version started from the same one.
    if (openCheckout(call, book, part)) refuse('Someone has that part checked out.')
    return startCheckout(call, book, part)
  },

  // Neither a lock nor a closed book refuses it: work that was begun can always be saved.
  checkIn(call, id, note, pictures, title, author) {
    const { state, me, now } = call
    const checkout = myCheckout(call, id) ?? refuse('That check-out is not yours.')
    // Has to come before the general test below, which would also catch this case but without
    // telling the person how to send the work.
    if (checkout.how === 'taken_back') refuse('A project manager took that part back: send your work as a suggestion.')
    if (checkout.how) refuse('That check-out has ended.')
    const { book, part } = checkout
    const path = partPath(book, part, id)
    // The files are uploaded before check-in, and the part's path is built from the checkout id.
    // Everything is tested before anything is stored, so a refusal leaves no version behind and
    // the checkout open.
    const stored = new Set(state.files)
    if (!stored.has(path)) refuse('The part has not reached the server yet.')
    for (const picture of pictures)
      if (!stored.has(picture)) refuse(`A picture this part uses has not reached the server: ${picture}`)

    // Versions count up by one for each part: after 4 comes 5, and a part without any gets 1.
    const version = (newestVersion(call, book, part)?.version ?? 0) + 1
    state.versions.push({ book, part, version, path, files: [...pictures], by: me, at: now, note, checkout: id })
    // Ends the checkout once its version is stored, so a second check-in with the same id is
    // refused.
    endCheckout(call, checkout, 'checked_in', me)
    // Only the details carry the book's title and author. An empty title leaves both as they were.
    const renamed = part === 'details' && title && findBook(call, book)
    if (renamed) Object.assign(renamed, { title, author: author ?? '' })
    return version
  },

  letGo(call, id) {
    const checkout = myCheckout(call, id)
    if (!checkout || checkout.how) refuse('That check-out is not yours, or has ended.')
    endCheckout(call, checkout, 'let_go', call.me)
  },

  takeBack(call, book, part) {
    // Called only for its refusals; the book it returns is not needed.
    managedBook(call, book, 'Only a project manager can take a part back.')
    const checkout = openCheckout(call, book, part) ?? refuse('Nobody has that part checked out.')
    // Recorded with the manager's name, which endedSince later shows to the person who held the
    // part.
    endCheckout(call, checkout, 'taken_back', call.me)
  },

  versions(call, book, part) {
    if (!isStaffOn(call, findBook(call, book))) return []
    // Only the chosen fields leave the state, in reverse order of saving. The filter has made a
    // new array, so the stored order stays.
    return call.state.versions
      .filter((saved) => saved.book === book && saved.part === part)
      .map(({ version, path, files, by, at, note }) => ({ version, path, files, by, at, note }))
      .reverse()
  },

  versionWithAi({ state, me }, book, part, version) {
    const saved = state.versions.find((v) => v.book === book && v.part === part && v.version === version)
    // A version that does not exist is refused here too, since its `by` is then undefined and
    // matches nobody.
    if (saved?.by !== me) refuse('That is not a version you checked in.')
    saved.withAi = true
  },

  endedSince: (call, time) =>
    call.state.checkouts.flatMap(({ id, book, part, user, ended = 0, how, by }) => {
      // Tells people only what others ended for them, so one's own let-go and any check-in are
      // left out. The time is inclusive: with `time` 400, a checkout ended at 400 is listed and
      // one at 399 is not.
      if (user !== call.me || by === call.me || !how || how === 'checked_in' || ended < time) return []
      const title = findBook(call, book)?.title ?? ''
      return { checkout: id, bookId: book, title, part, how, byName: by ? call.nameOf(by) : '', at: ended }
    }),

  requestAccess(call, id, part) {
    const { state, me, now } = call
    const book = findBook(call, id)
    // A manager may ask even for a part their role does not let them edit.
    if (!mayEditPart(call, book, part) && !manages(call, book)) refuse(NOT_MY_PART)
    const held = openCheckout(call, id, part) ?? refuse('Nobody has that part checked out: check it out instead.')
    if (held.user === me) refuse('You have that part checked out.')
    // Removes the caller's earlier request on this same checkout, so asking again leaves one
    // request with a new id and time. Requests on other checkouts stay.
    state.requests = state.requests.filter(({ checkout, by }) => checkout !== held.id || by !== me)
    state.requests.push({ id: call.newId(), checkout: held.id, book: id, part, by: me, at: now })
  },

  answerRequest(call, id, answer, message) {
    // Trimmed first, so a message of spaces counts as empty. One of exactly MESSAGE_MAX characters
    // still passes.
    const note = message?.trim() ?? ''
    if (answer === 'message' && !note) refuse('Write the message first.')
    if (note.length > MESSAGE_MAX) refuse(`A message is at most ${MESSAGE_MAX} characters.`)
    const request = call.state.requests.find((request) => request.id === id)
    // Only the person holding the part may answer. An unknown request gives an undefined id, which
    // finds no checkout and ends in the refusal below.
    const checkout = myCheckout(call, request?.checkout)
    if (!request || !checkout || checkout.how)
      refuse('That request is not yours to answer, or the part is no longer checked out.')
    // The note is stored with any answer and is empty when no words were given.
    Object.assign(request, { answered: call.now, answer, note })
  },
} satisfies Partial<Rules>
