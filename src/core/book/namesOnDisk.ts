// Archive programs and some disks write "é" as one character or as two, as they please. So the book.json of a book that
// was carried to another computer may name none of its accented pages: a page left out of the book would be printed.

import { type BookFolders, inFolder, partFolders } from '../../shared/book/folders'
import { withPagesRekeyed } from '../../shared/book/pages/pageRecords'
import { type Lister, listerOf } from './listing'
import { readBookJson, updateBookJson } from './settings/bookJsonFile'
import { isSetUp, type SetUpBook } from './setUp'

/** Returns a function that gives a name in the form in which it is listed. */
function formIn(listed: readonly string[]): (name: string) => string {
  const [exact, byForm] = [new Set(listed), new Map(listed.map((name) => [name.normalize(), name]))]
  return (name) => (exact.has(name) ? name : (byForm.get(name.normalize()) ?? name))
}

async function foldersOnDisk(folders: BookFolders, list: Lister): Promise<BookFolders> {
  async function onDisk(path: string): Promise<string> {
    let found = ''
    for (const name of path.split('/')) found = inFolder(found, formIn((await list(found)).subfolders)(name))
    return found
  }
  const chapters = await onDisk(folders.chapters)
  return {
    chapters,
    journal: await onDisk(folders.journal),
    notes: await onDisk(folders.notes),
    illustrations: await onDisk(folders.illustrations),
    cover: await onDisk(folders.cover),
    parts: folders.parts?.map(formIn((await list(chapters)).subfolders)),
  }
}

function hasAccents({ meta, style, ...named }: SetUpBook): boolean {
  const text = JSON.stringify(named)
  return text.normalize('NFC') !== text.normalize('NFD')
}

/** Returns a function that names the book's folders and pages as they are on the disk. */
async function namesOnDisk(stored: SetUpBook, list: Lister): Promise<(book: SetUpBook) => SetUpBook> {
  const folders = await foldersOnDisk(stored.folders, list)
  const pageFolders = new Set([folders.chapters, ...partFolders(folders), folders.journal, folders.notes])
  const files = Array.from(pageFolders, async (folder) =>
    (await list(folder)).pages.map((name) => inFolder(folder, name)),
  )
  const onDisk = formIn((await Promise.all(files)).flat())
  return (book) => withPagesRekeyed({ ...book, folders }, onDisk)
}

export async function withNamesOnDisk(book: SetUpBook, list: Lister): Promise<SetUpBook> {
  return hasAccents(book) ? (await namesOnDisk(book, list))(book) : book
}

/**
 * Stores the names as they are on the disk, for an operation that looks for them in book.json. Merely loading a book
 * does not: two computers that write names differently would change the file in turns without end.
 */
export async function storeNamesOnDisk(root: string): Promise<void> {
  const stored = await readBookJson(root)
  if (!isSetUp(stored) || !hasAccents(stored)) return
  const rename = await namesOnDisk(stored, listerOf(root))
  await updateBookJson(root, (book) => (isSetUp(book) ? rename(book) : book))
}
