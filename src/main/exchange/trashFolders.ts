import { isFolder } from '../../core/files/folders'
import { isWithin } from '../../core/files/insideFolder'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { forgetBook } from '../settings/shelfList'
import { assertMayTrash } from '../shelf/trashRefusal'

/** Skips a folder that is missing, cannot be moved or must never be. `closed` tells that the open book lay in one. */
export async function trashFolders(host: Host, folders: string[]): Promise<{ moved: string[]; closed: boolean }> {
  const moved: string[] = []
  let closed = false
  for (const folder of folders) {
    const mayGo = await assertMayTrash(host, folder).then(
      () => isFolder(folder),
      () => false,
    )
    if (!mayGo) continue
    const open = host.book.get()
    if (open && isWithin(folder, open.folder)) {
      host.book.set(undefined)
      closed = true
    }
    try {
      await host.shell.trash(folder)
      moved.push(folder)
      await forgetBook(host.settings, folder)
    } catch (failure) {
      logFailure(failure)
    }
  }
  return { moved, closed }
}
