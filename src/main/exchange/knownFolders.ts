// exchange.json: where this computer has the books that take part in the exchange. An entry is only a hint, so check
// the folder before using it.

import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { recordStore } from '../../core/files/recordStore'
import { asRecord, asTexts } from '../../shared/values'
import type { Host } from '../host'

interface Known {
  /** From a book id to the folder of the user's own copy. */
  books: Record<string, string>
  /** From a hand-off id to the folder of the editor's copy. */
  versions: Record<string, string>
  /** From a book id to the user id of the editor who gave it. */
  givers: Record<string, string>
}

export interface KnownFolders {
  read(): Promise<Known>
  remember(kind: keyof Known, key: string, value: string): Promise<void>
  forget(kind: keyof Known, keys: readonly string[]): Promise<void>
}

function cleanKnown(value: unknown): Known {
  const { books, versions, givers } = asRecord(value)
  return { books: asTexts(books), versions: asTexts(versions), givers: asTexts(givers) }
}

/**
 * The maps at the top of the file are those of the account that wrote last, and `others` has the rest. Shared maps
 * would open one editor's copy for the next, or lay a given book over its giver's.
 */
function split(stored: Record<string, unknown>, account: string) {
  const writer = typeof stored.account === 'string' ? stored.account : account
  const { [account]: own, ...others } = { ...asRecord(stored.others), [writer]: cleanKnown(stored) }
  return { own: cleanKnown(own), others }
}

/** Of the account that is signed in now, also when another has signed in by the time of a call. */
export function knownFolders({ env, account }: Pick<Host, 'env' | 'account'>): KnownFolders {
  const store = recordStore(join(env.dataFolder, 'exchange.json'), { clean: asRecord })
  const whose = Promise.all([account.userId(), account.profileKey()]).then(([id, email]) => id ?? email)

  async function change(kind: keyof Known, changed: (map: Record<string, string>) => object): Promise<void> {
    const account = await whose
    await mkdir(env.dataFolder, { recursive: true })
    await store.update((stored) => {
      const { own, others } = split(stored, account)
      return { ...own, [kind]: changed(own[kind]), account, others }
    })
  }

  return {
    read: async () => split(await store.read(), await whose).own,
    remember: (kind, key, value) => change(kind, (map) => ({ ...map, [key]: value })),
    forget: (kind, keys) =>
      change(kind, (map) => Object.fromEntries(Object.entries(map).filter(([key]) => !keys.includes(key)))),
  }
}
