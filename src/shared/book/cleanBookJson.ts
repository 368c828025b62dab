/*
 * Makes a valid BookJson of whatever was stored, without rejecting the record as a whole.
 * cleanBookJson hands each field to a cleaner of its own, which answers undefined for what can't
 * be used, and compact then removes those keys. So one bad field costs nothing but itself.
 * Top-level fields that are not named here are dropped, while unknown Book Details are kept.
 */
import { cleanStyle } from '../bookStyle/cleanStyle'
import { asList, asRecord, asText, asTextList, compact, isWhole, oneOf, plainText } from '../values'
import type { BookJson, BookNamed } from './bookJson'
import { cleanChallenge } from './challenge'
import { type BookFolders, NEW_BOOK_FOLDERS, safeFolder } from './folders'
import { BOOK_FORMATS } from './formats'
import { cleanPageStart, FRONT_ORDER, PAGE_SIDES, PAGE_STATUSES } from './pages/pages'
import { cleanPageSetup } from './paper/pageSetup'
import { cleanShelfMark } from './shelves'

const MAX_SENT_VERSION = 9999
/** The Book Details that are paths from the book folder. */
export const META_PICTURES = ['cover', 'printCover', 'publisherMark']

function cleanMap<T>(value: unknown, clean: (value: unknown) => T | undefined): Record<string, T> {
  // A page whose value is refused gets undefined here and is removed by compact, so { a: 'title',
  // b: 'part' } keeps a alone when 'part' is no valid kind.
  const entries = Object.entries(asRecord(value)).map(([page, stored]) => [page, clean(stored)])
  return compact(Object.fromEntries(entries))
}

/**
 * Lets an empty list or map vanish from the record instead of being stored as [] or {}.
 * Object.keys counts the entries of both.
 */
function unlessEmpty<T extends object>(collection: T): T | undefined {
  return Object.keys(collection).length > 0 ? collection : undefined
}

function cleanFolders(value: unknown): BookFolders | undefined {
  const stored = asRecord(value)
  const chapters = safeFolder(stored.chapters)
  // An empty text is a valid answer for the chapters folder and must pass, hence the comparison
  // with undefined. The other folders use || below, so for them an empty text means the default
  // name.
  if (chapters === undefined) return undefined
  // A refused name becomes '' here and is filtered out below, together with duplicates and nested
  // paths: ['One', 'One', 'A/B', '.x', ''] ends as ['One'].
  const parts = unlessEmpty(asList(stored.parts))?.map((part) => safeFolder(part) ?? '')
  return compact({
    chapters,
    journal: safeFolder(stored.journal) || NEW_BOOK_FOLDERS.journal,
    notes: safeFolder(stored.notes) || NEW_BOOK_FOLDERS.notes,
    illustrations: safeFolder(stored.illustrations) || NEW_BOOK_FOLDERS.illustrations,
    cover: safeFolder(stored.cover) || NEW_BOOK_FOLDERS.cover,
    parts: parts && [...new Set(parts)].filter((part) => part && !part.includes('/')),
  })
}

/**
 * The folder's name is required: without it the draft's title is dropped too. Control characters
 * go before the trim, so that blanks behind them are trimmed as well.
 */
export function cleanNamed(value: unknown): BookNamed | undefined {
  const clean = (name: unknown) =>
    asText(name)
      .replace(/[\0-\x1f]/g, '')
      .trim()
      .slice(0, 200)
  const stored = asRecord(value)
  const folder = clean(stored.folder)
  return folder ? compact({ folder, draft: clean(stored.draft) || undefined }) : undefined
}

function cleanClubMark(value: unknown): BookJson['club'] {
  // The year may be stored as a number or as its text. Text that is no number gives NaN, which
  // isWhole refuses.
  const year = Number(plainText(asRecord(value).year))
  return isWhole(year, 1) ? { year } : undefined
}

function leavesBook(path: unknown): boolean {
  // Matches a leading slash or backslash, a drive such as C:, and any segment that is exactly . or
  // .. between slashes of either kind. 'Cover/a..jpg' passes, because its dots are within a name.
  return /^[\\/]|^[a-z]:|(^|[\\/])\.\.?($|[\\/])/i.test(asText(path))
}

/** Fields that we don't know stay: a newer version, or the author, may have put them there. */
function withPicturesInside(value: unknown): Record<string, unknown> {
  const meta = compact(asRecord(value))
  for (const picture of META_PICTURES) if (leavesBook(meta[picture])) meta[picture] = ''
  return meta
}

export function cleanBookJson(value: unknown): BookJson {
  const raw = asRecord(value)
  // An empty `parts` is kept, unlike `plain` and the other lists under unlessEmpty, so a stored
  // empty list stays distinct from none. The shelf mark also takes the field `done`: { at: 5 }
  // there becomes a completed mark with the same `at`.
  return compact<BookJson>({
    version: 1,
    format: oneOf(BOOK_FORMATS, raw.format),
    folders: cleanFolders(raw.folders),
    partsDeclined: raw.partsDeclined === true || undefined,
    named: cleanNamed(raw.named),
    order: asTextList(raw.order),
    frontMatter: cleanMap(raw.frontMatter, (kind) => oneOf(FRONT_ORDER, kind)),
    sentVersion: isWhole(raw.sentVersion, 1) ? Math.min(raw.sentVersion, MAX_SENT_VERSION) : undefined,
    challenge: cleanChallenge(raw.challenge),
    shelf: cleanShelfMark(raw.shelf, raw.done),
    club: cleanClubMark(raw.club),
    parts: Array.isArray(raw.parts) ? asTextList(raw.parts) : undefined,
    plain: unlessEmpty(asTextList(raw.plain)),
    starts: unlessEmpty(cleanMap(raw.starts, cleanPageStart)),
    sides: unlessEmpty(cleanMap(raw.sides, (side) => oneOf(PAGE_SIDES, side))),
    status: unlessEmpty(cleanMap(raw.status, (status) => oneOf(PAGE_STATUSES, status))),
    leftOut: unlessEmpty(asTextList(raw.leftOut)),
    unnumbered: unlessEmpty(asTextList(raw.unnumbered)),
    spaced: unlessEmpty(asTextList(raw.spaced)),
    pageSetup: cleanPageSetup(raw.pageSetup),
    style: cleanStyle(raw.style),
    meta: withPicturesInside(raw.meta),
  })
}
