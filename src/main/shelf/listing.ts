// Reads every book of the shelf, for the Bookshelf and the Dashboard.

import { peekBookJson } from '../../core/book/settings/bookJsonFile'
import type { BookPlace } from '../../core/shelf/bookPlace'
import { readLog } from '../../core/shelf/progressLog'
import { type Copy, copyOf, storedTitle, summary, type Thumbnailer } from '../../core/shelf/summary'
import { mapBooks } from '../../shared/queue'
import type { ShelfBook, WritingLog } from '../../shared/shelf/shelf'
import { newBooksFolder } from '../book/dialogs'
import type { Host } from '../host'
import type { SettingsStore } from '../settings/settingsStore'

interface Entry {
  folder: string
  /**
   * Absent for a folder that copyOf finds to be no copy. versions counts the copies of the same
   * book on the shelf, this one included.
   */
  copy?: Copy & { versions: number }
}

/** Of the copies of one book only one is listed: the open one, else the newest. */
async function listedEntries(shelf: string[], open: string | undefined): Promise<Entry[]> {
  const entries = await mapBooks(shelf, async (folder) => ({ folder, copy: await copyOf(folder) }))
  // A folder that is no copy passes straight through. Each copy works out the same winner for its
  // group and stays only if it is that winner, so the shelf order holds.
  return entries.flatMap(({ folder, copy }): Entry[] => {
    if (!copy) return [{ folder }]
    const group = entries.filter((other) => other.copy?.book === copy.book)
    const newest = Math.max(...group.map((other) => other.copy?.version ?? 0))
    // With versions 1, 3 and 2 and none of them open, newest is 3 and that folder is listed with
    // versions 3. If two share the highest version, find takes the first in shelf order, so one
    // still remains.
    const listed = group.find((other) => other.folder === open) ?? group.find((other) => other.copy?.version === newest)
    return listed?.folder === folder ? [{ folder, copy: { ...copy, versions: group.length } }] : []
  })
}

export async function shelfBooks(host: Pick<Host, 'settings' | 'book'>, thumbnail: Thumbnailer): Promise<ShelfBook[]> {
  const { shelf, shelfOpened } = await host.settings.get()
  const open = host.book.get()?.folder
  return mapBooks(await listedEntries(shelf, open), async ({ folder, copy }) => {
    // Takes the grouping key out before the spread, so it does not reach the window. What is left
    // of the copy is spread after the summary and wins over fields of the same name.
    const { book: _, ...received } = copy ?? {}
    return {
      ...(await summary(folder, thumbnail)),
      ...received,
      open: folder === open,
      opened: shelfOpened?.[folder] ?? null,
    }
  })
}

/** The logs of the author's own books that have ever been counted. */
export async function writingLogs(settings: SettingsStore): Promise<WritingLog[]> {
  const logs = await mapBooks((await settings.get()).shelf, async (folder) => {
    const [copy, stored, log] = await Promise.all([copyOf(folder), peekBookJson(folder), readLog(folder)])
    // Leaves out copies, folders whose book.json gave nothing, and books without a counted day.
    const isListed = !copy && stored !== undefined && Object.keys(log.days).length > 0
    return isListed ? [{ folder, title: storedTitle(folder, stored), log }] : []
  })
  return logs.flat()
}

export async function newBookPlace(host: Host): Promise<BookPlace> {
  const { shelf } = await host.settings.get()
  const shelfTitles = await mapBooks(shelf, async (folder) => storedTitle(folder, await peekBookJson(folder)))
  return { parent: await newBooksFolder(host), shelfTitles }
}
