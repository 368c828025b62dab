/** Puts soft hyphens into a word. */
export type Hyphenator = (word: string) => string

export const SOFT_HYPHEN = '\u00ad'

const DICTIONARIES: Record<string, () => Promise<{ hyphenateSync(word: string): string }>> = {
  de: () => import('hyphen/de'),
  en: () => import('hyphen/en-us'),
  'en-gb': () => import('hyphen/en-gb'),
  es: () => import('hyphen/es'),
  fr: () => import('hyphen/fr'),
  it: () => import('hyphen/it'),
  nl: () => import('hyphen/nl'),
  pl: () => import('hyphen/pl'),
  pt: () => import('hyphen/pt'),
  tr: () => import('hyphen/tr'),
}

const LEAVES_TOO_LITTLE = /(?<=^.)\u00ad|\u00ad(?=.{1,2}$)/g

/** Not every language has a dictionary. */
export async function hyphenatorFor(language: string): Promise<Hyphenator | undefined> {
  const tag = language.toLowerCase()
  const dictionary = await (DICTIONARIES[tag] ?? DICTIONARIES[tag.replace(/[-_].*/, '')])?.()
  return dictionary && ((word) => dictionary.hyphenateSync(word).replace(LEAVES_TOO_LITTLE, ''))
}
