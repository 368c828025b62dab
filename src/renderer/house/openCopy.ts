// The ways from the house's screens into a book: a copy to edit or to suggest on, or a book that was handed back.

import { fileNameOf } from '../../shared/book/folders'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import type { OpenedHouseBook, SetAsideNote } from '../../shared/channels/house'
import type { HandedBackBook } from '../../shared/house/access'
import { type BookRole, type HousePart, PART_LABELS } from '../../shared/house/vocabulary'
import { partsSaid, roleListText } from '../../shared/house/wording'
import type { Root } from '../root/store'
import { flashFor } from './flashes'
import { reloadHouseAccess } from './state'

/**
 * Saves all work, sends a request that opens a house's book or brings the open one up to date, and takes the book in
 * its answer as the open one. The area in front stays: `root.leaveArea()` shows the book.
 */
export async function openHouseBook<Answer extends ProjectRecord | { project: ProjectRecord }>(
  root: Root,
  request: () => Promise<Answer>,
): Promise<Answer> {
  const bookOf = (answer: ProjectRecord | { project: ProjectRecord }) => ('project' in answer ? answer.project : answer)
  const answer = await root.bookSession.openWith(request, bookOf)
  // The copy may have been the open book already, with older texts in the editor and in its cache.
  const { project } = root.bookSession.state
  for (const { file } of project ? allPages(project) : [])
    if (file !== root.pageSession.openFile) root.pageSession.forget(file)
  await root.pageSession.checkDisk()
  return answer
}

export function notTakenSaid({ notTaken }: Pick<OpenedHouseBook, 'notTaken'>): string {
  return notTaken
    .map(({ part, why }) => `The ${PART_LABELS[part]} is read-only for now: ${why.replace(/[. ]+$/, '')}.`)
    .join(' ')
}

function setAsideSaid({ folder, parts }: SetAsideNote): string {
  return `Your earlier copy on this computer still had the ${partsSaid(parts)} checked out, and that checkout has ended, so the copy was kept aside, untouched, in case it held unsaved work: “${fileNameOf(folder.replaceAll('\\', '/'))}”. Show My House Copies, in the House Library, opens its folder.`
}

/** Leaves the area for the copy that has just been opened. Its bar gets `notice`, and word of a copy set aside. */
export async function showCopy(root: Root, bookId: string, notice = ''): Promise<void> {
  root.leaveArea()
  void reloadHouseAccess(root)
  await tellSetAside(root, bookId, notice)
}

export async function tellSetAside(root: Root, bookId: string, notice = ''): Promise<void> {
  const aside = await root.api.houseSetAside(bookId).catch(() => null)
  flashFor(root, bookId, `${notice} ${aside ? setAsideSaid(aside) : ''}`)
}

export async function startEditing(root: Root, bookId: string, part: HousePart): Promise<void> {
  await openHouseBook(root, () => root.api.houseCheckOut(bookId, part))
  await showCopy(root, bookId)
}

/** Makes a review copy of the book's newest versions, and shows it. */
export async function suggestChanges(root: Root, bookId: string, role: BookRole, houseName: string): Promise<void> {
  await openHouseBook(root, () => root.api.houseSuggestCopy(bookId, role))
  await showCopy(root, bookId)
  root.showGoodNews(
    `A copy to suggest on, as ${roleListText([role])}: change words and add Notes, then Return to ${houseName}, at the top of the sidebar, sends them to the house as suggestions.`,
  )
}

/** Fetches a book that a house has handed back, and shows it as a book of the account's own. */
export async function takeHandBack(root: Root, book: Pick<HandedBackBook, 'bookId' | 'title' | 'houseName'>) {
  await openHouseBook(root, () => root.api.houseTakeHandBack(book.bookId))
  root.leaveArea()
  root.showGoodNews(`“${book.title}” is on your Bookshelf, a book of your own. ${book.houseName} no longer manages it.`)
  void reloadHouseAccess(root)
}
