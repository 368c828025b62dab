import type { BookStyle } from '../bookStyle/bookStyle'
import type { WritingChallenge } from './challenge'
import type { BookFolders } from './folders'
import type { BookFormat } from './formats'
import type { FrontKind, PageSide, PageStatus } from './pages/pages'
import type { PageSetup } from './paper/pageSetup'
import type { ShelfMark } from './shelves'

/** The name of the folder that the book was made with, and the title of its draft when that was another. */
export interface BookNamed {
  folder: string
  draft?: string
}

/** These name a page by its path from the book folder, as `PageEntry.file` does. */
export interface PageMarks {
  starts?: Record<string, number>
  sides?: Record<string, PageSide>
  status?: Record<string, PageStatus>
  leftOut?: string[]
  unnumbered?: string[]
  spaced?: string[]
}

/** These name a page by its path from the chapters folder (`entryOf`). */
export interface PagePlaces {
  order: string[]
  frontMatter: Record<string, FrontKind>
  parts?: string[]
  plain?: string[]
}

/** A book without `format` or `folders` has not been set up yet. */
export interface BookJson extends PagePlaces, PageMarks {
  version: 1
  format?: BookFormat
  folders?: BookFolders
  partsDeclined?: true
  named?: BookNamed
  sentVersion?: number
  challenge?: WritingChallenge
  shelf?: ShelfMark
  /** Marks a journal as the club's journal of that year. */
  club?: { year: number }
  pageSetup: PageSetup
  style: BookStyle
  /** The Book Details as they are stored, with the book's `id`. Loading makes a `BookMeta` of them. */
  meta: Record<string, unknown>
}
