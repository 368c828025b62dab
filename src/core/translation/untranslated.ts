// What of a translation is still in the original's words, and putting an AI app's translations in their place.
import { join } from 'node:path'
import {
  cleanDetailsSuggestion,
  type DetailsKey,
  type DetailsSuggestion,
  type DetailsValues,
  MAX_COVER_WORDS,
} from '../../shared/ai/detailsSuggestion'
import { MAX_LENGTHS, metaWithDefaults } from '../../shared/book/details/cleanMeta'
import type { ProjectRecord } from '../../shared/book/project'
import { shelfOf } from '../../shared/book/shelves'
import type { CoverDesign } from '../../shared/cover/design'
import { boxTexts, coverWords, withNewerWords } from '../../shared/cover/words'
import { translatedDetailsOf } from '../../shared/translation/original'
import { asRecord, asTextList } from '../../shared/values'
import { readDetails } from '../ai/keptDetails'
import { waitingInInbox } from '../ai/waitingInInbox'
import { ownDir, peekRecord } from '../book/recordsFolder'
import { updateBookJson } from '../book/settings/bookJsonFile'
import { readOriginal } from '../book/translationOriginal'
import { changeDesign, loadDesign } from '../cover/coverFile'
import { recordStore } from '../files/recordStore'

const UNCHANGED_FILE = 'translation-unchanged.json'

/**
 * What an AI app sent back as it was, like a page that only says "Paris". It counts as translated, or it would be
 * offered again without end. Pages go by the digest of their words. Earlier versions stored their paths in the original.
 */
type Unchanged = Record<'pages' | 'details' | 'cover', string[]>

function cleanUnchanged(stored: unknown): Unchanged {
  const texts = (key: keyof Unchanged) => [...new Set(asTextList(asRecord(stored)[key]))]
  return { pages: texts('pages'), details: texts('details'), cover: texts('cover') }
}

export async function readUnchanged(root: string): Promise<Unchanged> {
  return cleanUnchanged(await peekRecord(root, UNCHANGED_FILE))
}

export async function noteUnchanged(root: string, kind: keyof Unchanged, keys: string[]): Promise<void> {
  if (keys.length === 0) return
  const store = recordStore(join(await ownDir(root), UNCHANGED_FILE), { clean: cleanUnchanged })
  await store.update((unchanged) => ({ ...unchanged, [kind]: [...unchanged[kind], ...keys] }))
}

type CoverWords = ReturnType<typeof coverWords>

const wordsOn = (design: CoverDesign | null) => (design ? coverWords(design).slice(0, MAX_COVER_WORDS) : [])

export async function coverWordsOfBook(book: ProjectRecord): Promise<CoverWords> {
  return wordsOn(await loadDesign(book))
}

/** Those that the author has not decided on yet, taken in or still in the inbox. */
async function waitingProposals(book: ProjectRecord): Promise<DetailsSuggestion[]> {
  const kept = await readDetails(book)
  const waiting = await waitingInInbox(book, 'details', (stored) => cleanDetailsSuggestion(stored, true))
  return kept ? [kept, ...waiting] : waiting
}

const same = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

function sameDetails(details: DetailsValues, original: ProjectRecord): DetailsKey[] {
  const was = translatedDetailsOf(original.meta)
  return (Object.keys(details) as DetailsKey[]).filter((key) => same(details[key], was[key]))
}

function sameCoverWords(words: CoverWords, was: CoverWords): CoverWords {
  return words.filter((box) => was.some((other) => same(box, other)))
}

/** Without an original to compare with, everything counts as untranslated. */
export async function detailsToTranslate(book: ProjectRecord) {
  const [original, waiting, unchanged] = await Promise.all([
    readOriginal(book),
    waitingProposals(book),
    readUnchanged(book.folder),
  ])
  const all = translatedDetailsOf(book.meta)
  const keys = original ? sameDetails(all, original) : (Object.keys(all) as DetailsKey[])
  const own = await coverWordsOfBook(book)
  const words = original ? sameCoverWords(own, await coverWordsOfBook(original)) : own
  const doneKeys = [...unchanged.details, ...waiting.flatMap(({ fields }) => Object.keys(fields))]
  const doneIds = [...unchanged.cover, ...waiting.flatMap(({ cover }) => Object.keys(cover ?? {}))]
  return {
    details: Object.fromEntries(keys.filter((key) => !doneKeys.includes(key)).map((key) => [key, all[key]])),
    coverWords: words.filter(({ id }) => !doneIds.includes(id)),
  }
}

async function putDetails(book: ProjectRecord, original: ProjectRecord, fields: DetailsValues): Promise<DetailsValues> {
  // A biography may be proposed longer than it can be stored. The author shortens it; it is not cut for her.
  const fits = (key: DetailsKey) => key !== 'authorBio' || (fields[key] ?? '').length <= MAX_LENGTHS[key]
  let put: DetailsValues = {}
  // Compared under book.json's lock, so that nothing the author has just typed is replaced.
  await updateBookJson(book.folder, (stored) => {
    const keys = sameDetails(translatedDetailsOf(metaWithDefaults(stored.meta, book.title)), original)
    put = Object.fromEntries(keys.filter((key) => key in fields && fits(key)).map((key) => [key, fields[key]]))
    return { ...stored, meta: { ...stored.meta, ...put } }
  })
  await noteUnchanged(book.folder, 'details', sameDetails(put, original))
  return put
}

async function putCoverWords(book: ProjectRecord, original: ProjectRecord, given: Record<string, string>) {
  // A published book's cover is locked.
  if (shelfOf(book.shelf) === 'completed') return {}
  const was = await coverWordsOfBook(original)
  let put: Record<string, string> = {}

  // Compared under the lock, so that nothing the author has just changed on the cover is replaced.
  function translated(design: CoverDesign | null): CoverDesign | null {
    const ids = sameCoverWords(wordsOn(design), was).map(({ id }) => id)
    put = Object.fromEntries(Object.entries(given).filter(([id]) => ids.includes(id)))
    return design && Object.keys(put).length > 0 ? withNewerWords(design, boxTexts(design), put) : null
  }
  await changeDesign(book, translated, 'before the AI put in the translated cover words')
  const unchanged = was.filter(({ id, text }) => put[id] === text).map(({ id }) => id)
  await noteUnchanged(book.folder, 'cover', unchanged)
  return put
}

/** Puts in what replaces the original's words, and returns that. What would replace the author's is left for her. */
export async function putTranslated(book: ProjectRecord, { fields, cover = {} }: DetailsSuggestion) {
  const original = await readOriginal(book)
  if (!original) return { fields: {}, cover: {} }
  return { fields: await putDetails(book, original, fields), cover: await putCoverWords(book, original, cover) }
}
