import type { BookValues } from '../../shared/book/details/fieldValues'
import type { BookFolders } from '../../shared/book/folders'
import type { BookFormat } from '../../shared/book/formats'
import type { Direction } from '../../shared/book/languages'
import type { BookStyle } from '../../shared/bookStyle/bookStyle'
import type { SpreadBookInfo } from '../editor/pageSpread'

export interface PackageOptions {
  format: BookFormat
  folders: BookFolders
  target: 'ebook' | 'print'
  style: BookStyle
  /** The book's type size in points, of which the sizes set by hand are multiples. */
  textSize?: number
  /** For a reading copy. */
  includeNotes?: boolean
  /** False prints a spread as the e-book has it. */
  spreads?: boolean
  /** What default spreads are made with. Without it there are none. */
  defaultSpreads?: SpreadBookInfo
  /** The `src` of a picture, from its path in the book folder. */
  imageSrc(path: string): string
  /** Where the contents link to for a section. Without it they have no links. */
  pageHref?(id: string): string
}

/** The package's options with what the book's details say, and where warnings for the author go. */
export interface PackageContext extends PackageOptions {
  values: BookValues
  direction: Direction
  warn(sentence: string): void
}

/** What writing a page needs to know of the whole book. Its `imageSrc` also notes that the picture is used. */
export interface BookContext extends PackageContext {
  contentsList: string
}
