// What kind of book a shelf book is, and which parts of the Bookshelf list it.

import { type BookShelf, shelfOf } from '../book/shelves'
import { type ArchivedSends, isArchivedSend, type ReviewBack, reviewBackOf } from '../exchange/bookLists'
import type { ExchangeBook, ExchangeDashboard } from '../exchange/dashboard'
import { squeeze } from '../values'
import type { ShelfBook } from './shelf'

export type ShelfPart = BookShelf | 'translations' | 'shared'

export function isReceivedCopy({ version, house }: ShelfBook): boolean {
  return version !== undefined || house === true
}

export function ownTranslation(book: ShelfBook): ShelfBook['translation'] {
  return isReceivedCopy(book) ? undefined : book.translation
}

/** A house's copy stands among the author's own books, unless the author's own copy is there already. */
export function standsOnOwnShelf(book: ShelfBook, shelf: ShelfBook[]): boolean {
  return book.house === true && !sameTitleBook(book.title, shelf)
}

/** What the server and the Editing area know of the shelf's books. */
export interface Sharing {
  dashboard: ExchangeDashboard | undefined
  archived: ArchivedSends
}

/** The title counts only for a book without an id: a translation may still have its original's. */
function dashboardBookOf(book: ShelfBook, dashboard: Sharing['dashboard']): ExchangeBook | undefined {
  const books = dashboard?.books.filter(({ mine }) => mine !== isReceivedCopy(book)) ?? []
  return books.find(({ id, title }) => (book.bookId ? id === book.bookId : title === book.title))
}

export function partsOf(book: ShelfBook, shelf: ShelfBook[], { dashboard, archived }: Sharing): ShelfPart[] {
  const marked = shelfOf(book.shelf)
  if (marked === 'archived') return [marked]
  const shared = dashboardBookOf(book, dashboard)
  const isPutAway = !!shared && isArchivedSend(shared, archived)
  if (isReceivedCopy(book)) {
    if (isPutAway) return ['archived']
    return standsOnOwnShelf(book, shelf) ? [marked, 'shared'] : ['shared']
  }
  const own = book.translation ? 'translations' : marked
  return shared && !isPutAway ? [own, 'shared'] : [own]
}

export function booksIn(part: string, shelf: ShelfBook[], sharing: Sharing): ShelfBook[] {
  return shelf.filter((book) => partsOf(book, shelf, sharing).some((own) => own === part))
}

export function reviewBackOn(book: ShelfBook, { dashboard }: Sharing): ReviewBack | undefined {
  return isReceivedCopy(book) ? undefined : reviewBackOf(dashboard, book.bookId)
}

function foldTitle(title: string): string {
  const plain = title.normalize('NFKD').toLowerCase()
  return squeeze(plain.replace(/[_\-–—.]+/g, ' ').replace(/[^\p{L}\p{N}\s]/gu, ''))
}

/** A book of the author's own with this title, ignoring case, accents and punctuation. */
export function sameTitleBook(title: string, books: ShelfBook[], except?: string | null): ShelfBook | undefined {
  const folded = foldTitle(title)
  if (!folded) return undefined
  return books.find(
    (book) => book.found && !isReceivedCopy(book) && book.folder !== except && foldTitle(book.title) === folded,
  )
}

export function duplicateTitleFolders(books: ShelfBook[]): Set<string> {
  const titles = books.map(({ title }) => title.trim().toLocaleLowerCase())
  const isShared = (title = '') => titles.indexOf(title) !== titles.lastIndexOf(title)
  return new Set(books.filter((_, place) => isShared(titles[place])).map(({ folder }) => folder))
}

export type BookInFolder = Pick<ShelfBook, 'folder' | 'title' | 'bookId'>

/** The step of the folder's path that tells it from the folders of books that look the same, such as its backups. */
export function tellingFolder(book: BookInFolder, books: readonly BookInFolder[]): string | undefined {
  const titleOf = ({ title }: BookInFolder) => title.trim().toLocaleLowerCase()
  const stepsOf = ({ folder }: BookInFolder) => folder.split(/[\\/]/).filter(Boolean).reverse()
  const title = titleOf(book)
  const others = books
    .filter((other) => other.folder !== book.folder)
    .filter((other) => (book.bookId && other.bookId === book.bookId) || titleOf(other) === title)
    .map(stepsOf)
  if (others.length === 0) return undefined
  return stepsOf(book).find((step, place) => others.every((other) => other[place] !== step)) ?? book.folder
}

/** The present title of a translation's original, when that is on the shelf. */
export function originalTitleOf({ translation }: ShelfBook, shelf: ShelfBook[]): string {
  if (!translation) return ''
  const { ofId, ofFolder, of } = translation
  const original = shelf.find(
    (book) => !book.translation && !isReceivedCopy(book) && (book.bookId === ofId || book.folder === ofFolder),
  )
  return original?.title ?? (of.trim() || 'Untitled')
}
