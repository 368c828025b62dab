// What narrows a part of the Bookshelf: the search, and the filters by owner, type and author.

import { BOOK_TYPES } from '../book/details/details'
import { bothLanguageNames } from '../book/languages'
import { foldCase } from '../foldCase'
import { houseSaid } from '../house/houseName'
import { authorKey, NO_AUTHOR, shelfAuthorNames } from './authorNames'
import type { ShelfBook } from './shelf'
import type { ShelfStanding } from './standing'

interface Option {
  value: string
  label: string
}

export interface ShelfFilter {
  /** The first lets every book through. None when the shelf leaves nothing to choose. */
  options: Option[]
  value: string
  /** What to call the filter, while it is in force. */
  says?: string
  passes(book: ShelfBook): boolean
}

/** Offers the options that some book has. A stored value that is not offered lets every book through. */
function filterBy(
  books: ShelfBook[],
  valueFor: (book: ShelfBook) => string,
  all: string,
  known: Option[],
  stored: string,
): ShelfFilter {
  const values = new Set(books.map(valueFor))
  const offered = values.size > 1 ? known.filter(({ value }) => values.has(value)) : []
  const chosen = offered.find(({ value }) => value === stored)
  return {
    options: offered.length > 0 ? [{ value: 'all', label: all }, ...offered] : [],
    value: chosen?.value ?? 'all',
    says: chosen?.label,
    passes: (book) => !chosen || valueFor(book) === stored,
  }
}

export function ownerFilter(books: ShelfBook[], standings: ShelfStanding, stored: string): ShelfFilter {
  function ownerOf({ bookId = '', version, house, houseName, publicDomain }: ShelfBook): string {
    const standing = standings[bookId]?.standing
    if (!house && (version !== undefined || standing === 'editor' || standing === 'other')) return 'others'
    if (publicDomain) return 'public'
    return house || standing === 'house' ? `house:${houseSaid(houseName)}` : 'mine'
  }
  const houses = [...new Set(books.map(ownerOf))]
    .filter((value) => value.startsWith('house:'))
    .sort((a, b) => a.localeCompare(b, undefined, { sensitivity: 'base' }))
  const known = [
    { value: 'mine', label: 'My books' },
    ...houses.map((value) => ({ value, label: value.replace('house:', '') })),
    { value: 'public', label: 'Public domain' },
    { value: 'others', label: 'Others’ books' },
  ]
  return filterBy(books, ownerOf, 'All books', known, stored)
}

const TYPES = [
  ...BOOK_TYPES.map(({ id, label }) => ({ value: id, label: label.replace(/ \(.*\)$/, '') })),
  { value: 'none', label: 'Type not set' },
]

export function typeFilter(books: ShelfBook[], stored: string): ShelfFilter {
  return filterBy(books, ({ bookType }) => bookType ?? 'none', 'All types', TYPES, stored)
}

/** Unlike the other two, this one stays in force when no book has the stored author any more. */
export function authorFilter(books: ShelfBook[], stored: string): ShelfFilter {
  const names = shelfAuthorNames(books)
  const wantsNone = stored === NO_AUTHOR
  const offersNone = wantsNone || books.some(({ author }) => !authorKey(author))
  const key = authorKey(stored)
  const value = names.find((name) => authorKey(name) === key) ?? stored
  const options = [
    { value: '', label: 'Every author' },
    ...[...new Set(key ? [...names, value] : names)].map((name) => ({ value: name, label: name })),
    ...(offersNone ? [{ value: NO_AUTHOR, label: 'No author named' }] : []),
  ]
  return {
    options: stored || options.length > 2 ? options : [],
    value,
    says: wantsNone ? 'no author named' : value || undefined,
    passes: ({ author }) => !stored || authorKey(author) === key,
  }
}

export function bookMatches({ title, author, series, translation }: ShelfBook, search: string): boolean {
  const original = translation ? `${bothLanguageNames(translation.language)} ${translation.of}` : ''
  const text = foldCase(`${title} ${author} ${series} ${original}`)
  return foldCase(search)
    .split(/\s+/)
    .every((word) => text.includes(word))
}
