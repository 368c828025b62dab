// What the area reads beside the dashboard. A failure counts as nothing found.

import { type DependencyList, useEffect } from 'react'
import type { ExchangePerson } from '../../../shared/exchange/people'
import { perAccount } from '../../root/areaState'
import { type Loaded, loadedState } from '../../root/keepLoaded'
import type { Root } from '../../root/store'
import { useRoot } from '../../root/useRoot'
import { exchangeDashboardOf } from '../state'

const booksOf = (root: Root) => exchangeDashboardOf(root).value?.books ?? []

/** By the ids of the account's own books. */
export const peopleOf = loadedState(async (root): Promise<Record<string, ExchangePerson[]>> => {
  const own = booksOf(root).filter(({ mine }) => mine)
  const entries = own.map(async ({ id }) => [id, await root.api.exchangePeopleOf(id).catch(() => [])])
  return Object.fromEntries(await Promise.all(entries))
}, perAccount)

export const copiesHereOf = loadedState(({ api }) => api.exchangeCopiesHere().catch(() => undefined), perAccount)

/** By book id, the shelf's own folder of each book that is shared with this account but has no version yet. */
export const ownFoldersOf = loadedState(async (root) => {
  const ids = booksOf(root).flatMap(({ id, mine, versions }) => (mine || versions.length > 0 ? [] : id))
  return ids.length > 0 ? root.api.exchangeOnShelf(ids).catch(() => undefined) : undefined
}, perAccount)

export const editingFolderOf = loadedState(({ api }) => api.editingFolder(), perAccount)

/** Loads with each new dashboard. Unlike `useAwaited` it keeps the old value meanwhile, so the rows do not flicker. */
export function useWithDashboard<T>(stateOf: (root: Root) => Loaded<T>, deps: DependencyList = []): T | undefined {
  const { value, reload } = useRoot(stateOf)
  const dashboard = useRoot((root) => exchangeDashboardOf(root).value)
  useEffect(() => void reload(), [reload, dashboard, ...deps])
  return value
}
