// The folders that are searched for books, and the books that the author took off the shelf. One file serves every
// account and both editions. Its paths are compared after resolving.

import { mkdir } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import { withFileLock } from '../../core/files/fileLock'
import { isWithin } from '../../core/files/insideFolder'
import { recordStore, recordText } from '../../core/files/recordStore'
import { isAbsolutePath, MAX_PATH } from '../../shared/shelf/shelf'
import { asList, asRecord } from '../../shared/values'
import type { Environment } from '../environment'

const MAX_ENTRIES = 1000

interface BookFolders {
  folders: string[]
  /** The search does not shelve these again. The newest is last. */
  removed: string[]
}

/** A copy that is under test must not fill its shelf with the author's real books. */
export function bookFoldersOn({ switches, packaged, server }: Environment): boolean {
  if (switches.MRVA_BOOK_FOLDERS_TEST) return true
  if (packaged && server.name === 'staging') return false
  if (switches.MRVA_ACCOUNT_FAKE === '1' || switches.MRVA_NO_BOOK_FOLDERS === '1') return false
  return !(switches.MRVA_USER_DATA && isWithin(tmpdir(), resolve(switches.MRVA_USER_DATA)))
}

function cleanPaths(value: unknown): string[] {
  const paths = asList(value).filter(isAbsolutePath)
  return [...new Set(paths.map((path) => path.slice(0, MAX_PATH)))]
}

function cleanBookFolders(stored: unknown): BookFolders {
  const { folders, removed } = asRecord(stored)
  return { folders: cleanPaths(folders).slice(0, MAX_ENTRIES), removed: cleanPaths(removed).slice(-MAX_ENTRIES) }
}

function pathOf({ switches, paths }: Environment): string {
  return resolve(switches.MRVA_BOOK_FOLDERS_TEST || join(paths.appData, 'Folvane Shared'), 'book-folders.json')
}

function storeOf(env: Environment) {
  return recordStore(pathOf(env), {
    clean: (stored) => cleanBookFolders(stored ?? { folders: [env.paths.documents] }),
    format: (record) => recordText(cleanBookFolders(record)),
  })
}

export function readBookFolders(env: Environment): Promise<BookFolders> {
  return storeOf(env).read()
}

/** Puts a folder on one of the two lists, or takes it off. */
async function setListed(env: Environment, list: keyof BookFolders, folder: string, listed: boolean): Promise<void> {
  const isIt = (path: string) => resolve(path) === resolve(folder)
  if ((await readBookFolders(env))[list].some(isIt) === listed) return
  const change = (record: BookFolders) => ({
    ...record,
    [list]: record[list].filter((path) => !isIt(path)).concat(listed ? folder : []),
  })
  await mkdir(dirname(pathOf(env)), { recursive: true })
  await withFileLock(pathOf(env), () => storeOf(env).update(change))
}

export const addBookFolder = (env: Environment, folder: string) => setListed(env, 'folders', folder, true)
export const removeBookFolder = (env: Environment, folder: string) => setListed(env, 'folders', folder, false)

export async function setAside(env: Environment, book: string): Promise<void> {
  if (bookFoldersOn(env)) await setListed(env, 'removed', book, true)
}

export async function notSetAside(env: Environment, book: string): Promise<void> {
  if (bookFoldersOn(env)) await setListed(env, 'removed', book, false)
}
