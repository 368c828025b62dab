// The versions of a book's parts that the house has: fetched, and compared with what a copy holds.

import { loadProject } from '../../core/book/loadProject'
import {
  filesOfText,
  gatherBook,
  type Part,
  type Pictures,
  partDigest,
  pictureName,
  privatePicturesOf,
  readPart,
  splitPart,
} from '../../core/house/partFiles'
import { errorText, refuse } from '../../shared/errors'
import { cleanPartVersion, type HouseCopy } from '../../shared/house/houseCopy'
import type { HousePartState } from '../../shared/house/records'
import { eachPart, type HousePart, PART_LABELS, type PartVersions } from '../../shared/house/vocabulary'
import { type HouseBackend, partPath, picturePath } from './backend'

export async function statesOf(backend: HouseBackend, bookId: string): Promise<HousePartState[]> {
  const states = await backend.state(bookId)
  return states.length > 0 ? states : refuse('You are not on this book.')
}

export async function fetchPart(backend: HouseBackend, part: HousePart, path: string): Promise<Part> {
  return readPart(part, await backend.download(path))
}

/** `standIn` is the same version as a copy has it, in case the stored one is damaged. */
export async function fetchNewest(backend: HouseBackend, state: HousePartState, standIn?: Part): Promise<Part> {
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
