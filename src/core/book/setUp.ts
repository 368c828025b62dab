// Any folder opens as a book. What book.json lacks is detected from the disk and stored once.

import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { BookJson } from '../../shared/book/bookJson'
import { looksLikePart, NOT_CHAPTER_DIRS, SIDE_FOLDER_NAMES } from '../../shared/book/folderNames'
import { type BookFolders, inFolder, NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import type { BookFormat } from '../../shared/book/formats'
import { frontMatterKindOf } from '../../shared/book/pages/frontMatter'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import { FORMAT_SAMPLE, looksClassic } from '../../shared/book/text/looksClassic'
import { partFoldersIn } from './findFolders'
import { bookPagesIn, type Lister, listerOf } from './listing'
import { readPageText } from './pages/pageStore'
import { updateBookJson } from './settings/bookJsonFile'

export type SetUpBook = BookJson & Required<Pick<BookJson, 'folders' | 'format'>>

export function isSetUp(book: BookJson): book is SetUpBook {
  return book.folders !== undefined && book.format !== undefined
}

async function folderWithMostPages(root: string, list: Lister, journal: string): Promise<string> {
  const { pages, subfolders } = await list('')
  const sizes = await Promise.all(
    pages.map((name) =>
      stat(join(root, name)).then(
        ({ size }) => size,
        () => 0,
      ),
    ),
  )
  let best = { folder: '', count: sizes.filter((size) => size > 0).length }
  for (const folder of subfolders) {
    if (NOT_CHAPTER_DIRS.test(folder) || folder.startsWith('_') || folder === journal) continue
    const count = (await list(folder)).pages.length
    if (count > best.count) best = { folder, count }
  }
  return best.folder
}

export async function detectFolders(root: string, list = listerOf(root)): Promise<BookFolders> {
  // A missing or unreadable book folder must throw, not open as an empty book.
  await readdir(root)
  const named = async (pattern: RegExp, parent = '') => {
    const name = (await list(parent)).subfolders.find((name) => pattern.test(name))
    return name && inFolder(parent, name)
  }
  const illustrations = await named(SIDE_FOLDER_NAMES.illustrations)
  const folders = {
    chapters: (await named(/^chapters$/i)) ?? '',
    journal: (await named(SIDE_FOLDER_NAMES.journal)) ?? (await named(/^notes$/i)) ?? NEW_BOOK_FOLDERS.journal,
    notes: (await named(SIDE_FOLDER_NAMES.notes)) ?? NEW_BOOK_FOLDERS.notes,
    illustrations: illustrations ?? NEW_BOOK_FOLDERS.illustrations,
    cover: (await named(SIDE_FOLDER_NAMES.cover)) ?? NEW_BOOK_FOLDERS.cover,
  }
  if (folders.chapters || (await partFoldersIn(list, '', [folders.journal])).length >= 2) return folders
  const chapters = await folderWithMostPages(root, list, folders.journal)
  return {
    ...folders,
    chapters,
    illustrations: illustrations ?? (await named(SIDE_FOLDER_NAMES.illustrations, chapters)) ?? folders.illustrations,
  }
}

export async function detectFormat(root: string, chapters: string, list: Lister): Promise<BookFormat> {
  const filesIn = async (folder: string) => (await bookPagesIn(list, folder)).map((name) => inFolder(folder, name))
  let files = await filesIn(chapters)
  if (files.length === 0) {
    const parts = (await list(chapters)).subfolders.filter(looksLikePart)
    files = (await Promise.all(parts.map((part) => filesIn(inFolder(chapters, part))))).flat()
  }
  const texts = await Promise.all(files.slice(0, FORMAT_SAMPLE).map((file) => readPageText(root, file).catch(() => '')))
  return looksClassic(texts) ? 'classic' : 'markdown'
}

/** A bare Letter page in a book that was never set up is an old default, not the author's choice. */
function hasUntouchedSetup({ folders, pageSetup }: BookJson): boolean {
  return !folders && pageSetup.size === 'letter' && !pageSetup.fontFamily && !pageSetup.fontSize && !pageSetup.binding
}

/** A folder without pages is not written to, so detection runs again once it has some. */
export async function setUpBook(root: string, stored: BookJson, list: Lister): Promise<SetUpBook> {
  const folders = stored.folders ?? (await detectFolders(root, list))
  const format = stored.format ?? (await detectFormat(root, folders.chapters, list))
  const [{ pages }, journal] = await Promise.all([list(folders.chapters), list(folders.journal)])
  const frontMatter: BookJson['frontMatter'] = {}
  for (const name of pages) {
    const kind = frontMatterKindOf(name)
    if (kind) frontMatter[name] = kind
  }
  const setUp = (book: BookJson): SetUpBook => {
    if (isSetUp(book)) return book
    const pageSetup = hasUntouchedSetup(book) ? DEFAULT_PAGE_SETUP : book.pageSetup
    return { folders, format, ...book, pageSetup, frontMatter: { ...frontMatter, ...book.frontMatter } }
  }
  return setUp(pages.length + journal.pages.length > 0 ? await updateBookJson(root, setUp) : stored)
}
