// What the answers of the New Book dialog mean for the book: its details, its first look and its name.

import type { BookNamed } from '../book/bookJson'
import type { BookPlan } from '../book/bookPlan'
import { BOOK_TYPES, type BookMeta, EMPTY_META } from '../book/details/details'
import { baseName } from '../book/folders'
import type { PageSetup } from '../book/paper/pageSetup'
import type { BookStyle } from '../bookStyle/bookStyle'
import { themeForBookType } from '../bookStyle/themes'
import { fontWithLetters } from '../fonts/fontGroups'
import type { DraftFixes, DraftInspection } from './draft'
import type { ImportPlan } from './importPlan'

const DEFAULT_PUBLISHER = 'Pellow Press'

export interface NewBookAnswers {
  title: string
  subtitle: string
  author: string
  tagline: string
  plan: BookPlan
  coverSource: string | null
  draft: DraftInspection | null
  fixes: DraftFixes | null
  /** Only for a copy. */
  importPlan: ImportPlan | null
  mode: 'fresh' | 'copy' | 'in-place'
  /** The folder in which the book's folder is made. */
  parent: string | null
  /** Empty for the font of the first look. */
  fontFamily: string
  pageSetup: PageSetup
  publicDomain: boolean
  firstPublished: string
  draftTitle: string
}

export function newBookMeta(answers: NewBookAnswers): BookMeta {
  const { title, subtitle, author, tagline, plan, draft, publicDomain, firstPublished } = answers
  const category = plan.genre.trim() || BOOK_TYPES.find(({ id }) => id === plan.type)?.label
  return {
    ...EMPTY_META,
    title,
    subtitle,
    author,
    tagline,
    language: draft?.language ?? EMPTY_META.language,
    publisher: DEFAULT_PUBLISHER,
    year: String(new Date().getFullYear()),
    description: plan.summary.trim(),
    categories: category ? [category] : [],
    audience: plan.audience.trim(),
    bookType: plan.type,
    publicDomain,
    firstPublished,
  }
}

/** The first look of the book's kind. `made` is the style it was made with, whose chapter numbering stays. */
export function firstLook(
  { plan, pageSetup, fontFamily, draft }: NewBookAnswers,
  made: BookStyle,
): { pageSetup: PageSetup; style: BookStyle } {
  const theme = themeForBookType(plan.type)
  const [look] = theme.looks
  const { chapterNumbers, chapterNumberLabel, chapterNumberWords } = made
  const numbering = chapterNumbers !== 'none' && { chapterNumbers, chapterNumberLabel, chapterNumberWords }
  // The font of the author's last book is chosen for her, and may be the look's own.
  const font =
    fontFamily && fontFamily !== look?.fontFamily
      ? { fontFamily }
      : { fontFamily: look?.fontFamily ?? '', fontSize: look?.fontSize ?? pageSetup.fontSize }
  const style = look?.style ?? made
  // A title font without the manuscript's letters gives way to the text's.
  const fits = fontWithLetters(style.headingFont, draft?.letters) === style.headingFont
  return {
    pageSetup: { ...pageSetup, ...font },
    style: {
      ...style,
      ...(!fits && { headingFont: '' }),
      ...numbering,
      theme: theme.id,
      slot: { theme: theme.id, n: 1, at: 0 },
    },
  }
}

/** For a book that was made from a draft in `folder`. */
export function bookNamed({ title, draftTitle }: NewBookAnswers, folder: string): BookNamed {
  const draft = draftTitle.trim()
  return { folder: baseName(folder), ...(draft && draft !== title && { draft }) }
}
