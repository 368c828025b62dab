import { join } from 'node:path'
import { makeFolders } from '../../core/files/folders'
import { createNumbered } from '../../core/files/freeName'
import { realPathInside } from '../../core/files/insideFolder'
import { PUBLISH_FOLDER } from '../../shared/book/folders'
import { refuse } from '../../shared/errors'

/**
 * Writes a new file into the book's Publish folder and returns its path. It never replaces one: when the name is
 * taken, " (2)", " (3)"… stands before the extension, which is given with its dot.
 */
export async function writePublishFile(
  bookFolder: string,
  name: string,
  extension: string,
  content: Uint8Array,
): Promise<string> {
  const real = await realPathInside(bookFolder, PUBLISH_FOLDER)
  if (!real) refuse('The Publish folder is a link to a place outside the book folder, so nothing was saved in it.')
  await makeFolders(real)
  return createNumbered(join(bookFolder, PUBLISH_FOLDER), name, extension, content)
}
