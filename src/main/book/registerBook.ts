/*
 * Wires up the commands of the open book and returns the two hooks that other areas need. The kept
 * marks and the watcher are made once here and shared: the watcher follows the open book's folder,
 * and the renaming command needs both to stop watching and to drop the old folder's marks.
 */
import type { Host } from '../host'
import { makeBookWatcher } from './bookWatcher'
import { registerConfirmedCommands } from './confirmedCommands'
import { makeKeptMarks } from './keptMarks'
import { type ImportOffer, registerOpening } from './openBook'
import { registerPageCommands } from './pageCommands'
import { registerPictureCommands } from './pictureCommands'
import { renameOpenBook } from './renameOpenBook'
import { registerReopening } from './reopenLastBook'
import { registerSettingCommands } from './settingCommands'
import { showInFolder, showPublished } from './showFiles'
import { registerTextCommands } from './textCommands'
import { keepPagesLinked } from './translations'
import { type HandedBackTold, registerWindowTitle } from './windowTitle'

interface ForOtherAreas {
  /** A suggestion file in the open book's inbox has changed. */
  onInboxChange(follower: () => void): void
  tellHandedBack: HandedBackTold
}

export function registerBook(host: Host, importOffer: ImportOffer): ForOtherAreas {
  const marks = makeKeptMarks(host)
  keepPagesLinked(host)
  let onInbox = () => {}
  // `onInbox` is wrapped so that it is looked up at each call. Passed directly, it would stay the
  // empty function it is now.
  const watchBook = makeBookWatcher(host, marks.marksSoon, () => onInbox())
  // Without an open book the folder is undefined, which stops the watching.
  host.book.onChange((book) => watchBook(book?.folder))

  const tellHandedBack = registerWindowTitle(host)
  registerOpening(host, importOffer)
  registerReopening(host)
  registerTextCommands(host)
  registerPageCommands(host, marks)
  registerSettingCommands(host)
  registerPictureCommands(host)
  registerConfirmedCommands(host)
  host.handle('renameBookFolder', (name) => renameOpenBook(host, watchBook, marks, name))
  host.on('showPublished', () => showPublished(host))
  host.on('showInFolder', (path) => showInFolder(host, path))
  return {
    onInboxChange(follower) {
      // Holds a single follower: a second call replaces the first.
      onInbox = follower
    },
    tellHandedBack,
  }
}
