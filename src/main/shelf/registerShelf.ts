/*
 * Handles the window's shelf commands: listing, opening, removing and trashing books, changing
 * their details, asking whose they are, and keeping the folders that are searched for books.
 * Values from the window are checked before use, and folders to be opened, changed or trashed must
 * be on the shelf. Commands that alter the list answer with a freshly read one, while changes to a
 * single book return the reloaded project only if it is the open one. registerShelf sets up the
 * shared thumbnailer and the memory of first searches, then calls the three smaller groups.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { readHouseCopy } from '../../core/book/readProject'
import { setAuthorName, setSeries, setShelf } from '../../core/book/settings/bookSettings'
import { isFolder } from '../../core/files/folders'
import { BOOK_FILE, folderGoneOnOpen } from '../../shared/book/folders'
import { isBookShelf } from '../../shared/book/shelves'
import { refuse } from '../../shared/errors'
import { houseGuard } from '../../shared/house/houseCopy'
import { cleanUuid } from '../../shared/ids'
import { NOT_ON_SHELF } from '../../shared/shelf/shelf'
import { cleanShelfStanding, MAX_STANDINGS } from '../../shared/shelf/standing'
import { asList, asRecord, asText, parseJson } from '../../shared/values'
import { answerWithin } from '../answerWithin'
import { chooseFolder } from '../book/dialogs'
import { openProject } from '../book/openBook'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { addBookFolder, bookFoldersOn, readBookFolders, removeBookFolder, setAside } from '../settings/bookFolders'
import { assertOnShelf, forgetBook, loadFoundBooks, onShelf, shelveConnectorMade } from '../settings/shelfList'
import { showBookMenu } from './bookMenu'
import { shelfBooks, writingLogs } from './listing'
import { assertSetUpOnShelf, shelfInfo } from './shelfBook'
import { makeThumbnailer } from './thumbnails'
import { assertMayTrash } from './trashRefusal'

const FIRST_SEARCH_MS = 4000
const STANDING_LIMIT_MS = 8000

export function registerShelf(host: Host): void {
  const { settings, book, handle } = host
  const thumbnail = makeThumbnailer(host)
  /** By account id. A search that outlasts its wait goes on, and its books show at a later listing. */
  const firstSearches = new Map<string, Promise<unknown>>()

  async function loadFoundBooksOnce(): Promise<void> {
    const { accountId = '' } = await settings.get()
    // The promise is stored before it is awaited, so listings that come in together share one
    // search. Signed out, the key is the empty string; signing in to another account starts a
    // search of its own.
    if (!firstSearches.has(accountId)) firstSearches.set(accountId, answerWithin(FIRST_SEARCH_MS, loadFoundBooks(host)))
    await firstSearches.get(accountId)
  }

  // Tells whether the book was open, so the window knows that it has to leave it.
  function closeIfOpen(folder: string): boolean {
    const isOpen = book.get()?.folder === folder
    if (isOpen) book.set(undefined)
    return isOpen
  }

  handle('shelfList', async () => {
    await loadFoundBooksOnce()
    // A failure here is logged and the shelf is still listed.
    await shelveConnectorMade(host).catch(logFailure)
    return shelfBooks(host, thumbnail)
  })

  handle('shelfOpen', async (folder) => {
    if (!(await onShelf(settings, folder))) refuse(`${NOT_ON_SHELF} Add it first.`)
    if (!(await isFolder(folder))) refuse(folderGoneOnOpen(folder))
    return openProject(host, folder)
  })

  handle('shelfRemove', async (folder) => {
    if (typeof folder !== 'string') refuse('Unknown book')
    await forgetBook(settings, folder)
    // Without this mark the next search would put the removed book back, since its folder is still
    // on disk.
    await setAside(host.env, folder)
    const closed = closeIfOpen(folder)
    return { books: await shelfBooks(host, thumbnail), closed }
  })

  handle('shelfTrash', async (folder) => {
    // Every refusal comes before the book is closed, so a refused command leaves it open and the
    // shelf as it was.
    await assertOnShelf(settings, folder)
    await assertMayTrash(host, folder)
    if (!(await isFolder(folder))) refuse(folderGoneOnOpen(folder))
    await stat(join(folder, BOOK_FILE)).catch(() =>
      refuse('That folder does not hold a book (it has no book.json), so it was not moved.'),
    )
    // Closed before the move, because Windows cannot move a folder that is being watched. The
    // shelf entry goes last, so a failed move keeps the book listed and the command can be
    // repeated.
    const closed = closeIfOpen(folder)
    await host.shell.trash(folder)
    await forgetBook(settings, folder)
    return { books: await shelfBooks(host, thumbnail), closed }
  })

  handle('shelfInfo', (folder) => shelfInfo(settings, folder))
  handle('shelfBookMenu', (folder, offer) => showBookMenu(host, folder, offer))
  handle('writingLogs', () => writingLogs(settings))
  registerBookChanges(host)
  registerShelfStanding(host)
  registerBookFolders(host)
}

function registerBookChanges({ settings, book, handle }: Host): void {
  // Reads the project from disk again after a change, so the open book shows what was written; for
  // another book there is nothing to show.
  const reloadIfOpen = async (folder: string) =>
    book.get()?.folder === folder ? book.adoptIfCurrent(await loadProject(folder)) : null

  handle('setBookSeries', async (folder, name, number) => {
    await assertSetUpOnShelf(settings, folder)
    // The guard runs before anything is written. It also covers the author's name below, but not
    // the choice of shelf.
    houseGuard({ house: await readHouseCopy(folder) }, 'details')
    await setSeries(folder, asText(name), asText(number))
    return reloadIfOpen(folder)
  })

  handle('setBookShelf', async (folder, shelf) => {
    if (!isBookShelf(shelf)) refuse('Not a shelf.')
    await assertSetUpOnShelf(settings, folder)
    await setShelf(folder, shelf)
    return reloadIfOpen(folder)
  })

  handle('setBookAuthorName', async (folder, from, to) => {
    await assertOnShelf(settings, folder)
    // The old spelling may be empty, for a book that has no author yet; the new one may not be
    // blank.
    if (typeof from !== 'string' || !asText(to).trim()) refuse('Choose the spelling to keep.')
    houseGuard({ house: await readHouseCopy(folder) }, 'details')
    await setAuthorName(folder, from, to)
    return reloadIfOpen(folder)
  })
}

function registerShelfStanding({ account, env, handle }: Host): void {
  async function standingRows(books: string[]): Promise<unknown> {
    if (account.fakeAccount()) {
      const rows = asRecord(parseJson(env.switches.MRVA_SHELF_FAKE_STANDING ?? ''))
      // book_id comes last in the spread, so each row answers for the id that was asked about,
      // whatever the switch holds.
      return books.map((id) => ({ ...asRecord(rows[id]), book_id: id }))
    }
    if (!(await account.userId())) return []
    return (await (await account.server()).rpc('my_shelf_standing', { books })).data
  }

  handle('shelfStanding', async (ids) => {
    // Unusable ids vanish, and two spellings of one id become one before the cut, so repeats do
    // not use up the limit.
    const books = [...new Set(asList(ids).flatMap((id) => cleanUuid(id) ?? []))].slice(0, MAX_STANDINGS)
    if (books.length === 0) return {}
    // Taken before the wait: if the account changes meanwhile, the rows belong to someone else's
    // session and are dropped for an empty answer.
    const epoch = account.accountEpoch()
    const rows = await answerWithin(STANDING_LIMIT_MS, standingRows(books))
    return epoch === account.accountEpoch() ? cleanShelfStanding(rows) : {}
  })
}

function registerBookFolders(host: Host): void {
  const { env, handle } = host
  // Shared by three commands, so after adding or removing a folder the window gets the list as it
  // now stands.
  const state = async () => ({ on: bookFoldersOn(env), folders: (await readBookFolders(env)).folders })

  handle('bookFolders', state)
  handle('bookFoldersFind', async () => ({ added: await loadFoundBooks(host) }))

  handle('bookFoldersAdd', async () => {
    const folder = await chooseFolder(host, 'Add a folder where your books are', 'Add Folder')
    // A closed dialog gives no folder; nothing is added and the current state is returned.
    if (folder) await addBookFolder(env, folder)
    return state()
  })

  handle('bookFoldersRemove', async (folder) => {
    if (typeof folder === 'string') await removeBookFolder(env, folder)
    return state()
  })
}
