// Which files of a book never leave in a pack, and are never overwritten by one.

import { realpath } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { fileNameOf, inFolder } from '../../shared/book/folders'
import { nameKey } from '../../shared/book/names'
import { IMAGES_FOLDER } from '../../shared/book/pictures/pictures'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { isUnder } from '../../shared/exchange/pack'
import { mapFew } from '../../shared/queue'
import type { ZipEntry } from '../archive/zipFormat'
import { ifThere } from '../files/errorCode'
import { isInnerPath, realPathInside } from '../files/insideFolder'
import { readPlainFile } from '../files/readPlainFile'

export interface Privacy {
  isPrivate(name: string): boolean
  /** The file's real path. Undefined when the name, or where its links lead, is private, hidden or outside the book. */
  sharedPath(name: string): Promise<string | undefined>
}

export async function privacyOf(project: ProjectRecord): Promise<Privacy> {
  const root = await realpath(project.folder)

  async function realName(name: string): Promise<string | undefined> {
    const path = await realPathInside(root, name)
    return path && relative(root, path).replaceAll(sep, '/')
  }

  /** The private folder may itself be a link into a folder that travels. */
  const withRealNames = async (names: string[]) => [
    ...new Set([...names, ...(await Promise.all(names.map(realName))).flatMap((name) => name || [])]),
  ]
  const { chapters, journal } = project.folders
  // A private folder that holds the whole book cannot stay behind, but the pages that are listed as private do.
  const folders = (await withRealNames([journal])).filter((folder) => !isUnder(chapters, folder))
  const pages = (await withRealNames(project.journal.map(({ file }) => file))).map(nameKey)

  function isPrivate(name: string): boolean {
    if (bookPage(project, name)) return false
    const key = nameKey(name)
    // By its start: other programs leave copies such as "_ideas.md~" and "_ideas.md.bak".
    return folders.some((folder) => isUnder(name, folder)) || pages.some((page) => key.startsWith(page))
  }

  async function sharedPath(name: string): Promise<string | undefined> {
    const real = await realName(name)
    if (!real) return undefined
    // Hidden folders hold the History of the private pages too.
    const isShared = bookPage(project, name) || (isInnerPath(real) && !isPrivate(name) && !isPrivate(real))
    return isShared ? join(root, real) : undefined
  }

  return { isPrivate, sharedPath }
}

/** A name as `importImage` gives it. The group is the same for a picture, its edited copies and their recipes. */
const PICTURE_NAME = /(?<![\w.-])([\w.-]+?)(?:-edited(?:-\d+)?)?\.(?:png|jpe?g|gif|webp|svg|edit\.json)\b/gi
const MAY_NAME_PICTURES = /(\.md|(?<!\.edit)\.json)$/i

/** Their stems, as `PICTURE_NAME` has them. */
async function picturesNamedIn(root: string, files: readonly string[]): Promise<Set<string>> {
  const text = (await mapFew(files, 8, (file) => ifThere(readPlainFile(join(root, file))))).join('\n')
  // `spreadComment` escapes the second of two hyphens.
  return new Set([...text.replaceAll('\\u002d', '-').matchAll(PICTURE_NAME)].map(([, stem = '']) => nameKey(stem)))
}

/**
 * A picture that is put on a private page is stored among the book's. Of the files that would leave the book, this
 * returns the pictures that the private `pages` show and none of those files does.
 */
export async function privatePictures(
  project: ProjectRecord,
  leaving: readonly string[],
  pages = project.journal,
): Promise<string[]> {
  const { folder, folders } = project
  const privateFiles = pages.map(({ file }) => file)
  const onPrivatePages = await picturesNamedIn(folder, privateFiles)
  if (onPrivatePages.size === 0) return []
  const texts = leaving.filter((name) => MAY_NAME_PICTURES.test(name))
  const inBook = await picturesNamedIn(folder, texts)
  const homes = [inFolder(folders.chapters, IMAGES_FOLDER), folders.illustrations]
  return leaving.filter((name) => {
    const [match] = fileNameOf(name).matchAll(PICTURE_NAME)
    if (match?.[0] !== fileNameOf(name) || !homes.some((home) => isUnder(name, home))) return false
    const stem = nameKey(match[1] ?? '')
    return onPrivatePages.has(stem) && !inBook.has(stem)
  })
}

export async function withoutPrivatePictures(
  project: ProjectRecord,
  entries: ZipEntry[],
  pages = project.journal,
): Promise<ZipEntry[]> {
  const names = entries.map(({ name }) => name)
  const staying = await privatePictures(project, names, pages)
  return entries.filter(({ name }) => !staying.includes(name))
}
