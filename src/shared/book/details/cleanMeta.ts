/*
 * Gives the Book Details their right types, in a strict way for writing and a lenient one for
 * loading. cleanMeta keeps just the known fields and cuts them to their limits. metaWithDefaults
 * starts from that result, then lays the full stored texts and lists over it and keeps unknown
 * fields. Text that is too long therefore survives loading and is shortened when cleanMeta runs on
 * it.
 */
import { cleanBookWatermark } from '../../exchange/watermark'
import { asList, asRecord, asText, compact, isWhole, oneOf, plainText, squeeze } from '../../values'
import { isLanguageTag } from '../languages'
import { BOOK_TYPES, type BookMeta, EMPTY_META } from './details'
import { KEYWORD_LIMITS } from './keywords'

export const MAX_META_LINE = 300
export const MAX_SERIES_NUMBER = 20
export const MAX_LIST_ITEM = 200

/** How many characters of each text are stored. */
export const MAX_LENGTHS = {
  title: MAX_META_LINE,
  subtitle: MAX_META_LINE,
  seriesName: MAX_META_LINE,
  seriesNumber: MAX_SERIES_NUMBER,
  edition: 20,
  author: MAX_META_LINE,
  description: 4000,
  kindleDescription: 4000,
  authorBio: 1200,
  publisher: MAX_META_LINE,
  firstPublished: MAX_META_LINE,
  translator: MAX_META_LINE,
  originalTitle: MAX_META_LINE,
  year: 10,
  isbn: 40,
  ebookIsbn: 40,
  tagline: MAX_META_LINE,
  backLine: MAX_META_LINE,
  audience: MAX_META_LINE,
  watermarkText: 120,
}
/**
 * Derived from the limits, so a text field can't be cleaned below until it has a limit in
 * MAX_LENGTHS.
 */
export type TextField = keyof typeof MAX_LENGTHS

/**
 * The trim comes before the cut, so blanks at the front don't use up the limit.
 */
const cut = (value: unknown, most: number) => plainText(value).trim().slice(0, most)

/**
 * The number of entries is limited before they are cleaned, and blank ones are not removed, so a
 * blank entry takes up a place.
 */
function lines(value: unknown, most: number): string[] {
  return asList(value)
    .slice(0, most)
    .map((entry) => squeeze(cut(entry, MAX_LIST_ITEM)))
}

function picturePath(value: unknown): string {
  const path = asText(value)
  // Refuses '..' as a whole segment only: '../a.jpg' becomes empty, while 'Cover/a..jpg' stays.
  return path.split('/').includes('..') ? '' : path
}

function cleanCoverFor(value: unknown): BookMeta['printCoverFor'] {
  const given = asRecord(value)
  const paper = oneOf(['white', 'cream'] as const, given.paper)
  // Page count and paper are kept together or not at all, and the count must be a whole number
  // from 1.
  return paper && isWhole(given.pages, 1) ? { pages: given.pages, paper } : undefined
}

/** Unset optional fields are present as undefined, so that spreading the result over a record clears them. */
export function cleanMeta(value: unknown): BookMeta {
  const meta = asRecord(value)
  // `text` keeps the line breaks of longer texts such as the description. `line` squeezes them out
  // for fields that fill a single line.
  const text = (field: TextField) => cut(meta[field], MAX_LENGTHS[field])
  const line = (field: TextField) => squeeze(text(field))
  // Needed before the record is built, because printCoverFor is dropped when there is no print
  // cover for it to describe.
  const printCover = picturePath(meta.printCover)
  // The switches differ in their defaults: reviewWatermark is on unless false is stored, whereas
  // publicDomain needs a stored true. An unknown bookType becomes ''.
  return {
    language: isLanguageTag(meta.language) ? meta.language : EMPTY_META.language,
    title: line('title'),
    subtitle: line('subtitle'),
    seriesName: line('seriesName'),
    seriesNumber: line('seriesNumber'),
    edition: line('edition'),
    author: line('author'),
    description: text('description'),
    kindleDescription: text('kindleDescription'),
    authorBio: text('authorBio'),
    keywords: lines(meta.keywords, KEYWORD_LIMITS.keywords),
    categories: lines(meta.categories, KEYWORD_LIMITS.categories),
    publisher: line('publisher'),
    publicDomain: meta.publicDomain === true,
    firstPublished: line('firstPublished'),
    translator: line('translator') || undefined,
    originalTitle: line('originalTitle') || undefined,
    originalLanguage: isLanguageTag(meta.originalLanguage) ? meta.originalLanguage : undefined,
    year: line('year'),
    isbn: line('isbn'),
    ebookIsbn: line('ebookIsbn'),
    cover: picturePath(meta.cover),
    printCover,
    fileNamesWithAuthor: meta.fileNamesWithAuthor === true || undefined,
    printCoverFor: printCover ? cleanCoverFor(meta.printCoverFor) : undefined,
    publisherMark: picturePath(meta.publisherMark),
    tagline: line('tagline'),
    backLine: line('backLine'),
    bookType: BOOK_TYPES.find((type) => type.id === meta.bookType)?.id ?? '',
    audience: line('audience'),
    reviewWatermark: meta.reviewWatermark !== false,
    watermarkText: line('watermarkText'),
    watermarkOwn: cleanBookWatermark(meta.watermarkOwn),
  }
}

/** The stored details with every known field of its right type. What is too long is cut only when it is written. */
export function metaWithDefaults({ id: _id, ...stored }: Record<string, unknown>, fallbackTitle: string): BookMeta {
  const cleaned = cleanMeta(stored)
  // bookType is text too, but it must keep its cleaned value, or the stored one would bring back a
  // type that BOOK_TYPES does not have.
  const textFields = Object.entries(cleaned).filter(
    ([field, value]) => typeof value === 'string' && field !== 'bookType',
  )
  // The stored text replaces the cut one. Where it gives nothing, the cleaned value stays.
  const uncut = textFields.map(([field, value]) => [field, plainText(stored[field]) || value])
  // Later spreads win, so the order matters: defaults, stored fields with the unknown ones among
  // them, cleaned values, then the uncut texts. The title and the two lists come last, which
  // leaves the lists at full length and gives an untitled book the fallback.
  return compact({
    ...EMPTY_META,
    ...stored,
    ...cleaned,
    ...Object.fromEntries(uncut),
    title: plainText(stored.title) || fallbackTitle,
    keywords: asList(stored.keywords).map(plainText),
    categories: asList(stored.categories).map(plainText),
  })
}
