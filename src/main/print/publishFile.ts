import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode } from '../../core/files/errorCode'
import { realPathInside } from '../../core/files/insideFolder'
import { exists } from '../../core/files/rename'
import { createAtomic, cutToBytes, MAX_NAME_BYTES } from '../../core/files/writeAtomic'
import { PUBLISH_FOLDER } from '../../shared/book/folders'
import { refuse } from '../../shared/errors'

/** False when the name is taken. Half a file must never have the name, or it would pass for the newest version. */
async function create(path: string, content: Uint8Array): Promise<boolean> {
  try {
    if (await exists(path)) return false
    await createAtomic(path, content)
    return true
  } catch (failure) {
    if (errorCode(failure) === 'EEXIST') return false
    throw failure
  }
}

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
  await mkdir(real, { recursive: true })
  for (let number = 1; ; number++) {
    const tail = (number > 1 ? ` (${number})` : '') + extension
    const path = join(bookFolder, PUBLISH_FOLDER, cutToBytes(name, MAX_NAME_BYTES - tail.length) + tail)
    if (await create(path, content)) return path
  }
}
