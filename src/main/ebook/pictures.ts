// The pictures that an e-book carries.

import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { freeName } from '../../core/files/freeName'
import { realPathInside } from '../../core/files/insideFolder'
import { fileNameOf, folderOf, inFolder } from '../../shared/book/folders'
import { encodePath } from '../../shared/book/pictures/assetUrl'

const MEDIA_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
}

/** Characters that EPUB file names must not contain, and the spaces that the stores' validators warn about. */
const UNFIT = /[\s"*:<>?\\|\p{Cc}\p{Co}]|\.(?=\/)/gu

const PICTURE_TAG = /(<img [^>]*src="\.\.\/)([^"]+)("[^>]*>)/g
const PICTURE_URL = /(url\("\.\.\/)([^"]+)("\))/g

export interface Picture {
  /** From the book folder. */
  path: string
  /** Its path in the e-book: the same, unless that is unfit. */
  name: string
  mediaType: string
  data: Uint8Array
}

export function mediaTypeOf(path: string): string | undefined {
  return MEDIA_TYPES[extname(path).toLowerCase()]
}

function nameInEbook(path: string, others: Picture[]): string {
  const fit = path.replace(UNFIT, '_')
  const folder = folderOf(fit)
  const taken = others.filter(({ name }) => folderOf(name) === folder).map(({ name }) => fileNameOf(name))
  const extension = extname(fit)
  return inFolder(folder, freeName(taken, fileNameOf(fit).slice(0, -extension.length), extension, '_'))
}

/** One that cannot be carried is left out with a warning. */
export async function readPictures(
  folder: string,
  paths: string[],
  warn: (sentence: string) => void,
): Promise<Picture[]> {
  const pictures: Picture[] = []
  for (const path of new Set(paths)) {
    const mediaType = mediaTypeOf(path)
    try {
      const file = mediaType && (await realPathInside(folder, path))
      if (!file) {
        warn(`Skipped picture ${path} (not a supported image inside the book folder).`)
        continue
      }
      pictures.push({ path, name: nameInEbook(path, pictures), mediaType, data: await readFile(file) })
      if (mediaType === 'image/webp')
        warn(`${path} is a WebP picture; older Kindles may not show it. PNG or JPEG is safest.`)
    } catch {
      warn(`Picture not found: ${path}`)
    }
  }
  return pictures
}

/**
 * Returns functions that rewrite picture references in pages and the stylesheet to their names in the e-book.
 * References to omitted pictures are removed, since the stores reject a book that names a missing file.
 */
export function pictureRenamer(pictures: Picture[]) {
  const names = new Map(pictures.map(({ path, name }) => [encodePath(path), encodePath(name)]))
  const renamedOr = (instead: string) => (_: string, before: string, address: string, after: string) =>
    names.has(address) ? before + names.get(address) + after : instead
  return {
    inPage: (xhtml: string) => xhtml.replace(PICTURE_TAG, renamedOr('')),
    inStylesheet: (css: string) => css.replace(PICTURE_URL, renamedOr('none')),
  }
}
