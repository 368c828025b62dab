export const LANGUAGES = [
  { code: 'en', label: 'English', ownName: 'English' },
  { code: 'es', label: 'Spanish', ownName: 'Español' },
  { code: 'fr', label: 'French', ownName: 'Français' },
  { code: 'de', label: 'German', ownName: 'Deutsch' },
  { code: 'it', label: 'Italian', ownName: 'Italiano' },
  { code: 'pt', label: 'Portuguese', ownName: 'Português' },
  { code: 'nl', label: 'Dutch', ownName: 'Nederlands' },
  { code: 'he', label: 'Hebrew', ownName: 'עברית' },
  { code: 'ja', label: 'Japanese', ownName: '日本語' },
] as const
export type LanguageCode = (typeof LANGUAGES)[number]['code']

const RTL: ReadonlySet<string> = new Set(['he', 'iw', 'ar', 'fa', 'ur', 'yi', 'ji'])

export function isLanguageTag(value: unknown): value is string {
  return typeof value === 'string' && /^[a-z]{2,3}(-[a-z\d]{2,8})*$/i.test(value)
}

/** "pt" of "pt-BR"; empty without a code. */
export function languageBase(language?: string | null): string {
  return (language ?? '')
    .trim()
    .toLowerCase()
    .replace(/[-_].*/s, '')
}

/** The code itself when it is not one of `LANGUAGES`. */
export function languageLabel(language: string): string {
  return LANGUAGES.find(({ code }) => code === languageBase(language))?.label ?? language
}

export function ownLanguageName(language: string): string {
  return LANGUAGES.find(({ code }) => code === languageBase(language))?.ownName ?? language
}

/** "Spanish (Español)". */
export function bothLanguageNames(language: string): string {
  const [label, own] = [languageLabel(language), ownLanguageName(language)]
  return label === own ? label : `${label} (${own})`
}

export function isRtl(language?: string | null): boolean {
  return RTL.has(languageBase(language))
}

export type Direction = 'ltr' | 'rtl'

export function textDirection(language?: string | null): Direction {
  return isRtl(language) ? 'rtl' : 'ltr'
}

const RTL_LETTER = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

export function isMostlyRtl(text: string): boolean {
  if (!RTL_LETTER.test(text)) return false
  const letters = text.match(/\p{L}/gu) ?? []
  return letters.filter((letter) => RTL_LETTER.test(letter)).length > letters.length / 2
}

/**
 * The direction of a paragraph that is not in its book's script; undefined for any other. A paragraph of the book may
 * begin with a foreign name or quote at length, so both its first letter and most of them must be foreign.
 */
export function foreignDirection(text: string, book: Direction): Direction | undefined {
  const first = /\p{L}/u.exec(text)?.[0]
  const own = first && (RTL_LETTER.test(first) ? 'rtl' : 'ltr')
  return own && own !== book && isMostlyRtl(text) === (own === 'rtl') ? own : undefined
}

export function pageLanguage(language?: string | null): string {
  return language?.trim() || 'en'
}
