export const LANGUAGES = [
  { code: 'en', label: 'English' },
  { code: 'es', label: 'Spanish' },
  { code: 'fr', label: 'French' },
  { code: 'de', label: 'German' },
  { code: 'it', label: 'Italian' },
  { code: 'pt', label: 'Portuguese' },
  { code: 'nl', label: 'Dutch' },
  { code: 'he', label: 'Hebrew' },
  { code: 'ja', label: 'Japanese' },
] as const
export type LanguageCode = (typeof LANGUAGES)[number]['code']

export const RTL: ReadonlySet<string> = new Set(['he', 'iw', 'ar', 'fa', 'ur', 'yi', 'ji'])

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

export function isRtl(language?: string | null): boolean {
  return RTL.has(languageBase(language))
}

export function textDirection(language?: string | null): 'ltr' | 'rtl' {
  return isRtl(language) ? 'rtl' : 'ltr'
}

export function pageLanguage(language?: string | null): string {
  return language?.trim() || 'en'
}
