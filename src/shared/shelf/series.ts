// A series has no record of its own: it is the name and the number in the Book Details of its books.

import { seriesLookKey } from '../cover/lookName'
import { groupsOf } from '../values'
import { authorKey } from './authorNames'
import { compareTitles } from './orders'
import type { ShelfBook } from './shelf'

export interface SeriesGroup {
  key: string
  /** The spelling that most of its books use. */
  name: string
  books: ShelfBook[]
}

export function seriesGroups(shelf: ShelfBook[]): SeriesGroup[] {
  const inSeries = shelf.filter(({ series }) => series)
  return groupsOf(inSeries, ({ series }) => seriesLookKey(series))
    .map((books) => {
      const spellings = groupsOf(books, ({ series }) => series)
      const [{ series: name }] = spellings.reduce((most, next) => (next.length > most.length ? next : most))
      return { key: seriesLookKey(name), name, books }
    })
    .sort((a, b) => a.name.localeCompare(b.name))
}

export function nextSeriesNumber(books: ShelfBook[]): string {
  return String(Math.max(0, ...books.map(({ seriesNumber }) => Number(/^\d*/.exec(seriesNumber)?.[0]))) + 1)
}

/** Whether two names are likely meant for one series. */
export function sameSeriesName(a: string, b: string): boolean {
  const fold = (name: string) => authorKey(name.replace(/^the\s+/i, ''))
  return fold(a) !== '' && fold(a) === fold(b)
}

/** Books that are in no series come first. */
export function booksToJoin(shelf: ShelfBook[], series?: SeriesGroup): ShelfBook[] {
  return shelf
    .filter((book) => book.found && !series?.books.includes(book))
    .sort((a, b) => Number(!b.series) - Number(!a.series) || compareTitles(a, b))
}
