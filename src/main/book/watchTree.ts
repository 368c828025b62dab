// One plain watch per folder. On Linux, Node's recursive `fs.watch` follows inodes, and so loses a page once a save has
// replaced it.

import { existsSync, type FSWatcher, readdirSync, watch } from 'node:fs'
import { basename, join } from 'node:path'
import { realFolder } from '../../core/files/folders'
import { INBOX } from '../../shared/ai/inbox'
import { fileNameOf, inFolder, META_DIR } from '../../shared/book/folders'

/** Any folder can be opened as a book, also a whole home folder, and the system has only so many watches. */
const MAX_FOLDERS = 1000

export const isInRecords = (path: string) => path === META_DIR || path.startsWith(`${META_DIR}/`)

/** Nothing of a book lies in these, and some have thousands of folders. Of the records only the inbox matters. */
function isPassedOver(folder: string): boolean {
  if (isInRecords(folder)) return folder !== META_DIR && folder !== INBOX
  return /^(\.|node_modules$)/.test(fileNameOf(folder))
}

/** Reports every changed entry below the root by its "/"-separated path. Returns the function that stops it. */
export function watchTree(root: string, onChange: (path: string) => void): () => void {
  const watches = new Map<string, FSWatcher>()

  function unwatch(top: string): void {
    for (const [folder, watcher] of watches) {
      if (top && folder !== top && !folder.startsWith(`${top}/`)) continue
      watcher.close()
      watches.delete(folder)
    }
  }

  /** Returns what the folder holds. One that cannot be watched or listed is left alone. */
  function watchFolder(folder: string) {
    try {
      const watcher = watch(join(root, folder), { persistent: false }, (event, name) => {
        if (name) heard(inFolder(folder, name), event)
      })
      watcher.on('error', () => unwatch(folder))
      watches.set(folder, watcher)
      return readdirSync(join(root, folder), { withFileTypes: true })
    } catch {
      return []
    }
  }

  /** Breadth first, so that the limit only cuts off the deepest folders. Returns the paths that it found. */
  function watchFrom(top: string): string[] {
    const paths: string[] = []
    const folders = [top]
    for (const folder of folders) {
      if (watches.size >= MAX_FOLDERS || isPassedOver(folder)) continue
      for (const entry of watchFolder(folder)) {
        paths.push(inFolder(folder, entry.name))
        if (entry.isDirectory()) folders.push(inFolder(folder, entry.name))
      }
    }
    return paths
  }

  function heard(path: string, event: 'rename' | 'change'): void {
    onChange(path)
    if (event === 'change') return
    // The root has no watched parent, and reports its own move under its own name. Its watches stay while it is away,
    // since it may come back.
    watchAnew(path === basename(root) && existsSync(root) ? '' : path)
  }

  /** A watch follows the inode, and this name may now be another folder or none. */
  function watchAnew(path: string): void {
    unwatch(path)
    // A new folder's files were created before its watch existed, so report them now.
    if (!path || realFolder(root, path)) for (const inside of watchFrom(path)) onChange(inside)
  }

  watchFrom('')
  return () => unwatch('')
}
