import type { BookStyle } from '../bookStyle/bookStyle'
import type { Handoff } from '../exchange/handoff'
import type { HouseCopy } from '../house/houseCopy'
import type { BookNamed } from './bookJson'
import type { WritingChallenge } from './challenge'
import type { BookMeta } from './details/details'
import { type BookFolders, entryOf, fileNameOf, folderOf, partFolders } from './folders'
import type { BookFormat } from './formats'
import { isMd } from './names'
import type { PageEntry, PageMove } from './pages/pages'
import type { PageSetup } from './paper/pageSetup'
import type { ShelfMark } from './shelves'

/** Another folder of pages, shown as a group of its own. */
export interface ExtraSection {
  folder: string
  name: string
  pages: PageEntry[]
}

/** A folder that looks like a part of the book. */
export interface FoundPartFolder {
  folder: string
  title: string
  pages: number
  front: boolean
}

/** The book that this one was translated from. */
export interface TranslatedFrom {
  title: string
  language: string
  checked?: string[]
  /** From the names that pages had in the original. */
  renamed?: PageMove[]
  /** The original came with this received copy and lies in its records folder. */
  withOriginal?: true
}

/** A book folder as it was when it was read. Every change returns a new one. */
export interface ProjectRecord {
  /** The absolute path, as it was opened. */
  folder: string
  /** The folder's own name; the book's title is `meta.title`. */
  title: string
  format: BookFormat
  folders: BookFolders
  /** Every page of the book in its order, not only the chapters. */
  chapters: PageEntry[]
  journal: PageEntry[]
  notes: PageEntry[]
  extras: ExtraSection[]
  partFoldersFound?: FoundPartFolder[]
  pageSetup: PageSetup
  style: BookStyle
  meta: BookMeta
  challenge?: WritingChallenge
  named?: BookNamed
  /** The book is a copy received from another person. */
  handoff?: Handoff
  /** The book is a publishing house's copy. */
  house?: HouseCopy
  sentVersion?: number
  shelf?: ShelfMark
  bookId?: string
  /** The guided book that this one was started from. */
  startedFrom?: { templateId: string; version: number }
  translation?: TranslatedFrom
  lastPage?: string
  /** This run found book.json damaged, and copied it to this name in the book's folder. */
  damagedCopy?: string
  /** A journal has private pages and nothing else. */
  journalOnly?: true
}

/** The title of Book Details, else the folder's name. */
export function titleOf({ meta, title }: ProjectRecord): string {
  return meta.title.trim() || title
}

export function allPages(project: ProjectRecord): PageEntry[] {
  return [...project.chapters, ...project.journal, ...project.notes, ...project.extras.flatMap((extra) => extra.pages)]
}

/** The entry of any page, also of a private one or a note. */
export function pageOf(project: ProjectRecord, file?: string | null): PageEntry | undefined {
  return allPages(project).find((page) => page.file === file)
}

export function hasPage(project: ProjectRecord, file: string): boolean {
  return pageOf(project, file) !== undefined
}

/** Those whose page is gone come first; those of one page stay in their order. */
export function inBookOrder<Item extends { file?: string }>(project: ProjectRecord, items: readonly Item[]): Item[] {
  const places = new Map<unknown, number>(allPages(project).map(({ file }, index) => [file, index]))
  return items.toSorted((a, b) => (places.get(a.file) ?? -1) - (places.get(b.file) ?? -1))
}

export function pageFolders({ folders, extras }: ProjectRecord): string[] {
  return [
    folders.chapters,
    ...partFolders(folders),
    folders.journal,
    folders.notes,
    ...extras.map(({ folder }) => folder),
  ]
}

/** Whether the path names a page in one of the book's page folders. The page need not exist. */
export function isBookFile(project: ProjectRecord, file: string): boolean {
  return isMd(fileNameOf(file)) && pageFolders(project).includes(folderOf(file))
}

/** The entry of a page of the book itself; a private page or a note has none. */
export function bookPage(project: ProjectRecord, file: string): PageEntry | undefined {
  return project.chapters.find((page) => page.file === file)
}

/** The book's pages as `order` in book.json names them. */
export function orderOf({ folders, chapters }: ProjectRecord): string[] {
  return chapters.map((page) => entryOf(folders.chapters, page.file))
}

/** That order with a page put in. Unplaced pages behind it are not named, and so stay unplaced. */
export function orderWith(project: ProjectRecord, place: number, entry: string): string[] {
  const order = orderOf(project).toSpliced(place, 0, entry)
  const lastPlaced = project.chapters.findLastIndex((page) => !page.unplaced)
  return order.slice(0, Math.max(lastPlaced + 1, place) + 1)
}
