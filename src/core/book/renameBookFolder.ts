import { basename, dirname, join, resolve } from 'node:path'
import { cleanName, nameKey, nameOrUntitled } from '../../shared/book/names'
import { errorText, refuse } from '../../shared/errors'
import { cutToBytes } from '../../shared/values'
import { errorCode } from '../files/errorCode'
import { fitName, MAX_NAME_BYTES } from '../files/fitName'
import { namesIn } from '../files/freeName'
import { renameToFree } from '../files/rename'
import { assertBookIsThere } from './bookPaths'
import { inBookTurn } from './bookTurn'
import { carryBook } from './pages/pageMemory'
import { setBookNamed } from './settings/bookSettings'

/** The rename succeeded but a later step failed: the caller must follow the book to `folder`. */
export class FailedAfterRename extends Error {
  readonly folder: string

  constructor(folder: string, cause: unknown) {
    super(errorText(cause), { cause })
    this.folder = folder
  }
}

/** Case-insensitive file systems ignore a rename that only changes letter case. */
async function renameInTwoSteps(from: string, to: string): Promise<void> {
  const tail = `.renaming-${Date.now()}`
  const via = join(dirname(from), fitName(basename(from), MAX_NAME_BYTES - tail.length) + tail)
  await renameToFree(from, via)
  try {
    await renameToFree(via, to)
  } catch (failure) {
    await renameToFree(via, from).catch(() => Promise.reject(new FailedAfterRename(via, failure)))
    throw failure
  }
}

async function renameFolder(from: string, to: string): Promise<void> {
  const name = basename(to)
  const refuseName = () => refuse(`There is already a folder named “${name}” beside this book. Nothing was renamed.`)
  const isOwnName = nameKey(name) === nameKey(basename(from))
  const namesakes = (await namesIn(dirname(from))).filter((other) => nameKey(other) === nameKey(name))
  if (namesakes.length > (isOwnName ? 1 : 0)) refuseName()
  try {
    await (isOwnName ? renameInTwoSteps(from, to) : renameToFree(from, to))
  } catch (failure) {
    throw errorCode(failure) === 'EEXIST' ? refuseName() : failure
  }
}

/** Returns the folder's new path. Any failure but a `FailedAfterRename` leaves the book where it was. */
export async function renameBookFolder(root: string, name: string): Promise<string> {
  const from = resolve(root)
  const to = join(dirname(from), cutToBytes(nameOrUntitled(cleanName(name)), MAX_NAME_BYTES))
  if (to === from) return root
  return inBookTurn(root, async () => {
    await assertBookIsThere(root)
    await renameFolder(from, to)
    carryBook(from, to)
    await setBookNamed(to).catch((failure) => Promise.reject(new FailedAfterRename(to, failure)))
    return to
  })
}
