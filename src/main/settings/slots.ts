// The settings file as it is stored: never cleaned, so that what this version does not know stays as it is.

import { cleanProfile, MAX_EMAIL } from '../../shared/account/profile'
import { ACCOUNT_KEYS, SERVER_KEYS, type SettingsPatch } from '../../shared/settings/settings'
import { asList, asRecord, asText, compact, isRecord } from '../../shared/values'

/** The slot of a build without accounts. An account's is its address in lower case. */
export const LOCAL_SLOT = 'local'
/** The slot while nobody is signed in. */
export const NOBODY_SLOT = ''

export type Keys = Record<string, unknown>

export interface Stored {
  top: Keys
  slots: ReadonlyMap<string, Keys>
}

export function toStored({ accounts, ...top }: Keys): Stored {
  const slots = Object.entries(asRecord(accounts)).filter(
    (entry): entry is [string, Keys] => entry[0].length <= MAX_EMAIL && isRecord(entry[1]),
  )
  return { top, slots: new Map(slots) }
}

export function fromStored({ top, slots }: Stored): Keys {
  return { ...top, accounts: Object.fromEntries(slots) }
}

function without(keys: Keys, names: readonly string[]): Keys {
  return Object.fromEntries(Object.entries(keys).filter(([name]) => !names.includes(name)))
}

function split(keys: Keys): { computer: Keys; account: Keys } {
  const computer = without(keys, ACCOUNT_KEYS)
  return { computer, account: without(keys, Object.keys(computer)) }
}

function withSlot({ top, slots }: Stored, slot: string, keys: Keys): Stored {
  return { top, slots: new Map(slots).set(slot, keys) }
}

/** The computer's keys and those of one slot. */
export function keysFor({ top, slots }: Stored, slot: string): Keys {
  return { ...split(top).computer, ...slots.get(slot) }
}

export function patched({ top, slots }: Stored, slot: string, patch: SettingsPatch): Stored {
  const { computer, account } = split(patch)
  const stored = { top: compact({ ...top, ...computer }), slots }
  return Object.keys(account).length ? withSlot(stored, slot, compact({ ...slots.get(slot), ...account })) : stored
}

/**
 * Before accounts existed, their keys were stored at the top level. They move into the slot when its owner signs in.
 */
export function moveLegacyTo(stored: Stored, slot: string): Stored {
  const { computer: top, account: left } = split(stored.top)
  if (!Object.keys(left).length || slot === NOBODY_SLOT) return stored
  if (slot !== LOCAL_SLOT) {
    const owner = asText(top.legacyOwner) || cleanProfile(top.profile).email || slot
    if (owner !== slot) return stored
    top.legacyOwner = slot
  }
  return withSlot({ top, slots: stored.slots }, slot, { ...left, ...stored.slots.get(slot) })
}

/** Ties a slot to the backend's user id, which stays the same when the account's address changes. */
export function tieToAccount(stored: Stored, slot: string, accountId: string): Stored {
  const own = stored.slots.get(slot) ?? {}
  if (own.accountId === accountId) return stored
  // Another account now has this address. The shelf and the looks stay; what the backend said of the old one goes.
  if (own.accountId) return withSlot(stored, slot, { ...without(own, SERVER_KEYS), accountId })
  const former = [...stored.slots].find(([name, keys]) => name !== LOCAL_SLOT && keys.accountId === accountId)?.[1]
  if (!former || slot === LOCAL_SLOT || asList(own.shelf).length) return withSlot(stored, slot, { ...own, accountId })
  // An empty shelf under the new address must not hide the books of the old one.
  return withSlot(stored, slot, { ...former, ...without(own, ['shelf']), accountId })
}
