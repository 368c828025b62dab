// Which checkout a copy holds, and which versions are its own work.

import { updateHouseCopy } from '../../core/house/copyRecord'
import { type Part, partDigest } from '../../core/house/partFiles'
import { Unreachable } from '../../shared/account/accountError'
import type { SavedPart } from '../../shared/channels/house'
import { refuse } from '../../shared/errors'
import type { HousePart } from '../../shared/house/vocabulary'
import type { HouseBackend } from './backend'
import type { House } from './house'

export async function stateOf(backend: HouseBackend, bookId: string, part: HousePart) {
  return (await backend.state(bookId)).find((state) => state.part === part)
}

export function hold(folder: string, part: HousePart, checkout: string | undefined, version: number) {
  return updateHouseCopy(folder, (copy) => ({
    ...copy,
    held: { ...copy.held, [part]: checkout },
    versions: { ...copy.versions, [part]: version },
  }))
}

/** A checkout that the server shows as mine counts, whatever became of the answer. */
export function takePart(backend: HouseBackend, bookId: string, part: HousePart): Promise<string> {
  return backend.checkOut(bookId, part).catch(async (failure) => {
    const state = await stateOf(backend, bookId, part).catch(() => undefined)
    return state?.myCheckout ?? Promise.reject(failure)
  })
}

/** Lets the copy go on from the version that it saved. Fails when another came between, which it would overwrite. */
export async function holdAgain(backend: HouseBackend, folder: string, bookId: string, { part, version }: SavedPart) {
  const checkout = await takePart(backend, bookId, part)
  if ((await stateOf(backend, bookId, part))?.version !== version) {
    await backend.letGo(checkout)
    refuse('Someone else has saved a version since.')
  }
  await hold(folder, part, checkout, version)
}

/** A part's checkout, as a copy holds it. */
export interface Held {
  bookId: string
  part: HousePart
  checkout: string
}

/** An account's checkout is held by its copies on all of its computers, so a stored file may be another copy's work. */
export function uploadsOf({ places, uploaded }: House, { bookId, part, checkout }: Held) {
  const key = `${bookId}/${part}`
  const entryOf = (content: Part) => `${checkout} ${partDigest(content)}`
  const tried = async () => ((await places.read()).uploads[key] ?? []).filter((entry) => entry.startsWith(checkout))
  return {
    async add(content: Part): Promise<void> {
      uploaded.add(entryOf(content))
      await places.remember('uploads', key, [...new Set([...(await tried()), entryOf(content)])])
    },
    has: async (content: Part) => uploaded.has(entryOf(content)) || (await tried()).includes(entryOf(content)),
  }
}

/** A version and what it holds. A stored file is never replaced, so after a broken attempt it lacks later work. */
export interface Saved {
  version: number
  stored: Part
}

/**
 * Lets a copy hold a part again whose checkout ended in this version, so that later work can follow it. False when the
 * version is the work of another copy, when a newer one would be undone, and when the part is not free.
 */
export async function goOnFrom(house: House, folder: string, held: Held, saved: Saved, newest = 0): Promise<boolean> {
  if (newest > saved.version || !(await uploadsOf(house, held).has(saved.stored))) return false
  return holdAgain(house.backend, folder, held.bookId, { part: held.part, version: saved.version }).then(
    () => true,
    (failure) => (failure instanceof Unreachable ? Promise.reject(failure) : false),
  )
}
