import type { WritingChallenge } from '../book/challenge'
import type { BookType } from '../book/details/details'
import type { PageSizeId } from '../book/paper/pageSizes'
import type { ShelfMark } from '../book/shelves'
import { asList, isNumber, isRecord } from '../values'
import type { ProgressLog } from './progress'

/** A book as the shelf lists it. What could not be read is empty. */
export interface ShelfBook {
  folder: string
  title: string
  author: string
  /** The folder is there. */
  found: boolean
  open: boolean
  /** A `data:` URL. */
  cover: string | null
  /** The colour of the cover design, when there is no picture. */
  background: string | null
  theme: string
  /** Null until the book has been set up. */
  words: number | null
  shelf: ShelfMark | null
  series: string
  seriesNumber: string
  changed: number | null
  opened: number | null
  size?: PageSizeId
  bookId?: string
  publicDomain?: true
  bookType?: BookType
  translation?: ShelfTranslation
  /** Only for an editor's copy: its version, and how many copies of that book the shelf holds. */
  version?: number
  versions?: number
  house?: true
  houseName?: string
}

export interface ShelfTranslation {
  language: string
  /** The original's title, when the translation was made. */
  of: string
  ofLanguage: string
  ofFolder: string
  ofId: string
}

export interface ShelfInfo {
  folder: string
  /** The book has been set up. Until then the rest is empty. */
  opened: boolean
  words: number | null
  challenge: WritingChallenge | null
  progress: { total: number; log: ProgressLog } | null
  sentVersion: number
  bookId: string | null
}

export interface WritingLog {
  folder: string
  title: string
  log: ProgressLog
}

export const NOT_ON_SHELF = 'That book is not on your shelf.'

export const MAX_SHELF = 200
export const MAX_PATH = 1000
const MAX_OPENED = 1000

/** On any system: the settings or a translation may have come from another computer. */
export function isAbsolutePath(value: unknown): value is string {
  return typeof value === 'string' && /^(\/|[a-z]:[\\/]|\\\\)/i.test(value)
}

/** The folders of the books on the shelf, in its order. */
export function cleanShelf(value: unknown): string[] {
  const folders = asList(value)
    .filter(isAbsolutePath)
    .filter((folder) => folder.length < MAX_PATH)
  return [...new Set(folders)].slice(0, MAX_SHELF)
}

/** When each folder was last opened. */
export function cleanOpened(value: unknown): Record<string, number> | undefined {
  if (!isRecord(value)) return undefined
  const times = Object.entries(value)
    .slice(0, MAX_OPENED)
    .filter((entry): entry is [string, number] => entry[0].length <= MAX_PATH && isNumber(entry[1]))
  return Object.fromEntries(times)
}
