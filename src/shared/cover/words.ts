// What a text box says: the words of Book Details, the author's own, or a sample that is never printed.

import type { BookMeta } from '../book/details/details'
import { type LanguageCode, languageBase, pageLanguage } from '../book/languages'
import { POINTS_PER_INCH } from '../book/paper/pageSizes'
import { keyOf } from '../values'
import type { CoverDesign, CoverLayer, TextLayer, TextSource } from './design'
import { isMovable, NEW_BOX_WORDS } from './layers'

export const TEXT_SOURCE_LABELS: Record<TextSource, string> = {
  title: 'Title',
  subtitle: 'Subtitle',
  author: 'Author',
  tagline: 'Tagline',
  description: 'Back cover description',
  bio: 'About the author',
  backLine: 'Back cover line',
  publisher: 'Publisher',
  isbn: 'ISBN',
  year: 'Year',
  bioHeading: 'About the author (heading)',
  custom: 'Your own words',
}

export const BACK_SOURCES: readonly TextSource[] = ['description', 'bio', 'backLine', 'publisher', 'isbn']

/** Only a theme places these. What the author typed over them is no old copy of Book Details. */
export const THEME_SOURCES: readonly TextSource[] = ['year', 'bioHeading']

/** Of the words over `authorBio`. Each fits a woman as well as a man. */
const BIO_HEADINGS: Record<LanguageCode, string> = {
  en: 'About the author',
  es: 'Biografía',
  fr: 'Biographie',
  de: 'Zur Person',
  it: 'Biografia',
  pt: 'Biografia',
  nl: 'Over de auteur',
  he: 'ביוגרפיה',
  ja: '著者紹介',
}

/** The fields of Book Details that a cover shows. */
export const COVER_FIELDS = [
  { field: 'title', label: 'Book title' },
  { field: 'subtitle', label: 'Subtitle' },
  { field: 'author', label: 'Author' },
  { field: 'description', label: 'Description' },
  { field: 'publisher', label: 'Publisher' },
] as const

/** What a template puts in a box for the author to type over. */
export const TEMPLATE_HINTS = {
  hook: 'A line that hooks the reader.',
  close: 'A closing line, for the last word.',
  genre: 'Genre',
  edition: 'A line about this edition',
}

const HINTS_OF: Partial<Record<TextSource, string[]>> = {
  custom: [...Object.values(TEMPLATE_HINTS), NEW_BOX_WORDS],
  backLine: [TEMPLATE_HINTS.close],
}

export function sourceText(source: TextSource, meta: BookMeta): string {
  if (source === 'custom') return ''
  if (source === 'bioHeading') return meta.authorBio.trim() && bioHeading(meta.language)
  const words = meta[source === 'bio' ? 'authorBio' : source].trim()
  return source === 'isbn' && words ? `ISBN ${words}` : words
}

/** Empty in a language that has none here. */
function bioHeading(language: string): string {
  const code = keyOf(BIO_HEADINGS, languageBase(pageLanguage(language)))
  return code ? BIO_HEADINGS[code] : ''
}

/** The box's words, when they are still the template's. */
export function templateHint(layer: TextLayer): string | undefined {
  const words = layer.text?.trim()
  return HINTS_OF[layer.source]?.some((hint) => hint.toLowerCase() === words?.toLowerCase()) ? words : undefined
}

/** The words that are printed. */
export function layerText(layer: TextLayer, meta: BookMeta): string {
  return templateHint(layer) ? '' : (layer.text ?? sourceText(layer.source, meta))
}

export function visibleText({ layers }: CoverDesign): TextLayer[] {
  return layers.filter((layer) => layer.kind === 'text').filter((layer) => !layer.hidden)
}

/** The words typed on the cover itself, which a translation of Book Details would miss. */
export function coverWords(design: CoverDesign): { id: string; text: string }[] {
  return visibleText(design)
    .filter((layer) => !templateHint(layer))
    .flatMap(({ id, text }) => (text && /\p{L}/u.test(text) ? { id, text: text.trim() } : []))
}

/** What is typed in each text box, by its id. Null where a box shows Book Details. */
export type BoxTexts = Record<string, string | null>

export function boxTexts(design: CoverDesign | null): BoxTexts {
  return Object.fromEntries(
    design?.layers.flatMap((layer) => (layer.kind === 'text' ? [[layer.id, layer.text]] : [])) ?? [],
  )
}

/** Gives each box that still reads as in `before` the words that `now` has for it. */
export function withNewerWords(design: CoverDesign, before: BoxTexts, now: BoxTexts): CoverDesign {
  const layers = design.layers.map((layer) => {
    const text = now[layer.id]
    return layer.kind === 'text' && typeof text === 'string' && layer.text === before[layer.id]
      ? { ...layer, text }
      : layer
  })
  return { ...design, layers }
}

/** Drops what was typed over the words of Book Details. `updated` names the sources whose boxes now read differently. */
export function followDetails(layers: CoverLayer[], meta: BookMeta): { layers: CoverLayer[]; updated: TextSource[] } {
  const updated = new Set<TextSource>()
  const following = layers.map((layer) => {
    if (layer.kind !== 'text' || layer.text === null || THEME_SOURCES.includes(layer.source)) return layer
    const words = sourceText(layer.source, meta)
    if (!words) return layer
    if (layer.text.trim() !== words) updated.add(layer.source)
    return { ...layer, text: null }
  })
  return { layers: following, updated: [...updated] }
}

const LOREM =
  'Lorem ipsum dolor sit amet, consectetur adipiscing elit, sed do eiusmod tempor incididunt ut labore et dolore magna aliqua. Ut enim ad minim veniam, quis nostrud exercitation ullamco laboris nisi ut aliquip ex ea commodo consequat. Duis aute irure dolor in reprehenderit in voluptate velit esse cillum dolore eu fugiat nulla pariatur. Excepteur sint occaecat cupidatat non proident, sunt in culpa qui officia deserunt mollit anim id est laborum.'

function placeholderFor(source: TextSource): string {
  if (source === 'description') return `${LOREM}\n\n${LOREM.slice(0, 220)}.`
  if (source === 'bioHeading') return BIO_HEADINGS.en
  return source === 'bio' ? `${LOREM.slice(0, 300)}.` : TEXT_SOURCE_LABELS[source]
}

function placeholderOfLength(length: number): string {
  const cut = LOREM.slice(0, length)
  const lastSpace = cut.lastIndexOf(' ')
  return `${(lastSpace > 0 ? cut.slice(0, lastSpace) : cut).replace(/[,.;:]+$/, '')}.`
}

/** What an empty box shows in the designer. A paragraph is cut to end above the next box. `panel` is in inches. */
export function placeholderText(layer: TextLayer, layers: CoverLayer[], panel: { w: number; h: number }): string {
  const hint = templateHint(layer)
  if (hint) return hint
  const sample = placeholderFor(layer.source)
  if (layer.source !== 'description' && layer.source !== 'bio') return sample

  const below = layers
    .filter((other) => other.panel === layer.panel && !other.hidden && isMovable(other))
    .filter((other) => other.y > layer.y + 0.005 && other.x < layer.x + layer.w && other.x + other.w > layer.x)
  const foot = below.length ? Math.min(...below.map((other) => other.y)) : 1
  const lines = Math.floor(((foot - layer.y) * panel.h * POINTS_PER_INCH) / (layer.size * layer.spacing)) - 1
  if (lines < 1) return TEXT_SOURCE_LABELS[layer.source]

  const perLine = Math.max(8, Math.floor((layer.w * panel.w * POINTS_PER_INCH) / (layer.size / 2)))
  const needed = sample.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / perLine)), 0)
  return needed <= lines ? sample : placeholderOfLength(Math.max(perLine, Math.floor(lines * perLine * 0.9)))
}
