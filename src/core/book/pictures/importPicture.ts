// A book never depends on a picture elsewhere on the computer: whatever it shows is copied into it first.

import { readFile } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { inFolder } from '../../../shared/book/folders'
import { pictureKindOf } from '../../../shared/book/pictures/pictureKind'
import { IMAGE_EXTS, IMAGES_FOLDER, type PictureTarget } from '../../../shared/book/pictures/pictures'
import type { ProjectRecord } from '../../../shared/book/project'
import { refuse } from '../../../shared/errors'
import { freeName, namesIn } from '../../files/freeName'
import { createAtomic } from '../../files/writeAtomic'
import { makeBookFolder } from '../bookPaths'
import { inBookTurn } from '../bookTurn'

/** A cover may be a designer's PDF. */
const COVER_EXTS = [...IMAGE_EXTS, '.pdf']

function extensionOf(source: string): string {
  return parse(source).ext.toLowerCase()
}

/** Plain enough for a page's text, an address and an e-book. A leading dot would hide the file from the book. */
function plainStem(source: string, fallback: string): string {
  const stem = parse(source)
    .name.replace(/[^\w.-]+/g, '-')
    .replace(/^\.+/, '')
  return /\w/.test(stem) ? stem : fallback
}

/** Phones, websites and people also give other files a picture's ending, and no page could show them. */
async function readSource(source: string, extensions: readonly string[], refusal: string): Promise<Buffer> {
  const extension = extensionOf(source)
  if (!extensions.includes(extension)) refuse(refusal)
  const bytes = await readFile(source)
  if (extension === '.pdf') return bytes
  const kind = pictureKindOf(bytes)
  // A browser tells photos apart by their bytes, but a drawing by its ending alone.
  return kind && (kind === 'svg') === (extension === '.svg') ? bytes : refuse(refusal)
}

/** Returns the copy's file name. */
function copyInto(root: string, folder: string, source: string, bytes: Buffer, fallback: string): Promise<string> {
  return inBookTurn(root, async () => {
    const path = await makeBookFolder(root, folder)
    const name = freeName(await namesIn(path), plainStem(source, fallback), extensionOf(source), '-')
    await createAtomic(join(path, name), bytes)
    return name
  })
}

/** Returns the path by which a page or the Book Details name the copy. */
export async function importImage(
  { folder, folders }: ProjectRecord,
  source: string,
  target: PictureTarget,
): Promise<string> {
  const bytes = await readSource(source, target === 'cover' ? COVER_EXTS : IMAGE_EXTS, 'Unsupported image type')
  const copyTo = (into: string) => copyInto(folder, into, source, bytes, 'image')
  if (target === 'illustrations') return copyTo(folders.illustrations)
  if (target === 'cover') return inFolder(folders.cover, await copyTo(folders.cover))
  return inFolder(IMAGES_FOLDER, await copyTo(inFolder(folders.chapters, IMAGES_FOLDER)))
}

export async function importCoverFile({ folder, folders }: ProjectRecord, source: string): Promise<string> {
  const bytes = await readSource(source, COVER_EXTS, 'A printed cover is a PDF, JPEG or PNG file')
  return inFolder(folders.cover, await copyInto(folder, folders.cover, source, bytes, 'cover'))
}
