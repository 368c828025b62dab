// The pictures that an e-book carries.

import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { freeName } from '../../core/files/freeName'
import { realPathInside } from '../../core/files/insideFolder'
import { encodePath } from '../../shared/book/assetUrl'
import { fileNameOf, folderOf, inFolder } from '../../shared/book/folders'

const MEDIA_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
}

/** What a name inside an EPUB must not hold, and the spaces that the stores' checks warn of. */
const UNFIT = /[\s"*:<>?\\|\p{Cc}\p{Co}]|\.(?=\/)/gu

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

/** Makes the function that points a document or the stylesheet to each picture by its name in the e-book. */
export function pictureRenamer(pictures: Picture[]): (text: string) => string {
  const names = new Map(pictures.map(({ path, name }) => [encodePath(path), encodePath(name)]))
  return (text) =>
    text.replace(
      /(<img [^>]*src="\.\.\/|url\("\.\.\/)([^"]+)/g,
      (_, before: string, address: string) => before + (names.get(address) ?? address),
    )
}
