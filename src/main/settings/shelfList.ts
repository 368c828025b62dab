// The books on the account's shelf, as its settings keep them. Entries are compared as exact strings.

import { rm } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { MADE_FILE, madeFolders } from '../../core/ai/madeTranslations'
import { bookName } from '../../core/book/readProject'
import { exists } from '../../core/files/exists'
import { isFolder } from '../../core/files/folders'
import { realOf } from '../../core/files/insideFolder'
import { findBooks } from '../../core/shelf/findBooks'
import { copyOf, identityOf, translationOf } from '../../core/shelf/summary'
import { refuse } from '../../shared/errors'
import { mapBooks } from '../../shared/queue'
import { tellingFolder } from '../../shared/shelf/placement'
import { MAX_SHELF, NOT_ON_SHELF } from '../../shared/shelf/shelf'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { bookFoldersOn, notSetAside, readBookFolders } from './bookFolders'
import type { SettingsStore } from './settingsStore'

type Shelf = Pick<Host, 'env' | 'settings'>

export async function onShelf(settings: SettingsStore, folder: string): Promise<boolean> {
  return (await settings.get()).shelf.includes(folder)
}

export async function assertOnShelf(settings: SettingsStore, folder: string): Promise<void> {
  if (!(await onShelf(settings, folder))) refuse(NOT_ON_SHELF)
}

/** What tells this book's folder from those of the shelf's other copies of it, such as a backup. */
export async function tellingFolderOf(settings: SettingsStore, folder: string): Promise<string | undefined> {
  const { shelf } = await settings.get()
  const books = (await mapBooks(shelf, identityOf)).filter((book) => book !== undefined)
  const book = books.find((book) => book.folder === folder)
  return book && tellingFolder(book, books)
}

/** The shelf's earlier versions of the editor's copy in this folder. */
async function olderCopies(settings: SettingsStore, folder: string): Promise<string[]> {
  const copy = await copyOf(folder)
  if (!copy) return []
  const { shelf } = await settings.get()
  const others = await mapBooks(shelf, copyOf)
  return shelf.filter((_, place) => others[place]?.book === copy.book && others[place].version < copy.version)
}

/** Gives a book that was moved to another folder its old place on the shelf. A disk that is away has moved nothing. */
async function followMoved(settings: SettingsStore, folder: string): Promise<void> {
  const { shelf } = await settings.get()
  if (shelf.includes(folder)) return
  for (const old of shelf) {
    if (basename(old) !== basename(folder) || bookName(old) !== bookName(folder)) continue
    const isGone = !(await exists(old).catch(() => true)) && (await isFolder(dirname(old)))
    if (isGone) return moveOnShelf(settings, old, folder)
  }
}

/** A book that is new to the shelf goes first; one that is on it keeps its place. */
export async function rememberBook({ env, settings }: Shelf, folder: string): Promise<void> {
  await notSetAside(env, folder).catch(logFailure)
  await followMoved(settings, folder)
  const older = await olderCopies(settings, folder)
  await settings.update((stored) => {
    const kept = stored.shelf.filter((book) => !older.includes(book))
    const shelf = kept.includes(folder) ? kept : [folder, ...kept].slice(0, MAX_SHELF)
    const opened = Object.entries({ ...stored.shelfOpened, [folder]: Date.now() })
    return { shelf, shelfOpened: Object.fromEntries(opened.filter(([book]) => shelf.includes(book))) }
  })
}

export async function forgetBook(settings: SettingsStore, folder: string): Promise<void> {
  await settings.update(({ shelf, lastFolder }) => ({
    shelf: shelf.filter((book) => book !== folder),
    lastFolder: lastFolder === folder ? undefined : lastFolder,
  }))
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

/** Searches the book folders and appends the new books to the shelf. Returns how many had room. */
export async function loadFoundBooks({ env, settings }: Shelf): Promise<number> {
  if (!bookFoldersOn(env)) return 0
  const found = await findBooks((await readBookFolders(env)).folders)
  // Both are read after the search, during which books may have been opened or removed.
  const { removed } = await readBookFolders(env)
  const newTo = (shelf: string[]) => {
    const known = new Set([...shelf, ...removed].map((folder) => resolve(folder)))
    return found.filter((folder) => !known.has(folder)).slice(0, MAX_SHELF - shelf.length)
  }
  for (const folder of newTo((await settings.get()).shelf)) await followMoved(settings, folder)
  if (newTo((await settings.get()).shelf).length === 0) return 0
  let added: string[] = []
  await settings.update(({ shelf }) => {
    added = newTo(shelf)
    return { shelf: [...shelf, ...added] }
  })
  return added.length
}

/** Shelves the translations that the AI connector has made of shelf books. It runs apart, and leaves a list of them. */
export async function shelveConnectorMade(host: Shelf): Promise<void> {
  const made = await madeFolders(host.env.dataFolder)
  if (!made) return
  const shelved = new Set(await Promise.all((await host.settings.get()).shelf.map(realOf)))
  for (const folder of made) {
    const real = await realOf(folder)
    if (!real || shelved.has(real) || (await copyOf(folder))) continue
    const link = await translationOf(folder)
    const original = link && (await realOf(link.ofFolder))
    if (!original || !shelved.has(original)) continue
    await rememberBook(host, folder)
    shelved.add(real)
  }
  await rm(join(host.env.dataFolder, MADE_FILE), { force: true })
}
