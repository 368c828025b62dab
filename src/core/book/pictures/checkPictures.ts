// Authors sometimes open their folder of chapters as the book. Its illustrations then lie one folder up.

import { stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { BookJson } from '../../../shared/book/bookJson'
import { cleanBookJson, META_PICTURES } from '../../../shared/book/cleanBookJson'
import { SIDE_FOLDER_NAMES } from '../../../shared/book/folderNames'
import { BOOK_FILE, type BookFolders, inFolder, NOT_SET_UP } from '../../../shared/book/folders'
import { rekeyMarks } from '../../../shared/book/pages/pageRecords'
import type { PageEntry } from '../../../shared/book/pages/pages'
import type { PictureCheck } from '../../../shared/book/pictures/pictures'
import type { ProjectRecord } from '../../../shared/book/project'
import { commentsIn } from '../../../shared/book/text/delimited'
import { isIllustration, parseIllustration } from '../../../shared/book/text/illustrations'
import { refuse } from '../../../shared/errors'
import { mapFew } from '../../../shared/queue'
import { asText } from '../../../shared/values'
import { exists } from '../../files/exists'
import { realPathInside } from '../../files/insideFolder'
import { recordText } from '../../files/recordStore'
import { createAtomic } from '../../files/writeAtomic'
import { listerOf } from '../listing'
import { PAGES_AT_ONCE, readPageText } from '../pages/pageStore'
import { readBookJson } from '../settings/bookJsonFile'
import { isSetUp } from '../setUp'

/**
 * Caps only the list that is handed out. The total, and the decision about the folder above, rest
 * on all the names.
 */
const MAX_MISSING = 200
/**
 * Matches a backslash anywhere, a leading slash, and two dots before a slash or at the end, so
 * `../out.png` and `/out.png` are left out but `maps/b.png` stays.
 */
const LEAVES_FOLDER = /\\|^\/|\.\.(\/|$)/

/**
 * Gathers the names from chapters and notes only; journal pages are not read. A page that cannot
 * be read counts as empty, so one bad file does not fail the whole check.
 */
async function wanted({ folder, chapters, notes }: ProjectRecord): Promise<string[]> {
  const read = ({ file }: PageEntry) => readPageText(folder, file).catch(() => '')
  const texts = await mapFew([...chapters, ...notes], PAGES_AT_ONCE, read)
  const comments = texts.flatMap(commentsIn)
  const names = comments.filter(isIllustration).map((comment) => parseIllustration(comment).file)
  return [...new Set(names)].filter((name) => name && !LEAVES_FOLDER.test(name))
}

/**
 * When no real path comes back, the plain joined path is tried instead. Whatever cannot be
 * examined counts as absent, and so does a folder that bears the picture's name.
 */
async function holdsFile(folder: string, name: string): Promise<boolean> {
  const path = await realPathInside(folder, name).catch(() => undefined)
  return (await stat(path ?? join(folder, name)).catch(() => undefined))?.isFile() ?? false
}

/**
 * The answers come back in the order of the names, so each index still belongs to its name and the
 * result keeps the pages' order.
 */
async function missingIn(folder: string, names: string[]): Promise<string[]> {
  const found = await Promise.all(names.map((name) => holdsFile(folder, name)))
  return names.filter((_, index) => !found[index])
}

async function subfolderNamed(folder: string, pattern: RegExp): Promise<string | undefined> {
  return (await listerOf(folder)('')).subfolders.find((name) => pattern.test(name))
}

/** The folder above the book, when at least half of what is missing lies in its illustrations folder. */
async function folderAbove(
  root: string,
  missing: string[],
): Promise<{ path: string; illustrations: string } | undefined> {
  const path = dirname(resolve(root))
  // With nothing missing, the test for half below would read 0 <= 0 and pass, so that case has to
  // end here. At the top of a disk, `dirname` returns the same path, and there is no folder above.
  if (missing.length === 0 || path === resolve(root)) return undefined
  const illustrations = await subfolderNamed(path, SIDE_FOLDER_NAMES.illustrations)
  if (!illustrations) return undefined
  const stillMissing = await missingIn(join(path, illustrations), missing)
  // Of five missing pictures, two still missing give 4 <= 5 and the folder is taken; three give 6
  // and it is not.
  return stillMissing.length * 2 <= missing.length ? { path, illustrations } : undefined
}

/**
 * Both exported functions start from this fresh look at the disk, so `bookAbove` does not rely on
 * an earlier check still being true.
 */
async function look(project: ProjectRecord) {
  const names = await wanted(project)
  const missing = await missingIn(join(project.folder, project.folders.illustrations), names)
  return { total: names.length, missing, above: await folderAbove(project.folder, missing) }
}

export async function checkPictures(project: ProjectRecord): Promise<PictureCheck> {
  const { total, missing, above } = await look(project)
  return {
    total,
    missing: missing.slice(0, MAX_MISSING),
    lookedIn: `${basename(project.folder)}/${project.folders.illustrations}`,
    above: above ? basename(above.path) : null,
  }
}

/** The book with every path that starts at its folder put into the folder of that name. */
function withPathsIn(name: string, { meta, style, ...book }: BookJson): BookJson {
  // An empty path stays empty; joined to the folder it would turn into a picture setting that
  // names a folder.
  const moved = (path: unknown) => asText(path) && inFolder(name, asText(path))
  return {
    ...book,
    ...rekeyMarks(book, moved),
    meta: { ...meta, ...Object.fromEntries(META_PICTURES.map((key) => [key, moved(meta[key])])) },
    style: { ...style, ornamentImage: moved(style.ornamentImage), sceneBreakImage: moved(style.sceneBreakImage) },
  }
}

/** Makes the folder above open as this same book, unless it is a book already. No file moves. Returns that folder. */
export async function bookAbove(project: ProjectRecord): Promise<string | undefined> {
  const { above } = await look(project)
  // An existing book.json ends it here: the path is returned so that book can be opened, and
  // nothing is written. With no suitable folder above, the result is undefined.
  if (!above || (await exists(join(above.path, BOOK_FILE)))) return above?.path

  const stored = await readBookJson(project.folder)
  if (!isSetUp(stored)) refuse(NOT_SET_UP)
  const name = basename(project.folder)
  const own = project.folders
  // A side folder that already lies above wins; otherwise the book's own is named through its
  // folder, as in `Book/Journal`.
  const theirsOrOwn = async (side: 'journal' | 'notes' | 'cover') =>
    (await subfolderNamed(above.path, SIDE_FOLDER_NAMES[side])) ?? inFolder(name, own[side])
  // Chapters that lie directly in the book folder have an empty path, so the book folder itself
  // becomes the chapters folder. Parts are named from the chapters folder and therefore stay as
  // they are.
  const folders: BookFolders = {
    chapters: own.chapters ? inFolder(name, own.chapters) : name,
    journal: await theirsOrOwn('journal'),
    notes: await theirsOrOwn('notes'),
    illustrations: above.illustrations,
    cover: await theirsOrOwn('cover'),
    parts: own.parts,
  }
  // `folders` comes last so that it replaces the stored ones, which still start at the old book
  // folder.
  await createAtomic(join(above.path, BOOK_FILE), recordText(cleanBookJson({ ...withPathsIn(name, stored), folders })))
  return above.path
}
