import { basename, dirname, resolve } from 'node:path'
import { nameForDisk } from '../../shared/book/names'
import { MAX_NEW_NAME_BYTES } from '../files/freeName'
import { cutToBytes } from '../files/writeAtomic'

const MAX_FOLDER_NAME = 100

let root: string | undefined

/** Called once at start-up with the folder that holds the author's journals. */
export function setJournalsRoot(folder?: string): void {
  root = folder ? resolve(folder) : undefined
}

export function journalsRoot(): string | undefined {
  return root
}

/** May be empty. It has no dot in front, where it would hide the folder, nor at the end, which Windows cannot open. */
export function folderNameFor(name: string): string {
  const cut = [...nameForDisk(name)].slice(0, MAX_FOLDER_NAME).join('')
  return cutToBytes(cut, MAX_NEW_NAME_BYTES).replace(/[.\s]+$/, '')
}

export function isJournalFolder(folder: string): boolean {
  const ignoresCase = process.platform === 'darwin' || process.platform === 'win32'
  const key = (path: string) => (ignoresCase ? path.toLowerCase() : path)
  const path = resolve(folder)
  return root !== undefined && key(dirname(path)) === key(root) && !basename(path).startsWith('.')
}
