import { readdir, realpath } from 'node:fs/promises'
import { join } from 'node:path'
import { peekBookJson } from '../../core/book/settings/bookJsonFile'
import { findBooks } from '../../core/shelf/findBooks'
import { cleanBookJson } from '../../shared/book/cleanBookJson'
import { refuse } from '../../shared/errors'
import type { Platform } from '../../shared/platformWords'
import { isAbsolutePath } from '../../shared/shelf/shelf'
import type { Host } from '../host'
import { readBookFolders } from '../settings/bookFolders'

interface Protected {
  /** Folders in which books are kept. */
  places: string[]
  /** The shelf's books, and others that are known. */
  books: string[]
}

const withoutLastSlash = (path: string) => path.replace(/[\\/]+$/, '')

/** Why this folder must not go to the Trash, or null. */
export function trashRefusal(path: string, { places, books }: Protected, platform: Platform): string | null {
  const folder = withoutLastSlash(path)
  const parts = folder.split(/[\\/]/).filter(Boolean)
  if (!isAbsolutePath(folder) || parts.includes('..')) return 'That is not a book folder.'

  function key(path: string): string {
    const plain = withoutLastSlash(path).replace(/[\\/]+/g, '/')
    return platform === 'linux' ? plain : plain.normalize().toLowerCase()
  }
  const holds = (other: string) => key(other).startsWith(`${key(folder)}/`)
  const several = `${folder} holds more than one book, so it is never moved to the Trash from here.`

  if (places.some((place) => key(place) === key(folder))) return several
  if (places.some(holds))
    return `${folder} holds the folders your books are kept in, so it is never moved to the Trash from here.`
  if (books.some(holds)) return several
  return parts.length < 3 ? `${folder} is too near the top of the computer to be a book's own folder.` : null
}

/** Those that exist, with their links resolved. */
async function realPaths(paths: string[]): Promise<string[]> {
  return (await Promise.all(paths.map((path) => realpath(path).catch(() => [])))).flat()
}

/** The search never looks inside a book, so these may never have been on the shelf. */
async function booksInside(folder: string): Promise<string[]> {
  // One of the book's own folders has a book.json when it was once opened by mistake.
  const own = Object.values(cleanBookJson(await peekBookJson(folder)).folders ?? {})
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const others = entries.filter(
    (entry) => entry.isDirectory() && !entry.name.startsWith('.') && !own.includes(entry.name),
  )
  return findBooks(others.map(({ name }) => join(folder, name)))
}

/** Checks the folder as it is written, and where its links lead. */
export async function assertMayTrash({ env, settings }: Pick<Host, 'env' | 'settings'>, folder: string): Promise<void> {
  const { platform, home, documents, desktop, downloads } = env.paths
  const { folders } = await readBookFolders(env)
  const { shelf, editingFolder } = await settings.get()
  const named = [home, documents, desktop, downloads, env.dataFolder, env.journalsRoot, ...folders]
  if (editingFolder) named.push(editingFolder)
  const places = [...named, ...(await realPaths(named))]
  const books = await realPaths([...shelf, ...(await booksInside(folder))])
  for (const path of [folder, ...(await realPaths([folder]))]) {
    const refusal = trashRefusal(path, { places, books }, platform)
    if (refusal) refuse(refusal)
  }
}
