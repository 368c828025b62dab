// What one house request works with: the backend and this computer's folders, both of the account that made it.

import { join } from 'node:path'
import { exists } from '../../core/files/exists'
import { BOOK_FILE } from '../../shared/book/folders'
import type { SetAsideNote } from '../../shared/channels/house'
import { type HouseRef, houseFolderName } from '../../shared/house/houseName'
import type { HouseBook, HouseMembership } from '../../shared/house/records'
import { type HousePart, isHousePart } from '../../shared/house/vocabulary'
import { asList, asRecord, asText, asTextList, asTexts } from '../../shared/values'
import { type AccountMaps, accountMaps, cleanEach } from '../exchange/accountMaps'
import { type Exchange, inExchange } from '../exchange/exchange'
import type { Host } from '../host'
import type { HouseBackend } from './backend'
import { fakeHouse } from './developmentHouse'
import { supabaseHouse } from './hostedHouse'

/** house-places.json. Every map but `uploads` goes by the house book's id. */
type Places = {
  copies: Record<string, string>
  /** The author's own copy of the versions that the house sent. */
  author: Record<string, string>
  /** Where a book that was handed back was put. */
  handed: Record<string, string>
  /** The notes that the window has not read yet. */
  setAside: Record<string, SetAsideNote>
  /** Imports that have not ended, each with what was asked for. */
  importing: Record<string, string>
  /** Parts that this computer has asked for and its copy may not hold yet, since an answer was lost. */
  taking: Record<string, HousePart[]>
  /** By book and part: the part files that this computer has tried to upload for its latest checkout. */
  uploads: Record<string, string[]>
}

function cleanNote(stored: unknown): SetAsideNote {
  const { folder, parts } = asRecord(stored)
  return { folder: asText(folder), parts: asList(parts).filter(isHousePart) }
}

function cleanPlaces(stored: unknown): Places {
  const { copies, author, handed, setAside, importing, taking, uploads } = asRecord(stored)
  return {
    copies: asTexts(copies),
    author: asTexts(author),
    handed: asTexts(handed),
    setAside: cleanEach(setAside, cleanNote),
    importing: asTexts(importing),
    taking: cleanEach(taking, (parts) => asList(parts).filter(isHousePart)),
    uploads: cleanEach(uploads, asTextList),
  }
}

export interface House extends Pick<Exchange, 'host' | 'open'> {
  /** Refuses every call once the account has changed. */
  backend: HouseBackend
  places: AccountMaps<Places>
  /** What this run has added to `places.uploads`, which a full disk may have kept out of the file. */
  uploaded: Set<string>
  /** Cached for the account, unless `fresh`. */
  myHouses(fresh?: boolean): Promise<HouseMembership[]>
}

/** Runs one request. Neither its result nor its failure reaches another account. */
export type InHouse = <T>(work: (house: House) => T | Promise<T>) => Promise<T>

/** Neither implementation remembers anything, so one backend serves every account of the run. */
export function houseBackend({ env, account }: Pick<Host, 'env' | 'account'>): HouseBackend {
  const fake = account.fakeAccount()
  return fake ? fakeHouse(env.fakeServerFolder, fake.email, env.switches) : supabaseHouse(account)
}

/** Seen by another account, every checkout would look as if it had been taken back. */
function backendFor({ host, assertSameAccount }: Exchange): HouseBackend {
  const operations = Object.entries(houseBackend(host)).map(([name, operation]) => [
    name,
    async (...args: unknown[]) => {
      assertSameAccount()
      const answer = await operation(...args)
      assertSameAccount()
      return answer
    },
  ])
  return Object.fromEntries(operations)
}

/** Empty while nobody is signed in. */
export async function myId(backend: HouseBackend): Promise<string> {
  return (await backend.me().catch(() => null))?.id ?? ''
}

export function makeInHouse(host: Host): InHouse {
  let cached: { me: string; houses: HouseMembership[] } | undefined
  const uploaded = new Set<string>()

  async function myHouses(backend: HouseBackend, fresh?: boolean): Promise<HouseMembership[]> {
    const me = await myId(backend)
    if (fresh || cached?.me !== me) cached = { me, houses: me ? await backend.myHouses() : [] }
    return cached.houses
  }

  return (work) =>
    inExchange(host, (exchange) => {
      const backend = backendFor(exchange)
      const places = accountMaps(host, 'house-places.json', cleanPlaces)
      const ownHouses = (fresh?: boolean) => myHouses(backend, fresh)
      return work({ host, open: exchange.open, backend, places, uploaded, myHouses: ownHouses })
    })
}

export async function myHouse({ myHouses }: House, id: unknown): Promise<HouseRef | undefined> {
  const isIt = (house: HouseRef) => house.id === asText(id)
  return (await myHouses()).find(isIt) ?? (await myHouses(true)).find(isIt)
}

export async function houseOf(house: House, book: HouseBook): Promise<HouseRef> {
  return (await myHouse(house, book.house)) ?? { id: book.house, name: book.houseName, owner: !book.house }
}

export async function bookOf(backend: HouseBackend, id: string): Promise<HouseBook | undefined> {
  return (await backend.books()).find((book) => book.id === id)
}

/** The folder of a house's copies. */
export function houseFolder({ host }: House, of: HouseRef | undefined): string {
  return join(host.env.dataFolder, ...houseFolderName(of))
}

/** Undefined also when the folder no longer holds a book. */
export async function placeOf({ places }: House, kind: 'copies' | 'author' | 'handed', bookId: string) {
  const folder = (await places.read())[kind][bookId]
  return folder && (await exists(join(folder, BOOK_FILE))) ? folder : undefined
}
