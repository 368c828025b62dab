// In-memory state of pages, keyed by absolute path. It lasts as long as the process.

import { resolve, sep } from 'node:path'

interface PageMemory {
  /** The text that we last loaded or wrote. Any other text on disk is an outside change. */
  lastWritten?: string
  /** `lastWritten` was saved from the editor, so the file may be its only copy. */
  savedHere?: boolean
  lastSnapshotAt?: number
}

const pages = new Map<string, PageMemory>()

export function memoryOf(root: string, file: string): PageMemory {
  const path = resolve(root, file)
  const memory = pages.get(path) ?? {}
  pages.set(path, memory)
  return memory
}

export function forgetPage(root: string, file: string): void {
  pages.delete(resolve(root, file))
}

/**
 * The text moves along, so outside changes are still detected. The time does not, so the next save takes a snapshot.
 */
function carry(from: string, to: string): void {
  pages.set(to, { ...pages.get(from), lastSnapshotAt: undefined })
  pages.delete(from)
}

export function carryPage(root: string, from: string, to: string): void {
  carry(resolve(root, from), resolve(root, to))
}

export function carryBook(fromRoot: string, toRoot: string): void {
  const [from, to] = [resolve(fromRoot) + sep, resolve(toRoot) + sep]
  const below = (folder: string) => [...pages.keys()].filter((path) => path.startsWith(folder))
  for (const path of below(to)) pages.delete(path)
  for (const path of below(from)) carry(path, to + path.slice(from.length))
}
