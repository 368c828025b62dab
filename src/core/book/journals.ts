import { basename, dirname, resolve } from 'node:path'

let root: string | undefined

/** Called once at start-up with the folder that holds the author's journals. */
export function setJournalsRoot(folder?: string): void {
  root = folder ? resolve(folder) : undefined
}

export function journalsRoot(): string | undefined {
  return root
}

export function isJournalFolder(folder: string): boolean {
  const ignoresCase = process.platform === 'darwin' || process.platform === 'win32'
  const key = (path: string) => (ignoresCase ? path.toLowerCase() : path)
  const path = resolve(folder)
  return root !== undefined && key(dirname(path)) === key(root) && !basename(path).startsWith('.')
}
