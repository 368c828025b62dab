// What this computer remembers for each account, such as where its copies are: a few maps of one file.

import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { recordStore } from '../../core/files/recordStore'
import { asRecord } from '../../shared/values'
import type { Host } from '../host'

type Maps = Record<string, Record<string, unknown>>

/**
 * One account's maps in a file that has those of every account. A file that cannot be read just now is refused, since a
 * place that seems to be missing leads to a second copy, without the work in the first.
 */
export interface AccountMaps<Own extends Maps> {
  read(): Promise<Own>
  readOthers(): Promise<Own[]>
  remember<Kind extends keyof Own>(kind: Kind, key: string, value: Own[Kind][string]): Promise<void>
  forget(kind: keyof Own, keys: readonly string[]): Promise<void>
}

/** Of the account that is signed in now, also when another has signed in by the time of a call. */
export function accountMaps<Own extends Maps>(
  { env, account }: Pick<Host, 'env' | 'account'>,
  file: string,
  clean: (stored: unknown) => Own,
): AccountMaps<Own> {
  const store = recordStore(join(env.dataFolder, file), { clean: asRecord })
  const whose = Promise.all([account.userId(), account.profileKey()]).then(([id, email]) => id ?? email)

  /**
   * The maps at the top of the file are those of the account that wrote last, and `others` has the rest. Shared maps
   * would open one editor's copy for the next, or lay a given book over its giver's.
   */
  function split(stored: Record<string, unknown>, account: string) {
    const writer = typeof stored.account === 'string' ? stored.account : account
    const { [account]: own, ...others } = { ...asRecord(stored.others), [writer]: clean(stored) }
    return { own: clean(own), others }
  }

  async function change(kind: keyof Own, changed: (map: Own[keyof Own]) => object): Promise<void> {
    const account = await whose
    await mkdir(env.dataFolder, { recursive: true })
    await store.update((stored) => {
      const { own, others } = split(stored, account)
      return { ...own, [kind]: changed(own[kind]), account, others }
    })
  }

  return {
    read: async () => split(await store.readOrRefuse(), await whose).own,
    readOthers: async () => Object.values(split(await store.readOrRefuse(), await whose).others).map(clean),
    remember: (kind, key, value) => change(kind, (map) => ({ ...map, [key]: value })),
    forget: (kind, keys) =>
      change(kind, (map) => Object.fromEntries(Object.entries(map).filter(([key]) => !keys.includes(key)))),
  }
}

/** For a map whose values are more than a text. */
export function cleanEach<T>(map: unknown, clean: (value: unknown) => T): Record<string, T> {
  return Object.fromEntries(Object.entries(asRecord(map)).map(([key, value]) => [key, clean(value)]))
}
