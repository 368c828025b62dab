// What the houses mean for the signed-in account: its access, its work on each book, and whether its AI app may help.

import { readHouseCopy } from '../../core/book/readProject'
import { Unreachable } from '../../shared/account/accountError'
import { type HouseAccess, NO_HOUSE_ACCESS } from '../../shared/house/access'
import { houseSaid } from '../../shared/house/houseName'
import { type MyBookRecord, myWorkOf, type WaitingForMe, waitingForMe } from '../../shared/house/myWork'
import type { HouseAiPermission } from '../../shared/house/records'
import { groupBy } from '../../shared/values'
import type { ConnectorState } from '../ai/connectorState'
import { type House, myId, placeOf } from './house'

const AI_CACHE_MS = 60_000

/**
 * Claiming comes first and is waited for, so the books listed afterwards include what it added. A
 * failed claim, or failed lists of invitations and hand-backs, leave the rest standing; without
 * the houses or the books the whole call fails.
 */
export async function houseAccess(house: House): Promise<HouseAccess> {
  const { backend } = house
  if (!(await myId(backend))) return NO_HOUSE_ACCESS
  await backend.claimMyBooks().catch(() => {})
  const [houses, books, invited, handBacks] = await Promise.all([
    house.myHouses(true),
    backend.books(),
    backend.invitations().catch(() => []),
    backend.handBacks().catch(() => []),
  ])
  const written = books.filter(({ myRoles }) => myRoles.includes('author'))
  // One entry for each house: two books written for the same house give one entry with `books` at
  // 2, named after the first of them.
  const authorOf = Array.from(
    groupBy(written, (book) => book.house),
    ([id, books]) => ({ id, name: houseSaid(books[0].houseName), books: books.length }),
  )
  const handedBack = await Promise.all(
    handBacks.map(async ({ parts: _, ...book }) => ({
      ...book,
      here: (await placeOf(house, 'handed', book.bookId)) ?? null,
    })),
  )
  return { houses, authorOf, invited, handedBack, closed: books.flatMap((book) => (book.handedBackAt ? book.id : [])) }
}

/** Null on a server that does not plan part by part. */
export async function myRecords({ backend, places }: House, houseId: string): Promise<MyBookRecord[] | null> {
  // An empty house id is passed on as undefined.
  const [records, me, { copies, taking }] = await Promise.all([
    backend.records(houseId || undefined),
    myId(backend),
    places.read(),
  ])
  if (!records) return null
  return Promise.all(
    records.map(async (record) => {
      const folder = copies[record.id]
      // A copy that cannot be read counts as no copy, so one damaged folder does not cost the
      // account its whole list.
      const copy = folder ? await readHouseCopy(folder).catch(() => undefined) : undefined
      return { ...record, mine: myWorkOf(record, me, copy, taking[record.id]) }
    }),
  )
}

export async function waitingBooks(house: House): Promise<WaitingForMe[]> {
  const houses = await house.myHouses()
  const records = await Promise.all(houses.map(async ({ id }) => (await myRecords(house, id)) ?? []))
  return waitingForMe(records.flat(), houses)
}

/** Remembers each book's last AI permission, and tells the connector which copies are open to it. */
export function makeAiPermissions(setConnectorHouseAi: ConnectorState['setConnectorHouseAi']) {
  // There is one note for each book, whoever was signed in, so `who` must be compared before a
  // note is used.
  const aiOn = new Map<string, { who: string; folder: string; allowed: boolean; at: number }>()

  async function noteAi(house: House, bookId: string, permission: HouseAiPermission | null): Promise<void> {
    const folder = (await house.places.read()).copies[bookId] ?? ''
    const who = await myId(house.backend)
    aiOn.set(bookId, { who, folder, allowed: !!(who && folder && permission?.allowed), at: Date.now() })
    // The connector gets the full list each time, not a change to it. Books noted earlier for the
    // same account stay in; another account's drop out.
    await setConnectorHouseAi(
      [...aiOn.values()].flatMap((note) => (note.allowed && note.who === who ? note.folder : [])),
    )
  }

  async function houseAiOf(house: House, bookId: string): Promise<HouseAiPermission | null> {
    const permission = await house.backend.aiOf(bookId).catch(async (failure) => {
      // A refusal withdraws the copy from the connector before the error goes on. A lost
      // connection says nothing about permission, so the last note stands.
      if (!(failure instanceof Unreachable)) await noteAi(house, bookId, null)
      throw failure
    })
    await noteAi(house, bookId, permission)
    return permission
  }

  /** Fails only with `Unreachable`, which is no answer either way. */
  async function houseAiAllowed(house: House, bookId: string): Promise<boolean> {
    const note = aiOn.get(bookId)
    // A note serves only the account it was made for, and for less than a minute: at 59,999 ms it
    // still answers, at 60,000 ms the server is asked again.
    if (note?.who === (await myId(house.backend)) && Date.now() - note.at < AI_CACHE_MS) return note.allowed
    try {
      return !!(await houseAiOf(house, bookId))?.allowed
    } catch (failure) {
      if (failure instanceof Unreachable) throw failure
      return false
    }
  }

  return { houseAiOf, houseAiAllowed }
}
