// The houses that this account has to do with, the chosen one, and what another screen asks of its House Library.

import { type HouseListEntry, houseAreaTitle, houseRows, housesShown, pickHouse } from '../../shared/house/access'
import { houseSaid } from '../../shared/house/houseName'
import type { WaitingForMe } from '../../shared/house/myWork'
import { isManagerRole } from '../../shared/house/vocabulary'
import { readLocal, writeLocal } from '../design/localStorage'
import { areaState, perAccount } from '../root/areaState'
import { follow, listen } from '../root/follow'
import { houseAccessOf, loadedHouseAccessOf } from '../root/houseAccess'
import { keepLoaded, loadedState } from '../root/keepLoaded'
import { isNavArea } from '../root/navAreas'
import { type AreaNav, chooseRow } from '../root/navigation'
import { latest, type Root, type RootStore } from '../root/store'
import { viewOf } from '../root/view'
import { flashFor } from './flashes'

const HOUSE_REFRESH_MS = 300_000
const REFRESH_ON_FOCUS_MS = 60_000
const CHOICE_KEY = 'house-now'

const NOTHING_WAITING: WaitingForMe[] = []
const NO_HOUSES: HouseListEntry[] = []

const loadedWaitingOf = loadedState(
  async (root) => (onHouseTeam(root) ? root.api.houseWaitingForMe() : NOTHING_WAITING),
  perAccount,
)

/** The house books that wait for this account. */
export const houseWaitingOf = (root: Root) => loadedWaitingOf(root).value ?? NOTHING_WAITING

/** The house access has been answered or refused since the sign-in. */
export function houseLoaded(root: Root): boolean {
  const { value, problem } = loadedHouseAccessOf(root)
  return !!value || problem !== null
}

function onHouseTeam(root: Root): boolean {
  return root.account.signedIn && houseAccessOf(root).houses.length > 0
}

/** After anything that changes the account's houses or its work in them. Never rejects. */
export async function reloadHouseAccess(root: Root): Promise<void> {
  const now = latest(root)
  if (now.account.signedIn) await loadedHouseAccessOf(now).reload()
}

/** Whatever the view. */
export const allHousesOf = (root: Root) => loadedHouseAccessOf(root).value?.houses ?? NO_HOUSES

/** The houses that the current view shows. The entries may be made afresh, so select them with `useRootData`. */
export function housesOf(root: Root): HouseListEntry[] {
  return housesShown(allHousesOf(root), root.account, viewOf(root), root.api.managesHouses)
}

export const houseChoiceOf = areaState<{ id: string | null; choose(id: string): void }>(({ set }) => ({
  id: readLocal(CHOICE_KEY),
  choose(id) {
    set({ id })
    writeLocal(CHOICE_KEY, id)
  },
}))

export const chosenHouseOf = (root: Root) => pickHouse(housesOf(root), houseChoiceOf(root).id)

/** The account manages the chosen house's books, and this edition is the one that they are managed in. */
export function managesHere(root: Root): boolean {
  return root.api.managesHouses && !!chosenHouseOf(root)?.roles.some(isManagerRole)
}

function houseOffered(root: Root): boolean {
  const house = chosenHouseOf(root)
  return root.account.on && !!house && (house.roles.length > 0 || house.authorBooks > 0)
}

export const houseNav: AreaNav = {
  tab(root) {
    const name = chosenHouseOf(root)?.name
    return { label: houseSaid(name), title: houseAreaTitle(name), badge: houseWaitingOf(root).length || undefined }
  },
  offered: houseOffered,
  instead: (root) => (!houseOffered(root) && (houseLoaded(root) || !root.account.signedIn) ? 'dashboard' : undefined),
  rows: (root) => houseRows(chosenHouseOf(root), root.api.managesHouses),
}

interface LibraryErrand {
  /** A folder of the shelf, to be chosen in the form that puts a book in the House Library. */
  pick?: string
  /** The id of a book whose row is to be unfolded. */
  unfold?: string
}

/** What another screen has sent the House Library to do. The library clears it when it has done it. */
export const libraryErrandOf = areaState<LibraryErrand & { set(errand: LibraryErrand): void }>(
  ({ set }) => ({ set }),
  perAccount,
)

export function showHouseBook(root: Root, bookId: string, house: string): Promise<void> {
  if (housesOf(root).some(({ id }) => id === house)) houseChoiceOf(root).choose(house)
  libraryErrandOf(root).set({ unfold: bookId })
  return chooseRow(root, 'managed', 'library')
}

/** Offer it only while `managesHere`. */
export function putInHouse(root: Root, folder: string): Promise<void> {
  libraryErrandOf(root).set({ pick: folder })
  return chooseRow(root, 'managed', 'library')
}

export function startHouse(store: RootStore) {
  const root = store.getState
  let lastFocusLoad = 0

  function onFocus(): void {
    // An author's copy learns from the house access that its book was handed back.
    const wanted = onHouseTeam(root()) || !!root().project?.handoff?.house
    if (!wanted || Date.now() - lastFocusLoad < REFRESH_ON_FOCUS_MS) return
    lastFocusLoad = Date.now()
    void reloadHouseAccess(root())
  }

  return [
    keepLoaded(store, loadedHouseAccessOf, {
      when: ({ account, area }) => account.signedIn && (isNavArea(area) ? area : 'book'),
      everyMs: (root) => onHouseTeam(root) && HOUSE_REFRESH_MS,
    }),
    follow(
      store,
      (root) => [loadedHouseAccessOf(root).value],
      ([answer]) => answer && loadedWaitingOf(root()).reload(),
    ),
    listen('focus', onFocus),
    root().api.onHouseAiArrived(({ bookId, project, said }) => {
      root().bookSession.adoptProject(project)
      flashFor(root(), bookId, `${said} Saving a version or checking in sends it to the house, marked “with AI”.`)
    }),
  ]
}
