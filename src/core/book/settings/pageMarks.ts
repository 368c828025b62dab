// The per-page settings in book.json. Values come from a window: an unknown one removes the mark.

import type { BookJson } from '../../../shared/book/bookJson'
import { entryOf } from '../../../shared/book/folders'
import { usualPlace, withKind, withListed, withValue } from '../../../shared/book/pages/pageRecords'
import {
  cleanPageStart,
  PAGE_KINDS,
  PAGE_SIDES,
  PAGE_START_KINDS,
  PAGE_STATUSES,
  type PageKind,
  readsAsChapter,
  SIDE_KINDS,
} from '../../../shared/book/pages/pages'
import { allPages, bookPage, orderWith, type ProjectRecord } from '../../../shared/book/project'
import { refuse } from '../../../shared/errors'
import { asRecord, oneOf } from '../../../shared/values'
import { changePage, changePages } from '../loadProject'
import { readProject } from '../readProject'
import { updateBookJson } from './bookJsonFile'

/**
 * Serves two checks: the kind a page has now and the kind it is to get. A title page can therefore
 * not be turned into a chapter, nor a chapter into a title page.
 */
const CHANGEABLE_KINDS: readonly PageKind[] = ['chapter', 'part', 'plain', 'prologue']

/** The kinds of book page that can carry a mark, and what the author is told about any other page. */
interface OnlyFor {
  /**
   * Compared with the page's kind as it stands when the change is made, not as the window last saw
   * it.
   */
  kinds: readonly PageKind[]
  refusal: string
}

/**
 * Checks the page, writes book.json and reads the project again, all within one `changePage` call,
 * so the caller gets the record as it is after the write. What `change` returns is spread over the
 * stored book: a field it leaves out stays as it was, and one it returns takes the place of the
 * old value whole.
 */
function mark(
  { folder: root }: ProjectRecord,
  file: string,
  only: OnlyFor | undefined,
  change: (book: BookJson, file: string, project: ProjectRecord) => Partial<BookJson>,
): Promise<ProjectRecord> {
  return changePage(root, file, async (project, file) => {
    // A file that is no page of the book has no kind, so it gets the same refusal: 'Journal/J.md'
    // cannot be left out of the book, for example.
    if (only && !oneOf(only.kinds, bookPage(project, file)?.kind)) refuse(only.refusal)
    await updateBookJson(root, (book) => ({ ...book, ...change(book, file, project) }))
    return readProject(root)
  })
}

export function setPageKind(project: ProjectRecord, file: string, wanted: unknown): Promise<ProjectRecord> {
  // An unknown kind counts as 'chapter', which is also how a plain page goes back to being one:
  // asking for 'title' on it gives a chapter.
  const kind = oneOf(CHANGEABLE_KINDS, wanted) ?? 'chapter'
  const refusal = 'Only chapters, section headings, plain pages and the prologue can be changed this way.'
  return mark(project, file, { kinds: CHANGEABLE_KINDS, refusal }, (book, file, project) => {
    const entry = entryOf(project.folders.chapters, file)
    if (kind !== 'prologue') return withKind(book, entry, kind)
    // The page itself is not among the others, so making the prologue a prologue again is not
    // refused, and its new place is counted without it.
    const others = project.chapters.filter((page) => page.file !== file)
    if (others.some((page) => page.kind === 'prologue')) refuse('This book has a prologue already.')
    // An order is written even where none was stored, because the page has to move. With 0 Title,
    // A, B and Part, making B the prologue gives 0 Title, B, A, Part. The `unnumbered` mark goes
    // too: `setPageNumbered` accepts only chapters, so on a prologue it could no longer be taken
    // away.
    return {
      ...withKind(book, entry, kind),
      order: orderWith({ ...project, chapters: others }, usualPlace(others, kind), entry),
      unnumbered: withListed(book.unnumbered, file, false),
    }
  })
}

export function setPageStart(project: ProjectRecord, file: string, start: unknown): Promise<ProjectRecord> {
  const refusal = 'Only a dedication, an epigraph or a section page has a start of its own.'
  return mark(project, file, { kinds: PAGE_START_KINDS, refusal }, ({ starts }, file) => ({
    starts: withValue(starts, file, cleanPageStart(start)),
  }))
}

export function setPageSide(project: ProjectRecord, file: string, side: unknown): Promise<ProjectRecord> {
  const refusal = 'The title page and a section heading have their page; the others choose theirs.'
  return mark(project, file, { kinds: SIDE_KINDS, refusal }, ({ sides }, file) => ({
    sides: withValue(sides, file, oneOf(PAGE_SIDES, side)),
  }))
}

export function setPageSpaced(project: ProjectRecord, file: string, spaced: unknown): Promise<ProjectRecord> {
  const refusal = 'Only a chapter or a prologue sets its own paragraphs.'
  return mark(project, file, { kinds: PAGE_KINDS.filter(readsAsChapter), refusal }, (book, file) => ({
    spaced: withListed(book.spaced, file, spaced === true),
  }))
}

export function setPageStatus(project: ProjectRecord, file: string, status: unknown): Promise<ProjectRecord> {
  // Has no list of kinds, so a section heading can have a status as well as a chapter. What is not
  // a book file at all is refused by `changePage`.
  return mark(project, file, undefined, (book, file) => ({
    status: withValue(book.status, file, oneOf(PAGE_STATUSES, status)),
  }))
}

/** Passes over what is no page of the book, or no longer. */
export function setPageStatuses({ folder: root }: ProjectRecord, statuses: unknown): Promise<ProjectRecord> {
  // A map finds only the names that were sent, whereas a plain object would also answer to
  // inherited ones such as 'constructor'.
  const wanted = new Map(Object.entries(asRecord(statuses)))
  return changePages(root, async (project) => {
    // Goes through the book's pages, not the names sent, so a file that is gone drops out without
    // an error.
    const files = allPages(project).flatMap(({ file }) => (wanted.has(file) ? file : []))
    await updateBookJson(root, (book) => {
      const status = new Map(Object.entries(book.status ?? {}))
      // Only the pages named are touched. With Part at 'work', sending 'review' for A and null for
      // Part leaves just A with its status.
      for (const file of files) {
        const value = oneOf(PAGE_STATUSES, wanted.get(file))
        if (value) status.set(file, value)
        else status.delete(file)
      }
      return { ...book, status: Object.fromEntries(status) }
    })
    return readProject(root)
  })
}

export function setPageLeftOut(project: ProjectRecord, file: string, leftOut: unknown): Promise<ProjectRecord> {
  const refusal = 'Only a page of the book can be left out of it.'
  return mark(project, file, { kinds: PAGE_KINDS, refusal }, (book, file) => ({
    leftOut: withListed(book.leftOut, file, leftOut === true),
  }))
}

export function setPageNumbered(project: ProjectRecord, file: string, numbered: unknown): Promise<ProjectRecord> {
  // Numbering is the normal state and only the exception is stored, so nothing but an exact
  // `false` lists the page: 0 leaves it numbered.
  return mark(project, file, { kinds: ['chapter'], refusal: 'Only a chapter takes a number.' }, (book, file) => ({
    unnumbered: withListed(book.unnumbered, file, numbered === false),
  }))
}
