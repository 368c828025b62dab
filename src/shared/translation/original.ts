// What the window learns of a translation's original, and what it says of it.
import type { DetailsValues } from '../ai/detailsSuggestion'
import type { BookMeta } from '../book/details/details'
import type { BookValues } from '../book/details/fieldValues'
import type { BookFormat } from '../book/formats'
import type { PageEntry, PageWithText } from '../book/pages/pages'
import type { PageSetup } from '../book/paper/pageSetup'
import type { ProjectRecord } from '../book/project'
import type { BookStyle } from '../bookStyle/bookStyle'
import type { ChapterHead } from '../bookStyle/chapterNumbers'

export type OriginalPage =
  | { found: false; why: string }
  | (Pick<PageEntry, 'name' | 'kind' | 'start' | 'spaced'> & {
      found: true
      title: string
      language: string
      format: BookFormat
      pageSetup: PageSetup
      style: BookStyle
      text: string
      head: ChapterHead
      /** What its fields show. */
      values: BookValues
      /** The original's pages, when this one lists them. */
      listed: PageWithText[]
    })

/** Whether the original would go with a version that is sent to an editor. */
export type OriginalGoing =
  | { translation: false }
  | { translation: true; goes: true; title: string; pages: number }
  | { translation: true; goes: false; title: string; why: 'gone'; says: string }
  | { translation: true; goes: false; title: string; why: 'elsewhere' }

export const ORIGINAL_STAYS = 'The original will not go with it.'
export const TRANSLATOR_ONLY =
  'Translations are for accounts Pellow Press has assigned them to: making a translation, and comparing one with its original. Ask Pellow Press if you should have it.'

const TRANSLATED_DETAILS = [
  'title',
  'subtitle',
  'description',
  'kindleDescription',
  'keywords',
  'tagline',
  'backLine',
  'authorBio',
] as const

/** Those that are filled in, trimmed, so that a translation's and its original's can be compared. */
export function translatedDetailsOf(meta: BookMeta): DetailsValues {
  const entries = TRANSLATED_DETAILS.map((key) => {
    const value = meta[key] ?? ''
    const trimmed = Array.isArray(value)
      ? value.flatMap((item) => item.trim() || []).slice(0, 20)
      : value.trim().slice(0, 4000)
    return [key, trimmed] as const
  })
  return Object.fromEntries(entries.filter(([, value]) => value.length > 0))
}

export function originalGoingLine(going: OriginalGoing): string | undefined {
  if (!going.translation) return undefined
  if (going.goes) {
    const [pages, go] = going.pages === 1 ? ['page', 'goes'] : [`${going.pages} pages`, 'go']
    return `This is a translation: the ${pages} of “${going.title}” it was made from ${go} with it, so your editor can use Compare with Original. Nothing else of that book goes.`
  }
  const why =
    going.why === 'gone'
      ? going.says
      : 'Folvane sends an original only with a translation it made on this computer, and this one was made on another computer, or its record of its original was changed by hand. To send both, send it from the computer it was made on.'
  return `This is a translation, and your editor will get it without “${going.title}”, the book it was made from: they will have no Compare with Original. ${why}`
}

/** A reviewer needs no right to compare a copy that brought its original along. */
export function mayCompareCopy({ handoff, translation }: ProjectRecord): boolean {
  return !!handoff && translation?.withOriginal === true
}

export function cannotTranslate({ journalOnly, handoff, house, translation }: ProjectRecord): string | undefined {
  if (journalOnly) return 'A journal is yours alone: it is never made into a book in another language.'
  if (handoff)
    return 'This is a copy of someone else’s book, sent to you to review. Only a book of your own can be translated.'
  if (house)
    return 'This is your working copy of a book the publishing house manages. Make the translation from the house’s own book.'
  if (translation)
    return `This book is already a translation, of “${translation.title}”. Make the new translation from the original.`
}
