// The pages that the AI app may name, and their texts.

import { readFileSync, realpathSync, statSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { decodeText } from '../core/files/decodeText'
import { isWithin } from '../core/files/insideFolder'
import { META_DIR } from '../shared/book/folders'
import type { PageEntry } from '../shared/book/pages/pages'
import type { ProjectRecord } from '../shared/book/project'
import { refuse } from '../shared/errors'
import { plainText } from '../shared/values'
import { quoted, sameName } from './books'

const MAX_PAGE_READ = 2_000_000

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

export function findPage(book: ProjectRecord, given: unknown, withPrivate: boolean): PageEntry {
  const name = plainText(given)
  const isNamed = (page: PageEntry) => sameName(page.name, name)
  const page = pagesOf(book, withPrivate).find(isNamed)
  if (page) return page
  return refuse(
    book.journal.some(isNamed)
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
