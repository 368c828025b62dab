// The messages between the hidden layout page and the main process. Chromium has no API for the page that an element
// lands on, so the layout page marks the elements that matter, and the printed PDF tells where each mark is.

import type { PrintJob } from './job'

/** Recto is an odd page and verso an even one, in either direction of reading. */
export type Side = 'recto' | 'verso'

export interface Pixels {
  width: number
  height: number
}

/** The page as the job's stylesheet sets it, in inches. */
export interface PageGeometry {
  sheet: { width: number; height: number }
  /** The part of the sheet into which the text flows. */
  area: { top: number; left: Record<Side, number>; width: number; height: number }
  /** How far the page area of the stylesheet, from which places are counted, reaches above and below the text's. */
  inkRoom: number
}

export interface SectionMark {
  id: string
  /** "plain" is every page without head and folio: the other front matter too. */
  kind: 'title' | 'plain' | 'part' | 'chapter'
  /** Folios count from this one. */
  first?: boolean
  head?: string
}

export interface FilledPageMark {
  id: string
  /** Set on the two halves of a spread: the side on which this one belongs. */
  spread?: Side
  /** What runs to the page's edges. */
  toEdge?: 'picture' | 'color'
  /** Of its words: "low" ones run below the bottom margin, "cut" ones off the page or into the fold. */
  fault?: 'hidden' | 'low' | 'cut'
}

/** A picture with too few pixels for its printed size. */
export interface SoftPictureMark {
  /** Of the picture, or of the page that it fills. */
  id: string
  dpi: number
  fillsPage: boolean
}

export interface LinkMark {
  id: string
  /** The mark that it leads to. */
  to: string
  text: string
  /** Inches. */
  width: number
  height: number
}

export interface LoadedBook extends PageGeometry {
  missingPictures: string[]
}

/** Every list is in the book's order. */
export interface Marks {
  sections: SectionMark[]
  /** What must begin a page on a given side. */
  starts: { id: string; side: Side }[]
  filledPages: FilledPageMark[]
  /** Blocks that reach into the margin. */
  tooWide: string[]
  softPictures: SoftPictureMark[]
  links: LinkMark[]
  /** This mark stands half-way down the first page, and so tells how large the browser took the page to be. */
  gauge: string
}

export type Survey = LoadedBook & Marks

/** Where a mark was printed: its page, and inches from the top left corner of that page's area. */
export interface Place {
  page: number
  left: number
  top: number
}

export interface Places {
  pages: number
  marks: Map<string, Place>
}

/** What the first pass has taught, for the page to write into the book. */
export interface Settlement {
  /** A blank page goes before each of these marks. */
  blanksBefore: string[]
  /** One for each page; empty where the page shows none. */
  heads: string[]
  folios: string[]
  /** The number that the contents give for each section; 0 for none. */
  sectionFolios: Record<string, number>
  /** The filled pages that fall on a verso, whose margins are the other way round. */
  filledVersos: string[]
}

export type BookToLay = Pick<PrintJob, 'title' | 'html' | 'css' | 'fontCss' | 'language' | 'pageSetup' | 'pod'> & {
  readingCopy: boolean
}

/** The functions on the hidden page's global scope, in the order they are called. A page serves one book. */
export interface LayoutPage {
  loadBook(book: BookToLay): Promise<LoadedBook>
  measureBook(geometry: PageGeometry): Marks
  settleBook(settlement: Settlement): Promise<void>
}
