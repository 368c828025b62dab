// Edits the per-page entries of book.json, which are keyed either from the book folder or from the chapters folder. A
// list or map may come out empty: `cleanBookJson` drops it before writing.

import type { BookJson, PageMarks, PagePlaces } from '../bookJson'
import { entryOf, inFolder } from '../folders'
import { FRONT_ORDER, isFrontKind, type PageEntry, type PageKind, type PageMove } from './pages'

/** Returns the key that an entry gets, or undefined to drop the entry. */
type Rekey = (key: string) => string | undefined

function rekeyList(list: string[] | undefined, rekey: Rekey): string[] {
  return (list ?? []).flatMap((key) => rekey(key) ?? [])
}

export function rekeyMap<T>(map: Record<string, T> | undefined, rekey: Rekey): Record<string, T> {
  return Object.fromEntries(
    Object.entries(map ?? {}).flatMap(([old, value]) => {
      const key = rekey(old)
      return key === undefined ? [] : [[key, value]]
    }),
  )
}

export function rekeyPlaces(book: PagePlaces, rekey: Rekey): PagePlaces {
  return {
    order: rekeyList(book.order, rekey),
    frontMatter: rekeyMap(book.frontMatter, rekey),
    parts: book.parts && rekeyList(book.parts, rekey),
    plain: rekeyList(book.plain, rekey),
  }
}

export function rekeyMarks(book: PageMarks, rekey: Rekey): PageMarks {
  return {
    starts: rekeyMap(book.starts, rekey),
    sides: rekeyMap(book.sides, rekey),
    status: rekeyMap(book.status, rekey),
    leftOut: rekeyList(book.leftOut, rekey),
    unnumbered: rekeyList(book.unnumbered, rekey),
    spaced: rekeyList(book.spaced, rekey),
  }
}

/** `rekey` speaks of paths from the book folder. */
export function withPagesRekeyed<Book extends BookJson>(book: Book, rekey: Rekey): Book {
  const chapters = book.folders?.chapters ?? ''
  const places = rekeyPlaces(book, (entry) => {
    const file = rekey(inFolder(chapters, entry))
    return file && entryOf(chapters, file)
  })
  return { ...book, ...places, ...rekeyMarks(book, rekey) }
}

export function fileAfter(moves: readonly PageMove[], file: string): string {
  return moves.find((move) => move.from === file)?.to ?? file
}

export function withPagesRenamed(book: BookJson, moves: readonly PageMove[]): BookJson {
  const targets = new Map(moves.map(({ from, to }) => [from, to]))
  return withPagesRekeyed(book, (file) => targets.get(file) ?? file)
}

export function withoutPages(book: BookJson, files: readonly string[]): BookJson {
  const gone = new Set(files)
  return withPagesRekeyed(book, (file) => (gone.has(file) ? undefined : file))
}

/** A page that goes to the journal or the notes takes its status along and nothing else. */
export function withStatusOnly(book: BookJson, files: readonly string[]): BookJson {
  return { ...withoutPages(book, files), status: book.status }
}

export function withListed(list: string[] | undefined, key: string, listed: boolean): string[] {
  const others = (list ?? []).filter((other) => other !== key)
  return listed ? [...others, key] : others
}

export function withValue<T>(map: Record<string, T> | undefined, key: string, value: T | undefined): Record<string, T> {
  return value === undefined ? rekeyMap(map, (other) => (other === key ? undefined : other)) : { ...map, [key]: value }
}

export function withKind(book: BookJson, entry: string, kind: PageKind): BookJson {
  return {
    ...book,
    frontMatter: withValue(book.frontMatter, entry, isFrontKind(kind) ? kind : undefined),
    parts: withListed(book.parts, entry, kind === 'part'),
    plain: withListed(book.plain, entry, kind === 'plain'),
  }
}

export function kindOf(book: PagePlaces, entry: string): PageKind {
  return (
    book.frontMatter[entry] ??
    (book.parts?.includes(entry) ? 'part' : book.plain?.includes(entry) ? 'plain' : 'chapter')
  )
}

/** The entries that `order` names, in its order and once each, and then the others as they come. */
export function inOrder(order: readonly string[], entries: readonly string[]): string[] {
  const known = new Set(entries)
  return [...new Set([...order.filter((entry) => known.has(entry)), ...entries])]
}

/** Where a page of this kind belongs among the others when nobody says where. */
export function usualPlace(pages: readonly PageEntry[], kind: PageKind): number {
  if (!isFrontKind(kind)) return pages.length
  const later = pages.findIndex(
    (page) => isFrontKind(page.kind) && FRONT_ORDER.indexOf(page.kind) > FRONT_ORDER.indexOf(kind),
  )
  return later >= 0 ? later : pages.findLastIndex((page) => isFrontKind(page.kind)) + 1
}
