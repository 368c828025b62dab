// Keeps the translations of a book tied to it when its folder or its pages are renamed.

import { dirname, join } from 'node:path'
import { madeFolders } from '../../core/ai/madeTranslations'
import { onOwnChange } from '../../core/book/settings/bookJsonFile'
import { followOriginal, followOriginalPages } from '../../core/book/translationLink'
import { namesIn } from '../../core/files/freeName'
import { makeQueue, mapBooks } from '../../shared/queue'
import type { Host } from '../host'
import { logFailure } from '../logFailure'

async function followIn(folders: string[], follow: (folder: string) => Promise<void>): Promise<void> {
  await mapBooks([...new Set(folders)], (folder) => follow(folder).catch(logFailure))
}

/** A translation is made beside its original. One that the author has moved since is known from the shelf. */
export async function relinkTranslations(host: Host, from: string, to: string): Promise<void> {
  const beside = (await namesIn(dirname(to))).map((name) => join(dirname(to), name))
  await followIn([...beside, ...(await translationsOf(host))], (folder) => followOriginal(folder, from, to))
}

/** The connector's translations are on the shelf only once that was shown. */
async function translationsOf({ settings, env }: Pick<Host, 'settings' | 'env'>): Promise<string[]> {
  return [...(await settings.get()).shelf, ...((await madeFolders(env.dataFolder)) ?? [])]
}

/** Pages are renamed by way of temporary names, so each step must be followed after the one before it. */
export function keepPagesLinked(host: Host): void {
  const inQueue = makeQueue()
  host.beforeQuit(() => inQueue(() => {}))
  onOwnChange(({ folder, renamed }) => {
    if (renamed.length === 0) return
    // Only those: an edited heading renames its page, and the folder around the book may be large.
    inQueue(async () =>
      followIn(await translationsOf(host), (translation) => followOriginalPages(translation, folder, renamed)),
    ).catch(logFailure)
  })
}
