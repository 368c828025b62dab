// What the author has entered in the New Book dialog, how a draft fills it in, and the answers that come of it.

import { type BookPlan, GENRE_DEFAULTS } from '../../shared/book/bookPlan'
import type { BookType } from '../../shared/book/details/details'
import { isVagueFolderName } from '../../shared/book/folderNames'
import { baseName } from '../../shared/book/folders'
import { withTrimSize } from '../../shared/book/paper/bindings'
import { DEFAULT_PAGE_SETUP, type PageSetup } from '../../shared/book/paper/pageSetup'
import { themeForBookType } from '../../shared/bookStyle/themes'
import type { FrontInfo } from '../../shared/draft/details'
import { type DraftFixes, type DraftInspection, filesOf } from '../../shared/draft/draft'
import { ALL_FIXES, type FixChoices, fixesAsked, fixesOffer } from '../../shared/draft/fixesOffer'
import { defaultPlan, type ImportPlan, planChanged } from '../../shared/draft/importPlan'
import type { NewBookAnswers } from '../../shared/draft/newBook'
import { fontWithLetters } from '../../shared/fonts/fontGroups'
import { bundledFont, FONT_STACKS } from '../../shared/fonts/fontList'
import { sameTitleBook } from '../../shared/shelf/placement'
import type { ShelfBook } from '../../shared/shelf/shelf'
import type { NewBookStart } from '../root/store'

export interface NewBookForm extends Omit<BookPlan, 'outline' | 'chapterCount'> {
  title: string
  subtitle: string
  author: string
  tagline: string
  /** With a draft the author must choose: a wrong type would pass unnoticed. */
  typeChosen: boolean
  /** These two as they are typed. */
  outline: string
  chapterCount: string

  draft: DraftInspection | null
  importPlan: ImportPlan
  fixChoices: FixChoices
  placement: 'in-place' | 'copy'
  publicDomain: boolean

  pageSetup: PageSetup
  sizeTouched: boolean
  /** Only once the author has chosen one; else `fontOf` says. */
  fontFamily?: string
  lastBookFont: string
  coverSource: string | null
  presetFolder?: string
  /** The folder in which the book's folder is made. */
  location: string | null
  /** Only to warn of a title that is taken. */
  shelf: ShelfBook[]
}

export type FormChange = Partial<NewBookForm> | ((form: NewBookForm) => Partial<NewBookForm>)

export interface FormProps {
  form: NewBookForm
  change(change: FormChange): void
}

const NO_DRAFT = {
  draft: null,
  importPlan: { groups: [] },
  publicDomain: false,
  dedicationText: undefined,
  epigraphText: undefined,
}

/** What the draft's own front matter says about the book. */
export function draftFront({ groups }: DraftInspection): FrontInfo {
  const fronts = filesOf(groups).flatMap(({ front }) => front ?? [])
  const titlePage = fronts.find(({ author, subtitle }) => author || subtitle)
  // These may have pages of their own.
  const { dedication } = [titlePage, ...fronts].find((front) => front?.dedication) ?? {}
  const { epigraph } = fronts.find((front) => front.epigraph) ?? {}
  return { ...titlePage, dedication, epigraph }
}

function titleFromFolder(folder: string | null | undefined, draft?: DraftInspection): string {
  const name = baseName(folder ?? '')
  return draft?.title ?? (isVagueFolderName(name) ? '' : name)
}

/** For Book Details to offer, unless the author has typed a title over the one that was proposed. */
function titleToOffer({ title, presetFolder }: NewBookForm, draft: DraftInspection): string {
  if (title.trim() !== titleFromFolder(presetFolder ?? draft.folder, draft)) return ''
  return draft.details?.title || draft.title || ''
}

function typeDefaults(type: BookType) {
  const { chapters, dedication, epigraph } = GENRE_DEFAULTS[type]
  return { type, typeChosen: true, chapterCount: String(chapters), dedication, epigraph }
}

export function firstForm({ draft, presetFolder }: NewBookStart, yourName: string): NewBookForm {
  const form: NewBookForm = {
    ...NO_DRAFT,
    ...typeDefaults('fiction'),
    title: presetFolder ? titleFromFolder(presetFolder, draft) : '',
    subtitle: '',
    author: yourName,
    shelf: [],
    tagline: '',
    summary: '',
    genre: '',
    audience: '',
    promise: '',
    period: '',
    outline: '',
    fixChoices: ALL_FIXES,
    placement: 'in-place',
    pageSetup: DEFAULT_PAGE_SETUP,
    sizeTouched: false,
    lastBookFont: '',
    coverSource: null,
    presetFolder,
    location: null,
  }
  return draft ? withDraft(form, draft, yourName) : form
}

/** What a draft says of its book, for the author to change. */
function proposedBy(draft: DraftInspection) {
  const { details = {} } = draft
  const front = draftFront(draft)
  return {
    title: titleFromFolder(draft.folder, draft),
    subtitle: details.subtitle || front.subtitle || '',
    author: details.author || front.author || '',
  }
}

/** The draft fills in what the author has left empty, or as the draft that she chose before had it. */
export function withDraft(form: NewBookForm, draft: DraftInspection, yourName: string): NewBookForm {
  const { details = {} } = draft
  const front = draftFront(draft)
  const proposed = proposedBy(draft)
  const before = form.draft && proposedBy(form.draft)
  const typed = (field: keyof typeof proposed) => (form[field] === before?.[field] ? '' : form[field])
  return {
    ...form,
    ...(details.bookType ? typeDefaults(details.bookType) : { typeChosen: false }),
    draft,
    importPlan: defaultPlan(draft.groups),
    fixChoices: { ...form.fixChoices, title: true, indent: true },
    placement: draft.inPlace ? 'in-place' : 'copy',
    title: typed('title') || proposed.title,
    subtitle: typed('subtitle') || proposed.subtitle,
    author: (form.author !== yourName && typed('author')) || proposed.author || yourName,
    dedication: Boolean(front.dedication),
    dedicationText: front.dedication,
    epigraph: Boolean(front.epigraph),
    epigraphText: front.epigraph,
    publicDomain: Boolean(details.publicDomain || draft.cleanup.gutenberg),
  }
}

/** For an author who chose a draft, went back, and starts fresh after all. */
export function withoutDraft(form: NewBookForm): NewBookForm {
  return form.draft ? { ...form, ...NO_DRAFT, ...typeDefaults(form.type) } : form
}

export function withType(form: NewBookForm, type: BookType): NewBookForm {
  const { draft, dedication, epigraph, pageSetup, sizeTouched } = form
  return {
    ...form,
    ...typeDefaults(type),
    ...(draft && { dedication, epigraph }),
    pageSetup: sizeTouched || pageSetup.binding ? pageSetup : withTrimSize(pageSetup, 'trade6x9'),
  }
}

/** The last book's font, unless this manuscript needs other letters, or the font is for a script that it is not in. */
export function fontOf({ fontFamily, lastBookFont, draft }: NewBookForm): string {
  const madeFor = bundledFont(lastBookFont)?.script
  const isForeign = draft && madeFor && !draft.letters?.includes(madeFor)
  return fontFamily ?? fontWithLetters(isForeign ? '' : lastBookFont, draft?.letters)
}

/** What the new book is set in. Where no font is chosen, the first look of its kind has one. */
export function bookFontOf(form: NewBookForm): string {
  return fontOf(form) || themeForBookType(form.type).looks[0]?.fontFamily || FONT_STACKS.georgia
}

export function inPlacePossible({ draft, importPlan }: NewBookForm): boolean {
  return draft?.inPlace === true && !planChanged(importPlan, draft.groups)
}

export function modeOf(form: NewBookForm): NewBookAnswers['mode'] {
  if (!form.draft) return 'fresh'
  return inPlacePossible(form) ? form.placement : 'copy'
}

export function sameTitleOf(form: NewBookForm): ShelfBook | undefined {
  const ownFolder = form.presetFolder ?? (modeOf(form) === 'in-place' ? form.draft?.folder : undefined)
  return sameTitleBook(form.title, form.shelf, ownFolder)
}

export function needsLocation(form: NewBookForm): boolean {
  return !form.presetFolder && modeOf(form) !== 'in-place'
}

export function fixesOf({ draft, importPlan, fixChoices }: NewBookForm): DraftFixes | null {
  return draft && fixesAsked(draft, fixesOffer(draft, importPlan), fixChoices)
}

export function answersOf(form: NewBookForm): NewBookAnswers {
  const { draft, type, summary, genre, audience, promise, period } = form
  const { dedication, dedicationText, epigraph, epigraphText } = form
  const mode = modeOf(form)
  return {
    title: form.title.trim(),
    subtitle: form.subtitle.trim(),
    author: form.author.trim(),
    tagline: form.tagline.trim(),
    plan: {
      ...{ type, summary, genre, audience, promise, period, dedication, dedicationText, epigraph, epigraphText },
      outline: form.outline.split(/\r?\n/),
      chapterCount: Number(form.chapterCount),
    },
    coverSource: form.coverSource,
    draft,
    fixes: fixesOf(form),
    importPlan: mode === 'copy' ? form.importPlan : null,
    mode,
    parent: form.presetFolder ?? form.location,
    fontFamily: fontOf(form),
    pageSetup: form.pageSetup,
    publicDomain: form.publicDomain,
    firstPublished: draft?.details?.firstPublished ?? '',
    draftTitle: draft ? titleToOffer(form, draft) : '',
  }
}
