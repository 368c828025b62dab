// The books on the account's shelf, as its settings keep them.

import { MAX_SHELF } from '../../shared/shelf/shelf'
import type { SettingsStore } from '../settings/settingsStore'

/** A book that is new to the shelf goes first; one that is on it keeps its place. */
export async function rememberBook(settings: SettingsStore, folder: string): Promise<void> {
  await settings.update((stored) => {
    const shelf = stored.shelf.includes(folder) ? stored.shelf : [folder, ...stored.shelf].slice(0, MAX_SHELF)
    const opened = Object.entries({ ...stored.shelfOpened, [folder]: Date.now() })
    return { shelf, shelfOpened: Object.fromEntries(opened.filter(([book]) => shelf.includes(book))) }
  })
}

/** After a book's folder got another name. */
export async function moveOnShelf(settings: SettingsStore, from: string, to: string): Promise<void> {
  const follow = (folder: string) => (folder === from ? to : folder)
  await settings.update(({ shelf, shelfOpened = {}, lastFolder }) => ({
    shelf: shelf.map(follow),
    shelfOpened: Object.fromEntries(Object.entries(shelfOpened).map(([folder, at]) => [follow(folder), at])),
    lastFolder: lastFolder && follow(lastFolder),
  }))
}
