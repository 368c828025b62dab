// Reads the book that a translation was made from. Nothing here writes to it.
import { join } from 'node:path'
import type { DetailsValues } from '../../shared/ai/detailsSuggestion'
import { cleanBookJson } from '../../shared/book/cleanBookJson'
import { fieldText } from '../../shared/book/details/fields'
import { fieldValues } from '../../shared/book/details/fieldValues'
import { BOOK_FILE } from '../../shared/book/folders'
import { pageLanguage } from '../../shared/book/languages'
import type { PageWithText } from '../../shared/book/pages/pages'
import { bookPage, type ProjectRecord, titleOf } from '../../shared/book/project'
import { chapterHead } from '../../shared/bookStyle/chapterNumbers'
import { refuse } from '../../shared/errors'
import type { TranslationLink } from '../../shared/translation/link'
import { type OriginalPage, translatedDetailsOf } from '../../shared/translation/original'
import { asRecord, compact } from '../../shared/values'
import { decodeText } from '../files/decodeText'
import { realPathInside } from '../files/insideFolder'
import { readPlainFile } from '../files/readPlainFile'
import { parseRecord } from '../files/recordStore'
import { loadProject } from './loadProject'
import { isSetUp } from './setUp'
import { readLink, sealed } from './translationLink'

const MAX_BOOK_JSON = 20 * 1024 ** 2
const MAX_PAGE = 5 * 1024 ** 2

/**
 * What `openOriginal` gives when the original may be shown. Otherwise it gives an object with only
 * `why`, and callers tell the two apart by looking for that key.
 */
export interface Original {
  link: TranslationLink
  original: ProjectRecord
  /** Its book.json as stored. */
  bookJson: Record<string, unknown>
  /** It may go into a pack. */
  mayCarry: boolean
}

export const originalTitle = ({ translation }: ProjectRecord) => translation?.title || 'the original'

/**
 * Undefined when the folder holds no book that is set up. A missing or unreadable book.json throws
 * instead, and `openOriginal` treats both alike.
 */
async function load(folder: string): Promise<Pick<Original, 'original' | 'bookJson'> | undefined> {
  const bookJson = asRecord(parseRecord(await readPlainFile(join(folder, BOOK_FILE), MAX_BOOK_JSON)))
  // Loading would set up a folder that is no book yet, and the link may name any folder.
  return isSetUp(cleanBookJson(bookJson)) ? { bookJson, original: await loadProject(folder) } : undefined
}

/** `toDo` ends the sentence that asks for a moved original back. */
export async function openOriginal(project: ProjectRecord, toDo = 'compare'): Promise<Original | { why: string }> {
  const link = await readLink(project.folder)
  if (!link) return { why: 'This translation’s record of its original is missing, so the original can’t be shown.' }
  const title = originalTitle(project)
  // One sentence for every way in which the original can fail to turn up, including a different
  // book in its folder. A copy that was handed on cannot ask for a folder to be put back, so it
  // sends the reader to the author.
  const gone = {
    why: project.handoff
      ? `The original of “${title}” did not come with this copy. Ask the author to send it again.`
      : `“${title}” is no longer at ${link.of.folder}. Has it been moved or renamed? Put it back there to ${toDo}.`,
  }
  // A folder that is gone and a book that fails to load both end here as undefined.
  const loaded = await load(link.of.folder).catch(() => undefined)
  if (!loaded || loaded.original.journalOnly) return gone
  const { bookId, handoff, house } = loaded.original
  // A copy that was handed on relies on its own record that the original came with it. Elsewhere
  // the link must carry a seal made with one of this computer's keys.
  const ours = project.handoff ? project.translation?.withOriginal === true : await sealed(link)
  // When the link has an id, the id decides: a sealed link to 'x' does not open a book whose id is
  // 'y', even in the right folder. Only a link without an id falls back on `ours`.
  const sameBook = link.of.id ? link.of.id === bookId : ours
  // Without `ours`, a matching id is not enough for an original that is itself a handed-on copy or
  // has a `house` record.
  if (!sameBook || (!ours && (handoff || house))) return gone
  // An unsealed link with a matching id can still be shown, but it may not go into a pack. Nor may
  // the original that came with a handed-on copy.
  return { ...loaded, link, mayCarry: ours && !project.handoff }
}

/**
 * Undefined both for a book that is no translation and for an original that cannot be opened. Use
 * `openOriginal` where the reason has to be told.
 */
export async function readOriginal(project: ProjectRecord): Promise<ProjectRecord | undefined> {
  const opened = project.translation && (await openOriginal(project))
  return opened && 'original' in opened ? opened.original : undefined
}

export async function originalDetails(project: ProjectRecord): Promise<DetailsValues | undefined> {
  const original = await readOriginal(project)
  return original && translatedDetailsOf(original.meta)
}

/**
 * Undefined stands for every failure: no file given, no such page in the original, a path that
 * leads out of its folder, or a file that cannot be read. Compare with undefined, since the text
 * of an empty page is falsy too.
 */
export async function originalPageText(original: ProjectRecord, file: string | undefined): Promise<string | undefined> {
  try {
    // The page must be one the original lists before its path is resolved, so a link's entry
    // cannot name just any file in that folder.
    const path = file && bookPage(original, file) && (await realPathInside(original.folder, file))
    return path ? decodeText(await readPlainFile(path, MAX_PAGE)) : undefined
  } catch {
    return undefined
  }
}

async function originalPages(original: ProjectRecord): Promise<PageWithText[]> {
  const pages: PageWithText[] = []
  // A page that cannot be read stays in the list with an empty text, so the sequence of chapters
  // remains whole.
  for (const page of original.chapters)
    pages.push({ ...page, text: (await originalPageText(original, page.file)) ?? '' })
  return pages
}

/**
 * Throws only when the book is no translation. What can go wrong with the original comes back as
 * `found: false` with a sentence to show in place of the page.
 */
export async function readOriginalPage(project: ProjectRecord, file: string): Promise<OriginalPage> {
  if (!project.translation) refuse('This book is not a translation: it has no original to compare with.')
  const notFound = (why: string) => ({ found: false, why }) as const
  const opened = await openOriginal(project)
  if ('why' in opened) return notFound(opened.why)
  const { link, original } = opened
  const title = originalTitle(project)
  // `hasOwn` keeps a file name from matching something that every object inherits.
  const source = Object.hasOwn(link.pages, file) && link.pages[file]
  if (!source) return notFound(`This page was added to the translation: “${title}” has no page of its own for it.`)
  const page = bookPage(original, source)
  // The link remembers which page this one came from, but the original may have lost or renamed it
  // since.
  if (!page) return notFound(`That page is no longer in “${title}”.`)
  const text = await originalPageText(original, source)
  if (text === undefined) return notFound('That page of the original can’t be read.')
  const { format, pageSetup, style, meta } = original
  const { name, kind, start, spaced } = page
  const book = { title: titleOf(original), language: pageLanguage(meta.language), format, pageSetup, style }
  // A pack brings no other details of the original, and a copyright line made without them would not be its own.
  const values = project.handoff ? { title: meta.title, author: meta.author } : fieldValues(meta)
  // Takes the whole list of chapters, not just this page, because a chapter's number depends on
  // those before it.
  const head = chapterHead(original.chapters, page.file, style)
  // Reading every chapter is only worth it when this page has a table of contents to fill; for
  // other pages the list stays empty.
  const listed = text.includes(fieldText('contents')) ? await originalPages(original) : []
  return compact({ found: true, ...book, name, kind, start, spaced, text, head, values, listed })
}
