// The pictures that an e-book carries.

import { extname } from 'node:path'
import { freeName } from '../../core/files/freeName'
import { realPathInside } from '../../core/files/insideFolder'
import { readPlainFile } from '../../core/files/readPlainFile'
import { fileNameOf, folderOf, inFolder } from '../../shared/book/folders'
import { encodePath } from '../../shared/book/pictures/assetUrl'
import { PICTURE_KINDS, type PictureKind, pictureKindOf, svgHasScript } from '../../shared/book/pictures/pictureKind'
import { hasPictureName } from '../../shared/book/pictures/pictures'

/** Characters that EPUB file names must not contain, and those that the stores' validators stumble over. */
const UNFIT = /[\s"'#%*:<>?\\|\p{Cc}\p{Co}]|\.(?=\/)/gu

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

/** A picture with another kind's extension gets its own, since the stores' validators compare the two. */
function nameInEbook(path: string, kind: PictureKind, others: Picture[]): string {
  const fit = path.replace(UNFIT, '_')
  const folder = folderOf(fit)
  const taken = others.filter(({ name }) => folderOf(name) === folder).map(({ name }) => fileNameOf(name))
  const [given, { extensions }] = [extname(fit), PICTURE_KINDS[kind]]
  const extension = extensions.includes(given.toLowerCase()) ? given : (extensions[0] ?? given)
  return inFolder(folder, freeName(taken, fileNameOf(fit).slice(0, -given.length), extension, '_'))
}

/** Undefined for a file that must not go out with the book. */
async function readPicture(folder: string, path: string): Promise<{ kind: PictureKind; data: Buffer } | undefined> {
  const file = hasPictureName(path) && (await realPathInside(folder, path))
  if (!file) return undefined
  const data = await readPlainFile(file)
  const kind = pictureKindOf(data)
  return !kind || (kind === 'svg' && svgHasScript(data.toString())) ? undefined : { kind, data }
}

/** One that cannot be carried is left out with a warning. */
export async function readPictures(
  folder: string,
  paths: string[],
  warn: (sentence: string) => void,
): Promise<Picture[]> {
  const pictures: Picture[] = []
  for (const path of new Set(paths)) {
    try {
      const picture = await readPicture(folder, path)
      if (!picture) {
        warn(`Skipped picture ${path} (not a supported image inside the book folder).`)
        continue
      }
      const { kind, data } = picture
      pictures.push({ path, name: nameInEbook(path, kind, pictures), mediaType: PICTURE_KINDS[kind].mediaType, data })
      if (kind === 'webp') warn(`${path} is a WebP picture; older Kindles may not show it. PNG or JPEG is safest.`)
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
