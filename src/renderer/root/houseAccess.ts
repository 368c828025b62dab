// What this account has to do with publishing houses, as the server told it last. `house` keeps it loaded.

import { mergeHouses, NO_HOUSE_ACCESS } from '../../shared/house/access'
import { perAccount } from './areaState'
import { loadedState } from './keepLoaded'
import type { Root } from './store'

export const loadedHouseAccessOf = loadedState(async ({ api }) => {
  const access = await api.houseAccess()
  return { access, houses: mergeHouses(access) }
}, perAccount)

export const houseAccessOf = (root: Root) => loadedHouseAccessOf(root).value?.access ?? NO_HOUSE_ACCESS

/** The open copy came from a house that has since handed the book back. Nothing more is returned from it. */
export function copyClosed(root: Root): boolean {
  const house = root.project?.handoff?.house
  return !!house && houseAccessOf(root).closed.includes(house.bookId)
}
