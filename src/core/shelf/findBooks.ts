import { type Dirent, existsSync, readdirSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { resolve, sep } from 'node:path'
import { setImmediate as yieldToOthers } from 'node:timers/promises'
import { BOOK_FILE } from '../../shared/book/folders'
import { isJournalFolder } from '../book/journalsFolder'

const SKIP = new Set([
  'node_modules',
  'Library',
  'Applications',
  'Pictures',
  'Movies',
  'Music',
  'Photos Library.photoslibrary',
])
/** Hidden folders, application bundles, and an editor's review copies of a book. */
const SKIP_PATTERN = /^\.|\.app$|\(editor[’']s copies\)$/

/** A save takes dozens of turns of the event loop, and waits this long at each. */
const SLICE_MS = 0.5

function entriesOf(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

/**
 * The book folders below these folders, as resolved paths, depth first. Folders are read synchronously in short slices,
 * which is several times faster than a round trip to the thread pool for each.
 */
export async function findBooks(folders: string[], { depth = 4, most = 20_000 } = {}): Promise<string[]> {
  const books = new Set<string>()
  let visited = 0
  let sliceEnd = 0

  for (const start of folders) {
    // The first read may wait long, for a network drive or for the author's answer to macOS, so it must not block.
    if (!(await readdir(start).catch(() => undefined))) continue
    const stack = [{ folder: resolve(start), level: 0 }]
    for (let next = stack.pop(); next && visited++ < most; next = stack.pop()) {
      if (performance.now() > sliceEnd) {
        await yieldToOthers()
        sliceEnd = performance.now() + SLICE_MS
      }
      const { folder, level } = next
      const prefix = folder.endsWith(sep) ? folder : folder + sep
      const entries = level < depth ? entriesOf(folder) : undefined
      const isBook = entries?.some((entry) => entry.name === BOOK_FILE && !entry.isDirectory())
      if (isBook ?? existsSync(prefix + BOOK_FILE)) {
        if (!isJournalFolder(folder)) books.add(folder)
        continue
      }
      for (const entry of entries?.reverse() ?? []) {
        if (entry.isDirectory() && !SKIP.has(entry.name) && !SKIP_PATTERN.test(entry.name))
          stack.push({ folder: prefix + entry.name, level: level + 1 })
      }
    }
  }
  return [...books]
}
