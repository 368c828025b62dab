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
  'shelf-list': request<() => ShelfBook[]>(),
  'shelf-info': request<(folder: string) => ShelfInfo>(),
  'shelf-open': request<(folder: string) => ProjectRecord>(),
  'shelf-remove': request<(folder: string) => ShelfAfterRemoval>(),
  /** Closes the open book even when it then fails. */
  'shelf-trash': request<(folder: string) => ShelfAfterRemoval>(),
  'shelf-book-menu': request<(folder: string, offer: BookMenuOffer) => BookMenuChoice | null>(),
  /** Empty when the backend cannot be asked. */
  'shelf-standing': request<(bookIds: string[]) => ShelfStanding>(),
  /** These three return the book when it is the open one. */
  'set-book-shelf': request<(folder: string, shelf: BookShelf) => ProjectRecord | null>(),
  'set-book-series': request<(folder: string, name: string, number: string) => ProjectRecord | null>(),
  'set-book-author-name': request<(folder: string, from: string, to: string) => ProjectRecord | null>(),
  'book-folders': request<() => BookFoldersState>(),
  'book-folders-add': request<() => BookFoldersState>(),
  'book-folders-remove': request<(folder: string) => BookFoldersState>(),
  'book-folders-find': request<() => { added: number }>(),
  'get-progress': request<() => Progress | null>(),
  'writing-logs': request<() => WritingLog[]>(),
}

export const events = {
  /** Covers that came too late for a listing are ready. */
  'shelf-changed': event<undefined>(),
}
