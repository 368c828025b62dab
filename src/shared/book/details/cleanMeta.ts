import { cleanBookWatermark } from '../../exchange/watermark'
import { asList, asRecord, asText, compact, isWhole, oneOf, plainText } from '../../values'
import { isLanguageTag } from '../languages'
import { BOOK_TYPES, type BookMeta, EMPTY_META } from './details'

export const MAX_META_LINE = 300
export const MAX_SERIES_NUMBER = 20

function text(value: unknown, most: number): string {
  return plainText(value).trim().slice(0, most)
}

function line(value: unknown, most = MAX_META_LINE): string {
  return text(value, most).replace(/\s+/g, ' ')
}

function lines(value: unknown, most: number): string[] {
  return asList(value)
    .slice(0, most)
    .map((entry) => line(entry, 200))
}

function picturePath(value: unknown): string {
  const path = asText(value)
  return path.split('/').includes('..') ? '' : path
}

function cleanCoverFor(value: unknown): BookMeta['printCoverFor'] {
  const given = asRecord(value)
  const paper = oneOf(['white', 'cream'] as const, given.paper)
  return paper && isWhole(given.pages, 1) ? { pages: given.pages, paper } : undefined
}

/** Unset optional fields are present as undefined, so that spreading the result over a record clears them. */
export function cleanMeta(value: unknown): BookMeta {
  const meta = asRecord(value)
  const printCover = picturePath(meta.printCover)
  return {
    language: isLanguageTag(meta.language) ? meta.language : EMPTY_META.language,
    title: line(meta.title),
    subtitle: line(meta.subtitle),
    seriesName: line(meta.seriesName),
    seriesNumber: line(meta.seriesNumber, MAX_SERIES_NUMBER),
    edition: line(meta.edition, 20),
    author: line(meta.author),
    description: text(meta.description, 4000),
    kindleDescription: text(meta.kindleDescription, 4000),
    authorBio: text(meta.authorBio, 1200),
    keywords: lines(meta.keywords, 7),
    categories: lines(meta.categories, 3),
    publisher: line(meta.publisher),
    publicDomain: meta.publicDomain === true,
    firstPublished: line(meta.firstPublished),
    translator: line(meta.translator) || undefined,
    originalTitle: line(meta.originalTitle) || undefined,
    originalLanguage: isLanguageTag(meta.originalLanguage) ? meta.originalLanguage : undefined,
    year: line(meta.year, 10),
    isbn: line(meta.isbn, 40),
    ebookIsbn: line(meta.ebookIsbn, 40),
    cover: picturePath(meta.cover),
    printCover,
    fileNamesWithAuthor: meta.fileNamesWithAuthor === true || undefined,
    printCoverFor: printCover ? cleanCoverFor(meta.printCoverFor) : undefined,
    publisherMark: picturePath(meta.publisherMark),
    tagline: line(meta.tagline),
    backLine: line(meta.backLine),
    bookType: BOOK_TYPES.find((type) => type.id === meta.bookType)?.id ?? '',
    audience: line(meta.audience),
    reviewWatermark: meta.reviewWatermark !== false,
    watermarkText: line(meta.watermarkText, 120),
    watermarkOwn: cleanBookWatermark(meta.watermarkOwn),
  }
}

/** The stored details with every known field of its right type. What is too long is cut only when it is written. */
export function metaWithDefaults({ id: _id, ...stored }: Record<string, unknown>, fallbackTitle: string): BookMeta {
  const cleaned = cleanMeta(stored)
  const textFields = Object.entries(cleaned).filter(
    ([field, value]) => typeof value === 'string' && field !== 'bookType',
  )
  const uncut = textFields.map(([field, value]) => [field, plainText(stored[field]) || value])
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
