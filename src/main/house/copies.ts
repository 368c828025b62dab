// House copies on this computer: making one, bringing it up to date, and setting it aside when it has lost a part.

import { randomUUID } from 'node:crypto'
import { cp, mkdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { readHouseCopy } from '../../core/book/readProject'
import { isRunning } from '../../core/files/fileLock'
import { freeName, MAX_NEW_NAME_BYTES, namesIn } from '../../core/files/freeName'
import { exists, renameToFree } from '../../core/files/rename'
import { cutToBytes, parseTempName, tempTail } from '../../core/files/writeAtomic'
import { writeHouseCopy } from '../../core/house/copyRecord'
import {
  assembleBook,
  assertStaysPrivate,
  filesOfText,
  gatherBook,
  type Part,
  type Pictures,
  partDigest,
  pictureName,
  privatePicturesOf,
  readPart,
  splitPart,
  type WholeBook,
  withLocalKeys,
} from '../../core/house/partFiles'
import { currentEditorReview } from '../../core/reviews/conversations'
import type { ProjectRecord } from '../../shared/book/project'
import { errorText, refuse } from '../../shared/errors'
import { fileStamp, safeFileName } from '../../shared/exchange/pack'
import { cleanPartVersion, type HouseCopy, heldParts } from '../../shared/house/houseCopy'
import { type HouseRef, houseSaid } from '../../shared/house/houseName'
import type { HousePartState } from '../../shared/house/records'
import { eachPart, HOUSE_PARTS, type HousePart, PART_LABELS, type PartVersions } from '../../shared/house/vocabulary'
import { compact } from '../../shared/values'
import { newBooksFolder } from '../book/dialogs'
import { type HouseBackend, partPath, picturePath } from './backend'
import { goOnFrom } from './holding'
import { bookOf, type House, houseFolder, houseOf, placeOf } from './house'

/** Leaves room in a folder's name for the id, the time it was set aside, and a number. */
const TITLE_BYTES = MAX_NEW_NAME_BYTES - 50
const STAGING = '.new-copy'

export async function statesOf(backend: HouseBackend, bookId: string): Promise<HousePartState[]> {
  const states = await backend.state(bookId)
  return states.length > 0 ? states : refuse('You are not on this book.')
}

export async function fetchPart(backend: HouseBackend, part: HousePart, path: string): Promise<Part> {
  return readPart(part, await backend.download(path))
}

/** `standIn` is the same version as a copy has it, in case the stored one is damaged. */
async function fetchNewest(backend: HouseBackend, state: HousePartState, standIn?: Part): Promise<Part> {
  const { part, version, versionPath, versionBy } = state
  if (!version || !versionPath) refuse(`The ${part} of this book has no saved version yet.`)
  const label = PART_LABELS[part]
  return readPart(part, await backend.download(versionPath)).catch(
    (failure) =>
      standIn ??
      refuse(
        `${errorText(failure)} Version ${version} of the ${label} was saved by ${versionBy || 'someone else'}, who can mend it by checking the ${label} out and in again on the same computer.`,
      ),
  )
}

/** The newest version of every part. */
export async function fetchMaster(backend: HouseBackend, bookId: string, states: readonly HousePartState[]) {
  const parts = await Promise.all(states.map((state) => fetchNewest(backend, state)))
  return gatherBook(bookId, parts, pictureFetcher(backend, bookId))
}

/**
 * The part as a check-in sends it: without the pictures that only private pages show. Those that the version at
 * `basePath` has are the house's, though a journal may name them. The path is empty before the first version.
 */
export async function outgoingPart(backend: HouseBackend, folder: string, part: HousePart, basePath: string) {
  const mine = part === 'text' ? await privatePicturesOf(await loadProject(folder)) : []
  if (mine.length === 0 || !basePath) return splitPart(folder, part, mine)
  const inHouse = await readPart(part, await backend.download(basePath)).then(filesOfText, (): string[] => [])
  const leftOut = mine.filter((name) => !inHouse.includes(name))
  return splitPart(folder, part, leftOut)
}

/** Whether the copy has nothing in this part that the version at `path` lacks. */
export async function isSavedAs(backend: HouseBackend, folder: string, part: HousePart, path: string) {
  return isSamePart(await fetchPart(backend, part, path), await outgoingPart(backend, folder, part, path))
}

export function pictureFetcher(backend: HouseBackend, bookId: string, atHand?: Pictures) {
  return async (name: string): Promise<Buffer> => {
    const local = atHand?.get(name)
    if (local) return local
    const data = await backend.download(picturePath(bookId, name))
    if (pictureName(name, data) === name) return data
    return refuse('A picture on the server is not what its name says: the book was not opened.')
  }
}

/** The version that this checkout ended in, if it was checked in after all and only the answer was lost. */
export async function versionOfCheckout(backend: HouseBackend, bookId: string, part: HousePart, checkout: string) {
  return (await backend.versions(bookId, part)).find(({ path }) => path === partPath(bookId, part, checkout))
}

export function isSamePart(one: Part, other: Part): boolean {
  return partDigest(one) === partDigest(other)
}

/** A failure is only logged: the version stands without the mark. */
export async function markVersion(backend: HouseBackend, copy: HouseCopy, part: HousePart, version: number) {
  if (!copy.ai?.includes(part)) return
  await backend
    .versionWithAi(copy.bookId, part, version)
    .catch((failure) => console.error('house: could not mark the version as with AI:', failure))
}

export function versionsOf(states: readonly HousePartState[]): PartVersions {
  return eachPart(Object.fromEntries(states.map(({ part, version }) => [part, version])), cleanPartVersion)
}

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

const remove = (staging: string) => rm(staging, { recursive: true, force: true }).catch(() => {})

/** Fills a hidden folder beside `folder`, for `place` to rename. What a crash left half made goes with the next. */
export async function buildBeside(
  folder: string,
  fill: (staging: string) => Promise<unknown>,
  place = (staging: string) => renameToFree(staging, folder),
): Promise<void> {
  const parent = dirname(folder)
  for (const name of await namesIn(parent)) {
    const left = parseTempName(name)
    if (left?.target === STAGING && !isRunning(left.pid)) await remove(join(parent, name))
  }
  const staging = join(parent, `${STAGING}.${tempTail()}`)
  await mkdir(staging, { recursive: true })
  try {
    await fill(staging)
    await place(staging)
  } finally {
    await remove(staging)
  }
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
  if (await isSavedAs(backend, folder, part, path)) return 'saved'
  const stored = await fetchPart(backend, part, path)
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

const asidePrefix = (folder: string) => `${basename(folder)} (set aside `

/** The note comes first: `mendSetAside` knows unfinished work by the parts that the folder still holds. */
async function finishSetAside(house: House, aside: string, record: HouseCopy, lost: HousePart[]): Promise<void> {
  await house.places.remember('setAside', record.bookId, { folder: aside, parts: lost })
  await writeHouseCopy(aside, { ...record, held: {}, ai: undefined })
}

/** After a crash or a full disk in the middle of `setAside`: between its renames it is undone, after them finished. */
async function mendSetAside(house: House, bookId: string): Promise<void> {
  const folder = (await house.places.read()).copies[bookId]
  if (!folder) return
  for (const name of (await namesIn(dirname(folder))).filter((name) => name.startsWith(asidePrefix(folder)))) {
    const aside = join(dirname(folder), name)
    const record = await readHouseCopy(aside).catch(() => undefined)
    if (!record || heldParts(record).length === 0) continue
    if (await exists(folder)) {
      const now = await readHouseCopy(folder)
      const lost = heldParts(record).filter((part) => record.held[part] !== now?.held[part])
      await finishSetAside(house, aside, record, lost)
    } else await renameToFree(aside, folder)
  }
}

/** The old copy keeps its files under another name, and a new one takes its place, with the private pages. */
async function setAside(house: House, old: ProjectRecord, book: WholeBook, record: HouseCopy, lost: HousePart[]) {
  const { folder } = old
  const open = house.host.book
  const name = `${asidePrefix(folder)}${fileStamp(Date.now())})`
  const aside = join(dirname(folder), freeName(await namesIn(dirname(folder)), name, ''))

  async function fill(staging: string): Promise<void> {
    await assembleBook(staging, book)
    await writeHouseCopy(staging, record)
    const privateFiles = [...old.journal.map(({ file }) => file), ...(await privatePicturesOf(old))]
    for (const file of privateFiles) await cp(join(folder, file), join(staging, file), { force: false })
  }

  async function swap(staging: string): Promise<void> {
    // Windows cannot rename a folder that is being watched.
    const wasOpen = open.get()?.folder === folder
    if (wasOpen) open.set(undefined)
    try {
      await renameToFree(folder, aside)
      await renameToFree(staging, folder).catch(async (failure) => {
        await renameToFree(aside, folder)
        throw failure
      })
    } finally {
      if (wasOpen && !open.get()) open.set(await loadProject(folder))
    }
  }

  await buildBeside(folder, fill, swap)
  await finishSetAside(house, aside, old.house ?? record, lost)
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
  await buildBeside(made, (staging) => assembleBook(staging, book).then(() => writeHouseCopy(staging, record)))
  await house.places.remember('copies', bookId, made)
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
  if ((await house.places.read()).importing[bookId]) await house.places.forget('importing', [bookId])
  return house.open(folder)
}

/** Makes a book that the house handed back a book of the author's own, and opens it. */
export async function takeHandBack(house: House, bookId: string): Promise<ProjectRecord> {
  const { backend } = house
  const handed =
    (await backend.handBacks()).find((book) => book.bookId === bookId) ?? refuse('No such book was handed back to you.')
  const missing = HOUSE_PARTS.filter((wanted) => !handed.parts.some(({ part }) => part === wanted))
  if (missing.length > 0)
    refuse(
      `The ${missing.join(', ')} of this book ${missing.length > 1 ? 'are' : 'is'} not on the server, so it cannot be put together here. Write to ${houseSaid(handed.houseName)}, or to Pellow Press’s support.`,
    )
  // Until then the server lets the author download nothing.
  await backend.handBackReceived(bookId)
  const parts = await Promise.all(handed.parts.map(({ part, path }) => fetchPart(backend, part, path)))
  const book = await gatherBook(randomUUID(), parts, pictureFetcher(backend, bookId))

  const parent = await newBooksFolder(house.host)
  const folder = join(parent, freeName(await namesIn(parent), safeFileName(handed.title), ''))
  await buildBeside(folder, (staging) => assembleBook(staging, book).then(() => loadProject(staging)))
  await house.places.remember('handed', bookId, folder)
  return house.open(folder)
}
