// Setting aside a house copy whose work can no longer be checked in: the author keeps it beside the new copy.

import { cp } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { readHouseCopy } from '../../core/book/readProject'
import { buildBeside } from '../../core/files/buildBeside'
import { exists } from '../../core/files/exists'
import { freeName, namesIn } from '../../core/files/freeName'
import { renameToFree } from '../../core/files/rename'
import { writeHouseCopy } from '../../core/house/copyRecord'
import { assembleBook, privatePicturesOf, type WholeBook } from '../../core/house/partFiles'
import type { ProjectRecord } from '../../shared/book/project'
import { fileStamp } from '../../shared/exchange/pack'
import { type HouseCopy, heldParts } from '../../shared/house/houseCopy'
import type { HousePart } from '../../shared/house/vocabulary'
import type { House } from './house'

const asidePrefix = (folder: string) => `${basename(folder)} (set aside `

/** The note comes first: `mendSetAside` knows unfinished work by the parts that the folder still holds. */
async function finishSetAside(house: House, aside: string, record: HouseCopy, lost: HousePart[]): Promise<void> {
  await house.places.remember('setAside', record.bookId, { folder: aside, parts: lost })
  await writeHouseCopy(aside, { ...record, held: {}, ai: undefined })
}

/** After a crash or a full disk in the middle of `setAside`: between its renames it is undone, after them finished. */
export async function mendSetAside(house: House, bookId: string): Promise<void> {
  const folder = (await house.places.read()).copies[bookId]
  if (!folder) return
  for (const name of (await namesIn(dirname(folder))).filter((name) => name.startsWith(asidePrefix(folder)))) {
    const aside = join(dirname(folder), name)
    const record = await readHouseCopy(aside).catch(() => undefined)
    if (!record || heldParts(record).length === 0) continue
    if (await exists(folder)) {
      const now = await readHouseCopy(folder)
      const lost = heldParts(record).filter((part) => record.held[part] !== now?.held[part])
      await finishSetAside(house, aside, record, lost)
    } else await renameToFree(aside, folder)
  }
}

/** The old copy keeps its files under another name, and a new one takes its place, with the private pages. */
export async function setAside(
  house: House,
  old: ProjectRecord,
  book: WholeBook,
  record: HouseCopy,
  lost: HousePart[],
) {
  const { folder } = old
  const open = house.host.book
  const name = `${asidePrefix(folder)}${fileStamp(Date.now())})`
  const aside = join(dirname(folder), freeName(await namesIn(dirname(folder)), name, ''))

  async function fill(staging: string): Promise<void> {
    await assembleBook(staging, book)
    await writeHouseCopy(staging, record)
    const privateFiles = [...old.journal.map(({ file }) => file), ...(await privatePicturesOf(old))]
    for (const file of privateFiles) await cp(join(folder, file), join(staging, file), { force: false })
  }

  async function swap(staging: string): Promise<void> {
    // Windows cannot rename a folder that is being watched.
    const wasOpen = open.get()?.folder === folder
    if (wasOpen) open.set(undefined)
    try {
      await renameToFree(folder, aside)
      await renameToFree(staging, folder).catch(async (failure) => {
        await renameToFree(aside, folder)
        throw failure
      })
    } finally {
      if (wasOpen && !open.get()) open.set(await loadProject(folder))
    }
  }

  await buildBeside(folder, fill, swap)
  await finishSetAside(house, aside, old.house ?? record, lost)
}
