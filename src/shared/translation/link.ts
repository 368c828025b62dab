import { fileNameOf, folderOf, inFolder } from '../book/folders'
import { isLanguageTag } from '../book/languages'
import type { PageMove } from '../book/pages/pages'
import { asId } from '../ids'
import { isAbsolutePath } from '../shelf/shelf'
import { asList, asRecord, asText, cleanLine, compact, isNumber, isWhole } from '../values'

/** In the records folder of a book that is the translation of another. */
export const TRANSLATION_FILE = 'translation.json'
/** The folder beside it in which a received translation keeps the original that came with it. */
export const ORIGINAL_HOME = 'original'

const MAX_PAGES = 5000
const MAX_APART = 1000

export interface CheckedMark {
  by: string
  at: number
}

/** What ties a translation to its original. The maps are keyed by the translation's page paths. */
export interface TranslationLink {
  version: 1
  of: { id: string; title: string; language: string; folder: string }
  language: string
  madeAt: number
  /** The page of the original that each page came from. */
  pages: Record<string, string>
  checked?: Record<string, CheckedMark>
  /** Numbers of paragraphs. */
  apart?: Record<string, number[]>
  /** Proves that this installation wrote the link. It does not cover the maps, so pages may move. */
  seal?: string
}

function cleanPath(value: unknown, most: number): string {
  return asText(value)
    .replace(/[\0-\x1f]/g, '')
    .trim()
    .slice(0, most)
}

function cleanLanguage(value: unknown): string | undefined {
  const tag = cleanLine(value, 40)
  return isLanguageTag(tag) ? tag : undefined
}

function cleanPagePath(value: unknown): string | undefined {
  const path = cleanPath(value, 500)
  const staysInside = !path.includes('\\') && path.split('/').every((segment) => segment && segment !== '..')
  return staysInside ? path : undefined
}

function cleanMark(value: unknown): CheckedMark | undefined {
  const stored = asRecord(value)
  const by = cleanLine(stored.by, 200)
  return by && isNumber(stored.at) ? { by, at: stored.at } : undefined
}

function cleanParagraphs(value: unknown): number[] | undefined {
  const numbers = asList(value).filter((number) => isWhole(number, 0, 99_999))
  return numbers.length > 0 ? numbers.slice(0, MAX_APART) : undefined
}

/** Undefined when no entry is left. */
function cleanPageMap<T>(value: unknown, clean: (value: unknown) => T | undefined): Record<string, T> | undefined {
  const entries: [string, T][] = []
  for (const [key, stored] of Object.entries(asRecord(value)).slice(0, MAX_PAGES)) {
    const page = cleanPagePath(key)
    const cleaned = clean(stored)
    if (page && cleaned) entries.push([page, cleaned])
  }
  return entries.length > 0 ? Object.fromEntries(entries) : undefined
}

export function cleanTranslationLink(value: unknown): TranslationLink | undefined {
  const stored = asRecord(value)
  const of = asRecord(stored.of)
  const language = cleanLanguage(stored.language)
  const ofLanguage = cleanLanguage(of.language)
  const folder = cleanPath(of.folder, 4000)
  if (stored.version !== 1 || !language || !ofLanguage || !isAbsolutePath(folder)) return undefined
  return compact<TranslationLink>({
    version: 1,
    of: { id: asId(of.id) ?? '', title: cleanLine(of.title, 300), language: ofLanguage, folder },
    language,
    madeAt: isNumber(stored.madeAt) ? stored.madeAt : 0,
    pages: cleanPageMap(stored.pages, cleanPagePath) ?? {},
    checked: cleanPageMap(stored.checked, cleanMark),
    apart: cleanPageMap(stored.apart, cleanParagraphs),
    seal: asText(stored.seal).match(/^[0-9a-f]{64}$/)?.[0],
  })
}

/**
 * The pages that have given up their original's name. The connector renames only pages that still carry it, so this is
 * how the application learns where such a page went.
 */
export function renamedPages({ pages }: TranslationLink): PageMove[] {
  return Object.entries(pages)
    .map(([to, source]) => ({ from: inFolder(folderOf(to), fileNameOf(source)), to }))
    .filter(({ from }) => !Object.hasOwn(pages, from))
}
