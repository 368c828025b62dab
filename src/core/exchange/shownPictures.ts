// A draft that becomes a book where it lies may keep its pictures in any folder. They travel with the pages that show
// them, or the copy would lack them and nobody would be told.

import { nameKey } from '../../shared/book/names'
import { bookPath } from '../../shared/book/pictures/bookPath'
import { hasPictureName } from '../../shared/book/pictures/pictures'
import { namedPictures } from '../../shared/draft/pictures'
import { isPageEntry } from '../../shared/exchange/pack'
import { picturesOfDesign } from '../../shared/spread/spreadText'
import { uniqueBy } from '../../shared/values'
import { decodeText } from '../files/decodeText'
import { isAllowedName } from './readPack'

/** The paths in the book of the pictures that the pages among these files show, and that are not `known`. */
export function shownElsewhere(
  files: readonly { name: string; data: Uint8Array }[],
  chaptersFolder: string,
  known: Iterable<string>,
): string[] {
  // On some disks a page may name its picture in other letters than the file has.
  const keys = new Set([...known].map(nameKey))
  const shown = files
    .filter(({ name }) => isPageEntry(name))
    .map(({ data }) => decodeText(data))
    .flatMap((text) => [
      ...namedPictures(text).images.map((source) => bookPath(chaptersFolder, source)),
      ...picturesOfDesign(text),
    ])
  return uniqueBy(shown, nameKey).filter(
    (name) => !keys.has(nameKey(name)) && hasPictureName(name) && isAllowedName(name),
  )
}
