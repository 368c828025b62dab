// The orders of the Bookshelf. Some of them group the books under headings.

import { bothLanguageNames } from '../book/languages'
import { groupsOf, naturalCompare } from '../values'
import { originalTitleOf } from './placement'
import type { ShelfBook } from './shelf'

/**
 * The keys are the values of `ShelfSort`. Of these, 'author' and 'series' give headings; the
 * others give one group without a label.
 */
export const SHELF_SORTS = {
  title: 'Title',
  date: 'Last Edited',
  opened: 'Last Opened',
  author: 'Author',
  series: 'Series',
  words: 'Length',
}
export type ShelfSort = keyof typeof SHELF_SORTS

export const TRANSLATION_SORTS = {
  original: 'Original',
  language: 'Language',
  title: 'Title',
  date: 'Last Edited',
  opened: 'Last Opened',
}
export type TranslationSort = keyof typeof TRANSLATION_SORTS

export interface ShelfGroup {
  label?: string
  books: ShelfBook[]
}

type Compare = (a: ShelfBook, b: ShelfBook) => number

/**
 * The article goes only when a word follows it. Trimming comes first, so the title “The” stays
 * whole and is not sorted as an empty one.
 */
const titleForSort = (title: string) => title.trim().replace(/^(the|an?)\s+/i, '')
const byTitle = (a: string, b: string) => naturalCompare(titleForSort(a), titleForSort(b))

export const compareTitles: Compare = (a, b) => byTitle(a.title, b.title)

/** Books without a number come last. */
export const compareInSeries: Compare = (a, b) =>
  Number(!a.seriesNumber) - Number(!b.seriesNumber) ||
  naturalCompare(a.seriesNumber, b.seriesNumber) ||
  compareTitles(a, b)

/**
 * A book with no known date counts as 0 and comes after the dated ones.
 */
const byDate: Compare = (a, b) => (b.changed ?? 0) - (a.changed ?? 0) || compareTitles(a, b)

/**
 * Leaving out the two grouped orders makes the compiler ask for a comparison here whenever another
 * order is added to `SHELF_SORTS`.
 */
const UNGROUPED: Record<Exclude<ShelfSort, 'author' | 'series'>, Compare> = {
  title: compareTitles,
  date: byDate,
  // Books never opened tie at 0 and follow by their last edit.
  opened: (a, b) => (b.opened ?? 0) - (a.opened ?? 0) || byDate(a, b),
  // -1 puts an unknown length after a book with 0 words.
  words: (a, b) => (b.words ?? -1) - (a.words ?? -1) || compareTitles(a, b),
}

/**
 * Names that differ only in case share a group, headed by the spelling of its first book.
 * Punctuation does count here, unlike in the author filter: “J. Roe” and “J Roe” get two headings.
 * Books without a name come last, by title, whatever `compare` says.
 */
function groupsByName(books: ShelfBook[], field: 'author' | 'series', unnamed: string, compare: Compare): ShelfGroup[] {
  return groupsOf(books, (book) => book[field].toLowerCase())
    .map((books) => ({ name: books[0][field], books }))
    .sort((a, b) => Number(!a.name) - Number(!b.name) || naturalCompare(a.name, b.name))
    .map(({ name, books }) => ({ label: name || unnamed, books: books.sort(name ? compare : compareTitles) }))
}

export function groupShelfBooks(books: ShelfBook[], order: ShelfSort): ShelfGroup[] {
  if (order === 'author') return groupsByName(books, order, 'No author named', compareTitles)
  if (order === 'series') return groupsByName(books, order, 'Not in a series', compareInSeries)
  // An empty shelf has no groups, not one empty group. `toSorted` leaves the caller's list in its
  // order.
  return books.length > 0 ? [{ books: books.toSorted(UNGROUPED[order]) }] : []
}

/**
 * The groups are laid end to end, so the books of one author or series stay together.
 */
export function sortShelfBooks(books: ShelfBook[], order: ShelfSort): ShelfBook[] {
  return groupShelfBooks(books, order).flatMap((group) => group.books)
}

/** The originals are looked up in `shelf`. */
export function groupTranslations(books: ShelfBook[], order: TranslationSort, shelf: ShelfBook[]): ShelfGroup[] {
  // The orders that pass here are all keys of `SHELF_SORTS` as well, so the shelf's own sorting
  // serves them.
  if (order !== 'language' && order !== 'original') return groupShelfBooks(books, order)
  const language = ({ translation }: ShelfBook) => bothLanguageNames(translation?.language ?? '')
  const original = (book: ShelfBook) => originalTitleOf(book, shelf)

  // Within a language the original's title goes first, then the translation's own.
  if (order === 'language')
    return groupsOf(books, (book) => language(book).toLowerCase())
      .map((books) => ({
        label: language(books[0]),
        books: books.sort((a, b) => byTitle(original(a), original(b)) || compareTitles(a, b)),
      }))
      .sort((a, b) => naturalCompare(a.label, b.label))

  // `||` is needed, since `ofId` may be an empty string: the folder then tells the originals
  // apart. With `??`, all translations without an id would fall into one group.
  return groupsOf(books, ({ translation }) => translation?.ofId || (translation?.ofFolder ?? ''))
    .map((books) => ({
      title: original(books[0]),
      label: `${original(books[0])} · ${bothLanguageNames(books[0].translation?.ofLanguage ?? '')} original`,
      books: books.sort((a, b) => naturalCompare(language(a), language(b)) || compareTitles(a, b)),
    }))
    .sort((a, b) => byTitle(a.title, b.title) || naturalCompare(a.label, b.label))
}
