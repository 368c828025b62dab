// One author's name, spelled more than one way across books.

import { groupsOf } from '../values'
import type { ShelfBook } from './shelf'

/** Chosen in a filter, it stands for the books that name no author. */
export const NO_AUTHOR = '∅'

/** Case, spaces and punctuation do not count; accents do. */
export function authorKey(name: string): string {
  return name
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '')
}

export interface Spelling {
  name: string
  books: number
  key: string
}

/** Spellings of one name stand together. */
export function authorSpellings(books: { author: string }[]): Spelling[] {
  const names = books.map(({ author }) => author).filter(Boolean)
  return groupsOf(names, (name) => name)
    .map((same) => ({ name: same[0], books: same.length, key: authorKey(same[0]) }))
    .sort((a, b) => a.key.localeCompare(b.key) || a.name.localeCompare(b.name))
}

export function mostUsedSpelling(spellings: Spelling[]): string {
  return spellings.toSorted((a, b) => b.books - a.books || a.name.localeCompare(b.name))[0]?.name ?? ''
}

/** One spelling for each author. */
export function shelfAuthorNames(books: { author: string }[]): string[] {
  const spellings = authorSpellings(books).filter(({ key }) => key)
  return groupsOf(spellings, ({ key }) => key)
    .map(mostUsedSpelling)
    .sort((a, b) => a.localeCompare(b))
}

export function booksToRename(books: ShelfBook[], ticked: string[], keep: string): ShelfBook[] {
  return books
    .filter(({ author }) => ticked.includes(author) && author !== keep)
    .sort((a, b) => a.title.localeCompare(b.title))
}
