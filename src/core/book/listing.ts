import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { inNameOrder, isMd, isWorkingName } from '../../shared/book/names'
import { errorCode } from '../files/errorCode'
import { realFolder } from '../files/folders'
import { realPathInside } from '../files/insideFolder'

/** What a folder of a book holds, in name order. Links and hidden entries are neither pages nor subfolders. */
export interface Listing {
  pages: string[]
  subfolders: string[]
  /** The folder exists but could not be listed, so an empty listing proves nothing. */
  unreadable?: true
}

/** Lists a folder by its path from the book folder. One that cannot be listed holds nothing. */
export type Lister = (folder: string) => Promise<Listing>

function listingOf(entries: Dirent[]): Listing {
  const names = (keep: (entry: Dirent) => boolean) => inNameOrder(entries.filter(keep).map((entry) => entry.name))
  return {
    pages: names((entry) => entry.isFile() && isMd(entry.name)),
    subfolders: names((entry) => entry.isDirectory() && !entry.name.startsWith('.')),
  }
}

/** A folder that a link takes out of the book counts as unreadable. */
async function listFolder(root: string, folder: string): Promise<Listing> {
  try {
    if (!folder || realFolder(root, ...folder.split('/')) || (await realPathInside(root, folder)))
      return listingOf(await readdir(join(root, folder), { withFileTypes: true }))
  } catch (failure) {
    if (errorCode(failure) === 'ENOENT') return listingOf([])
  }
  return { pages: [], subfolders: [], unreadable: true }
}

/** Caches each folder's listing, so that one load sees one consistent book. */
export function listerOf(root: string): Lister {
  const listings = new Map<string, Promise<Listing>>()
  return (folder) => {
    const listing = listings.get(folder) ?? listFolder(root, folder)
    listings.set(folder, listing)
    return listing
  }
}

/** The pages of a folder without its working pages. */
export async function bookPagesIn(list: Lister, folder: string): Promise<string[]> {
  return (await list(folder)).pages.filter((name) => !isWorkingName(name))
}
