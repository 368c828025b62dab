// The pictures of the author's own cover templates, which are stored in the data folder, apart from any book.
// Every save of a look makes a new folder, which its record names. So no two looks or accounts share one, and the old
// pictures stay until the new record is written.

import { randomUUID } from 'node:crypto'
import { lstat, rm } from 'node:fs/promises'
import { join, posix } from 'node:path'
import { fileNameOf, inFolder } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { lookFiles, type SeriesLook } from '../../shared/cover/seriesLooks'
import { refuse } from '../../shared/errors'
import { makeBookFolder, realPathInBook } from '../book/bookPaths'
import { inBookTurn } from '../book/bookTurn'
import { ifThere } from '../files/errorCode'
import { makeFolders } from '../files/folders'
import { nameGiver } from '../files/freeName'
import { readPlainFile } from '../files/readPlainFile'
import { createAtomic } from '../files/writeAtomic'

const LOOKS_FOLDER = 'series-looks'

/** The bytes of each picture, by the file that the design names. */
type Pictures = Map<string, Buffer>
/** The new file of each picture. */
type Places = Map<string, string>

/** The folder of a look that names none. Other looks may use it too, so it is only ever read. */
function sharedFolder(key: string): string {
  return key.replace(/[^\w.-]+/g, '-').replace(/^[.-]+/, '') || 'series'
}

async function readAll(files: string[], read: (file: string) => Promise<Buffer>): Promise<Pictures> {
  const pictures: Pictures = new Map()
  for (const file of files) pictures.set(file, await read(file))
  return pictures
}

export function readBookPictures(root: string, files: string[]): Promise<Pictures> {
  return readAll(files, (file) =>
    realPathInBook(root, file)
      .then(readPlainFile)
      .catch(() => refuse(`A picture on the cover is missing from the book folder: ${file}.`)),
  )
}

export function readLookPictures(dataFolder: string, key: string, look: SeriesLook): Promise<Pictures> {
  const folder = join(dataFolder, LOOKS_FOLDER, look.folder ?? sharedFolder(key))
  return readAll(lookFiles(look.design), async (file) => {
    const name = fileNameOf(file)
    return (
      (await ifThere(readPlainFile(join(folder, name)))) ??
      refuse(`The template's picture “${name}” is missing. Save the template again from the book it came from.`)
    )
  })
}

/** Stores the pictures in a new folder, each under a name of its own. The design is to name them in `coverFolder`. */
export async function storeLookPictures(
  dataFolder: string,
  pictures: Pictures,
  coverFolder: string,
): Promise<{ folder: string; places: Places }> {
  const folder = `look-${randomUUID()}`
  const path = join(dataFolder, LOOKS_FOLDER, folder)
  const freeName = nameGiver([])
  const places: Places = new Map()
  try {
    if (pictures.size) await makeFolders(path)
    for (const [file, bytes] of pictures) {
      const { name: stem, ext } = posix.parse(file)
      const name = freeName(stem, ext, '-')
      await createAtomic(join(path, name), bytes)
      places.set(file, inFolder(coverFolder, name))
    }
    return { folder, places }
  } catch (failure) {
    await removeLookPictures(dataFolder, { folder })
    throw failure
  }
}

/** Never throws: what is left behind only takes up room. */
export async function removeLookPictures(dataFolder: string, look?: Pick<SeriesLook, 'folder'>): Promise<void> {
  if (look?.folder) await rm(join(dataFolder, LOOKS_FOLDER, look.folder), { recursive: true }).catch(() => {})
}

/** Copies pictures into the book's cover folder. One that is there already is used as it is. */
export function placeInBook({ folder, folders }: ProjectRecord, pictures: Pictures): Promise<Places> {
  return inBookTurn(folder, async () => {
    const cover = await makeBookFolder(folder, folders.cover)
    const places: Places = new Map()
    for (const [file, bytes] of pictures) places.set(file, inFolder(folders.cover, await place(cover, file, bytes)))
    return places
  })
}

async function place(folder: string, file: string, bytes: Buffer): Promise<string> {
  const { name: stem, ext } = posix.parse(file)
  for (let number = 1; ; number++) {
    const name = number > 1 ? `${stem}-${number}${ext}` : stem + ext
    const path = join(folder, name)
    const there = await ifThere(lstat(path))
    if (!there) return createAtomic(path, bytes).then(() => name)
    if (there.isFile() && there.size === bytes.length && bytes.equals(await readPlainFile(path))) return name
  }
}
