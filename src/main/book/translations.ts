// Keeps the translations of a book tied to it when its folder or its pages are renamed.

import { dirname, join } from 'node:path'
import { onOwnChange } from '../../core/book/settings/bookJsonFile'
import { followOriginal, followOriginalPages } from '../../core/book/translationLink'
import { namesIn } from '../../core/files/freeName'
import { makeQueue, mapFew } from '../../shared/queue'
import type { Host } from '../host'
import { logFailure } from '../logFailure'

async function followIn(folders: string[], follow: (folder: string) => Promise<void>): Promise<void> {
  await mapFew([...new Set(folders)], 8, (folder) => follow(folder).catch(logFailure))
}

/** A translation is made beside its original. One that the author has moved since is known from the shelf. */
export async function relinkTranslations({ settings }: Host, from: string, to: string): Promise<void> {
  const beside = (await namesIn(dirname(to))).map((name) => join(dirname(to), name))
  await followIn([...beside, ...(await settings.get()).shelf], (folder) => followOriginal(folder, from, to))
}

/** Pages are renamed by way of temporary names, so each step must be followed after the one before it. */
export function keepPagesLinked({ settings, beforeQuit }: Host): void {
  const inQueue = makeQueue()
  beforeQuit(() => inQueue(() => {}))
  onOwnChange(({ folder, renamed }) => {
    if (renamed.length === 0) return
    // Only the shelf: an edited heading renames its page, and the folder around the book may be large.
    inQueue(async () =>
      followIn((await settings.get()).shelf, (translation) => followOriginalPages(translation, folder, renamed)),
    ).catch(logFailure)
  })
}
