import { realpathSync } from 'node:fs'
import { basename, dirname, resolve } from 'node:path'

let root: string | undefined

/** Called once at start-up with the folder that holds the author's journals. */
export function setJournalsRoot(folder?: string): void {
  root = folder ? resolve(folder) : undefined
}

export function journalsRoot(): string | undefined {
  return root
}

/** Where a path leads through its links. One that leads nowhere stays as it is. */
function realOf(path: string): string {
  try {
    return realpathSync.native(path)
  } catch {
    return path
  }
}

/** Also by another path, as when Documents is a link to another disk. */
export function isJournalFolder(folder: string): boolean {
  const ignoresCase = process.platform === 'darwin' || process.platform === 'win32'
  const key = (path: string) => (ignoresCase ? path.toLowerCase() : path)
  const path = resolve(folder)
  if (root === undefined || basename(path).startsWith('.')) return false
  const parent = dirname(path)
  return key(parent) === key(root) || key(realOf(parent)) === key(realOf(root))
}
