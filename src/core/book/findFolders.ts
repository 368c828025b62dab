// Folders of pages that book.json does not name.

import type { BookJson } from '../../shared/book/bookJson'
import { isFrontFolder, looksLikePart, NOT_EXTRA_DIRS, partTitle } from '../../shared/book/folderNames'
import { type BookFolders, fileNameOf, folderOf, inFolder, partFolders } from '../../shared/book/folders'
import type { FoundPartFolder } from '../../shared/book/project'
import { bookPagesIn, type Lister } from './listing'

/**
 * An offer to treat sibling folders as the parts of the book.
 */
export interface PartFoldersOffer {
  /** The folder that holds them, which would become the chapters folder. */
  parent: string
  found: FoundPartFolder[]
}

function sideFolders({ journal, notes, illustrations, cover }: BookFolders): string[] {
  return [journal, notes, illustrations, cover]
}

/**
 * Entries in `taken` are compared as paths that include the parent, not as bare names. Folders
 * without pages are dropped.
 */
export async function partFoldersIn(list: Lister, parent: string, taken: string[]): Promise<FoundPartFolder[]> {
  const names = (await list(parent)).subfolders.filter(
    (name) => looksLikePart(name) && !taken.includes(inFolder(parent, name)),
  )
  const folders = await Promise.all(
    names.map(async (folder) => {
      const { length: pages } = await bookPagesIn(list, inFolder(parent, folder))
      return { folder, title: partTitle(folder), pages, front: isFrontFolder(folder) }
    }),
  )
  return folders.filter((folder) => folder.pages > 0)
}

export async function findPartFolders(
  list: Lister,
  { folders, partsDeclined }: Pick<BookJson, 'folders' | 'partsDeclined'>,
): Promise<PartFoldersOffer | undefined> {
  // A book that already has parts, or whose author declined them, gets no offer.
  if (!folders || partsDeclined || folders.parts?.length) return undefined
  const inside = await partFoldersIn(list, folders.chapters, sideFolders(folders))
  // One folder is no division into parts, and front folders alone are none either, so two are
  // needed with at least one that is not front.
  if (inside.length >= 2 && inside.some((part) => !part.front)) return { parent: folders.chapters, found: inside }

  // The chapters folder may itself be just one of the parts.
  const own = fileNameOf(folders.chapters)
  if (!looksLikePart(own)) return undefined
  const parent = folderOf(folders.chapters)
  const beside = await partFoldersIn(list, parent, sideFolders(folders))
  // The chapters folder must be among those found, so it needs pages of its own. Otherwise the
  // siblings are unrelated to it.
  return beside.length >= 2 && beside.some((part) => part.folder === own) ? { parent, found: beside } : undefined
}

/**
 * Folders with pages that have no role in the book yet, looked for in the book folder and in the
 * chapters folder.
 */
export async function extraFolders(list: Lister, folders: BookFolders): Promise<{ folder: string; pages: string[] }[]> {
  const known = [folders.chapters, ...sideFolders(folders), ...partFolders(folders)]
  const candidates: string[] = []
  // The set keeps a book whose chapters lie in the book folder itself from being searched twice.
  for (const parent of new Set(['', folders.chapters])) {
    const names = (await list(parent)).subfolders.filter((name) => !name.startsWith('_') && !NOT_EXTRA_DIRS.test(name))
    // Sorted within each parent, so the result does not depend on the order of the listing.
    candidates.push(...names.sort((a, b) => a.localeCompare(b)).map((name) => inFolder(parent, name)))
  }
  // Compared by whole path: a folder that shares only its name with a known one still counts as
  // extra.
  const unknown = candidates.filter((folder) => !known.includes(folder))
  const sections = await Promise.all(unknown.map(async (folder) => ({ folder, pages: (await list(folder)).pages })))
  return sections.filter((section) => section.pages.length > 0)
}
