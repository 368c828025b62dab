/*
 * Puts a handed-back book together in a new folder on this computer and opens it as an ordinary
 * project. Control runs strictly in order: find the book in the server's list, check its parts,
 * report the receipt, download, assemble, remember the folder, open it.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { buildBeside } from '../../core/files/buildBeside'
import { freeName, namesIn } from '../../core/files/freeName'
import { assembleBook, gatherBook } from '../../core/house/partFiles'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { safeFileName } from '../../shared/exchange/pack'
import { houseSaid } from '../../shared/house/houseName'
import { HOUSE_PARTS } from '../../shared/house/vocabulary'
import { newBooksFolder } from '../book/dialogs'
import { logFailure } from '../logFailure'
import type { House } from './house'
import { fetchPart, pictureFetcher } from './versions'

/** Makes a book that the house handed back a book of the author's own, and opens it. */
export async function takeHandBack(house: House, bookId: string): Promise<ProjectRecord> {
  const { backend } = house
  const handed =
    (await backend.handBacks()).find((book) => book.bookId === bookId) ?? refuse('No such book was handed back to you.')
  // Checked before the receipt is reported, so an incomplete book stops here with nothing
  // acknowledged and nothing written.
  const missing = HOUSE_PARTS.filter((wanted) => !handed.parts.some(({ part }) => part === wanted))
  if (missing.length > 0)
    refuse(
      `The ${missing.join(', ')} of this book ${missing.length > 1 ? 'are' : 'is'} not on the server, so it cannot be put together here. Write to ${houseSaid(handed.houseName)}, or to Pellow Press’s support.`,
    )
  // Until then the server lets the author download nothing.
  await backend.handBackReceived(bookId)
  const parts = await Promise.all(handed.parts.map(({ part, path }) => fetchPart(backend, part, path)))
  // The gathered book gets a fresh id here, while its pictures are still fetched under the house's
  // `bookId`.
  const book = await gatherBook(randomUUID(), parts, pictureFetcher(backend, bookId))

  const parent = await newBooksFolder(house.host)
  const folder = join(parent, freeName(await namesIn(parent), safeFileName(handed.title), ''))
  // Loading the assembled folder is part of the build step: a book that cannot be loaded rejects
  // here, so it is neither remembered nor opened.
  await buildBeside(folder, (staging) => assembleBook(staging, book).then(() => loadProject(staging)))
  // It only tells the house's screens where the book is.
  await house.places.remember('handed', bookId, folder).catch(logFailure)
  return house.open(folder)
}
