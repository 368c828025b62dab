// The pages that the AI app may name, and their texts.

import { readFileSync, realpathSync, statSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { decodeText } from '../core/files/decodeText'
import { isWithin } from '../core/files/insideFolder'
import { fileNameOf, folderOf, META_DIR } from '../shared/book/folders'
import { displayName, nameKey } from '../shared/book/names'
import type { PageEntry } from '../shared/book/pages/pages'
import type { ProjectRecord } from '../shared/book/project'
import { refuse } from '../shared/errors'
import { groupsOf, plainText } from '../shared/values'
import { quoted, sameName } from './books'

const MAX_PAGE_READ = 2_000_000

const keyOfName = ({ name }: PageEntry) => nameKey(name.trim())

/** A book's other folders belong to no section, so the AI app never sees them. */
export function sectionsOf(book: ProjectRecord, withPrivate: boolean): { section: string; pages: PageEntry[] }[] {
  return [
    { section: 'the book', pages: book.chapters },
    { section: 'production notes', pages: book.notes },
    ...(withPrivate ? [{ section: 'private pages', pages: book.journal }] : []),
  ]
}

export function pagesOf(book: ProjectRecord, withPrivate: boolean): PageEntry[] {
  return sectionsOf(book, withPrivate).flatMap(({ pages }) => pages)
}

/** A book is loaded afresh for each call. */
const sharedNames = new WeakMap<ProjectRecord, Set<string>>()

function sharedNamesOf({ chapters }: ProjectRecord): Set<string> {
  return new Set(groupsOf(chapters, keyOfName).flatMap((pages) => (pages.length > 1 ? keyOfName(pages[0]) : [])))
}

/** The name by which the AI app is told of a page. Chapters that share a name have their part before it. */
export function listedName(book: ProjectRecord, page: PageEntry): string {
  const shared = sharedNames.get(book) ?? sharedNamesOf(book)
  sharedNames.set(book, shared)
  const { file, name } = page
  const isShared = shared.has(keyOfName(page)) && book.chapters.includes(page)
  return isShared ? `${displayName(fileNameOf(folderOf(file)))} / ${name}` : name
}

/** By its listed name, or the first that has this name. */
export function pageNamed(book: ProjectRecord, pages: PageEntry[], name: string): PageEntry | undefined {
  return pages.find((page) => sameName(listedName(book, page), name)) ?? pages.find((page) => sameName(page.name, name))
}

export function findPage(book: ProjectRecord, given: unknown, withPrivate: boolean): PageEntry {
  const name = plainText(given)
  const page = pageNamed(book, pagesOf(book, withPrivate), name)
  if (page) return page
  return refuse(
    pageNamed(book, book.journal, name)
      ? `${quoted(name)} is one of the author’s private pages. It is read only if the author asks you to and has allowed it in Folvane’s Settings (include_private: true).`
      : `${quoted(name)} is not a page of this book. book_outline names them.`,
  )
}

/**
 * Undefined for a page that is unreadable, too large, or leads out of the book or into its records. Synchronous: the
 * process has nothing else to do meanwhile, and a search reads every page.
 */
export function readInside({ folder }: ProjectRecord, { file }: PageEntry): string | undefined {
  try {
    const path = realpathSync.native(join(folder, file))
    if (!isWithin(folder, path) || relative(folder, path).split(sep).includes(META_DIR)) return undefined
    const entry = statSync(path)
    return entry.isFile() && entry.size <= MAX_PAGE_READ ? decodeText(readFileSync(path)) : undefined
  } catch {
    return undefined
  }
}

export function readOrRefuse(book: ProjectRecord, page: PageEntry): string {
  return readInside(book, page) ?? refuse('That page cannot be read.')
}
