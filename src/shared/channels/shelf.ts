import type { ProjectRecord } from '../book/project'
import type { BookShelf } from '../book/shelves'
import type { Progress } from '../shelf/progress'
import type { ShelfBook, ShelfInfo, WritingLog } from '../shelf/shelf'
import type { ShelfStanding } from '../shelf/standing'
import { event, request } from './kinds'

export interface BookFoldersState {
  /** A copy of the application that is under test does not search. */
  on: boolean
  folders: string[]
}

export interface ShelfAfterRemoval {
  books: ShelfBook[]
  /** The book was the open one. */
  closed: boolean
}

/** What the menu of one book has. */
export interface BookMenuOffer {
  shelf: BookShelf
  canMove: boolean
  /** The book is someone else's. */
  copy: boolean
  review?: boolean
  /** The address of the book's owner on the backend. */
  owner?: string
  share?: boolean
  toHouse?: boolean
}

export type BookMenuChoice = BookShelf | 'series' | 'share' | 'house' | 'review' | 'remove'

export const requests = {
  shelfList: request<() => ShelfBook[]>(),
  shelfInfo: request<(folder: string) => ShelfInfo>(),
  shelfOpen: request<(folder: string) => ProjectRecord>(),
  shelfRemove: request<(folder: string) => ShelfAfterRemoval>(),
  /** Closes the open book even when it then fails. */
  shelfTrash: request<(folder: string) => ShelfAfterRemoval>(),
  shelfBookMenu: request<(folder: string, offer: BookMenuOffer) => BookMenuChoice | null>(),
  /** Empty when the backend cannot be asked. */
  shelfStanding: request<(bookIds: string[]) => ShelfStanding>(),
  /** These three return the book when it is the open one. */
  setBookShelf: request<(folder: string, shelf: BookShelf) => ProjectRecord | null>(),
  setBookSeries: request<(folder: string, name: string, number: string) => ProjectRecord | null>(),
  setBookAuthorName: request<(folder: string, from: string, to: string) => ProjectRecord | null>(),
  bookFolders: request<() => BookFoldersState>(),
  bookFoldersAdd: request<() => BookFoldersState>(),
  bookFoldersRemove: request<(folder: string) => BookFoldersState>(),
  bookFoldersFind: request<() => { added: number }>(),
  getProgress: request<() => Progress | null>(),
  writingLogs: request<() => WritingLog[]>(),
}

export const events = {
  /** Covers that came too late for a listing are ready. */
  onShelfChanged: event<undefined>(),
}
