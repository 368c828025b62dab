// House copies on this computer: finding or making one, and bringing it up to date.

import { basename, join } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { readHouseCopy } from '../../core/book/readProject'
import { buildBeside } from '../../core/files/buildBeside'
import { freeName, MAX_NEW_NAME_BYTES, namesIn } from '../../core/files/freeName'
import { writeHouseCopy } from '../../core/house/copyRecord'
import {
  assembleBook,
  assertStaysPrivate,
  gatherBook,
  type Part,
  type Pictures,
  privatePicturesOf,
  splitPart,
  withLocalKeys,
} from '../../core/house/partFiles'
import { currentEditorReview } from '../../core/reviews/undecided'
import type { ProjectRecord } from '../../shared/book/project'
import { safeFileName } from '../../shared/exchange/pack'
import type { HouseCopy } from '../../shared/house/houseCopy'
import type { HouseRef } from '../../shared/house/houseName'
import type { HousePartState } from '../../shared/house/records'
import { HOUSE_PARTS, type HousePart } from '../../shared/house/vocabulary'
import { compact, cutToBytes } from '../../shared/values'
import type { HouseBackend } from './backend'
import { goOnFrom } from './holding'
import { bookOf, type House, houseFolder, houseOf, placeOf } from './house'
import { mendSetAside, setAside } from './setAside'
import {
  fetchMaster,
  fetchNewest,
  fetchPart,
  isSamePart,
  markVersion,
  outgoingPart,
  pictureFetcher,
  statesOf,
  versionOfCheckout,
  versionsOf,
} from './versions'

/** Leaves room in a folder's name for the id, the time it was set aside, and a number. */
const TITLE_BYTES = MAX_NEW_NAME_BYTES - 50

export function recordOf(bookId: string, title: string, of: Partial<HouseRef>, states: HousePartState[]): HouseCopy {
  return compact({
    bookId,
    title,
    held: compact(Object.fromEntries(states.map(({ part, myCheckout }) => [part, myCheckout ?? undefined]))),
    versions: versionsOf(states),
    house: of.id || undefined,
    houseName: of.name,
  })
}

/** Never one that another account has recorded, whose folder may only be missing for now. */
export async function freshCopyFolder(house: House, of: HouseRef | undefined, bookId: string, title: string) {
  const parent = houseFolder(house, of)
  const recorded = (await house.places.readOthers()).map(({ copies }) => basename(copies[bookId] ?? ''))
  const name = `${cutToBytes(safeFileName(title), TITLE_BYTES)} (${bookId.slice(0, 8)})`
  return join(parent, freeName([...(await namesIn(parent)), ...recorded], name, ''))
}

/** Without a place, only a checkout of mine proves that a folder is not another account's. */
async function findCopy(house: House, of: HouseRef | undefined, bookId: string, states: HousePartState[]) {
  const recorded = await placeOf(house, 'copies', bookId)
  if (recorded) return recorded
  const parent = houseFolder(house, of)
  for (const name of (await namesIn(parent)).filter((name) => !name.startsWith('.'))) {
    const folder = join(parent, name)
    const copy = await readHouseCopy(folder).catch(() => undefined)
    if (!states.some(({ part, myCheckout }) => myCheckout && copy?.held[part] === myCheckout)) continue
    await house.places.remember('copies', bookId, folder)
    return folder
  }
  return undefined
}

/** What became of a part whose checkout has ended. The answer to its check-in may never have reached the copy. */
async function endingOf(house: House, folder: string, copy: HouseCopy, part: HousePart, newest: number) {
  const { backend } = house
  const { bookId, held } = copy
  const checkout = held[part] ?? ''
  const saved = await versionOfCheckout(backend, bookId, part, checkout)
  if (!saved) return 'lost'
  const { version, path } = saved
  await markVersion(backend, copy, part, version)
  const stored = await fetchPart(backend, part, path)
  if (isSamePart(stored, await outgoingPart(backend, folder, part, path))) return 'saved'
  const goesOn = await goOnFrom(house, folder, { bookId, part, checkout }, { version, stored }, newest)
  return goesOn ? 'held again' : 'lost'
}

/** A copy before its refresh. It has no record when that is damaged. */
interface OldCopy {
  folder: string
  before: HouseCopy | undefined
  /** The parts that it still holds, whose work goes on. */
  kept: HousePart[]
}

async function readOldCopy(folder: string, states: HousePartState[]): Promise<OldCopy> {
  const before = await readHouseCopy(folder)
  // At version 0 an import broke off, and the copy is all there is.
  const isKept = ({ part, myCheckout, version }: HousePartState) =>
    myCheckout && (version === 0 || before?.held[part] === myCheckout)
  return { folder, before, kept: states.filter(isKept).map(({ part }) => part) }
}

/**
 * The parts with work that is in no version, and can no longer be checked in. Undefined when a part is held again: then
 * `states` and the copy's record have changed.
 */
async function lostParts(house: House, old: OldCopy, states: HousePartState[], givenUp: readonly HousePart[]) {
  const { folder, before, kept } = old
  // A copy whose record is damaged was not guarded, and may have work in any part.
  if (!before) return HOUSE_PARTS.filter((part) => !kept.includes(part))
  const lost: HousePart[] = []
  for (const { part, version } of states) {
    if (!before.held[part] || kept.includes(part) || givenUp.includes(part)) continue
    const ending = await endingOf(house, folder, before, part, version)
    if (ending === 'held again') return undefined
    if (ending === 'lost') lost.push(part)
  }
  return lost
}

/** The kept parts from the copy, and the newest versions of the others. No picture that the copy has is downloaded. */
async function refreshedBook(backend: HouseBackend, bookId: string, old: OldCopy, states: HousePartState[]) {
  const { folder, before, kept } = old
  const atHand: Pictures = new Map()

  async function newPart(state: HousePartState): Promise<Part> {
    const { part, version } = state
    const isKept = kept.includes(part)
    const local = await splitPart(folder, part).catch((failure) => (isKept ? Promise.reject(failure) : undefined))
    for (const [name, data] of local?.pictures ?? []) atHand.set(name, data)
    const isUpToDate = before?.versions[part] === version && !before.held[part]
    return isKept && local ? local : fetchNewest(backend, state, isUpToDate ? local : undefined)
  }

  const parts = await Promise.all(states.map(newPart))
  return gatherBook(bookId, parts, pictureFetcher(backend, bookId, atHand))
}

/** The letter of a review that is still to be worked through. It may have been written without the Text in hand. */
async function waitingLetter(copy: ProjectRecord): Promise<string[]> {
  const review = await currentEditorReview(copy)
  return review?.edits.some(({ outcome }) => !outcome) ? [review.letterFile] : []
}

/**
 * Brings my copy of a book up to date, or makes one, and returns its folder. Everything is fetched before the copy is
 * touched. The work on the `givenUp` parts is replaced without setting the copy aside. Call inside `lockCopies`.
 */
async function refreshCopy(house: House, bookId: string, givenUp: readonly HousePart[]): Promise<string> {
  const { backend } = house
  const [listed, states] = await Promise.all([bookOf(backend, bookId), statesOf(backend, bookId)])
  const of = listed && (await houseOf(house, listed))
  const record = recordOf(bookId, listed?.title ?? 'House book', of ?? {}, states)
  await mendSetAside(house, bookId)
  const folder = await findCopy(house, of, bookId, states)
  if (folder) {
    await updateCopy(house, await readOldCopy(folder, states), record, states, givenUp)
    return folder
  }
  const book = await fetchMaster(backend, bookId, states)
  const made = await freshCopyFolder(house, of, bookId, record.title)
  // First: a copy that is on the disk and not recorded would get a second one beside it.
  await house.places.remember('copies', bookId, made)
  await buildBeside(made, (staging) => assembleBook(staging, book).then(() => writeHouseCopy(staging, record)))
  return made
}

async function updateCopy(
  house: House,
  old: OldCopy,
  onServer: HouseCopy,
  states: HousePartState[],
  givenUp: readonly HousePart[],
): Promise<void> {
  const { folder, before, kept } = old
  const lost = await lostParts(house, old, states, givenUp)
  if (!lost) return void (await refreshCopy(house, onServer.bookId, givenUp))
  const fetched = await refreshedBook(house.backend, onServer.bookId, old, states)
  const project = await loadProject(folder)
  assertStaysPrivate(fetched, project)
  const book = await withLocalKeys(fetched, folder)
  const ai = before?.ai?.filter((part) => kept.includes(part))
  const record = { ...before, ...onServer, ai: ai?.length ? ai : undefined }

  if (lost.length > 0) return setAside(house, project, book, record, lost)
  const spared = [...(await waitingLetter(project)), ...(await privatePicturesOf(project))]
  await assembleBook(folder, book, { kept, spared })
  await writeHouseCopy(folder, record)
}

export async function reopen(house: House, bookId: string, givenUp: HousePart[] = []): Promise<ProjectRecord> {
  const folder = await refreshCopy(house, bookId, givenUp)
  // From now on the copy may have work of its own, which a repeated import would overwrite.
  const places = await house.places.read()
  for (const kind of ['importing', 'taking'] as const)
    if (places[kind][bookId]) await house.places.forget(kind, [bookId])
  return house.open(folder)
}
