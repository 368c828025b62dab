// The houses that an account has to do with, and what the window offers of them.

import type { AccountStatus } from '../account/status'
import { isStaffView, mayChooseView, type View } from '../account/views'
import { houseSaid } from './houseName'
import type { HandBack, HouseInvitation, HouseMembership } from './records'

export interface HandedBackBook extends Omit<HandBack, 'parts'> {
  /** The folder that it has already been put into. */
  here: string | null
}

export interface HouseAccess {
  houses: HouseMembership[]
  /** The houses with books whose author I am, and how many. */
  authorOf: { id: string; name: string; books: number }[]
  invited: HouseInvitation[]
  handedBack: HandedBackBook[]
  /** The ids of my books that were handed back. */
  closed: string[]
}

export const NO_HOUSE_ACCESS: HouseAccess = { houses: [], authorOf: [], invited: [], handedBack: [], closed: [] }

/** Without roles when the account is only an author there. */
export interface HouseListEntry extends HouseMembership {
  authorBooks: number
}

/** Owned houses first, then by name. */
export function mergeHouses({ houses, authorOf }: Pick<HouseAccess, 'houses' | 'authorOf'>): HouseListEntry[] {
  const byId = new Map(houses.map((house) => [house.id, { ...house, name: houseSaid(house.name), authorBooks: 0 }]))
  for (const { id, name, books } of authorOf) {
    const house = byId.get(id) ?? { id, name: houseSaid(name), roles: [], owner: id === '' }
    byId.set(id, { ...house, authorBooks: books })
  }
  return [...byId.values()].sort((a, b) => Number(b.owner) - Number(a.owner) || a.name.localeCompare(b.name))
}

/** An account that has chosen not to look as staff sees only what a house shows its authors. */
export function housesShown(
  houses: HouseListEntry[],
  account: AccountStatus,
  view: View,
  managesHouses: boolean,
): HouseListEntry[] {
  if (!account.on || !mayChooseView(account) || isStaffView(view, managesHouses)) return houses
  return houses.filter(({ authorBooks }) => authorBooks > 0).map((house) => ({ ...house, roles: [] }))
}

export function pickHouse(houses: HouseListEntry[], chosen?: string | null): HouseListEntry | undefined {
  return houses.find(({ id }) => id === chosen) ?? houses[0]
}

interface HouseRow {
  id: 'library' | 'team' | 'mine'
  label: string
}

/** The rows of the chosen house's area. */
export function houseRows(house: HouseListEntry | undefined, managesHouses: boolean): HouseRow[] {
  const { roles = [], authorBooks = 0, name } = house ?? {}
  const rows: HouseRow[] = []
  if (roles.length > 0) rows.push({ id: 'library', label: 'House Library' })
  if (roles.includes('publisher') && managesHouses) rows.push({ id: 'team', label: 'Team' })
  if (authorBooks > 0 || roles.length === 0) rows.push({ id: 'mine', label: `From ${houseSaid(name)}` })
  return rows
}

export function houseAreaTitle(name: unknown): string {
  return `Books ${houseSaid(name)} manages: the House Library, the team, and versions the house sent you`
}
