/*
 * Turns an unknown value into a `NewPage`, then works out where the page goes: its index in the
 * book's list and the folder for its file. Both answers follow `after`, where the empty text means
 * first and a missing value means no wish.
 */
import { refuse } from '../../errors'
import { asRecord, compact, oneOf } from '../../values'
import { folderOf } from '../folders'
import type { ProjectRecord } from '../project'
import { usualPlace } from './pageRecords'
import { isFrontKind, type NewPage, PAGE_KINDS } from './pages'

export function cleanPage(value: unknown): NewPage {
  const { section, name, kind, text, after } = asRecord(value)
  if (typeof name !== 'string' || typeof text !== 'string') refuse('Invalid page')
  // Journal and notes pages lose their kind and `after`; any other section value is read as the
  // book.
  if (section === 'journal' || section === 'notes') return { section, name, kind: 'chapter', text }
  return compact<NewPage>({
    section: 'book',
    name,
    kind: oneOf(PAGE_KINDS, kind) ?? 'chapter',
    text,
    after: typeof after === 'string' ? after : undefined,
  })
}

/** The place of a new page among the book's pages. */
export function placeForPage({ chapters }: ProjectRecord, { kind, after }: NewPage): number {
  // An `after` that matches no page falls back to the kind's usual place.
  if (after === '') return 0
  const before = chapters.findIndex((page) => page.file === after)
  return before >= 0 ? before + 1 : usualPlace(chapters, kind)
}

/** In a book with part folders, a new page joins its neighbour. */
export function folderForPage({ folders, chapters }: ProjectRecord, { section, kind, after }: NewPage): string {
  if (section !== 'book') return folders[section]
  if (!folders.parts?.length) return folders.chapters
  const neighbour =
    (after === '' ? chapters[0] : chapters.find((page) => page.file === after)) ??
    (isFrontKind(kind) ? chapters.find((page) => isFrontKind(page.kind)) : undefined) ??
    chapters.at(-1)
  // There is no neighbour only when the book has no pages yet.
  return neighbour ? folderOf(neighbour.file) : folders.chapters
}
