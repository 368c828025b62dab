// Putting a book of one's own into a house. The server never forgets a book, so a second try continues the first.

import { randomUUID } from 'node:crypto'
import { cp, rm } from 'node:fs/promises'
import { relative, sep } from 'node:path'
import { inBookTurn } from '../../core/book/bookTurn'
import { loadProject } from '../../core/book/loadProject'
import { updateBookJson } from '../../core/book/settings/bookJsonFile'
import { buildBeside } from '../../core/files/buildBeside'
import { TEMP_SUFFIX } from '../../core/files/tempName'
import { writeHouseCopy } from '../../core/house/copyRecord'
import { assembleBook, assertHasEveryPage, gatherBook, privatePicturesOf, splitPart } from '../../core/house/partFiles'
import { META_DIR } from '../../shared/book/folders'
import { type ProjectRecord, titleOf } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { isInJournal, isUnder } from '../../shared/exchange/pack'
import type { HouseRef } from '../../shared/house/houseName'
import { type AuthorMode, HOUSE_PARTS } from '../../shared/house/vocabulary'
import { logFailure } from '../logFailure'
import { checkInPart } from './checkouts'
import { freshCopyFolder, recordOf } from './copies'
import { holdAgain } from './holding'
import { type House, placeOf } from './house'
import { isSavedAs, pictureFetcher, statesOf } from './versions'

const IMPORTED = 'Imported into the House Library'

interface Import {
  into: HouseRef
  /** Empty for the house's own book. */
  authorEmail: string
  mode: AuthorMode
}

/** The book of an earlier try at the same import, unless the house has begun to work on it or has closed it. */
async function unfinishedBook({ backend, places }: House, request: string): Promise<string | undefined> {
  const [bookId] = Object.entries((await places.read()).importing).findLast(([, one]) => one === request) ?? []
  if (!bookId) return undefined
  for (const { part, version, mayEdit, heldBy, myCheckout } of await backend.state(bookId)) {
    const [newest] = version ? await backend.versions(bookId, part) : []
    if (mayEdit && (myCheckout || !heldBy) && (!newest || newest.note === IMPORTED)) continue
    await places.forget('importing', [bookId])
    return undefined
  }
  return bookId
}

/** Without its records and its journal. Without the journal, the copy could not tell that its pictures are private. */
async function copyOwnBook(project: ProjectRecord, to: string): Promise<void> {
  const { folder, folders } = project
  const journal = project.journal.filter(({ file }) => isInJournal(folders, file))
  const journalPictures = await privatePicturesOf(project, journal)

  function filter(path: string): boolean {
    const name = relative(folder, path).replaceAll(sep, '/')
    const staysBehind = isUnder(name, META_DIR) || isInJournal(folders, name) || journalPictures.includes(name)
    return !staysBehind && !name.endsWith(TEMP_SUFFIX)
  }
  return inBookTurn(folder, () => cp(folder + sep, to, { recursive: true, verbatimSymlinks: true, filter }))
}

/** Makes the house copy, or brings that of an earlier try up to date with the book. Returns its folder. */
async function makeCopy(house: House, project: ProjectRecord, into: HouseRef, bookId: string): Promise<string> {
  const title = titleOf(project)
  const earlier = await placeOf(house, 'copies', bookId)
  const folder = earlier ?? (await freshCopyFolder(house, into, bookId, title))

  async function fill(staging: string): Promise<void> {
    await copyOwnBook(project, staging)
    // With its title, which would otherwise follow the name of each copy's folder.
    await updateBookJson(staging, (book) => ({ ...book, meta: { ...book.meta, title, id: bookId } }))
    const copy = await loadProject(staging)
    // What cannot be split must be found out before the server has the book.
    assertHasEveryPage(await splitPart(staging, 'text'), copy)
    await splitPart(staging, 'cover')
    await writeHouseCopy(staging, recordOf(bookId, title, into, []))
    // Before the server hears of it: if anything breaks off from here on, opening the book finds this copy.
    await house.places.remember('copies', bookId, folder)
  }

  async function layOverEarlier(staging: string): Promise<void> {
    const parts = await Promise.all(HOUSE_PARTS.map((part) => splitPart(staging, part)))
    const pictures = new Map(parts.flatMap((part) => [...part.pictures]))
    await assembleBook(folder, await gatherBook(bookId, parts, pictureFetcher(house.backend, bookId, pictures)))
  }

  await buildBeside(folder, fill, earlier ? layOverEarlier : undefined)
  return folder
}

export async function importIntoHouse(house: House, project: ProjectRecord, { into, authorEmail, mode }: Import) {
  const { backend, places } = house
  if (project.house || project.handoff || project.journalOnly)
    refuse('Only a book of your own can be put in the House Library (not a journal, an editor’s copy or a house copy).')
  const request = JSON.stringify([project.folder, into.id, authorEmail])
  const bookId = (await unfinishedBook(house, request)) ?? randomUUID()
  const title = titleOf(project)
  await places.remember('importing', bookId, request)
  const folder = await makeCopy(house, project, into, bookId)

  const { author } = project.meta
  const book = { id: bookId, title, author, authorEmail, mode, house: into.id || undefined }
  await backend.importBook(book).catch(async (failure) => {
    // From an earlier try, or only the answer was lost.
    if ((await backend.state(bookId)).length > 0) return backend.setAuthorMode(bookId, mode)
    await rm(folder, { recursive: true, force: true })
    await places.forget('copies', [bookId])
    throw failure
  })
  const states = await statesOf(backend, bookId)
  await writeHouseCopy(folder, recordOf(bookId, title, into, states))
  for (const { part, version, versionPath, myCheckout } of states) {
    if (!myCheckout) {
      if (version && (await isSavedAs(backend, folder, part, versionPath))) continue
      await holdAgain(backend, folder, bookId, { part, version })
    }
    await checkInPart(house, folder, part, IMPORTED)
  }
  const opened = await house.open(folder)
  await places.forget('importing', [bookId]).catch(logFailure)
  return opened
}
