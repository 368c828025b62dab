// Checking parts out and in. Any call may break off before or after it took effect, so every step can be repeated.
// All of these run inside `lockCopies`.

import { basename } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { readHouseCopy } from '../../core/book/readProject'
import { assertHasEveryPage, type Part, picturesOf, type SplitPart, zipPart } from '../../core/house/partFiles'
import type { ProjectRecord } from '../../shared/book/project'
import type { OpenedHouseBook, ReturnedBook, SavedPart, SavedVersion } from '../../shared/channels/house'
import { errorText, refuse } from '../../shared/errors'
import { type DetailsGap, detailsGaps, NO_DETAILS_SAVED } from '../../shared/house/detailsGaps'
import { type HouseCopy, heldParts } from '../../shared/house/houseCopy'
import type { HousePartState } from '../../shared/house/records'
import { offBookSaid, takenBackSaid } from '../../shared/house/refusals'
import { type HousePart, isHousePart, PART_LABELS } from '../../shared/house/vocabulary'
import { mapFew } from '../../shared/queue'
import { asTexts } from '../../shared/values'
import { logFailure } from '../logFailure'
import { ALREADY_STORED, type HouseBackend, partPath, picturePath } from './backend'
import { reopen } from './copies'
import { goOnFrom, type Held, hold, holdAgain, type Saved, stateOf, takePart, uploadsOf } from './holding'
import { type House, placeOf } from './house'
import { fetchPart, isSamePart, markVersion, outgoingPart, statesOf, versionOfCheckout } from './versions'

async function reloaded({ host }: House, folder: string): Promise<ProjectRecord> {
  return host.book.adoptIfCurrent(await loadProject(folder))
}

/** For changes that cannot follow the version in which their checkout ended. */
async function refuseAndSetAside(house: House, bookId: string, why: string): Promise<never> {
  // The order matters: reopening is what puts the copy aside and records where it went, and the
  // next line reads that record for the message.
  await reopen(house, bookId)
  const aside = basename((await house.places.read()).setAside[bookId]?.folder ?? '')
  return refuse(
    `${why} Nothing you did is lost: your copy was set aside as “${aside}”. Show My House Copies, in the House Library, opens its folder.`,
  )
}

/**
 * Sends the pictures first, then the archive, and checks in last, so that a version never names
 * something that was not uploaded. A break before the check-in leaves nothing visible to others.
 */
async function saveNew(house: House, held: Held, local: SplitPart, onServer: string[], note: string): Promise<Saved> {
  const { backend } = house
  const { bookId, part, checkout } = held
  // `onServer` lists the files of the part's newest version, so pictures that the version already
  // has are not sent again.
  const missing = [...local.pictures].filter(([name]) => !onServer.includes(picturePath(bookId, name)))
  await mapFew(missing, 4, ([name, data]) =>
    backend.upload(picturePath(bookId, name), data, 'application/octet-stream', true),
  )
  // A full disk must not keep the work from the server.
  await uploadsOf(house, held).add(local).catch(logFailure)
  // The path depends on the checkout and not on the contents, so a repeated try meets the archive
  // of the earlier one.
  const path = partPath(bookId, part, checkout)
  // When an earlier try has uploaded already, its archive is what gets checked in, not the present
  // copy. `stored` may therefore lack later work, and the caller has to compare the two.
  const stored = await backend.upload(path, await zipPart(local), 'application/zip').then(
    (): Part => local,
    (failure) => (errorText(failure) === ALREADY_STORED ? fetchPart(backend, part, path) : Promise.reject(failure)),
  )
  const { title, author } = asTexts(part === 'details' && stored.json.meta)
  // Taken from the stored part, since it may show other pictures than the copy does by now.
  const pictures = picturesOf(stored).map((name) => picturePath(bookId, name))
  const version = await backend.checkIn(checkout, note, pictures, title, author).catch(async (failure) => {
    // When only the answer was lost, the part would be free for others while this copy is still written in.
    const saved = await versionOfCheckout(backend, bookId, part, checkout).catch(() => undefined)
    // With no version to be found, the original failure is passed on, not that of the question.
    return saved?.version ?? Promise.reject(failure)
  })
  return { version, stored }
}

/** For a checkout that has ended: in an earlier attempt whose answer was lost, or else by a project manager. */
async function savedEarlier(backend: HouseBackend, held: Held, state?: HousePartState): Promise<Saved> {
  const { bookId, part, checkout } = held
  // No version means that the checkout ended without saving. With a state the part was taken back,
  // and its present holder can be named; without one the account is off the book.
  const { version, path } =
    (await versionOfCheckout(backend, bookId, part, checkout)) ??
    refuse(state ? takenBackSaid(part, state.heldByName) : offBookSaid(part))
  return { version, stored: await fetchPart(backend, part, path) }
}

/** Returns the part's new version. */
export async function checkInPart(house: House, folder: string, part: HousePart, note: string): Promise<number> {
  const { backend } = house
  const copy = await readHouseCopy(folder)
  const checkout = copy?.held[part]
  if (!copy || !checkout) refuse('You are not editing that part of this book.')
  const { bookId } = copy
  const held = { bookId, part, checkout }
  const state = await stateOf(backend, bookId, part)
  const local = await outgoingPart(backend, folder, part, state?.versionPath ?? '')
  // The ids are compared, because the account may have taken the part anew elsewhere; that
  // checkout is not the one this copy's work belongs to.
  const isOpen = state?.myCheckout === checkout
  // Checked while the text can still be sent. Once the checkout has ended, the copy is just
  // compared with the version that came of it.
  if (isOpen && part === 'text') assertHasEveryPage(local, await loadProject(folder))
  const saved = isOpen
    ? await saveNew(house, held, local, state.versionFiles, note)
    : await savedEarlier(backend, held, state)
  const { version, stored } = saved
  // Also runs for a version from an earlier attempt, which may have broken off before its marks
  // were made.
  await markVersion(backend, copy, part, version)
  // The copy gives up its checkout just when the version has all of its work. Clearing it sooner
  // would leave later changes without a part to go into.
  if (isSamePart(stored, local)) {
    await hold(folder, part, undefined, version)
    return version
  }

  // The version lacks some of the copy's work, which must follow it as the next.
  if (await goOnFrom(house, folder, held, saved, state?.version)) return checkInPart(house, folder, part, note)
  const label = PART_LABELS[part]
  // The uploads noted on this computer tell its own earlier check-in from one that another
  // computer made with the same checkout.
  const why = (await uploadsOf(house, held).has(stored))
    ? `Your earlier check-in of the ${label} did arrive, as version ${version}, but the part is no longer free for what you changed after it.`
    : `The ${label} has been checked in already, as version ${version}, probably from another computer.`
  return refuseAndSetAside(house, bookId, why)
}

export async function checkIn(house: House, { folder }: ProjectRecord, part: HousePart, note: string) {
  // The properties are evaluated in this order, so the project is read after the check-in and no
  // longer shows the part as held.
  return { version: await checkInPart(house, folder, part, note), project: await reloaded(house, folder) }
}

export async function checkOut(house: House, bookId: string, part: HousePart): Promise<ProjectRecord> {
  // Noted before the request: if the answer is lost, this computer can still tell that the
  // checkout is its own.
  await house.places.remember('taking', bookId, [part])
  await takePart(house.backend, bookId, part)
  return reopen(house, bookId)
}

export async function openBook(house: House, bookId: string, wanted: readonly unknown[]): Promise<OpenedHouseBook> {
  const { backend } = house
  const refused: OpenedHouseBook['notTaken'] = []
  const states = wanted.length > 0 ? await backend.state(bookId) : []
  if (states.length > 0) await house.places.remember('taking', bookId, wanted.filter(isHousePart))
  for (const { part, mayEdit, myCheckout, heldBy, heldByName } of states) {
    // A part that the account already holds needs no new checkout; the reopening below brings it
    // into the copy.
    if (!mayEdit || myCheckout || !wanted.includes(part)) continue
    if (heldBy) refused.push({ part, why: `${heldByName || 'Someone'} has it checked out` })
    else await backend.checkOut(bookId, part).catch((failure) => refused.push({ part, why: errorText(failure) }))
  }
  const project = await reopen(house, bookId)
  const editing = heldParts(project.house)
  // What the copy holds in the end decides. A checkout whose answer was lost is first noted as
  // refused, but drops out here if the reopening found it.
  return { project, editing, notTaken: refused.filter(({ part }) => !editing.includes(part)) }
}

/** The copy's record changes only with the refresh, so that after a failure the step is still there to repeat. */
export async function letGo(house: House, { house: copy }: ProjectRecord, parts: HousePart[]): Promise<ProjectRecord> {
  const { backend } = house
  if (!copy || parts.some((part) => !copy.held[part])) refuse('You are not editing that part.')
  // Lets go just of the checkouts that this copy has on record. After a lost answer the part has
  // none any more, so a second try skips it and goes on to the refresh.
  for (const { part, myCheckout } of await statesOf(backend, copy.bookId))
    if (parts.includes(part) && myCheckout && myCheckout === copy.held[part]) await backend.letGo(myCheckout)
  return reopen(house, copy.bookId, parts)
}

/** One that was taken back stops the request, so it comes last: the others still reach the house. */
async function inSavingOrder({ backend }: House, copy: HouseCopy): Promise<HousePart[]> {
  const states = await backend.state(copy.bookId)
  const isMine = (held: HousePart) =>
    states.some(({ part, myCheckout }) => part === held && myCheckout === copy.held[held])
  // Parts that are still open come first, and the sort keeps the order within both groups. If the
  // text was taken back and the details were not, the details go first.
  return heldParts(copy).sort((a, b) => Number(isMine(b)) - Number(isMine(a)))
}

export async function saveVersion(house: House, bookId: string, note: string): Promise<SavedVersion> {
  const { folder, house: copy } = house.host.book.current()
  if (copy?.bookId !== bookId) refuse('Open the book first: a version is saved from its open copy.')
  if (heldParts(copy).length === 0) refuse('You are not editing any part of this book: there is nothing to save.')
  const { backend, places } = house
  const saved: SavedPart[] = []
  const lost: HousePart[] = []
  const notTaken: SavedVersion['notTaken'] = []
  for (const part of await inSavingOrder(house, copy)) {
    const one = { part, version: await checkInPart(house, folder, part, note) }
    saved.push(one)
    // The version is already in the house at this point, so failing to take the part again must
    // not fail the request. The part is reported as lost or not taken instead.
    await holdAgain(backend, folder, bookId, one).catch(async (failure) => {
      const now = await stateOf(backend, bookId, part).catch(() => undefined)
      // Lost means that someone else holds the part, or that the house has moved on, say to
      // version 3 after this one saved 2. If the state cannot be read, the part counts as not
      // taken.
      const isTaken = now && ((now.heldBy && !now.myCheckout) || now.version !== one.version)
      if (isTaken) lost.push(part)
      else notTaken.push({ part, why: errorText(failure) })
      await places.remember('taking', bookId, [...lost, ...notTaken.map(({ part }) => part)])
    })
  }
  return { project: await reloaded(house, folder), saved, lost, notTaken }
}

interface Return {
  withChanges: boolean
  note: string
  ready: boolean
}

export async function returnBook(house: House, bookId: string, how: Return): Promise<ReturnedBook> {
  // By its folder: a copy that was set aside, or another account's, names the same book.
  const mine = await placeOf(house, 'copies', bookId)
  const open = house.host.book.get()
  // An open copy is used as it is; otherwise the book is reopened first, which also settles what
  // an earlier broken attempt left behind.
  const project = open && open.folder === mine ? open : await reopen(house, bookId)
  const { house: copy } = project
  const held = heldParts(copy)
  if (!copy || held.length === 0) refuse('You are not editing any part of this book: there is nothing to return.')
  if (!how.withChanges) return { project: await letGo(house, project, held), saved: [], letGo: held, notMarked: '' }

  const saved: SavedPart[] = []
  let notMarked = ''
  for (const part of await inSavingOrder(house, copy)) {
    saved.push({ part, version: await checkInPart(house, project.folder, part, how.note) })
    // At once: if a later part fails, the next try no longer holds this one.
    if (how.ready)
      await house.backend.partStatus(bookId, part, 'ready').catch((failure) => {
        // The version is saved even when the mark fails, so the failure is reported beside the
        // result. If two marks fail, the later reason is the one that is kept.
        notMarked = errorText(failure)
      })
  }
  return { project: await reloaded(house, project.folder), saved, letGo: [], notMarked }
}

/** Of the newest saved version. */
export async function savedDetailsGaps({ backend }: House, bookId: string): Promise<DetailsGap[]> {
  const state = await stateOf(backend, bookId, 'details')
  // A book without a saved version of its details gets this single gap, since there is no archive
  // to look into.
  if (!state?.version || !state.versionPath) return [NO_DETAILS_SAVED]
  return detailsGaps((await fetchPart(backend, 'details', state.versionPath)).json.meta)
}
