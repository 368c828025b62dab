import type { Handoff } from '../exchange/handoff'
import type { BookNamed } from './bookJson'
import type { WritingChallenge } from './challenge'
import type { BookMeta } from './details'
import type { BookFolders } from './folders'
import type { BookFormat } from './formats'
import type { PageSetup } from './pageSetup'
import type { PageEntry } from './pages'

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
  /** The original came with this received copy and lies in its records folder. */
  withOriginal?: true
}

/** A book folder as it was when it was read. Every change answers a new one. */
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
  meta: BookMeta
  challenge?: WritingChallenge
  named?: BookNamed
  /** Only in a copy that was sent for review. */
  handoff?: Handoff
  sentVersion?: number
  bookId?: string
  /** The guided book that this one was started from. */
  startedFrom?: { templateId: string; version: number }
  translation?: TranslatedFrom
  lastPage?: string
  /** A journal has private pages and nothing else. */
  journalOnly?: true
}

export function allPages(project: ProjectRecord): PageEntry[] {
  return [...project.chapters, ...project.journal, ...project.notes, ...project.extras.flatMap((extra) => extra.pages)]
}
