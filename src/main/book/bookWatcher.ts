import { TEMP_SUFFIX } from '../../core/files/tempName'
import { INBOX, inboxKindOf } from '../../shared/ai/inbox'
import { BOOK_FILE, fileNameOf, folderOf } from '../../shared/book/folders'
import type { Host } from '../host'
import { isInRecords, watchTree } from './watchTree'

const GATHER_MS = 250

/** Watches that folder in place of the one before; without a folder it only stops. */
export type WatchBook = (folder?: string) => void

function isOnlyHousekeeping(path: string): boolean {
  return path.endsWith(TEMP_SUFFIX) || isInRecords(path) || fileNameOf(path) === '.DS_Store'
}

/** Sends `onBookChanged`, debounced, with the files of the open book that changed, whoever changed them. */
export function makeBookWatcher(
  { window }: Pick<Host, 'window'>,
  onBookJson: () => void,
  onInbox: () => void,
): WatchBook {
  const pending = new Set<string>()
  let timer: NodeJS.Timeout | undefined
  let stop: (() => void) | undefined

  function report(): void {
    window.send('onBookChanged', { files: [...pending] })
    pending.clear()
  }

  function changed(path: string): void {
    if (folderOf(path) === INBOX && inboxKindOf(path)) onInbox()
    if (isOnlyHousekeeping(path)) return
    if (path === BOOK_FILE) onBookJson()
    pending.add(path)
    clearTimeout(timer)
    timer = setTimeout(report, GATHER_MS)
  }

  return (folder) => {
    stop?.()
    clearTimeout(timer)
    pending.clear()
    stop = folder ? watchTree(folder, changed) : undefined
  }
}
