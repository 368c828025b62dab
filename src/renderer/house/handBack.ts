import type { HandedBackBook } from '../../shared/house/access'
import { reloadExchange } from '../exchange/state'
import type { Root } from '../root/store'
import { openHouseBook, reloadHouseAccess } from './state'

/** Fetches a book that a house has handed back, and shows it as a book of the account's own. */
export async function takeHandBack(root: Root, book: Pick<HandedBackBook, 'bookId' | 'title' | 'houseName'>) {
  await openHouseBook(root, () => root.api.houseTakeHandBack(book.bookId))
  root.leaveArea()
  root.showGoodNews(`“${book.title}” is on your Bookshelf, a book of your own. ${book.houseName} no longer manages it.`)
  void reloadExchange(root)
  void reloadHouseAccess(root)
}
