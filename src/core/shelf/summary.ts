// What the shelf shows of a book that is not open. Nothing here writes or throws: what cannot be read stays empty.

import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { cleanBookJson } from '../../shared/book/cleanBookJson'
import { MAX_META_LINE, MAX_SERIES_NUMBER } from '../../shared/book/details/cleanMeta'
import { BOOK_TYPES } from '../../shared/book/details/details'
import { BOOK_FILE, NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { isPageSizeId } from '../../shared/book/paper/pageSizes'
import { COVER_FILE } from '../../shared/cover/design'
import { HANDOFF_FILE } from '../../shared/exchange/handoff'
import { cleanHouseHandoff } from '../../shared/house/houseHandoff'
import { cleanUuid } from '../../shared/ids'
import type { BookInFolder } from '../../shared/shelf/placement'
import type { ShelfBook, ShelfTranslation } from '../../shared/shelf/shelf'
import { cleanTranslationLink, TRANSLATION_FILE } from '../../shared/translation/link'
import { asRecord, asText, cleanLine, compact, hexColor, isRecord, isWhole, onlyTrue } from '../../shared/values'
import { measurePages } from '../book/bookWords'
import { listerOf } from '../book/listing'
import { withNamesOnDisk } from '../book/namesOnDisk'
import { bookName, readChapters } from '../book/readProject'
import { peekRecord } from '../book/recordsFolder'
import { peekBookJson } from '../book/settings/bookJsonFile'
import { isSetUp, type SetUpBook } from '../book/setUp'
import { isFolder } from '../files/folders'
import { readRecordFile } from '../files/readPlainFile'
import { parseRecord } from '../files/recordStore'

const line = (value: unknown, most = 200) => cleanLine(value, most)
/**
 * Both steps go through `asRecord`, so a book.json that could not be read, or has no `meta`, needs
 * no check by the callers.
 */
const metaOf = (stored: unknown) => asRecord(asRecord(stored).meta)

/**
 * `stored` may be undefined: a missing or blank title gives way to the name that `bookName` takes
 * from the folder.
 */
export function storedTitle(folder: string, stored: unknown): string {
  return line(metaOf(stored).title) || bookName(folder)
}

/** What a book is told from others by. Undefined when it can't be read. */
export async function identityOf(folder: string): Promise<BookInFolder | undefined> {
  const stored = await peekBookJson(folder)
  // Checked here because `storedTitle` would give even an unreadable book a title.
  return isRecord(stored)
    ? { folder, title: storedTitle(folder, stored), bookId: cleanUuid(metaOf(stored).id) }
    : undefined
}

/** Tells the copies that an editor received apart. */
export interface Copy {
  /** The same for every version of one book. */
  book: string
  /**
   * Is 1 when the manifest has no whole number from 1 up.
   */
  version: number
  /**
   * Comes from the same house handoff as `houseName`, so without one neither is set.
   */
  house?: true
  houseName?: string
}

/** Undefined for a book of one's own. Unlike `readHandoff`, this does not need the pack's id. */
export async function copyOf(folder: string): Promise<Copy | undefined> {
  // The manifest alone marks a copy. Without it, book.json is not even read.
  const manifest = await peekRecord(folder, 'handoff', HANDOFF_FILE)
  const stored = manifest === undefined ? undefined : await peekBookJson(folder)
  if (stored === undefined) return undefined
  const { title, author, version, house } = asRecord(manifest)
  const from = cleanHouseHandoff(house)
  // A book without an id is known by the manifest's title and author, so its versions stay
  // together only while both remain the same.
  return compact({
    book: asText(metaOf(stored).id) || `${line(title)}|${line(author)}`,
    version: isWhole(version, 1) ? version : 1,
    house: from && true,
    houseName: from?.houseName,
  })
}

/**
 * `language` is that of this book, and the fields that begin with `of` tell of the book it was
 * translated from. Whether `ofFolder` still exists is not checked here.
 */
export async function translationOf(folder: string): Promise<ShelfTranslation | undefined> {
  const link = cleanTranslationLink(await peekRecord(folder, TRANSLATION_FILE))
  if (!link) return undefined
  const { title, language, folder: ofFolder, id } = link.of
  return { language: link.language, of: line(title), ofLanguage: language, ofFolder, ofId: id }
}

/**
 * Reads the chapters as the shelf needs them, without loading the whole project. The chapter list
 * has to be settled before its pages can be measured, while the date of book.json is fetched
 * alongside.
 */
async function figuresOf(folder: string, book: SetUpBook): Promise<Pick<ShelfBook, 'words' | 'changed'>> {
  const list = listerOf(folder)
  const [{ words, changed }, file] = await Promise.all([
    readChapters(await withNamesOnDisk(book, list), list).then(({ chapters }) => measurePages({ folder, chapters })),
    stat(join(folder, BOOK_FILE)).catch(() => undefined),
  ])
  // The later of the two dates, so a change of settings alone also counts. With no date from
  // either, the maximum is 0, which becomes null rather than a day in 1970.
  return { words, changed: Math.max(changed, file?.mtimeMs ?? 0) || null }
}

/**
 * The default also serves a book whose settings name no cover folder, since `summary` then passes
 * undefined. Anything but a hex colour gives null.
 */
async function backgroundOf(folder: string, coverFolder = NEW_BOOK_FOLDERS.cover): Promise<string | null> {
  const design = await readRecordFile(folder, join(folder, coverFolder, COVER_FILE)).then(parseRecord, () => undefined)
  const { background } = asRecord(design)
  return hexColor(background) ? asText(background) : null
}

/** Returns a small picture of a file of the book, or null. */
export type Thumbnailer = (folder: string, file: string) => Promise<string | null>

type Summary = Omit<ShelfBook, 'open' | 'opened'>

/**
 * Reads book.json once and takes most fields from its cleaned form. `size` and `theme` come from
 * the stored form, so they are checked here before they are used.
 */
export async function summary(folder: string, thumbnail: Thumbnailer): Promise<Summary> {
  const stored = await peekBookJson(folder)
  const book = cleanBookJson(stored)
  const { meta } = book
  const { size } = asRecord(asRecord(stored).pageSetup)
  const picture = line(meta.cover, 400)
  // A book.json that was read proves the folder is there, so the disk is asked only without one.
  // Words and date are null, not 0, for a book that is not set up: they are unknown.
  const [found, figures, translation, cover] = await Promise.all([
    stored !== undefined || isFolder(folder),
    isSetUp(book) ? figuresOf(folder, book) : { words: null, changed: null },
    translationOf(folder),
    picture ? thumbnail(folder, picture) : null,
  ])
  // The background is looked up only when there is no thumbnail, which includes a cover picture
  // that gave none. A theme must match as a whole, with 1 to 40 letters, digits, underscores or
  // hyphens: `my theme` has a space and becomes empty.
  return compact<Summary>({
    folder,
    found,
    title: storedTitle(folder, stored),
    author: line(meta.author),
    ...figures,
    cover,
    background: cover ? null : await backgroundOf(folder, book.folders?.cover),
    theme: asText(asRecord(asRecord(stored).style).theme).match(/^[\w-]{1,40}$/)?.[0] ?? '',
    shelf: book.shelf ?? null,
    series: line(meta.seriesName, MAX_META_LINE),
    seriesNumber: line(meta.seriesNumber, MAX_SERIES_NUMBER),
    size: isPageSizeId(size) ? size : undefined,
    bookId: cleanUuid(meta.id),
    publicDomain: onlyTrue(meta.publicDomain),
    bookType: BOOK_TYPES.find(({ id }) => id === meta.bookType)?.id,
    translation,
  })
}
